import { lawOf } from '../../../common/laws/lawTable';
import { standardNormalCdf, standardNormalQuantile } from '../../../common/laws/standardNormal';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import type { FitCheck, FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { type Foretold, foretoldReadings } from '../../dynamic/foretold';
import type { Calculation } from '../../dynamic/pointLikelihoods';
import { deviationOf, meanOf } from '../../numeric/moments';
import { type RandomStream, randomStream } from '../../numeric/random';
import { scorePanel } from './quantilePlot';
import { verdictOf } from './verdict';

const CHI_SQUARED = lawOf('ChiSquared')!;
const SEED_PURPOSE = 332;
/** No forecast is so sure that a reading could be further out. */
const LEAST_SHARE = 1e-5;
/** From so many steps on it can be told whether the scores follow one another. */
const ENOUGH_STEPS = 5;

/** Whether a dynamic network forecasts its own time table as well as it says it does; nodes go by their ids. */
export async function dynamicFitReport(
  step: DbnStepPlan,
  calculation: Calculation,
): Promise<FitCheckReport | { error: string }> {
  const { readings, draws } = await foretoldReadings(step, calculation);
  if (!readings.length)
    return { error: 'The time table holds no readings that the network could have foretold.' };
  const random = randomStream({ seed: 1, purpose: SEED_PURPOSE });
  const nodes = [...new Set(readings.map(({ node }) => node))].map((node) => {
    const own = readings.filter((reading) => reading.node === node);
    return { node, own, scores: Float64Array.from(own, (reading) => scoreOf(reading, random)) };
  });
  const checks = nodes.flatMap(({ node, own, scores }) => scoreChecks(node, own, scores));
  return {
    replicates: draws,
    verdict: verdictOf({ checks }),
    qq: { scale: 'scores', panels: nodes.map(({ node, scores }) => scorePanel(node, scores, random).panel) },
    checks,
    values: readings.map(({ node, step: row, value, below, upTo }) => {
      const tail = Math.min(1, 2 * Math.min(upTo, 1 - below));
      return { row, group: '', node, value, tail, outlier: tail < 0.01 };
    }),
    predictive: 'givenParticles',
    notes: [],
  };
}

/**
 * A reading's place in its forecast; within a state or a count anywhere: a randomised quantile residual (Dunn and Smyth,
 * 1996).
 */
function scoreOf({ below, upTo }: Foretold, random: RandomStream): number {
  const share = upTo > below ? below + random.uniform() * (upTo - below) : below;
  return standardNormalQuantile(Math.min(1 - LEAST_SHARE, Math.max(LEAST_SHARE, share)));
}

/** Scores of a right network are standard normal and know nothing of one another, so their figures have known laws. */
function scoreChecks(node: string, readings: readonly Foretold[], scores: Float64Array): FitCheck[] {
  const count = scores.length;
  if (count < 2) return [];
  const free = count - 1;
  const spread = deviationOf(scores);
  const chance = CHI_SQUARED.cdf(free * spread ** 2, free, 0, 0, 0);
  const spreadAt = (share: number) => Math.sqrt(CHI_SQUARED.quantile(share, free, 0, 0, 0) / free);
  const around = (statistic: string, observed: number, error: number): FitCheck => ({
    statistic: `${statistic} of ${node}`,
    observed,
    lo: -1.959963984540054 * error,
    median: 0,
    hi: 1.959963984540054 * error,
    p: 2 * standardNormalCdf(-Math.abs(observed) / error),
    exact: true,
  });
  const pairs = Array.from(scores).flatMap((score, i): [number, number][] =>
    i && readings[i].step === readings[i - 1].step + 1 ? [[scores[i - 1], score]] : [],
  );
  return [
    around('mean', meanOf(scores), 1 / Math.sqrt(count)),
    {
      statistic: `spread of ${node}`,
      observed: spread,
      lo: spreadAt(0.025),
      median: spreadAt(0.5),
      hi: spreadAt(0.975),
      p: Math.min(1, 2 * Math.min(chance, 1 - chance)),
      exact: true,
    },
    ...(pairs.length >= ENOUGH_STEPS
      ? [around('correlation with the step before', correlationOf(pairs), 1 / Math.sqrt(pairs.length))]
      : []),
  ];
}

function correlationOf(pairs: [number, number][]): number {
  const [first, second] = [0, 1].map((k) => pairs.map((pair) => pair[k]));
  const [a, b] = [meanOf(first), meanOf(second)];
  const together = pairs.reduce((sum, [x, y]) => sum + (x - a) * (y - b), 0);
  return together / ((pairs.length - 1) * deviationOf(first) * deviationOf(second));
}
