/** What an AI app reads when the window that a call is for is not open. */
export const missingWindowText = (window: unknown) =>
  `There is no window ${window}. list_windows names the open ones.`;
