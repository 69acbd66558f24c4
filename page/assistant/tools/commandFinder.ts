import type { LocatedCommand } from '../turn/toolTypes';

/** Words that say nothing of the command that is meant. */
const STOP_WORDS = new Set(
  'the a an to do how where is can my of on in for and or it this that add set find with what which use two between'.split(
    ' ',
  ),
);

/** What most commands are about: beside another word it tells little. */
const COMMON_WORD = /^nodes?$/;

/** The commands that fit a question best, the best first. */
export function searchCommands(commands: LocatedCommand[], query: string, limit = 6): LocatedCommand[] {
  const wanted = searchWords(query).filter((word) => !STOP_WORDS.has(word));
  if (!wanted.length) return [];
  return commands
    .map((command) => ({ command, score: scoreOf(command, wanted) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || Number(b.command.enabled) - Number(a.command.enabled))
    .slice(0, limit)
    .map(({ command }) => command);
}

/** The words of a text that a search compares: lower-case letters and digits, two of them or more. */
export function searchWords(text: string): string[] {
  return text
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter((word) => word.length > 1);
}

function scoreOf({ label, keywords, section = '', group, id }: LocatedCommand, wanted: string[]): number {
  const labelWords = searchWords(label);
  const keywordWords = keywords.flatMap(searchWords);
  const otherWords = searchWords(`${section} ${group} ${id}`);
  const hasTelling = wanted.some((word) => !COMMON_WORD.test(word));
  const scores = wanted.map((word) => {
    const score =
      (hasWord(labelWords, word) ? 3 : 0) +
      (hasWord(keywordWords, word) ? 2 : 0) +
      (hasWord(otherWords, word) ? 1 : 0);
    return hasTelling && COMMON_WORD.test(word) ? Math.min(score, 1) : score;
  });
  const phrase = wanted.join(' ');
  const hasPhrase =
    wanted.length > 1 && [label, ...keywords].some((text) => searchWords(text).join(' ').includes(phrase));
  const sum = scores.reduce((total, score) => total + score, 0);
  return sum + (scores.every((score) => score > 0) ? 4 : 0) + (hasPhrase ? 6 : 0);
}

/** "partition" finds "partitioned", and the other way round. */
function hasWord(words: string[], wanted: string) {
  return words.some((word) => word.startsWith(wanted) || (word.length >= 4 && wanted.startsWith(word)));
}
