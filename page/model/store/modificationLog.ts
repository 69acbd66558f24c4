import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { networkNeedsCalc } from '../cases/caseCalcStatus';
import { caseById, networkById } from '../document/modelLookUps';
import { downstreamNetworks } from '../networks/networkOrder';
import type { StoreTools } from './storeActions';

interface ModificationLine {
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** Network id → why it needs calculating, the newest line last. */
export type ModificationLog = Record<string, ModificationLine[]>;

/** A network's id and what the user is told of it. */
type LogLine = [networkId: string, text: string];

const MOST_LINES = 25;

export function appendModLog(log: ModificationLog, lines: LogLine[]): ModificationLog {
  if (!lines.length) return log;
  const at = Date.now();
  const changed = { ...log };
  for (const [networkId, text] of lines)
    changed[networkId] = [...(entryOf(changed, networkId) ?? []), { text, at }].slice(-MOST_LINES);
  return changed;
}

/** The network edited, or null for a setting of them all, and what was done. */
export type Change = [networkId: string | null, text: string];

/** What the user is told of every network whose figures the changes have spoiled. */
export function changeLines(
  model: Model,
  spoiled: ReadonlySet<string>,
  changes: readonly Change[],
): LogLine[] {
  const edited = changes.flatMap(([id]) => id ?? []);
  const below = new Map(edited.map((id) => [id, new Set(downstreamNetworks(model, id))]));
  return [...spoiled].flatMap((id): LogLine[] => {
    const own = changes.filter(([named]) => named === id || named === null);
    if (own.length) return own.map(([, text]) => [id, text]);
    const above = edited.find((each) => below.get(each)!.has(id));
    const source = above ?? edited[0];
    const name = networkById(model, source)?.name || source;
    return [[id, `${above ? 'Upstream change' : 'Change'} in ${name}`]];
  });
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
