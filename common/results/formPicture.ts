import type {
  CurvePoint,
  ExactForm,
  LawPicture,
  MixtureComponent,
  SummaryStatistics,
} from '../document/resultTypes';
import { keptFor } from '../lists/keptFor';
import type { Distribution } from './distribution';
import { exactDistribution } from './exactForm';
import { lawPicture } from './lawPicture';
import { pictureOfValues } from './valuesPicture';

/** What a narrower component holds is one value: formulas leave such traces of rounding. */
const ROUNDING = 1e-12;
/** Beyond the ends lies so much on either side. */
const BEYOND = 1e-4;
/** As many whole numbers are told one by one. */
const MOST_NUMBERS = 100_000;

/** An exact law as it is drawn. */
export function pictureOfForm(form: ExactForm, whole: boolean): LawPicture | undefined {
  return pictureUpTo(form, whole, BEYOND);
}

/** On logarithmic axes rare values show. */
const FAR = 1e-9;

/** The picture of a result's exact law, with its far ends; nothing where it has none. */
export function farPicture(
  statistics: SummaryStatistics | undefined,
  whole: boolean,
): LawPicture | undefined {
  const form = statistics?.exactForm;
  return form && (whole ? farCounts : farNumbers)(form).picture;
}

const farCounts = keptFor((form: ExactForm) => ({ picture: readFar(form, true) }));
const farNumbers = keptFor((form: ExactForm) => ({ picture: readFar(form, false) }));

function readFar(form: ExactForm, whole: boolean): LawPicture | undefined {
  try {
    return pictureUpTo(form, whole, FAR);
  } catch {
    // A file may name a law that there is not.
    return undefined;
  }
}

function pictureUpTo(form: ExactForm, whole: boolean, beyond: number): LawPicture | undefined {
  if (form.kind === 'pmf') return pictureOfValues(ascending(form.values, form.probs), whole);
  const total = sumOf(form.components);
  const parts = form.components.filter(({ weight }) => weight > 0).map((each) => partOf(each, total));
  const points = new Map<number, number>();
  for (const { single, share } of parts)
    if (single !== undefined) points.set(single, (points.get(single) ?? 0) + share);
  const spread = parts.filter(({ single }) => single === undefined);
  const isDiscrete = ({ own }: Part) => !!own.discrete;
  for (const { own, share } of spread.filter(isDiscrete))
    for (const x of numbersOf(own, beyond)) points.set(x, (points.get(x) ?? 0) + share * own.mass(x));
  const others = spread.filter((each) => !isDiscrete(each));
  if (!others.length) return pictureOfValues(ascending([...points.keys()], [...points.values()]), whole);
  const components = others.map(({ component }) => component);
  const rest = exactDistribution({ kind: 'mixture', components });
  const line = densityLine(rest, others, (beyond * total) / sumOf(components));
  return lawPicture([...points], line, { fine: beyond < BEYOND });
}

interface Part {
  component: MixtureComponent;
  own: Distribution;
  share: number;
  /** The one value that it is. */
  single?: number;
}

const sumOf = (components: readonly MixtureComponent[]) =>
  components.reduce((sum, { weight }) => sum + Math.max(0, weight), 0);

function partOf(component: MixtureComponent, total: number): Part {
  const part = { component, share: component.weight / total };
  const own = exactDistribution({ kind: 'mixture', components: [component] });
  if (component.family === 'Atom') return { ...part, own, single: component.params[0] };
  const [low, high] = [own.quantile(0.005), own.quantile(0.995)];
  const isOne = !own.discrete && high - low <= ROUNDING * Math.max(Math.abs(low), Math.abs(high));
  return { ...part, own, ...(isOne && { single: own.mean }) };
}

function ascending(values: readonly number[], shares: readonly number[]) {
  const order = values.map((_, i) => i).sort((a, b) => values[a] - values[b]);
  return { values: order.map((i) => values[i]), shares: order.map((i) => shares[i]) };
}

