import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { SidecarError } from '../../common/protocol/errorCodes';
import { sharedSlotFile } from '../../common/protocol/sharedSlotFile';
import { replaceFile } from './replaceFile';

const INVALID_PARAMS = -32602;

/** A named text that the apps of one user share. What it says is theirs alone: it is never read here, nor logged. */
export interface Slot {
  name: string;
  version: number;
  value?: string;
  /** Outlives the service, in a file that only the user can read. */
  persist: boolean;
}

export interface SharedSlots {
  get(params: Record<string, unknown>): { version: number; value?: string };
  put(params: Record<string, unknown>): { stored: boolean };
  /** What the next service cannot read from disk. */
  handOver(): Slot[];
  takeOver(slots: Slot[]): void;
}

/** `changed` is told of every slot that got a new value. */
export function createSharedSlots(
  home: string,
  changed: (change: { name: string; version: number }) => void,
): SharedSlots {
  const slots = new Map<string, Slot>();
  const fileOf = (name: string) => sharedSlotFile(home, name);

  const slotOf = (name: string): Slot => {
    const slot = slots.get(name) ?? readSlot(fileOf(name), name);
    slots.set(name, slot);
    return slot;
  };

  return {
    get(params) {
      const { version, value } = slotOf(nameIn(params));
      return { version, value };
    },

    put(params) {
      const name = nameIn(params);
      const { value, expectedVersion, persist = false } = params;
      if (value !== undefined && value !== null && typeof value !== 'string') {
        throw new SidecarError('The value of a shared slot must be a text.', INVALID_PARAMS);
      }
      const { version } = slotOf(name);
      if (expectedVersion !== version) return { stored: false };
      const slot: Slot = { name, version: version + 1, value: value ?? undefined, persist: persist === true };
      // The disk comes first: what a failed write left out must not look stored.
      if (slot.persist) writeSlot(fileOf(name), slot);
      else rmSync(fileOf(name), { force: true });
      slots.set(name, slot);
      changed({ name, version: slot.version });
      return { stored: true };
    },

    handOver: () => [...slots.values()].filter(({ persist, version }) => !persist && version > 0),
    takeOver(taken) {
      for (const slot of taken) slots.set(slot.name, slot);
    },
  };
}

function nameIn({ name }: Record<string, unknown>): string {
  if (typeof name === 'string' && name !== '') return name;
  throw new SidecarError('A shared slot needs a name.', INVALID_PARAMS);
}

function readSlot(file: string, name: string): Slot {
  try {
    const { version, value } = JSON.parse(readFileSync(file, 'utf8'));
    if (Number.isSafeInteger(version)) return { name, version, value, persist: true };
  } catch {
    // No such file, or a damaged one: the slot is empty.
  }
  return { name, version: 0, persist: false };
}

function writeSlot(file: string, { version, value }: Slot): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  const whole = `${file}.${process.pid}.tmp`;
  writeFileSync(whole, JSON.stringify({ version, value }), { mode: 0o600 });
  replaceFile(whole, file);
}
