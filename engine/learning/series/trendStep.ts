import { uniqueIdentifier } from '../../../common/document/identifiers';
import type { SeriesRow, SeriesSpec } from '../../../common/document/learningTypes';
import { deviationOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import { autoregressive } from './autoregression';
import {
  dampedTrend,
  firstSlopeSpread,
  localLevel,
  localTrend,
  seasonal,
  seasonSpread,
} from './linearModels';
import { type SeriesData, seriesData } from './seriesData';
import { placed, type SeriesMaker, short } from './seriesModel';

/** A node of a series' step. */
export interface StepPart {
  id: string;
  name: string;
  role: 'static' | 'dynamic' | 'input';
  expression: string;
  /** The expression at the first step, where it is another. */
  first?: string;
  /** It takes only whole numbers. */
  whole?: true;
  /** What the time table holds of the node in a row of the series. */
  column?(row: SeriesRow): number | null | undefined;
}

const OWN_IDS = [
  ...['level', 'slope', 'season', 'surprise', 'distance', 'trend', 'y', 'variance', 'log_variance'],
  ...['share', 'exposure', 'row', 'chance', 'stay', 'regime'],
];
/** Each step reads the effects of a whole period. */
const LONGEST_PERIOD = 60;

/** A level that wanders, perhaps with a trend and a season, and what regressors add to it. */
export function trendStep(spec: SeriesSpec): StepPart[] {
  const { model, trend, damped } = spec;
  const makers: Partial<Record<typeof model, SeriesMaker>> = {
    localLevel,
    localTrend,
    dampedTrend,
    seasonal,
  };
  const hasTrend = model === 'localTrend' || model === 'dampedTrend' || (model === 'seasonal' && !!trend);
  const isDamped = model === 'dampedTrend' || (hasTrend && !!damped);
  const { data, learned, idOf, effects } = learnedParts(spec, makers[model]!);
  const { deviation, values } = data;
  const slope = `${isDamped ? `${idOf('phi')} * ` : ''}Previous(slope)`;
  const firstValue = values[0].find((value) => !Number.isNaN(value))!;
  const parts: StepPart[] = [
    {
      id: 'level',
      name: 'Level',
      role: 'dynamic',
      expression: `Normal(Previous(level)${hasTrend ? ` + ${slope}` : ''}, sw^2)`,
      first: `Normal(${placed(firstValue, deviation)}, ${short((10 * deviation) ** 2)})`,
    },
  ];
  if (hasTrend)
    parts.unshift({
      id: 'slope',
      name: 'Trend',
      role: 'dynamic',
      expression: `Normal(${slope}, ss^2)`,
      first: `Normal(0, ${short(firstSlopeSpread(data) ** 2)})`,
    });
  if (model === 'seasonal') parts.push(season(spec, data));
  const mean = `level${model === 'seasonal' ? ' + season' : ''}${effects}`;
  return [...learned, ...parts, measured(spec, `Normal(${mean}, sv^2)`)];
}

/** Each value from those before it. */
export function autoregressiveStep(spec: SeriesSpec): StepPart[] {
  const { data, learned, effects } = learnedParts(spec, autoregressive);
  const order = Math.max(1, Math.round(spec.order ?? 1));
  const past = Array.from(
    { length: order },
    (_, k) => ` + phi${k + 1} * Previous(y${k ? `, ${k + 1}` : ''})`,
  );
  // Whatever the shares are, the series keeps around its mean.
  const rest = Array.from({ length: order }, (_, k) => ` - phi${k + 1}`).join('');
  const constant = `Normal(${placed(data.mean, data.deviation)} * (1${rest}), ${short((10 * data.deviation) ** 2)})`;
  return [
    ...learned.map((part) => (part.id === 'c' ? { ...part, expression: constant } : part)),
    {
      ...measured(spec, `Normal(c${past.join('')}${effects}, sigma^2)`),
      first: `Normal(${placed(data.mean, data.deviation)}, ${short(data.deviation ** 2)})`,
    },
  ];
}

/** What is seen of the step. */
export function measured({ valueName }: SeriesSpec, expression: string): StepPart {
  return {
    id: 'y',
    name: valueName || 'y',
    role: 'dynamic',
    expression,
    column: ({ y }) => y as number | null | undefined,
  };
}

/** The rest of a series tells of an average row. */
export function aroundAverage(input: string, { regressors, averages }: SeriesData, k: number): string {
  const spread = deviationOf(regressors.map((row) => row[k])) || Math.abs(averages[k]) || 1;
  const average = placed(averages[k], spread);
  return average ? `(${input} ${average < 0 ? '+' : '-'} ${Math.abs(average)})` : input;
}

/** The effects of one period sum to about 0. */
function season({ period = 12, harmonics }: SeriesSpec, data: SeriesData): StepPart {
  if (harmonics)
    throw new Refusal('A season of waves cannot be shown as a dynamic network: set its harmonics to 0.');
  if (period > LONGEST_PERIOD)
    throw new Refusal(`A season of more than ${LONGEST_PERIOD} steps cannot be shown as a dynamic network.`);
  const before = Array.from({ length: period - 1 }, (_, k) => `Previous(season${k ? `, ${k + 1}` : ''})`);
  return {
    id: 'season',
    name: 'Season',
    role: 'dynamic',
    expression: `Normal(-(${before.join(' + ')}), sk^2)`,
    first: `Normal(0, ${short(seasonSpread(data) ** 2)})`,
  };
}

/**
 * The nodes that are learned, those of the regressors, and what the regressors add to a value. `steady`: what is summed
 * out stays the same over the series.
 */
export function learnedParts(spec: SeriesSpec, make: SeriesMaker, steady = true) {
  if (spec.log) throw new Refusal('A series on a log scale cannot be shown as a dynamic network.');
  const data = seriesData(spec);
  const { parameters, closed: all } = make(spec, data);
  const closed = steady ? all : [];
  const taken = new Set(OWN_IDS);
  // Some parameters bear the name of a function.
  const ids = new Map([...parameters, ...closed].map(({ id }) => [id, uniqueIdentifier(id, taken)]));
  const idOf = (id: string) => ids.get(id)!;
  const inputs = data.covariates.map(
    (name, k): StepPart => ({
      id: uniqueIdentifier(name, taken, 'c_'),
      name,
      role: 'input',
      expression: 'Arithmetic(0)',
      column: ({ x }) => x?.[k],
    }),
  );
  const coefficients = steady ? data.covariateIds.map((id) => idOf(`b_${id}`)) : [];
  return {
    data,
    idOf,
    inputs,
    learned: [
      ...[...parameters, ...closed].map(
        ({ id, name, law }): StepPart => ({ id: idOf(id), name, role: 'static', expression: law }),
      ),
      ...inputs,
    ],
    effects: coefficients.map((id, k) => ` + ${id} * ${aroundAverage(inputs[k].id, data, k)}`).join(''),
  };
}
