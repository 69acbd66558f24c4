import type { Packet } from './sharedColumns';

/** So many stay however short memory is, as calculations may be reading them, and no more of one model. */
const DOCUMENTS_KEPT = 8;
/** Share of the memory limit above which values marked `spare` go, and documents too; the longest unused first. */
const SPARE_SHARE = 0.6;

interface StoredDocument {
  token: string;
  modelId: string;
  /** UTF-8 JSON text in shared memory, which workers parse for themselves. */
  text: Uint8Array<SharedArrayBuffer>;
}

interface StoredValue {
  packet: Packet;
  spare: boolean;
  /** Grows with each use. */
  used: number;
}

/** The service's memory between requests: documents by token, and the values calculated from them by model id. */
export interface HeldStore {
  keepDocument(document: StoredDocument): void;
  document(token: string): StoredDocument | undefined;
  put(modelId: string, key: string, packet: Packet, spare: boolean): void;
  get(modelId: string, key: string): Packet | undefined;
  remove(modelId: string, key: string): void;
  keys(modelId: string): string[];
  /** What documents and values take together. */
  bytes(): number;
}

export function createHeldStore(memoryLimit: number): HeldStore {
  /** The longest unused first. */
  const documents = new Map<string, StoredDocument>();
  const models = new Map<string, Map<string, StoredValue>>();
  let uses = 0;

  const touch = (document: StoredDocument) => {
    documents.delete(document.token);
    documents.set(document.token, document);
  };

  const bytes = () => [...documents.values()].reduce((sum, { text }) => sum + text.length, heldBytes(models));

  const dropSpare = () => {
    const spare = [...models.values()].flatMap((values) =>
      [...values].filter(([, value]) => value.spare).map(([key, value]) => ({ values, key, value })),
    );
    spare.sort((a, b) => a.value.used - b.value.used);
    // The newest stays, whatever its size: it has just been calculated to be read.
    while (spare.length > 1 && heldBytes(models) > SPARE_SHARE * memoryLimit) {
      const { values, key } = spare.shift()!;
      values.delete(key);
    }
  };

  return {
    keepDocument(document) {
      touch(documents.get(document.token) ?? document);
      // Each edit makes another one, and nobody asks for those long past.
      const edits = [...documents.values()].filter(({ modelId }) => modelId === document.modelId);
      if (edits.length > DOCUMENTS_KEPT) documents.delete(edits[0].token);
      while (documents.size > DOCUMENTS_KEPT && bytes() > SPARE_SHARE * memoryLimit) {
        const [oldest] = documents.values();
        documents.delete(oldest.token);
        if (![...documents.values()].some(({ modelId }) => modelId === oldest.modelId)) {
          models.delete(oldest.modelId);
        }
      }
    },

    document(token) {
      const document = documents.get(token);
      if (document) touch(document);
      return document;
    },

    put(modelId, key, packet, spare) {
      const values = models.get(modelId) ?? new Map<string, StoredValue>();
      models.set(modelId, values.set(key, { packet, spare, used: ++uses }));
      if (spare) dropSpare();
    },

    get(modelId, key) {
      const value = models.get(modelId)?.get(key);
      if (value) value.used = ++uses;
      return value?.packet;
    },

    remove: (modelId, key) => void models.get(modelId)?.delete(key),
    keys: (modelId) => [...(models.get(modelId)?.keys() ?? [])],
    bytes,
  };
}

/** Columns that several values share count once. */
function heldBytes(models: Map<string, Map<string, StoredValue>>): number {
  const columns = new Set<SharedArrayBuffer>();
  let bytes = 0;
  for (const values of models.values()) {
    for (const { packet } of values.values()) {
      bytes += packet.bytes.length;
      for (const column of packet.columns) columns.add(column);
    }
  }
  for (const column of columns) bytes += column.byteLength;
  return bytes;
}
