import type { Model } from '../../../common/document/documentTypes';
import { appStorage, modelKeyPart } from './keyValueStore';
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

function readSnapshot(text: string | null): RecoverySnapshot | null {
  try {
    const snapshot = JSON.parse(text ?? 'null');
    return typeof snapshot?.contents === 'string' ? snapshot : null;
  } catch {
    return null;
  }
}
