import type { Model, Network, NetworkGroup } from '../../../common/document/documentTypes';

/** Groups of networks whose names differ only in a year or the word "total". */
export function suggestNetworkGroups(model: Model, { minMembers = 2 } = {}): NetworkGroup[] {
  const candidates = new Map<string, { label: string; members: string[] }>();
  for (const { id, name } of model.networks) {
    const label = nameStem(name || id);
    const key = label.toLowerCase();
    const candidate = candidates.get(key) ?? { label, members: [] };
    candidate.members.push(id);
    candidates.set(key, candidate);
  }
  return [...candidates.values()]
    .filter(({ members }) => members.length >= minMembers)
    .map((candidate, i) => ({ id: `grp-${i + 1}`, ...candidate }));
}

/** "Y1", "year 12" or "2024", between separators or at an end. */
const YEAR = /(?:^|[-_ ]+)(?:y\d{1,2}|year ?\d{1,2}|\d{4})(?=$|[-_ ])[-_ ]*/i;

function nameStem(name: string) {
  const stem = name
    .replace(YEAR, ' ')
    .replace(/(?:^|\s+)total\s*$/i, '')
    .replace(/[-_ ]+$/, '')
    .trim();
  return stem || name;
}

/** The networks whose name or id matches; "*" stands for any characters, "?" for one. */
export function filterNetworksByPattern(model: Model, pattern: string): Network[] {
  const wanted = pattern.trim();
  if (!wanted) return model.networks;
  const source = wanted
    .replace(/[.+^${}()|[\]\\]/g, '\\$&')
    .replace(/\*+/g, '.*')
    .replaceAll('?', '.');
  const expression = new RegExp(source, 'is');
  return model.networks.filter(({ id, name }) => expression.test(name ?? '') || expression.test(id));
}

/** What several names begin with, cut at a whole word: "Plant North" and "Plant Norway" give "Plant". */
export function commonNamePrefix(names: string[]): string {
  const [first = '', ...others] = names.filter((name) => name.trim());
  const all = [first, ...others];
  let length = 0;
  const sameAt = (i: number) => all.every((name) => name[i]?.toLowerCase() === first[i].toLowerCase());
  while (length < first.length && sameAt(length)) length++;

  const isWord = (character = '') => /[\p{L}\p{N}_]/u.test(character);
  const prefix = first.slice(0, length);
  const cutsWord = isWord(prefix.at(-1)) && all.some((name) => isWord(name[length]));
  const whole = cutsWord && prefix.includes(' ') ? prefix.slice(0, prefix.lastIndexOf(' ')) : prefix;
  return whole.replace(/[-_ ]+$/, '').trim();
}
