/*
 * Runs the textbook test that fits the data behind a learned network. `constructTests` tries
 * grouped data first, then the coefficients of a regression, then a single test of the whole data
 * chosen by kind from `WHOLE_TESTS`. Each path is completed with the same empty defaults, so
 * callers get one shape whichever applied. A refusal during the latter two ends as a note instead
 * of an error.
 */
import type {
  GlmSpec,
  LearningConstruct,
  MultinomialSpec,
  MultivariateSpec,
  ReliabilityGrowthSpec,
} from '../../../common/document/learningTypes';
import { regularizedBetaI, studentTail } from '../../../common/laws/incompleteFunctions';
import { standardNormalCdf } from '../../../common/laws/standardNormal';
import type {
  ClassicalTests,
  CoefficientTest,
  TestResult,
} from '../../../common/routes/hypothesisRouteTypes';
import { kindRules } from '../../learning/kinds/kindTable';
import { factorise } from '../../numeric/linear';
import { Refusal } from '../../work/refusal';
import { chiSquare, classicalTests, readingOf } from './classicalSignificance';
import { groupDataOf } from './groupData';

/** The textbook's tests on the data that a network was learned from. `nameOf`: how people call a node. */
export async function constructTests(
  construct: LearningConstruct,
  level: number,
  nameOf: (node: string) => string,
): Promise<ClassicalTests> {
  const groups = groupDataOf(construct);
  if (groups) return classicalTests(groups, level);
  const { kind, spec } = construct;
  const none = { level, also: [], pairwise: [], notes: [] as string[] };
  try {
    if (kind === 'glm') return { ...none, ...(await coefficientTests(construct, level, nameOf)) };
    // Undefined for a kind without an entry and for data that a test cannot use; both go on to the
    // closing note.
    const result = WHOLE_TESTS[kind]?.(spec as never);
    if (result)
      return {
        ...none,
        overall: { ...result.test, reading: readingOf(result.test, level, result.readings) },
      };
  } catch (error) {
    // Anything but a refusal is a real failure and has to reach the caller.
    if (!(error instanceof Refusal)) throw error;
    return { ...none, notes: [error.message] };
  }
  return { ...none, notes: ['There is no classical test for this kind of network.'] };
}

async function coefficientTests(
  { kind, spec }: LearningConstruct,
  level: number,
  nameOf: (node: string) => string,
): Promise<Partial<ClassicalTests>> {
  const { method, terms, failures, fitStats = {} } = (await kindRules(kind)).classical!(spec);
  // A method named as a posterior mode uses the prior, so its coefficients are not reported as
  // classical; the notes alone are returned.
  const isEstimated = !method.startsWith('posterior mode');
  const notes = failures.map(
    (why) => `${isEstimated ? '' : 'There is no classical estimate: '}${why.replace(/\.$/, '')}.`,
  );
  if (!isEstimated) return { notes };
  const freedom = Number(fitStats.dfResidual);
  // Gaussian regressions estimate their spread from the residuals, hence t and F tests; other
  // families get z and likelihood ratio tests.
  const least = spec.family === 'gaussian';
  // On the scale of the network's own coefficients.
  const standardised = (spec as GlmSpec).standardise !== false;
  const coefficients = terms.flatMap((term): CoefficientTest[] => {
    const { id, node = id } = term;
    const { estimate, se } = (standardised && term.standardised) || term;
    // A missing, zero or NaN standard error gives no usable ratio, so the term is left out.
    if (!(se && se > 0)) return [];
    // For example 0.5 / 0.2 = 2.5, which as a z has p of about 0.012 and is significant at level
    // 0.95.
    const statistic = estimate / se;
    const p = least
      ? 2 * studentTail(Math.abs(statistic), freedom)
      : 2 * standardNormalCdf(-Math.abs(statistic));
    const test = least ? 't' : 'z';
    return [{ label: nameOf(node), test, estimate, se, statistic, p, significant: p < 1 - level }];
  });
  const { deviance, nullDeviance, dfNull } = fitStats;
  // Degrees of freedom spent on the regressors: 19 − 16 = 3. Absent statistics turn into NaN and
  // fail the check below, as does a model with the intercept alone.
  const used = Number(dfNull) - freedom;
  const explained = Number(nullDeviance) - Number(deviance);
  if (!(used > 0 && Number.isFinite(explained))) return { coefficients, notes };
  // An explained 30 over 3 against a deviance of 32 over 16 gives F = 10 / 2 = 5. In the other
  // branch, rounding could leave the explained part slightly negative, hence the floor at 0.
  const test = least
    ? varianceRatio(explained / used / (Number(deviance) / freedom), used, freedom)
    : chiSquare('Likelihood ratio against the intercept alone', Math.max(0, explained), used);
  const readings: [string, string] = [
    'The regressors together explain more than chance would.',
    'What the regressors explain could be chance.',
  ];
  return { coefficients, notes, overall: { ...test, reading: readingOf(test, level, readings) } };
}

