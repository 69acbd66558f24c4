import type { Model } from '../../../common/document/documentTypes';
import { networkNeedsCalc } from '../cases/caseCalcStatus';
import { downstreamNetworks } from '../networks/networkOrder';
import type { StoreTools } from './storeActions';
import { caseById, networkById } from './storeModelHelpers';

export interface ModificationLine {
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** Network id → why it needs calculating, the newest line last. */
export type ModificationLog = Record<string, ModificationLine[]>;

/** A network's id and what the user is told of it. */
export type LogLine = [networkId: string, text: string];

const MOST_LINES = 25;

export function appendModLog(log: ModificationLog, lines: LogLine[]): ModificationLog {
  if (!lines.length) return log;
  const at = Date.now();
  const changed = { ...log };
  for (const [networkId, text] of lines)
    changed[networkId] = [...(changed[networkId] ?? []), { text, at }].slice(-MOST_LINES);
  return changed;
}

/** The text for the network, and a line for each network it feeds. */
export function modLogLinesFor(model: Model, networkId: string, text: string): LogLine[] {
  return [[networkId, text], ...upstreamChangeLines(model, networkId)];
}

export function upstreamChangeLines(model: Model, networkId: string): LogLine[] {
  const text = `Upstream change in ${networkById(model, networkId)?.name || networkId}`;
  return downstreamNetworks(model, networkId).map((id) => [id, text]);
}

export interface ModificationLogActions {
  /** Drops the lines of networks that no longer need calculating in the active case. */
  pruneModLog(): void;
}

export function modificationLogActions({ get, guardedUpdate }: StoreTools): ModificationLogActions {
  return {
    pruneModLog() {
      const { model, modLog, activeCaseId } = get();
      const active = caseById(model, activeCaseId);
      const lines = Object.entries(modLog);
      const kept = lines.filter(([networkId]) => {
        const network = networkById(model, networkId);
        return network && networkNeedsCalc(network, active);
      });
      if (kept.length !== lines.length) guardedUpdate({ modLog: Object.fromEntries(kept) });
    },
  };
}
