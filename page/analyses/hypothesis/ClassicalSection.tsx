/*
 * Shows the classical tests beside the Bayesian results, as a section that the caller opens and
 * closes. Tests lays out the overall tests, the table of coefficients and the table of pairs, and
 * the two tables gain a column of Bayes factors when the caller's parameters or pairs have them.
 * Copying takes a separate path: classicalTsv builds one table straight from the tests.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type {
  ClassicalTests,
  CoefficientTest,
  PairTest,
  PairwiseComparison,
  ParameterPosterior,
  TestResult,
} from '../../../common/routes/hypothesisRouteTypes';
import { hasBayesFactor } from '../../engine/figures/bayesFactors';
import { formatTwoSignificant } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { figureText } from '../../widgets/charts/figureFormats';
import { BayesFigure } from './BayesFigure';
import { type FigureColumn, FigureTable } from './FigureTable';
import { differStatement, hasPairFactors } from './PairSections';
import type { ComparedThing } from './ParametersSection';

const useStyles = makeStyles({
  tests: { display: 'flex', flexDirection: 'column', gap: '8px', color: 'var(--colorNeutralForeground2)' },
});

interface ClassicalSectionProps {
  of: ComparedThing;
  tests: ClassicalTests;
  /**
   * The section holds no state of its own: a click reports the opposite value through onToggle,
   * and nothing changes until the caller passes it back.
   */
  isOpen: boolean;
  onToggle(open: boolean): void;
  /** The Bayesian answer to the question of the overall test. */
  counterpart?: string;
  /** The compared quantities and their pairs, whose Bayes factors stand beside the tests. */
  parameters?: readonly ParameterPosterior[];
  pairs?: readonly PairwiseComparison[];
}

/** The textbook's tests of the same questions. */
export function ClassicalSection({ of, tests, isOpen, onToggle, ...beside }: ClassicalSectionProps) {
  // The copy is made from the data and not from what is drawn, so it also works while the section
  // is closed.
  return (
    <AnalysisSection
      title="Classical tests"
      copy={{ what: 'the classical tests', tsv: () => classicalTsv(tests, `all ${PLURAL[of]}`) }}
      actions={
        <Button
          size="small"
          appearance="subtle"
          aria-label={`${isOpen ? 'Hide' : 'Show'} classical tests`}
          aria-expanded={isOpen}
          onClick={() => onToggle(!isOpen)}
        >
          {isOpen ? 'Hide' : 'Show'}
        </Button>
      }
    >
      {isOpen && <Tests tests={tests} {...beside} />}
    </AnalysisSection>
  );
}

const PLURAL: Record<ComparedThing, string> = { parameter: 'groups', network: 'networks' };

const OTHER_QUESTION =
  'Classical tests answer a different question: how surprising data like these would be if there were no difference. They are computed from the data alone, without the prior; pairwise p-values are corrected for testing many pairs (Holm). The Bayesian probabilities above need no such correction. The Bayes factors beside them weigh the same two hypotheses by how well each predicted the data, and depend on the prior.';

type TestsProps = Pick<ClassicalSectionProps, 'tests' | 'counterpart' | 'parameters' | 'pairs'>;

function Tests({ tests, counterpart, parameters = [], pairs = [] }: TestsProps) {
  const styles = useStyles();
  // The coefficients may be missing and count as an empty list, while also, pairwise and notes
  // have to be there.
  const { level, overall, also, coefficients = [], pairwise, notes } = tests;
  // The level is that of confidence: 0.95 gives the heading "below 0.05".
  const below = `below ${belowText(level)}`;
  // Notes alone don't count as tests. They are still shown, but without the explanation of what
  // the tests answer.
  const hasTests = overall || also.length + coefficients.length + pairwise.length > 0;
  return (
    <div className={styles.tests}>
      {overall && (
        <OverallTest test={overall}>
          {counterpart && <div>Bayesian counterpart: {counterpart.replace(/\.$/, '')}.</div>}
        </OverallTest>
      )}
      {also.map((test) => (
        <OverallTest key={test.test} test={test} />
      ))}
      {coefficients.length > 0 && (
        <FigureTable columns={coefficientColumns(parameters, below)} rows={coefficients} />
      )}
      {pairwise.length > 0 && <FigureTable columns={pairColumns(pairs, below)} rows={pairwise} />}
      {notes.map((note) => (
        <div key={note}>{note}</div>
      ))}
      {hasTests && <MutedText>{OTHER_QUESTION}</MutedText>}
    </div>
  );
}

/** One that is too small for a number of the computer arrives as 0. */
function pText(p: number) {
  // Only an exact 0 becomes the bound; a tiny number that can still be represented is formatted
  // like the others.
  return p === 0 ? '< 10⁻³⁰⁰' : formatTwoSignificant(p);
}

