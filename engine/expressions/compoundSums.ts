import type { Variable } from '../document/networkModel';
import { randomStream } from '../numeric/random';
import { type DrawnGroup, type FixedValues, type FreshDraws, freshDraws } from './freshDraws';
import type { LawSource } from './lawSource';

/** From so many events on, a sum is normal with the mean and variance of the single one. */
const MANY = 10_000;
/** Draws that tell the mean and variance of a single event. */
const SINGLES = 1000;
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
  purpose = 1,
): LawSource {
  const fresh = freshDraws(drawn, severity, reader, purpose);
  const rows = new Int32Array(EVENTS);
  let filled = 0;
  const flush = () => {
    if (!filled) return;
    const { numbers } = fresh.draw(rows, filled, fixed);
    for (let i = 0; i < filled; i++) out[rows[i]] += numbers[i];
    filled = 0;
  };
  const many: number[] = [];
  for (let draw = 0; draw < drawn.count; draw++) {
    const count = Math.round(events[draw]);
    if (!(count >= 0)) out[draw] = Number.NaN;
    else if (count >= MANY) many.push(draw);
    else {
      for (let left = count; left > 0; ) {
        const taken = Math.min(left, EVENTS - filled);
        rows.fill(draw, filled, filled + taken);
        filled += taken;
        left -= taken;
        if (filled === EVENTS) flush();
      }
    }
  }
  flush();
  if (many.length) addNormalSums(out, events, many, fresh, drawn, reader, fixed, purpose);
  return fresh.source;
}

function addNormalSums(
  out: Float64Array,
  events: Float64Array,
  draws: number[],
  fresh: FreshDraws,
  { key }: DrawnGroup,
  reader: number,
  fixed: FixedValues | undefined,
  purpose: number,
) {
  const noise = randomStream({ ...key, node: reader, purpose: purpose + 500 });
  const shared = fresh.source.shared.length > 0;
  const singles = shared ? SINGLES : EVENTS;
  const rows = new Int32Array(singles);
  let mean = 0;
  let variance = 0;
  draws.forEach((draw, i) => {
    if (shared || i === 0) {
      const { numbers } = fresh.draw(rows.fill(draw), singles, fixed);
      mean = numbers.reduce((sum, x) => sum + x, 0) / singles;
      variance = numbers.reduce((sum, x) => sum + (x - mean) ** 2, 0) / (singles - 1);
    }
    const count = Math.round(events[draw]);
    out[draw] += count * mean + Math.sqrt(count * variance) * noise.normal();
  });
}
