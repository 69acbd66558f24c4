const STARTS = 3;
/** Levels of one variable that are tried before the search draws closer around the best. */
const FIRST_LEVELS = 8;

/** Combinations of levels that were tried. */
export interface Search<Run> {
  /** When complete, in the order of the levels, the last variable changing fastest. */
  runs: Run[];
  complete: boolean;
}

/**
 * Tries every combination when the budget allows it. Else it goes from several starts along one variable after
 * another to the best level, until nothing gets better.
 */
export async function searchPolicies<Level, Run>(
  levers: Level[][],
  evaluate: (levels: Level[]) => Promise<Run>,
  better: (a: Run, b: Run) => boolean,
  budget: number,
): Promise<Search<Run>> {
  const size = levers.reduce((product, levels) => product * levels.length, 1);
  const tried = new Map<string, Run>();
  const tryAt = async (places: number[]) => {
    const key = places.join();
    const known = tried.get(key);
    if (known || tried.size >= budget) return known;
    const run = await evaluate(places.map((place, i) => levers[i][place]));
    tried.set(key, run);
    return run;
  };
  if (size <= budget) {
    for (let number = 0; number < size; number++) await tryAt(placesOf(number, levers));
    return { runs: [...tried.values()], complete: true };
  }

  for (let start = 0; start < STARTS; start++) {
    let places = levers.map(({ length }) => Math.round(((length - 1) * [1, 0, 2][start]) / 2));
    let best = await tryAt(places);
    // A part of the budget for each start.
    const limit = Math.ceil((budget * (start + 1)) / STARTS);
    for (let moved = true; moved && best && tried.size < limit; ) {
      moved = false;
      for (const [axis, { length }] of levers.entries()) {
        let step = Math.ceil(length / FIRST_LEVELS);
        let next = Array.from({ length: Math.ceil(length / step) }, (_, i) => i * step);
        while (next.length) {
          for (const place of next) {
            if (tried.size >= limit) break;
            const there = places.with(axis, place);
            const run = await tryAt(there);
            if (!run || !better(run, best!)) continue;
            best = run;
            places = there;
            moved = true;
          }
          const finer = step > 1 ? Math.ceil(step / 2) : 0;
          step = finer;
          next = finer
            ? [places[axis] - finer, places[axis] + finer].filter((place) => place >= 0 && place < length)
            : [];
        }
      }
    }
  }
  return { runs: [...tried.values()], complete: false };
}

function placesOf(number: number, levers: unknown[][]): number[] {
  const places: number[] = [];
  for (let i = levers.length - 1, left = number; i >= 0; i--) {
    places[i] = left % levers[i].length;
    left = Math.floor(left / levers[i].length);
  }
  return places;
}
