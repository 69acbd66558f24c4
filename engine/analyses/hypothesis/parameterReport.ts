import type { HypothesisConfig, HypothesisThreshold } from '../../../common/routes/analysisRouteTypes';
import type {
  HypothesisReport,
  ParameterPosterior,
  ThresholdAnswer,
} from '../../../common/routes/hypothesisRouteTypes';
import type { SummaryLine } from '../../../common/routes/learningRouteTypes';
import { records } from '../../document/foreignRecords';
import { type Odds, oddsFactor, oddsOf, pointFactor } from './bayesFactors';
import { comparisonSummary } from './comparisonSummary';
import { largestOf, pairwiseComparisons } from './comparisons';
import { type Belief, type Parameter, parameterFigures } from './parameter';

interface ParameterQuestions extends Pick<HypothesisConfig, 'thresholds' | 'equivalence'> {
  credibleLevel: number;
  /** They are chances, so that their odds can be compared too. */
  chances?: boolean;
  /** They were learned apart, so their laws alone tell how they compare. */
  independent?: boolean;
  /** They are coefficients, which are also held against 0. */
  signTest?: boolean;
  /** The logarithm of the factor for a coefficient that is not 0, where its law does not reach so far. */
  farFactor?(parameter: Parameter): number | undefined;
  /** How likely each coefficient was to belong, for those that may be left out; by node. */
  inclusion?: ReadonlyMap<string, number>;
}

type ParameterReport = Required<
  Pick<HypothesisReport, 'parameters' | 'pairwise' | 'largest' | 'thresholds' | 'summary' | 'credibleLevel'>
>;

/** What can be asked of any quantities: their figures, how they compare, and where they lie. */
export function parameterReport(
  parameters: readonly Parameter[],
  { credibleLevel, thresholds, equivalence, signTest, farFactor, inclusion, ...how }: ParameterQuestions,
): ParameterReport {
  const delta = equivalence?.delta;
  const pairwise = pairwiseComparisons(parameters, {
    ...how,
    credibleLevel,
    ...(delta !== undefined && delta > 0 && { margin: delta }),
  });
  const largest = parameters.length > 1 ? largestOf(parameters, pairwise, how.independent) : [];
  const told = parameters.map(
    (parameter): ParameterPosterior => ({
      ...parameterFigures(parameter, credibleLevel),
      ...(signTest &&
        signFigures(parameter, credibleLevel, inclusion?.get(parameter.node), farFactor?.(parameter))),
    }),
  );
  return {
    parameters: told,
    pairwise,
    largest,
    thresholds: records(thresholds).flatMap((threshold) => thresholdAnswer(parameters, threshold)),
    summary: signTest
      ? signSummary(told, credibleLevel)
      : comparisonSummary({ parameters: told, pairwise, largest, credibleLevel }),
    credibleLevel,
  };
}

/** A coefficient against 0. One that may be left out is exactly 0 where it is, and has a sign where it is in. */
function signFigures(parameter: Parameter, level: number, inclusion?: number, farFactor?: number) {
  const { law, draws, effective, exact, prior } = parameter;
  const tail = (1 - level) / 2;
  const excludesZero = law.quantile(tail) > 0 || law.quantile(1 - tail) < 0;
  if (inclusion === undefined)
    return {
      pPositive: law.above(0),
      excludesZero,
      ...(farFactor === undefined
        ? pointFactor('bfNonzero', law.logDensity(0), prior?.law.logDensity(0), {
            exact: exact && prior?.law.source === 'exact',
          })
        : pointFactor('bfNonzero', -farFactor, 0, { exact })),
    };
  const [inside, positive] = [(value: number) => value !== 0, (value: number) => value > 0].map(
    (holds) => draws.filter(holds).length / draws.length,
  );
  return {
    ...(inside > 0 && { pPositive: positive / inside }),
    excludesZero,
    pIncluded: inside,
    ...oddsFactor('inclusionBf', oddsOf(inside), oddsOf(inclusion), Math.min(effective, draws.length)),
  };
}

/** The least chance to belong at which a regressor is named. */
const BELONGS = 0.75;

function signSummary(parameters: readonly ParameterPosterior[], level: number): SummaryLine[] {
  const selected = parameters.some(({ pIncluded }) => pIncluded !== undefined);
  const named = parameters.filter(({ pIncluded, excludesZero }) =>
    pIncluded === undefined ? !selected && excludesZero : pIncluded >= BELONGS,
  );
  const names = named.map(({ label, pIncluded }) =>
    pIncluded === undefined ? `**${label}**` : `**${label}** (${(100 * pIncluded).toFixed(0)}%)`,
  );
  const list = new Intl.ListFormat('en-GB').format(names);
  const one = named.length === 1;
  const text = selected
    ? named.length
      ? `${list} most likely ${one ? 'belongs' : 'belong'} in the regression.`
      : 'No regressor is likely to belong in the regression.'
    : named.length
      ? `${list} ${one ? 'differs' : 'differ'} from 0: ${one ? 'its' : 'each'} ${100 * level}% interval lies on one side of it.`
      : `Nothing can be told from 0: every ${100 * level}% interval holds it.`;
  return [{ level: 'finding', text }];
}

function thresholdAnswer(
  parameters: readonly Parameter[],
  { node, op, value }: HypothesisThreshold,
): ThresholdAnswer[] {
  const parameter = parameters.find((each) => each.node === node);
  if (!parameter || !Number.isFinite(value)) return [];
  const { label, exact, effective, prior } = parameter;
  const oddsIn = ({ law: { cdf, above } }: Belief): Odds =>
    op === '<' ? { yes: cdf(value), no: above(value) } : { yes: above(value), no: cdf(value) };
  const odds = oddsIn(parameter);
  const p = odds.yes;
  const beyond = !exact && (p < 0.5 / effective || p > 1 - 0.5 / effective);
  return [
    {
      node,
      label,
      op: op === '<' ? '<' : '>',
      value,
      p,
      ...(exact && { exact }),
      ...(beyond && {
        pBeyond: true,
        pBound: p < 0.5 ? 'below' : 'above',
        pWhy: `No particle of ${Math.round(effective).toLocaleString('en')} lies ${p < 0.5 ? 'there' : 'on the other side'}.`,
      }),
      ...oddsFactor('bf', odds, prior && oddsIn(prior), effective),
    },
  ];
}
