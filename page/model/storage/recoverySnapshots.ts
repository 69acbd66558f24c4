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

const PREFIX = 'recovery/';

/** Replaces the model's last snapshot. */
export async function writeRecoverySnapshot(snapshot: RecoverySnapshot): Promise<void> {
  await appStorage.set(PREFIX + modelKeyPart(snapshot.modelKey), JSON.stringify(snapshot));
}

export async function deleteRecoverySnapshot(modelId: string): Promise<void> {
  await appStorage.delete(PREFIX + modelKeyPart(modelId));
}

/** All that can be read, the newest first. */
export async function listRecoverySnapshots(): Promise<RecoverySnapshot[]> {
  const texts = await Promise.all((await appStorage.list(PREFIX)).map((key) => appStorage.get(key)));
  return texts.flatMap((text) => readSnapshot(text) ?? []).sort((a, b) => b.at - a.at);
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
