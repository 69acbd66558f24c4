import type { ThresholdAnswer } from '../../../common/routes/hypothesisRouteTypes';
import { bayesFactorText, hasBayesFactor } from '../../engine/figures/bayesFactors';
import { formatProbabilityAsPercent, pValueBeyondText } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { figureText } from '../../widgets/charts/figureFormats';
import { bayesColumn } from './BayesFigure';
import { type FigureColumn, FigureTable } from './FigureTable';

const SIDES: Record<ThresholdAnswer['op'], string> = { '>': 'above', '<': 'below' };

const FACTOR_NOTE =
  'The Bayes factor: how much the data moved the odds of the statement against its opposite (posterior odds over prior odds) — above 1 for the statement, below 1 against it.';

/** How likely parameters lie above or below the values that were asked about. */
export function ThresholdsSection({ answers }: { answers: readonly ThresholdAnswer[] }) {
  if (!answers.length) return null;
  const columns: FigureColumn<ThresholdAnswer>[] = [
    {
      head: 'statement',
      isText: true,
      cell: ({ label, op, value }) => `P(${label} ${op} ${figureText(value)})`,
    },
    { head: 'probability', isAnswer: true, cell: (answer) => <Probability answer={answer} /> },
    ...bayesColumn(
      answers,
      'bf',
      'Bayes factor',
      ({ label, op, value }) => `${label} ${SIDES[op]} ${figureText(value)}, against not`,
    ),
  ];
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

function Probability({ answer }: { answer: ThresholdAnswer }) {
  const { p, exact, pWhy = 'Beyond the resolved range: a bound.' } = answer;
  const bound = pValueBeyondText(answer);
  return (
    <AppTooltip content={bound && pWhy} relationship="description">
      <span>
        {bound ?? formatProbabilityAsPercent(p)}
        {exact && <ExactMark tip="Exact: read from the exact law, so it has no sampling error." />}
      </span>
    </AppTooltip>
  );
}

function thresholdsTsv(answers: readonly ThresholdAnswer[]) {
  return tsvFromRows(
    ['parameter', 'above or below', 'value', 'probability', 'Bayes factor'],
    answers.map((answer) => [
      answer.label,
      SIDES[answer.op],
      answer.value,
      pValueBeyondText(answer) ?? answer.p,
      bayesFactorText(answer, 'bf'),
    ]),
  );
}
