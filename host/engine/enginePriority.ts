import { constants, setPriority } from 'node:os';

export type EnginePriority = 'below-normal' | 'normal';

/**
 * Lets the machine stay responsive while the engine service calculates. Not idle priority:
 * a virus scanner in the background could then hold a calculation up for minutes.
 */
export function applyEnginePriority(
  pid: number | undefined,
  choice: EnginePriority,
  log: (line: string) => void,
): void {
  if (pid === undefined || choice === 'normal') return;
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
    log(`[engine] engine process ${pid} runs at below-normal priority`);
  } catch (error) {
    log(
      `[engine] could not lower engine process ${pid} to below-normal priority: ${(error as Error).message}`,
    );
  }
}
