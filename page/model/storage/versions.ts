import type { Model } from '../../../common/document/documentTypes';
import { withoutDerivedDbnViews } from '../dynamic/derivedViews';
import { ownCases, withoutGeneratedNetworks } from '../networks/ownedNetworks';
import { appStorage, modelKeyPart, PART_LENGTH } from './keyValueStore';

export interface ModelCounts {
  networks: number;
  nodes: number;
  cases: number;
}

/** An earlier state of a model; its text is kept beside the list. */
export interface VersionRecord {
  id: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** Absent for a version that was not saved by hand. */
  note?: string;
  author?: string;
  /** Digest of the text. */
  hash?: string;
  counts?: ModelCounts;
}

/** Of what a file holds, without what analyses made for themselves. */
export function modelCounts(model: Model): ModelCounts {
  const { networks } = withoutGeneratedNetworks(withoutDerivedDbnViews(model));
  const nodes = networks.reduce((sum, network) => sum + network.nodes.length, 0);
  return { networks: networks.length, nodes, cases: ownCases(model).length };
}

/** The model's versions, the newest first. */
export async function readVersionIndex(modelId: string): Promise<VersionRecord[]> {
  return (await storedIndex(modelId)).sort((a, b) => b.at - a.at);
}

export async function readVersionText(modelId: string, versionId: string): Promise<string | null> {
  return appStorage.get(textKey(modelId, versionId));
}

/** The text comes in slices; those of a long one cross to the store one by one. */
export function writeVersion(modelId: string, record: VersionRecord, slices: string[]): Promise<void> {
  return oneAfterAnother(modelId, async () => {
    const key = textKey(modelId, record.id);
    const isLong = slices.reduce((sum, { length }) => sum + length, 0) > PART_LENGTH;
    await (isLong ? appStorage.setInParts(key, slices) : appStorage.set(key, slices.join('')));
    await storeIndex(modelId, [record, ...(await storedIndex(modelId))]);
  });
}

export function removeVersion(modelId: string, versionId: string): Promise<void> {
  return oneAfterAnother(modelId, async () => {
    await appStorage.delete(textKey(modelId, versionId));
    const index = await storedIndex(modelId);
    await storeIndex(
      modelId,
      index.filter(({ id }) => id !== versionId),
    );
  });
}

const indexKey = (modelId: string) => `versions/${modelKeyPart(modelId)}/index`;
const textKey = (modelId: string, versionId: string) =>
  `versions/${modelKeyPart(modelId)}/${modelKeyPart(versionId)}`;

async function storedIndex(modelId: string): Promise<VersionRecord[]> {
  const text = await appStorage.get(indexKey(modelId));
  try {
    const index: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(index) ? index.filter((record) => typeof record?.id === 'string') : [];
  } catch {
    return [];
  }
}

async function storeIndex(modelId: string, index: VersionRecord[]) {
  await appStorage.set(indexKey(modelId), JSON.stringify(index));
}

const running = new Map<string, Promise<void>>();

/** Each change writes the whole list anew, so two at once would lose an entry. */
function oneAfterAnother(modelId: string, change: () => Promise<void>): Promise<void> {
  const changed = (running.get(modelId) ?? Promise.resolve()).then(change);
  running.set(
    modelId,
    changed.catch(() => {}),
  );
  return changed;
}
