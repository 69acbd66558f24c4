import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelAttempt } from '../../common/bridge/assistantTypes';

interface TurnLine {
  /** ISO 8601 time. */
  at: string;
  requested: string;
  attempts: ModelAttempt[];
}

const LOG_MAX_BYTES = 1_048_576;

/** Adds a line to the log of turns; one older log is kept. A log that cannot be written stops nothing. */
export function logTurn(folder: string, line: TurnLine): void {
  const logs = join(folder, 'logs');
  const file = join(logs, 'llm-turns.jsonl');
  try {
    mkdirSync(logs, { recursive: true });
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size > LOG_MAX_BYTES) renameSync(file, `${file}.old`);
    appendFileSync(file, `${JSON.stringify(line)}\n`);
  } catch {
    // The turn itself went well or badly without it.
  }
}
