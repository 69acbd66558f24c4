let mark = () => {};
let shown: boolean | undefined;
const untilMarked = new Promise<void>((resolve) => {
  mark = resolve;
});

/** Whether the user has seen this window. One that was started for AI apps is hidden until they show it. */
export function agentWindowShown(): boolean {
  return shown ?? !window.desktop?.agent?.agentMode;
}

/** Ends at once in a window that was never hidden. */
export function whenAgentWindowShown(): Promise<void> {
  return agentWindowShown() ? Promise.resolve() : untilMarked;
}

/** From now on the window is the user's. */
export function markAgentWindowShown(): void {
  shown = true;
  mark();
}
