import type { Model } from '../../../common/document/documentTypes';
import type { Draft } from '../store/drafts';
import type { WaitingEntry } from '../store/waitingEntries';
import { appStorage, modelKeyPart, PART_LENGTH } from './keyValueStore';
import type { ModelCounts } from './versions';

/** Unsaved work of one model. */
export interface RecoverySnapshot {
  /** The model's id. */
  modelKey: string;
  /** Null for a model that was never saved. */
  fileName: string | null;
  /** Milliseconds since the epoch. */
  at: number;
  /** The text of a model file. */
  contents: string;
  counts: ModelCounts;
  /** What was typed and is not in the model yet. */
  drafts?: Draft[];
  waitingEntries?: WaitingEntry[];
}

/** A snapshot as it is stored. */
export interface StoredSnapshot extends RecoverySnapshot {
  key: string;
}

const PREFIX = 'recovery/';

/** Two windows may have the same model open, each with changes of its own. */
export function recoveryKey(modelId: string): string {
  const run = typeof window === 'undefined' ? undefined : window.desktop?.run;
  return PREFIX + modelKeyPart(modelId) + (run ? `~${run}` : '');
}

/** Replaces the model's last snapshot of this window. */
export async function writeRecoverySnapshot(snapshot: RecoverySnapshot): Promise<void> {
  await appStorage.set(recoveryKey(snapshot.modelKey), JSON.stringify(snapshot));
}

/**
 * The same for contents that come in slices. Those of a large model cross to the store one by one, since the page
 * would stand still while they do so at once. The signal ends that, and the last snapshot stays.
 */
export async function writeSlicedSnapshot(
  { contents, ...snapshot }: Omit<RecoverySnapshot, 'contents'> & { contents: readonly string[] },
  signal?: AbortSignal,
): Promise<void> {
  signal?.throwIfAborted();
  if (contents.reduce((sum, { length }) => sum + length, 0) < PART_LENGTH)
    return writeRecoverySnapshot({ ...snapshot, contents: contents.join('') });
  await appStorage.setInParts(recoveryKey(snapshot.modelKey), snapshotParts(snapshot, contents), signal);
}

/** The text of the whole record. */
function* snapshotParts(snapshot: Omit<RecoverySnapshot, 'contents'>, contents: readonly string[]) {
  yield `${JSON.stringify(snapshot).slice(0, -1)},"contents":"`;
  let rest = '';
  for (const slice of contents) {
    rest += slice;
    if (rest.length < PART_LENGTH) continue;
    for (let from = 0; from < rest.length; from += PART_LENGTH)
      yield JSON.stringify(rest.slice(from, from + PART_LENGTH)).slice(1, -1);
    rest = '';
  }
  yield JSON.stringify(rest).slice(1, -1);
  yield '"}';
}

export async function deleteRecoverySnapshot(modelId: string): Promise<void> {
  await appStorage.delete(recoveryKey(modelId));
}

/** All that can be read, the newest first; not those of other windows that are open. */
export async function listRecoverySnapshots(): Promise<StoredSnapshot[]> {
  const keys = await appStorage.list(PREFIX);
  const found = await Promise.all(
    keys.map(async (key) => {
      const snapshot = readSnapshot(await appStorage.get(key));
      return snapshot ? [{ ...snapshot, key }] : [];
    }),
  );
  return found.flat().sort((a, b) => b.at - a.at);
}

/** The model without calculated results, for snapshots and versions. */
export function stripResultsForSnapshot(model: Model): Model {
  return {
    ...model,
    networks: model.networks.map(({ dbnResult, dbnCaseResults, ...network }) => network),
    dataSets: model.dataSets.map(({ arcStrengths, ...each }) => ({ ...each, results: [] })),
  };
}

/** Only what the user has put into the model: calculating leaves more than figures in a case. */
export function withoutResults(model: Model): Model {
  const { runHistory, ...rest } = stripResultsForSnapshot(model);
  const networks = rest.networks.map((network) => ({
    ...network,
    nodes: network.nodes.map(({ currentBounds, ...node }) => node),
  }));
  const dataSets = rest.dataSets.map(({ id, observations, interventions = [], displayable, derivedFor }) => ({
    id,
    observations,
    interventions,
    displayable,
    derivedFor,
    results: [],
  }));
  const analyses = rest.analyses?.map(({ engine, computedAt, provenance, data, ...analysis }) => analysis);
  return { ...rest, networks, dataSets, ...(analyses && { analyses }) };
}

function readSnapshot(text: string | null): RecoverySnapshot | null {
  try {
    const snapshot = JSON.parse(text ?? 'null');
    return typeof snapshot?.contents === 'string' ? snapshot : null;
  } catch {
    return null;
  }
}
