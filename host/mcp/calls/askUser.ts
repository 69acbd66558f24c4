import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { desktopEnvironment } from '../caller/desktopEnvironment';
import type { ToolOwner } from '../toolManifests';

export interface UserQuestion {
  title: string;
  message: string;
  detail: string;
}

export type QuestionAnswer = 'later' | 'refuse' | 'allow';

/** Has the modeller ask in a small window of its own; the modeller itself need not run. */
export async function askUser(
  question: UserQuestion,
  { launch }: ToolOwner,
  signal: AbortSignal,
): Promise<QuestionAnswer> {
  const args = launch.args.map((arg) => (arg === '--mcp' ? '--mcp-question' : arg));
  const env = await desktopEnvironment();
  const asking = spawn(launch.command, args, { env, stdio: ['pipe', 'pipe', 'inherit'], windowsHide: true });
  const failed = new Promise<never>((_, reject) => asking.on('error', reject));
  asking.stdin.on('error', () => {});
  asking.stdin.write(`${JSON.stringify(question)}\n`);
  // The window closes when its input ends, thus also when this process does.
  signal.addEventListener('abort', () => asking.stdin.end());
  const printed = await Promise.race([text(asking.stdout), failed]);
  const { answer } = JSON.parse(printed || '{}');
  if (!['later', 'refuse', 'allow'].includes(answer)) throw new Error('No window could be opened.');
  return answer;
}
