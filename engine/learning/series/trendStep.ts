import { uniqueIdentifier } from '../../../common/document/identifiers';
import type { SeriesRow, SeriesSpec } from '../../../common/document/learningTypes';
import { Refusal } from '../../work/refusal';
import { dampedTrend, localLevel, localTrend } from './linearModels';
import { seriesData } from './seriesData';
import { short } from './seriesModel';

/** A node of a series' step. */
export interface StepPart {
  id: string;
  name: string;
  role: 'static' | 'dynamic' | 'input';
  expression: string;
  /** The expression at the first step, where it is another. */
  first?: string;
  /** What the time table holds of the node in a row of the series. */
  column?(row: SeriesRow): number | null | undefined;
}

const MODELS = { localLevel, localTrend, dampedTrend };

/** A level that wanders, perhaps with a trend, and what regressors add to it. */
export function trendStep(spec: SeriesSpec): StepPart[] {
  if (spec.log) throw new Refusal('A series on a log scale cannot be shown as a dynamic network.');
  const data = seriesData(spec);
  const { parameters, closed } = MODELS[spec.model as keyof typeof MODELS](spec, data);
  const { deviation, roughness, values, covariates } = data;
  const firstValue = values[0].find((value) => !Number.isNaN(value))!;
  const hasTrend = spec.model !== 'localLevel';
  const slope = spec.model === 'dampedTrend' ? 'phi * Previous(slope)' : 'Previous(slope)';

  const learned = [...parameters, ...closed];
  const taken = new Set(['level', 'slope', 'y', ...learned.map(({ id }) => id)]);
  const inputs = covariates.map(
    (name, k): StepPart => ({
      id: uniqueIdentifier(name, taken, 'c_'),
      name,
      role: 'input',
      expression: 'Arithmetic(0)',
      column: ({ x }) => x?.[k],
    }),
  );
  const effects = inputs.map(({ id }, k) => ` + ${closed[k].id} * ${id}`).join('');
  const trend: StepPart = {
    id: 'slope',
    name: 'Trend',
    role: 'dynamic',
    expression: `Normal(${slope}, ss^2)`,
    first: `Normal(0, ${short(4 * roughness ** 2)})`,
  };
  return [
    ...learned.map(({ id, name, law }): StepPart => ({ id, name, role: 'static', expression: law })),
    ...inputs,
    ...(hasTrend ? [trend] : []),
    {
      id: 'level',
      name: 'Level',
      role: 'dynamic',
      expression: `Normal(Previous(level)${hasTrend ? ` + ${slope}` : ''}, sw^2)`,
      first: `Normal(${short(firstValue)}, ${short((10 * deviation) ** 2)})`,
    },
    {
      id: 'y',
      name: spec.valueName || 'y',
      role: 'dynamic',
      expression: `Normal(level${effects}, sv^2)`,
      column: ({ y }) => y as number | null | undefined,
    },
  ];
}
