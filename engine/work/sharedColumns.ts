import { Deserializer, Serializer } from 'node:v8';

/** A column of draws or figures in shared memory: every worker reads it without copying. */
export function sharedColumn(length: number): Float64Array<SharedArrayBuffer> {
  return new Float64Array(new SharedArrayBuffer(length * Float64Array.BYTES_PER_ELEMENT));
}

/**
 * A value on its way between threads. The main thread passes packets on and keeps them without opening them,
 * so their size costs it nothing.
 */
export interface Packet {
  bytes: Uint8Array<ArrayBuffer>;
  /** The shared memory that the value's typed arrays look into. */
  columns: SharedArrayBuffer[];
}

/** Packs any record that can be copied. Typed arrays on shared memory keep pointing to it. */
export function pack(value: unknown): Packet {
  const writer = new Packer();
  writer.writeHeader();
  writer.writeValue(value);
  return { bytes: writer.releaseBuffer() as Uint8Array<ArrayBuffer>, columns: writer.columns };
}

export function unpack<T>({ bytes, columns }: Packet): T {
  const reader = new Unpacker(bytes);
  reader.columns = columns;
  reader.readHeader();
  return reader.readValue() as T;
}

const VIEWS = [
  Float64Array,
  Float32Array,
  Int32Array,
  Uint32Array,
  Int16Array,
  Uint16Array,
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  BigInt64Array,
  BigUint64Array,
];
const COPIED = 0;
const SHARED = 1;

// Node calls these two methods by name for every typed array; its type declarations leave them out.
class Packer extends Serializer {
  readonly columns: SharedArrayBuffer[] = [];

  constructor() {
    super();
    (
      this as unknown as { _setTreatArrayBufferViewsAsHostObjects(on: boolean): void }
    )._setTreatArrayBufferViewsAsHostObjects(true);
  }

  _writeHostObject(view: ArrayBufferView): void {
    const kind = VIEWS.findIndex((type) => view instanceof type);
    if (kind < 0) throw new TypeError('Only records and typed arrays can be passed between threads.');
    this.writeUint32(kind);
    if (view.buffer instanceof SharedArrayBuffer) {
      this.writeUint32(SHARED);
      this.writeUint32(this.columnOf(view.buffer));
      this.writeDouble(view.byteOffset);
    } else {
      this.writeUint32(COPIED);
    }
    this.writeDouble(view.byteLength);
    if (!(view.buffer instanceof SharedArrayBuffer)) {
      this.writeRawBytes(new Uint8Array(view.buffer, view.byteOffset, view.byteLength));
    }
  }

  private columnOf(buffer: SharedArrayBuffer): number {
    const known = this.columns.indexOf(buffer);
    return known >= 0 ? known : this.columns.push(buffer) - 1;
  }
}

class Unpacker extends Deserializer {
  columns: SharedArrayBuffer[] = [];

  _readHostObject(): ArrayBufferView {
    const View = VIEWS[this.readUint32()];
    if (this.readUint32() === SHARED) {
      const buffer = this.columns[this.readUint32()];
      const offset = this.readDouble();
      return new View(buffer as never, offset, this.readDouble() / View.BYTES_PER_ELEMENT);
    }
    const bytes = this.readRawBytes(this.readDouble());
    // Copied, as the bytes may lie where this kind of array cannot start.
    return new View(new Uint8Array(bytes).buffer as never);
  }
}
