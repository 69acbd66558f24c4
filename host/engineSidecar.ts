import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { EngineStatus } from '../common/bridge/bridgeTypes';
import {
  ENGINE_REPLACED,
  PROTOCOL_UNSUPPORTED,
  REQUEST_CANCELLED,
  SidecarError,
} from '../common/protocol/errorCodes';
import { Connection, type PendingReply } from './engine/connection';
import { isBuiltIn, runningBuild, shouldReplace } from './engine/engineBuild';
import type { EngineProgram } from './engine/engineTypes';
import { startService } from './engine/serviceStart';
import type { SidecarStart } from './sidecarStart';

const SIDECAR_PROTOCOL = '0.27';

const TIMES = {
  /** For a started service to say that it serves, or a running one to greet. */
  start: 60_000,
  /** The same when the running service must hand over first; also how long a call is tried again meanwhile. */
  replace: 150_000,
  /** Between two tries during a handover. */
  retry: 500,
  /** Between two looks for a service that another app is starting. */
  look: 250,
};

export interface EngineHandshake {
  /** The engine's name, ending in its build in brackets. */
  engine: string;
  protocol: string;
  pid: number;
}

export interface EngineLink {
  connection: Connection;
  handshake: EngineHandshake;
}

/** Where the running service serves, as it wrote it into its folder. */
interface Descriptor {
  pipe: string;
  started?: string;
}

/** A shared slot of the engine service was written. */
export interface SharedChange {
  name: string;
  version: number;
}

export type StatusDetail = Partial<EngineHandshake> & { message?: string; kind?: 'other' };

export interface EngineServiceOptions {
  /** The engine service's own folder, shared by all its clients. */
  home: string;
  /** The folder that a service started here works in. */
  working: string;
  /** This app's engine as it is now; fails with a sentence when there is none. */
  program(): Promise<EngineProgram>;
  startValues(): Promise<SidecarStart>;
  development: boolean;
  clientVersion: string;
  /** The launcher program to start the service through, where the system needs one. */
  launcher?: string | null;
  log(line: string): void;
  onStatus(status: EngineStatus, detail: StatusDetail): void;
  onShared(change: SharedChange): void;
  onConnected(connection: Connection, handshake: EngineHandshake): void;
  onNotification(connection: Connection, method: string, params: Record<string, unknown>): void;
  onClosed(connection: Connection): void;
  times?: Partial<typeof TIMES>;
}

export interface EngineCall {
  promise: Promise<unknown>;
  cancel(): void;
}

/**
 * The host's one view of the engine service, which all apps of this user share: finds the running
 * one or starts it, keeps one connection to it, and follows it when a newer one takes its place.
 */
export class EngineService {
  private current: EngineLink | null = null;
  private connecting: Promise<EngineLink> | null = null;
  private everConnected = false;
  /** The engine that failed to take over: it is not tried again during this run. */
  private notUpgrading: string | undefined;
  private readonly times: typeof TIMES;

  constructor(private readonly options: EngineServiceOptions) {
    this.times = { ...TIMES, ...options.times };
  }

  async connect(): Promise<EngineLink> {
    const { current } = this;
    return current?.connection.isOpen && current.connection.replacedBy === null ? current : this.open(false);
  }

  /** Starts this app's engine in the running one's place. */
  async replace(): Promise<EngineLink> {
    const running = this.current?.handshake.engine;
    if (running && !isBuiltIn(running) && (await this.options.program()).builtIn) {
      throw new SidecarError(
        'The running engine service belongs to another app. It restarts once every app that uses it has been closed.',
      );
    }
    const { current } = this;
    this.current = null;
    current?.connection.close();
    return this.open(true);
  }

  /** Calls a method, again on the next connection when the service hands over meanwhile. */
  call(method: string, params: object = {}, onProgress?: (value: unknown) => void): EngineCall {
    let cancelled = false;
    let sent: { connection: Connection; reply: PendingReply } | undefined;
    const run = async () => {
      const deadline = Date.now() + this.times.replace;
      for (;;) {
        const { connection } = await this.connect();
        if (cancelled) throw new SidecarError('Request cancelled', REQUEST_CANCELLED);
        const reply = connection.request(method, params, onProgress);
        sent = { connection, reply };
        try {
          return await reply;
        } catch (error) {
          const handover = codeOf(error) === ENGINE_REPLACED || connection.replacedBy !== null;
          if (!handover || cancelled || Date.now() > deadline) throw error;
          await pause(this.times.retry);
        }
      }
    };
    const cancel = () => {
      cancelled = true;
      if (sent?.connection.isOpen) sent.connection.cancel(sent.reply.id);
    };
    return { promise: run(), cancel };
  }

  /** Calls an engine route, named without its common prefix. */
  request(route: string, params?: object, onProgress?: (value: unknown) => void): EngineCall {
    return this.call(`public/v1/${route}`, params, onProgress);
  }

  private descriptorPath(): string {
    return join(this.options.home, 'sidecar.json');
  }

  /** One connection is made at a time; whoever asks meanwhile gets the same. */
  private open(replace: boolean): Promise<EngineLink> {
    this.connecting ??= this.makeCurrent(replace);
    return this.connecting;
  }

  private async makeCurrent(replace: boolean): Promise<EngineLink> {
    const { onStatus, onConnected } = this.options;
    onStatus(this.everConnected ? 'restarting' : 'starting', {});
    let link: EngineLink;
    try {
      link = await this.establish(replace);
    } catch (error) {
      this.connecting = null;
      onStatus('down', { message: (error as Error).message, kind: 'other' });
      throw error;
    }
    this.current = link;
    this.connecting = null;
    this.everConnected = true;
    const { engine, protocol, pid } = link.handshake;
    onStatus('ready', { engine, protocol, pid });
    onConnected(link.connection, link.handshake);
    link.connection.closed.then(() => this.onClosed(link));
    return link;
  }