function varianceRatio(statistic: number, df: number, second: number): TestResult {
  // The upper tail of the F law, written as an incomplete beta function: a statistic of 0 makes
  // the last argument 1 and p 1.
  const p = regularizedBetaI(second / 2, df / 2, second / (second + df * statistic));
  return {
    test: `F test of the whole regression (${df} and ${second} degrees of freedom)`,
    statistic,
    df,
    p,
  };
}

interface WholeTest {
  test: TestResult;
  readings: [significant: string, other: string];
}

const WHOLE_TESTS: Partial<Record<LearningConstruct['kind'], (spec: never) => WholeTest | undefined>> = {
  multinomial({ counts = [] }: MultinomialSpec) {
    const total = counts.reduce((sum, count) => sum + count, 0);
    // Empty or all-zero counts would make the expected count unusable as a divisor.
    if (!(total > 0)) return undefined;
    const expected = total / counts.length;
    // Counts of 10, 20 and 30 expect 20 each: 5 + 0 + 5 = 10, with 2 degrees of freedom.
    const statistic = counts.reduce((sum, count) => sum + (count - expected) ** 2 / expected, 0);
    return {
      test: chiSquare('Chi-squared goodness of fit to equal shares', statistic, counts.length - 1),
      readings: ['The shares differ by more than chance would explain.', 'The shares could all be equal.'],
    };
  },
  multivariateNormal: sphericity,
  factorModel: sphericity,
  reliabilityGrowth({ systems }: ReliabilityGrowthSpec) {
    // At a constant rate, failure times spread evenly over the test, with mean T / 2 and variance
    // T² / 12. Failures at 1, 2 and 3 in a test of 12 sum to 6 where 18 is expected, with variance
    // 36, so the statistic is −2: failures get rarer.
    let [sum, expected, variance] = [0, 0, 0];
    for (const { testTime, failures } of systems) {
      sum += failures.reduce((all, time) => all + time, 0);
      expected += (failures.length * testTime) / 2;
      variance += (failures.length * testTime ** 2) / 12;
    }
    if (!(variance > 0)) return undefined;
    const statistic = (sum - expected) / Math.sqrt(variance);
    return {
      test: { test: 'Laplace trend test', statistic, p: 2 * standardNormalCdf(-Math.abs(statistic)) },
      readings: [
        statistic < 0 ? 'Failures get rarer with time.' : 'Failures get more frequent with time.',
        'No trend can be told from chance.',
      ],
    };
  },
};

/** Bartlett's test: whether any variables go together at all. */
function sphericity({ variables, table }: MultivariateSpec): WholeTest | undefined {
  // One cell that is not a number drops its whole row.
  const rows = table.filter((row) => row.every((cell) => typeof cell === 'number')) as number[][];
  const [n, size] = [rows.length, variables.length];
  // With no more rows than variables the correlation matrix is singular, and its determinant has
  // no logarithm.
  if (n <= size || size < 2) return undefined;
  const means = variables.map((_, i) => rows.reduce((sum, row) => sum + row[i], 0) / n);
  const products = new Float64Array(size * size);
  for (const row of rows)
    for (let i = 0; i < size; i++)
      for (let j = 0; j < size; j++) products[i * size + j] += (row[i] - means[i]) * (row[j] - means[j]);
  const correlations = products.map((each, k) => {
    const [i, j] = [Math.floor(k / size), k % size];
    return each / Math.sqrt(products[i * size + i] * products[j * size + j]);
  });
  // Overwrites the matrix with its triangular factor. The determinant is the product of the
  // squared diagonal, so the loop adds twice each logarithm.
  factorise(correlations, size);
  let logDeterminant = 0;
  for (let i = 0; i < size; i++) logDeterminant += 2 * Math.log(correlations[i * size + i]);
  // With 21 rows, 2 variables and a correlation of 0.5: 18.5 × −ln 0.75 ≈ 5.32.
  const statistic = -(n - 1 - (2 * size + 5) / 6) * logDeterminant;
  return {
    test: chiSquare("Bartlett's test of sphericity", statistic, (size * (size - 1)) / 2),
    readings: [
      'The variables go together by more than chance would explain.',
      'The variables could be unrelated.',
    ],
  };
}
