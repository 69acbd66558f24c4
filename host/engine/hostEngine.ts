import { join } from 'node:path';
import type { EngineStatus } from '../../common/bridge/bridgeTypes';
import { type EngineHandshake, EngineService, type SharedChange, type StatusDetail } from '../engineSidecar';
import type { Connection } from './connection';
import { engineServiceHome, sidecarStart } from './engineConfig';
import { findEngine } from './engineProgram';
import { createEngineStatus, type EngineStatusBoard } from './engineStatus';
import type { EngineRun } from './engineTypes';

const SESSION_SLOT = 'zorvik.session';

/** What the rest of the host does with news from the engine service; what is absent takes no part. */
export interface EngineNeighbours {
  push(channel: string): void;
  /** Forgets what was known of the shared session, so that it is read afresh. */
  resetSession?(): void;
  /** A shared slot changed: tells the pages when that changed the account. */
  accountChanged?(change: SharedChange): Promise<void>;
  /** Whether a change is one of the list of AI apps. */
  concernsAgents?(change: SharedChange): boolean;
  /** The tools offered to AI apps, which travel on the same connection. */
  tools?: {
    connected(connection: Connection, handshake: EngineHandshake): void;
    notified(connection: Connection, method: string, params: Record<string, unknown>): void;
    closed(connection: Connection): void;
  };
}

export interface HostEngine {
  service: EngineService;
  board: EngineStatusBoard;
}

/** The host's one handle of the engine service, with its status; it connects when first asked to. */
export function createHostEngine(run: EngineRun, neighbours: EngineNeighbours): HostEngine {
  const { log } = run;
  const { tools } = neighbours;
  const board = createEngineStatus(neighbours.push);
  const accountChanged = (change: SharedChange) => void neighbours.accountChanged?.(change).catch(() => {});

  const onStatus = (status: EngineStatus, { message, engine }: StatusDetail) => {
    if (status === 'down') board.setFailure({ kind: 'other', message: message ?? null });
    if (status === 'ready') {
      board.setFailure(null);
      // The session may have changed while no service ran.
      neighbours.resetSession?.();
      accountChanged({ name: SESSION_SLOT, version: -1 });
      logVersion(service, engine, log);
    }
    board.setEngineStatus(status);
  };

  const service = new EngineService({
    home: engineServiceHome(run),
    working: join(run.userData, 'engine'),
    program: () => findEngine(run),
    startValues: () => sidecarStart(run),
    development: !run.packaged,
    clientVersion: run.appVersion,
    launcher: run.launcher,
    log,
    onStatus,
    onShared: (change) => {
      if (neighbours.concernsAgents?.(change)) neighbours.push('aiApps:changed');
      else accountChanged(change);
    },
    onConnected: (connection, handshake) => tools?.connected(connection, handshake),
    onNotification: (connection, method, params) => tools?.notified(connection, method, params),
    onClosed: (connection) => tools?.closed(connection),
  });
  return { service, board };
}

function logVersion(service: EngineService, engine: string | undefined, log: (line: string) => void): void {
  service.request('version').promise.then(
    (answer) => {
      const { coreBuild = '?', java = '?', threads = '?' } = answer as Record<string, unknown>;
      log(`[engine] live build — core ${coreBuild} · engine ${engine} · java ${java} · ${threads} threads`);
    },
    () => {},
  );
}
