import { type Digest, joinedDigest, sumOf } from './digests';

/** A link between two of the networks, by their positions. */
interface Between {
  source: number;
  target: number;
  digest: Digest;
}

/** So many equal networks are put in order one by one; the rest stay as they stand in the model. */
const MOST_EQUAL = 100;

/**
 * An order of networks that does not hang on where they stand in the model, though some may have equal contents: these
 * are told apart by what they are linked with. `kinds` are equal for networks that nothing tells apart.
 */
export function canonicalOrder(
  contents: readonly Digest[],
  links: readonly Between[],
): { order: number[]; kinds: readonly Digest[] } {
  const ways = inLinkOrder(contents.length, links);
  const kinds = toldApart(contents, ways);
  const neighbours = contents.map((): Digest[] => []);
  for (const { source, target, digest } of links) {
    neighbours[source].push(joinedDigest(digest, [1, target]));
    neighbours[target].push(joinedDigest(digest, [2, source]));
  }
  const near = neighbours.map(sumOf);
  let marked = kinds;
  for (let round = 0; round < MOST_EQUAL; round++) {
    const order = inOrderOf(marked);
    // Those with the same neighbours may stand in any order.
    const place = order.findIndex(
      (at, i) => i && !compared(marked[at], marked[order[i - 1]]) && compared(near[at], near[order[i - 1]]),
    );
    if (place < 0) break;
    const first = order[place - 1];
    marked = toldApart(
      marked.map((digest, i) => (i === first ? joinedDigest(digest, [1, 1]) : digest)),
      ways,
    );
  }
  return { order: inOrderOf(marked), kinds };
}

/** Lets each digest take up those of all that it hangs on and that hang on it, until no further ones differ by that. */
function toldApart(digests: readonly Digest[], { onward, circling }: Ways): readonly Digest[] {
  let found = digests;
  for (let count = countOf(found); count < found.length; ) {
    const above = [...found];
    const below = [...found];
    for (const { source, target, digest } of circling) {
      above[target] = sumOf([above[target], joinedDigest(digest, found[source])]);
      below[source] = sumOf([below[source], joinedDigest(digest, found[target])]);
    }
    for (const { source, target, digest } of onward)
      above[target] = sumOf([above[target], joinedDigest(digest, above[source])]);
    for (const { source, target, digest } of onward.toReversed())
      below[source] = sumOf([below[source], joinedDigest(digest, below[target])]);
    const next = found.map((_, i) => joinedDigest(above[i], below[i]));
    const now = countOf(next);
    if (now === count) break;
    [found, count] = [next, now];
  }
  return found;
}

interface Ways {
  /** All links into a network come before those out of it. */
  onward: Between[];
  /** Of networks that read each other in a circle, and of what comes behind them. */
  circling: Between[];
}

function inLinkOrder(count: number, links: readonly Between[]): Ways {
  const leaving = Array.from({ length: count }, (): Between[] => []);
  const waits = new Int32Array(count);
  for (const link of links) {
    leaving[link.source].push(link);
    waits[link.target]++;
  }
  const ready = [...waits.keys()].filter((i) => !waits[i]);
  const onward: Between[] = [];
  // The list also goes through what is added to it on the way.
  for (const source of ready)
    for (const link of leaving[source]) {
      onward.push(link);
      if (--waits[link.target] === 0) ready.push(link.target);
    }
  const placed = new Set(onward);
  return { onward, circling: links.filter((link) => !placed.has(link)) };
}

function inOrderOf(digests: readonly Digest[]): number[] {
  return digests.map((_, i) => i).sort((a, b) => compared(digests[a], digests[b]));
}

function countOf(digests: readonly Digest[]): number {
  const sorted = digests.toSorted(compared);
  return sorted.filter((digest, i) => !i || compared(sorted[i - 1], digest)).length;
}

export function compared(a: Digest, b: Digest): number {
  return a[0] - b[0] || a[1] - b[1];
}
