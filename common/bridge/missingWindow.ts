/** What an AI app reads when no window is open that has the tool. */
export const noWindowText = (tool: string) => `No open window offers ${tool}.`;

/** What it reads when the window that a call is for is not open. */
export const missingWindowText = (window: unknown) =>
  `There is no window ${window}. list_windows names the open ones.`;
