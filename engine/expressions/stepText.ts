import { Refusal } from '../work/refusal';

/** Expressions may look so many steps back. */
const MOST_LAG = 64;

/** Quoted text, a value of an earlier step, a call that is none, or a name that is no function. */
const PARTS =
  /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|(?<![\w.])Previous\s*\(\s*([A-Za-z_]\w*)\s*(?:,\s*(\d+)\s*)?\)|(?<![\w.])(Previous\s*\()|(?<![\w.])([A-Za-z_]\w*)(?!\w|\s*\()/g;

/** The text with another name for each value that it reads, `lag` steps back. */
export function renamedReads(text: string, nameOf: (id: string, lag: number) => string): string {
  return text.replace(
    PARTS,
    (part: string, earlier?: string, back?: string, unreadable?: string, name?: string) => {
      if (earlier !== undefined) return nameOf(earlier, checkedLag(back === undefined ? 1 : Number(back)));
      if (unreadable)
        throw new Refusal(`“${text}” cannot be read: Previous takes a node, and how many steps back.`);
      return name === undefined ? part : nameOf(name, 0);
    },
  );
}

/** The values that texts read, each once, in the order found. */
export function readsOf(texts: readonly string[]): { id: string; lag: number }[] {
  const found = new Map<string, { id: string; lag: number }>();
  for (const text of texts) {
    renamedReads(text, (id, lag) => {
      if (!found.has(`${id} ${lag}`)) found.set(`${id} ${lag}`, { id, lag });
      return id;
    });
  }
  return [...found.values()];
}

function checkedLag(lag: number) {
  if (lag <= MOST_LAG) return lag;
  throw new Refusal(`An expression looks ${lag} steps back; at most ${MOST_LAG} are possible.`);
}
