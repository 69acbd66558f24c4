/*
 * Shows a table with one row for each threshold answer: the statement, its probability and what
 * `bayesColumn` adds for the Bayes factor. A probability appears as a bound when
 * `pValueBeyondText` gives one; otherwise it goes to `TailProbability`, which explains values that
 * the particles can't resolve. The text for copying is built apart from the table, by
 * `thresholdsTsv` from the same answers, with label, side and value in columns of their own.
 */
import type { ThresholdAnswer } from '../../../common/routes/hypothesisRouteTypes';
import { bayesFactorText, hasBayesFactor } from '../../engine/figures/bayesFactors';
import { pValueBeyondText } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { figureText } from '../../widgets/charts/figureFormats';
import { bayesColumn } from './BayesFigure';
import { type FigureColumn, FigureTable } from './FigureTable';
import { TailProbability } from './TailProbability';

const SIDES: Record<ThresholdAnswer['op'], string> = { '>': 'above', '<': 'below' };

const FACTOR_NOTE =
  'The Bayes factor: how much the data moved the odds of the statement against its opposite (posterior odds over prior odds) — above 1 for the statement, below 1 against it.';

/** How likely parameters lie above or below the values that were asked about. */
export function ThresholdsSection({
  answers,
  particles,
}: {
  answers: readonly ThresholdAnswer[];
  particles?: number;
}) {
  // With no answers there is no section at all, rather than a heading over an empty table.
  if (!answers.length) return null;
  const columns: FigureColumn<ThresholdAnswer>[] = [
    {
      head: 'statement',
      isText: true,
      // For the label 'a', the sign '>' and the value 2 this has the form 'P(a > 2)', while the
      // Bayes column describes the same row as 'a above 2, against not'.
      cell: ({ label, op, value }) => `P(${label} ${op} ${figureText(value)})`,
    },
    { head: 'probability', isAnswer: true, cell: (answer) => <Probability {...{ answer, particles }} /> },
    ...bayesColumn(
      answers,
      'bf',
      'Bayes factor',
      ({ label, op, value }) => `${label} ${SIDES[op]} ${figureText(value)}, against not`,
    ),
  ];
  // One answer with a Bayes factor is enough to show the note that explains it.
  return (
    <AnalysisSection
      title="Above or below a value"
      note={answers.some((answer) => hasBayesFactor(answer, 'bf')) ? FACTOR_NOTE : undefined}
      copy={{ what: 'these probabilities', tsv: () => thresholdsTsv(answers) }}
    >
      <FigureTable columns={columns} rows={answers} />
    </AnalysisSection>
  );
}

function Probability({ answer, particles }: { answer: ThresholdAnswer; particles?: number }) {
  // `pWhy` is read only for the tooltip of a bound, and its default gives a bound without a reason
  // of its own something to say.
  const { p, pTail, exact, pWhy = 'Beyond the resolved range: a bound.' } = answer;
  const bound = pValueBeyondText(answer);
  return (
    <>
      {bound ? (
        <AppTooltip content={pWhy} relationship="description">
          <span>{bound}</span>
        </AppTooltip>
      ) : (
        <TailProbability p={p} tail={pTail} particles={particles} />
      )}
      {exact && <ExactMark tip="Exact: read from the exact law, so it has no sampling error." />}
    </>
  );
}

function thresholdsTsv(answers: readonly ThresholdAnswer[]) {
  // The probability is the first of these that exists: the text of the bound, the approximated
  // tail, the plain `p`. With no bound, `p` 0 and `pTail` 1e-7, the copy holds 1e-7 and the next
  // column says 'normal approximation'.
  return tsvFromRows(
    ['parameter', 'above or below', 'value', 'probability', 'beyond the particles', 'Bayes factor'],
    answers.map((answer) => [
      answer.label,
      SIDES[answer.op],
      answer.value,
      pValueBeyondText(answer) ?? answer.pTail ?? answer.p,
      answer.pTail === undefined ? '' : 'normal approximation',
      bayesFactorText(answer, 'bf'),
    ]),
  );
}
