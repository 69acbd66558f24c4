const STARTS = 3;
/** The share of the budget that is spent after each start. */
const SPENT_AFTER = [0.7, 0.85, 1];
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
 * another to the best level, and then on in ever smaller steps, until nothing gets better: coordinate search, then compass
 * search (Kolda, Lewis and Torczon, 2003).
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

  const longest = Math.max(...levers.map(({ length }) => length));
  const directions = searchDirections(levers.length);
  for (let start = 0; start < STARTS; start++) {
    let places = levers.map(({ length }) => Math.round(((length - 1) * [1, 0, 2][start]) / 2));
    let best = await tryAt(places);
    const limit = Math.ceil(budget * SPENT_AFTER[start]);
    const isBetterAt = async (there: number[]) => {
      const run = tried.size < limit ? await tryAt(there) : undefined;
      if (!run || (best && !better(run, best))) return false;
      best = run;
      places = there;
      return true;
    };
    const scan = async (axis: number) => {
      const { length } = levers[axis];
      let moved = false;
      for (let place = 0; place < length; place += Math.ceil(length / FIRST_LEVELS))
        if (await isBetterAt(places.with(axis, place))) moved = true;
      return moved;
    };
    for (const axis of levers.keys()) await scan(axis);
    for (let parts = FIRST_LEVELS; parts < 2 * longest; parts *= 2) {
      const stepped = (direction: number[]) =>
        places.map((place, axis) => {
          const last = levers[axis].length - 1;
          return Math.min(last, Math.max(0, place + direction[axis] * Math.ceil(last / parts)));
        });
      for (let moved = true; moved && tried.size < limit; ) {
        moved = false;
        for (const direction of directions) while (await isBetterAt(stepped(direction))) moved = true;
        // Few levels may be names, whose neighbours say nothing of them.
        for (const [axis, { length }] of levers.entries())
          if (length <= FIRST_LEVELS && (await scan(axis))) moved = true;
      }
    }
  }
  return { runs: [...tried.values()], complete: false };
}

/**
 * One variable up or down, or one up and another down: along a limit that they share, such as a sum of money, nothing
 * else gets better.
 */
function searchDirections(count: number): number[][] {
  const axes = Array.from({ length: count }, (_, axis) => axis);
  const none = axes.map(() => 0);
  return [
    ...axes.flatMap((axis) => [none.with(axis, 1), none.with(axis, -1)]),
    ...axes.flatMap((up) => axes.flatMap((down) => (up === down ? [] : [none.with(up, 1).with(down, -1)]))),
  ];
}

function placesOf(number: number, levers: unknown[][]): number[] {
  const places: number[] = [];
  for (let i = levers.length - 1, left = number; i >= 0; i--) {
    places[i] = left % levers[i].length;
    left = Math.floor(left / levers[i].length);
  }
  return places;
}