function belowText(level: number) {
  return figureText(1 - level);
}

interface OverallTestProps {
  test: TestResult & { reading: string };
  children?: ReactNode;
}

/**
 * The degrees of freedom are left out when the test has none, and 0 would still be shown, since
 * the check is for undefined. The children follow the reading, which is where the Bayesian
 * counterpart goes.
 */
function OverallTest({ test: { test, statistic, df, p, reading }, children }: OverallTestProps) {
  return (
    <div>
      <b>{test}</b>: statistic {figureText(statistic)}
      {df !== undefined && `, ${figureText(df)} ${df === 1 ? 'degree' : 'degrees'} of freedom`}, p {pText(p)}
      <div>{reading}</div>
      {children}
    </div>
  );
}

/**
 * The flag arrives with the test and is not worked out here from p and the level. An empty text
 * for "no" makes the significant rows stand out, and the copied table uses the same words.
 */
const yes = ({ significant }: { significant: boolean }) => (significant ? 'yes' : '');

function coefficientColumns(
  parameters: readonly ParameterPosterior[],
  below: string,
): FigureColumn<CoefficientTest>[] {
  // One parameter with a factor is enough for the column to appear.
  const factors = parameters.some((each) => hasBayesFactor(each, 'bfNonzero'));
  return [
    { head: 'coefficient', isText: true, cell: ({ label }) => label },
    { head: 'estimate', cell: ({ estimate }) => figureText(estimate) },
    { head: 'standard error', cell: ({ se }) => figureText(se) },
    { head: 'statistic', cell: ({ test, statistic }) => `${test} = ${figureText(statistic)}` },
    { head: 'p', cell: ({ p }) => pText(p) },
    { head: below, isText: true, cell: yes },
    ...(factors
      ? [
          {
            head: 'Bayes factor for ≠ 0',
            cell({ label }: CoefficientTest) {
              // Coefficients and parameters are matched by label, so the labels must be spelt
              // alike on both sides. A coefficient without a partner gets an empty cell.
              const same = parameters.find((each) => each.label === label);
              return same && <BayesFigure answer={same} factor="bfNonzero" what={nonzeroStatement(same)} />;
            },
          },
        ]
      : []),
  ];
}

/**
 * Words the two hypotheses that the factor weighs: for a label "slope" it says "slope: ≠ 0 against
 * = 0".
 */
export function nonzeroStatement({ label }: { label: string }): string {
  return `${label}: ≠ 0 against = 0`;
}

function pairColumns(pairs: readonly PairwiseComparison[], below: string): FigureColumn<PairTest>[] {
  // A test may name its two sides in the other order than the comparison does. Both orders are
  // accepted, which is sound because the factor for A ≠ B does not depend on the order.
  const pairOf = ({ a, b }: PairTest) =>
    pairs.find(({ labelA, labelB }) => (labelA === a && labelB === b) || (labelA === b && labelB === a));
  return [
    { head: 'A vs B', isText: true, cell: ({ a, b }) => `${a} vs ${b}` },
    { head: 'test', isText: true, cell: ({ test }) => test },
    { head: 'p', cell: ({ p }) => pText(p) },
    { head: 'p, Holm-corrected', cell: ({ pHolm }) => pText(pHolm) },
    { head: below, isText: true, cell: yes },
    ...(hasPairFactors(pairs)
      ? [
          {
            head: 'Bayes factor A ≠ B',
            cell(test: PairTest) {
              const pair = pairOf(test);
              // The statement is worded from the comparison found, not from the test. Without one
              // the cell stays empty.
              return pair && <BayesFigure answer={pair} factor="bfDiffer" what={differStatement(pair)} />;
            },
          },
        ]
      : []),
  ];
}

/**
 * Puts the three sorts of tests under the same seven headings, so each row has to fill seven
 * places. An overall test names all groups or networks under A and leaves B, Holm and the last
 * column empty. A coefficient is set against "0" and has no Holm value. Statistics and p-values
 * are passed on as plain numbers, without the rounding of the screen.
 */
function classicalTsv({ level, overall, also, coefficients = [], pairwise }: ClassicalTests, all: string) {
  // The overall test may be missing; flatMap drops it then, so it leaves no empty row.
  const whole = [overall, ...also].flatMap((test) => test ?? []);
  return tsvFromRows(
    ['A', 'B', 'test', 'statistic', 'p', 'p (Holm)', `below ${belowText(level)}`],
    [
      ...whole.map(({ test, statistic, p }) => [all, '', test, statistic, p, '', '']),
      ...coefficients.map((each) => [
        each.label,
        '0',
        `${each.test} test of the coefficient`,
        each.statistic,
        each.p,
        '',
        yes(each),
      ]),
      ...pairwise.map((each) => [each.a, each.b, each.test, each.statistic, each.p, each.pHolm, yes(each)]),
    ],
  );
}