function numbersOf({ quantile, lower, upper }: Distribution, beyond: number): number[] {
  const [first, last] = [beyond ? quantile(beyond) : lower, quantile(1 - beyond)];
  const count = Math.min(MOST_NUMBERS, Math.min(last, upper) - first + 1);
  return Array.from({ length: count }, (_, i) => first + i);
}

/** Shares at which each part is read: there it bends. */
const SHARES = [0.001, 0.01, 0.05, 0.15, 0.3, 0.5, 0.7, 0.85, 0.95, 0.99, 0.999];
const FAR_SHARES = [1e-9, 1e-8, 1e-7, 1e-6, 1e-5, 1e-4, 3e-4];
/** Of so many parts, the weightiest. */
const DETAILED = 24;
const MOST_HALVINGS = 30;

function densityLine(law: Distribution, parts: readonly Part[], beyond: number): CurvePoint[] {
  const [from, to] = endsOf(law, Math.min(0.001, beyond));
  const inside = (x: number) => x > from && x < to;
  const weighty = [...parts].sort((one, other) => other.share - one.share).slice(0, DETAILED);
  const shares =
    beyond < BEYOND ? [...FAR_SHARES, ...SHARES, ...FAR_SHARES.map((share) => 1 - share)] : SHARES;
  const bends = weighty.flatMap(({ own }) => shares.map((share) => own.quantile(share)));
  const all = parts.length > DETAILED ? shares.map((share) => law.quantile(share)) : [];
  const jumps = new Set([from, to, ...weighty.flatMap(({ own }) => [own.lower, own.upper])]);
  const places = [...new Set([...jumps, ...bends, ...all].filter(inside))].sort((one, other) => one - other);
  const edges = [from, ...places, to];
  const nudge = 1e-9 * (to - from);
  const density = (x: number) => Math.exp(law.logDensity(x));
  const least = beyond < BEYOND ? 0 : LEAST_ERROR;
  const line = edges.slice(1).flatMap((end, i) => {
    const start = edges[i];
    const room = Math.min(nudge, 1e-3 * (end - start));
    const heights = [
      density(jumps.has(start) ? start + room : start),
      density(jumps.has(end) ? end - room : end),
    ];
    return pieceLine({ law, density, least }, [start, heights[0]], [end, heights[1]]);
  });
  return line.filter(([x, y], i) => x !== line[i - 1]?.[0] || y !== line[i - 1][1]);
}

/** An end of what is possible is shown where that takes little of the width. */
function endsOf({ quantile, lower, upper }: Distribution, beyond: number): [number, number] {
  const [from, to] = [quantile(beyond), quantile(1 - beyond)];
  const near = 0.05 * (to - from);
  return [from - lower < near ? lower : from, upper - to < near ? upper : to];
}

interface Source {
  law: Distribution;
  density(x: number): number;
  /** As much probability may a straight piece misplace. */
  least: number;
}

const LEAST_ERROR = 2e-5;

/** The law between two places. Where its density rises without end, only its probability there can be drawn. */
function pieceLine(
  source: Source,
  start: CurvePoint,
  end: CurvePoint,
  halvings = MOST_HALVINGS,
): CurvePoint[] {
  const { law, density, least } = source;
  const width = end[0] - start[0];
  const x = start[0] + width / 2;
  const middle: CurvePoint = [x, density(x)];
  const drawn = (width * (start[1] + end[1])) / 2;
  const error = Math.abs(width * (middle[1] - (start[1] + end[1]) / 2));
  if (error <= Math.max(least, Math.min(0.004 * drawn, 1e-3)) || !(width > 0)) return [start, end];
  if (halvings > 0)
    return [
      ...pieceLine(source, start, middle, halvings - 1),
      ...pieceLine(source, middle, end, halvings - 1),
    ];
  const level = (law.cdf(end[0]) - law.cdf(start[0])) / width;
  return [
    [start[0], level],
    [end[0], level],
  ];
}
