import type { Variable } from '../document/networkModel';
import { normalQuantiles } from '../numeric/random';
import { type DrawnGroup, drawnNumbers, type FixedValues, type FreshDraws, freshDraws } from './freshDraws';
import type { LawSource } from './lawSource';

/** From so many events on, a sum is normal with the mean and variance of the single one. */
const MANY = 10_000;
/** Draws that tell the mean and variance of a single event. */
const SINGLES = 1024;
/** Events drawn at a time. */
const EVENTS = 65_536;

/**
 * Adds to each draw the sum of so many draws of a law, each draw of the group with its own shared ancestors. No value
 * where the number of events has none or is negative. Gives what is drawn for each event, and what once.
 */
export function addCompoundSums(
  out: Float64Array,
  events: Float64Array,
  drawn: DrawnGroup,
  severity: Variable,
  reader: number,
  fixed?: FixedValues,
  use = 0,
): LawSource {
  const fresh = freshDraws(drawn, severity, reader, use);
  const rows = new Int32Array(EVENTS);
  const places = new Int32Array(EVENTS);
  let filled = 0;
  const flush = () => {
    const { numbers } = fresh.draw(rows, places, filled, fixed);
    for (let i = 0; i < filled; i++) out[rows[i]] += numbers[i];
    filled = 0;
  };
  const many: number[] = [];
  for (let draw = 0; draw < drawn.count; draw++) {
    const count = Math.round(events[draw]);
    if (!(count >= 0)) out[draw] = Number.NaN;
    else if (count >= MANY) many.push(draw);
    else
      for (let event = 0; event < count; event++) {
        rows[filled] = draw;
        places[filled++] = event;
        if (filled === EVENTS) flush();
      }
  }
  if (filled) flush();
  if (many.length)
    addNormalSums(out, events, many, fresh, drawnNumbers(drawn, reader, { kind: 'sum', use }), fixed);
  return fresh.source;
}

/** How many parts of the events are weighed by chance for the deviation of a sum. */
const PARTS = 64;

/**
 * The deviation of a sum from its mean is made of those of single events, weighed by the same numbers in all sums over
 * these: so what was paid and what was kept still add up.
 */
function addNormalSums(
  out: Float64Array,
  events: Float64Array,
  draws: number[],
  fresh: FreshDraws,
  { at }: ReturnType<typeof drawnNumbers>,
  fixed?: FixedValues,
) {
  const shared = fresh.source.shared.length > 0;
  const singles = shared ? SINGLES : EVENTS;
  const deviations = new Float64Array(SINGLES);
  const noise = new Float64Array(PARTS);
  let mean = 0;
  draws.forEach((draw, i) => {
    if (shared || i === 0) {
      const { numbers } = fresh.sample(draw, singles, fixed);
      mean = numbers.reduce((sum, x) => sum + x, 0) / singles;
      deviations.fill(0);
      for (let k = 0; k < singles; k++) deviations[k % SINGLES] += numbers[k] - mean;
    }
    for (let k = 0; k < PARTS; k++) noise[k] = at(draw, k + 1);
    normalQuantiles(noise, noise, PARTS);
    const first = Math.floor(at(draw, 0) * SINGLES);
    let deviation = 0;
    for (let k = 0; k < PARTS; k++) deviation += noise[k] * deviations[(first + k) % SINGLES];
    const count = Math.round(events[draw]);
    out[draw] += count * mean + Math.sqrt((count * SINGLES) / (singles * PARTS)) * deviation;
  });
}
