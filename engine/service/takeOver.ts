import { connect } from 'node:net';
import { SidecarError } from '../../common/protocol/errorCodes';
import { frameMessage, MessageReader } from '../../common/protocol/framing';
import { readDescriptor } from './descriptor';
import type { Slot } from './sharedSlots';

const CONNECT_MS = 3000;
const ANSWER_MS = 10_000;

/** Whether something accepts connections there. */
export function answers(pipe: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(pipe);
    const settle = (accepted: boolean) => {
      socket.destroy();
      resolve(accepted);
    };
    socket.setTimeout(CONNECT_MS, () => settle(false));
    socket.on('connect', () => settle(true));
    socket.on('error', () => settle(false));
  });
}

/**
 * Asks the running service to hand over to this one, and gives the shared slots that only it had. One that does not
 * answer is ended. Undefined when none runs.
 */
export async function takeOver(
  home: string,
  engine: string,
  answerMs = ANSWER_MS,
): Promise<Slot[] | undefined> {
  const running = readDescriptor(home);
  if (!running || !(await answers(running.pipe))) return undefined;
  const slots = await askToHandOver(running.pipe, engine, answerMs);
  if (slots) return slots;
  if (running.pid > 1 && running.pid !== process.pid) endProcess(running.pid);
  return [];
}

/** Undefined when it does not answer in time; fails when it refuses. */
function askToHandOver(pipe: string, engine: string, answerMs: number): Promise<Slot[] | undefined> {
  return new Promise((resolve, reject) => {
    const socket = connect(pipe);
    const timer = setTimeout(() => settle(undefined), answerMs);
    const settle = (slots: Slot[] | undefined) => {
      clearTimeout(timer);
      socket.destroy();
      resolve(slots);
    };
    const reader = new MessageReader({
      onMessage(message) {
        const { id, result, error } = message as {
          id?: number;
          result?: { slots: Slot[] };
          error?: SidecarError;
        };
        if (id !== 1) return;
        if (error) reject(new SidecarError(error.message, error.code));
        settle(result?.slots ?? []);
      },
      onUnreadable: () => settle([]),
      onOversize: () => settle([]),
      onBadHeader: () => settle(undefined),
    });
    socket.on('data', (chunk) => reader.push(chunk));
    socket.on('error', () => settle(undefined));
    socket.on('close', () => settle(undefined));
    socket.write(frameMessage({ jsonrpc: '2.0', id: 1, method: 'service.handOver', params: { engine } }));
  });
}

function endProcess(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has ended by itself meanwhile.
  }
}
