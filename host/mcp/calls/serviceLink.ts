import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { ENGINE_REPLACED, type SidecarError } from '../../../common/protocol/errorCodes';
import { sharedSlotFile } from '../../../common/protocol/sharedSlotFile';
import { Connection } from '../../engine/connection';

const PROTOCOL = '0.27';
const GREETING_MS = 10_000;
/** A connected client keeps the service running, and AI apps run this program all day. */
const STAY_MS = 10_000;
/** How long a newer service may take to replace the one that runs. */
const REPLACE_MS = 30_000;
const RETRY_MS = 250;

export class ServiceMissing extends Error {}

interface ServiceCall {
  signal?: AbortSignal;
  onProgress?: (value: unknown) => void;
  /** A call that changes something may have been carried out when its answer got lost: it is never sent twice. */
  once?: boolean;
}

/** The engine service, through which calls reach the modeller: found when needed, never started. */
export class ServiceLink {
  private connection: Promise<Connection> | undefined;
  private calls = 0;
  private leaving: NodeJS.Timeout | undefined;

  constructor(
    private readonly home: string,
    private readonly version: string,
  ) {}

  async call(
    method: string,
    params: object,
    { signal, onProgress, once }: ServiceCall = {},
  ): Promise<unknown> {
    this.calls++;
    clearTimeout(this.leaving);
    try {
      let replaced = false;
      for (const deadline = Date.now() + REPLACE_MS; ; await pause(RETRY_MS)) {
        try {
          const connection = await this.connect();
          signal?.throwIfAborted();
          const reply = connection.request(method, params, onProgress);
          const cancel = () => connection.cancel(reply.id);
          signal?.addEventListener('abort', cancel);
          try {
            return await reply;
          } finally {
            signal?.removeEventListener('abort', cancel);
            replaced ||= connection.replacedBy !== null;
          }
        } catch (error) {
          replaced ||= (error as SidecarError).code === ENGINE_REPLACED;
          if (!replaced || once || signal?.aborted || Date.now() > deadline) throw error;
        }
      }
    } finally {
      this.calls--;
      if (this.calls === 0) this.leaving = setTimeout(() => this.leave(), STAY_MS).unref();
    }
  }

  /** A text that the service keeps for all programs of the user, as it was left when no service runs. */
  async stored(name: string): Promise<{ value?: string }> {
    try {
      return JSON.parse(await readFile(sharedSlotFile(this.home, name), 'utf8'));
    } catch {
      return {};
    }
  }

  /** Whether a service runs that calls can reach. */
  async isRunning(): Promise<boolean> {
    try {
      await this.connect();
      return true;
    } catch (error) {
      if (error instanceof ServiceMissing) return false;
      throw error;
    }
  }

  /** One connection for all calls, until it ends or a newer service takes over. */
  private connect(): Promise<Connection> {
    if (this.connection) return this.connection;
    const forget = () => {
      if (this.connection === opening) this.connection = undefined;
    };
    const opening = this.open(forget);
    opening.then(({ closed }) => closed.then(forget), forget);
    this.connection = opening;
    return opening;
  }

  private async open(onReplaced: () => void): Promise<Connection> {
    const connection = await this.find();
    connection.onNotification = (method, { engine }) => {
      if (method !== '$/engineReplaced') return;
      connection.replacedBy = String(engine);
      onReplaced();
    };
    const late = setTimeout(() => connection.abandon('The engine service does not answer.'), GREETING_MS);
    const client = { name: 'MCP', version: this.version, pid: process.pid };
    try {
      await connection.request('handshake', { protocol: PROTOCOL, client });
      return connection;
    } catch (error) {
      connection.close();
      throw error;
    } finally {
      clearTimeout(late);
    }
  }

  private async find(): Promise<Connection> {
    try {
      const { pipe } = JSON.parse(await readFile(join(this.home, 'sidecar.json'), 'utf8'));
      return await Connection.open(pipe);
    } catch {
      throw new ServiceMissing('The engine service does not run.');
    }
  }

  private leave() {
    this.connection?.then((connection) => connection.close()).catch(() => {});
    this.connection = undefined;
  }
}
