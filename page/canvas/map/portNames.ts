import { isAggregatePortId } from './groupCollapse';
import type { Port, PortRole } from './mapPorts';

/** What stands for a name that has no room: its initials, or its first letters. */
export function portAbbreviation(name: string): string {
  const text = name.trim();
  if (!text) return '?';
  const words = text
    .replace(/([\p{Ll}\d])(?=\p{Lu})/gu, '$1 ')
    .split(/[\s_/.-]+/)
    .filter(Boolean);
  if (words.length < 2) return text.slice(0, 4);
  return words
    .slice(0, 4)
    .map(([initial]) => initial)
    .join('')
    .toUpperCase();
}

export function portTitle(role: PortRole, { id, name }: Port): string {
  const named = `${role === 'in' ? 'Input' : 'Output'}: ${name}`;
  return isAggregatePortId(id) ? named : `${named} (${id})`;
}
