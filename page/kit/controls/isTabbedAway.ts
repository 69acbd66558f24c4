import type { SyntheticEvent } from 'react';

/**
 * Leaving a combobox with Tab takes the option that is marked in its open list. Whether that was not meant: the user
 * had typed no part of a name.
 */
export function isTabbedAway(event: SyntheticEvent, typed: string): boolean {
  return 'key' in event && event.key === 'Tab' && !typed;
}