  private onClosed(link: EngineLink): void {
    this.options.onClosed(link.connection);
    if (this.current !== link) return;
    this.current = null;
    this.options.log('[engine] the connection to the engine service closed');
    // A failure shows in the status. A replaced service is followed by the next request.
    if (link.connection.replacedBy === null) this.connect().catch(() => {});
  }

  private async establish(replace: boolean): Promise<EngineLink> {
    const { log } = this.options;
    const deadline = Date.now() + this.times.replace;
    let upgrading = false;
    let hasMetEnding = false;
    for (;;) {
      const found = replace ? null : await this.fromDescriptor();
      let connection: Connection;
      try {
        connection = found?.connection ?? (await this.start(replace));
      } catch (error) {
        if (!upgrading) throw error;
        const { message } = error as Error;
        log(
          `[engine] this app's engine could not take over (${message}); staying on the running engine service`,
        );
        this.notUpgrading = (await this.ownEngine())?.file;
        upgrading = replace = false;
        continue;
      }
      this.listen(connection);
      try {
        const handshake = await this.shakeHands(connection);
        const how = found ? 'found running' : replace ? 'started in place of the running one' : 'started';
        const { engine, protocol, pid } = handshake;
        log(`[engine] engine service ${how}: engine ${engine}, protocol ${protocol}, pid ${pid}`);
        if (!found || !(await this.shouldUpgrade(handshake, found.descriptor)))
          return { connection, handshake };
        connection.close();
        replace = upgrading = true;
      } catch (error) {
        // A service that was killed may still let clients in for a moment.
        const isEnding: boolean = !!found && connection.wasDropped && !hasMetEnding;
        hasMetEnding ||= isEnding;
        connection.close();
        if (!(error instanceof SidecarError) || Date.now() > deadline) throw error;
        if (error.code === PROTOCOL_UNSUPPORTED && fitOf(error) === 'SIDECAR_TOO_OLD' && !replace) {
          log(`[engine] ${error.message} Starting this modeller's engine in its place.`);
          replace = true;
        } else if (error.code === ENGINE_REPLACED || isEnding) {
          replace = false;
          await pause(this.times.retry);
        } else {
          throw error;
        }
      }
    }
  }

  private listen(connection: Connection): void {
    const { log, onShared, onNotification } = this.options;
    connection.onNotification = (method, params) => {
      if (method === '$/engineReplaced') {
        connection.replacedBy = typeof params.engine === 'string' ? params.engine : 'a newer engine';
        log(`[engine] the engine service is being replaced by ${connection.replacedBy}`);
      } else if (method === '$/sharedChanged') {
        onShared(params as unknown as SharedChange);
      } else {
        onNotification(connection, method, params);
      }
    };
  }

  /** A service that accepts connections but never greets would otherwise hold every request for ever. */
  private async shakeHands(connection: Connection): Promise<EngineHandshake> {
    const client = { name: 'Vedodive', version: this.options.clientVersion, pid: process.pid };
    const timer = setTimeout(
      () => connection.abandon('The engine service does not answer'),
      this.times.start,
    );
    try {
      return (await connection.request('handshake', {
        protocol: SIDECAR_PROTOCOL,
        client,
      })) as EngineHandshake;
    } finally {
      clearTimeout(timer);
    }
  }

  /** Only the first connection of a run takes over, so that two apps never replace each other's engine in turn. */
  private async shouldUpgrade({ engine }: EngineHandshake, { started }: Descriptor): Promise<boolean> {
    const own = this.everConnected ? null : await this.ownEngine();
    if (!own || own.file === this.notUpgrading) return false;
    if (!shouldReplace({ engine, started }, own, this.options.development)) return false;
    const build = runningBuild(engine);
    const running = `the running engine (${build}, started ${started})`;
    const difference =
      build === own.build
        ? `is older than this app's ${own.file}, rebuilt since`
        : `is not this app's ${own.file} (${own.build})`;
    this.options.log(`[engine] ${running} ${difference}: starting this app's engine in its place`);
    return true;
  }

  private ownEngine(): Promise<EngineProgram | null> {
    return this.options.program().catch(() => null);
  }

  private async start(replace: boolean): Promise<Connection> {
    const { home, working, launcher = null, log, program, startValues } = this.options;
    return startService({
      program: await program(),
      values: await startValues(),
      home,
      working,
      replace,
      launcher,
      timeout: replace ? this.times.replace : this.times.start,
      log,
      awaitDescriptor: () => this.awaitDescriptor(),
    });
  }

  /** The running service; none when it left no address or nothing answers there any more. */
  private async fromDescriptor(): Promise<{ connection: Connection; descriptor: Descriptor } | null> {
    try {
      const descriptor: Descriptor = JSON.parse(await readFile(this.descriptorPath(), 'utf8'));
      return { connection: await Connection.open(descriptor.pipe), descriptor };
    } catch {
      return null;
    }
  }

  private async awaitDescriptor(): Promise<Connection> {
    const deadline = Date.now() + this.times.start;
    while (Date.now() < deadline) {
      const found = await this.fromDescriptor();
      if (found) return found.connection;
      await pause(this.times.look);
    }
    throw new SidecarError('The engine service another app started did not come up');
  }
}

function codeOf(error: unknown): number | undefined {
  return error instanceof SidecarError ? error.code : undefined;
}

function fitOf({ data }: SidecarError): unknown {
  return (data as { fit?: unknown } | undefined)?.fit;
}
