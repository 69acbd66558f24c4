import { writeAppSettings } from '../storage/appSettings';
import type { StoreUpdates } from './guardedUpdate';
import type { AppearanceState, StoreState } from './storeState';

type Field = Exclude<keyof StoreState, 'model'>;

/** One action for each entry: it sets the named field to the value given. */
export type FieldSetters<Fields extends Record<string, Field>> = {
  [Action in keyof Fields]: (value: StoreState[Fields[Action]]) => void;
};

export function fieldSetters<Fields extends Record<string, Field>>(
  fields: Fields,
  set: (change: Partial<StoreState>) => void,
): FieldSetters<Fields> {
  const setters = Object.entries(fields).map(([action, field]) => [
    action,
    (value: unknown) => set({ [field]: value }),
  ]);
  return Object.fromEntries(setters) as FieldSetters<Fields>;
}

/** Sets fields that are also settings of the application, which keep them for the next start. */
export function settingsUpdate({ guardedUpdate }: Pick<StoreUpdates, 'guardedUpdate'>) {
  return (change: Partial<AppearanceState>): void => {
    guardedUpdate(change);
    writeAppSettings(change);
  };
}
