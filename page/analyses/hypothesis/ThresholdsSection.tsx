import { makeStyles } from '@fluentui/react-components';
import type { ThresholdAnswer } from '../../../common/routes/hypothesisRouteTypes';
import { bayesFactorText, hasBayesFactor } from '../../engine/figures/bayesFactors';
import { formatProbabilityAsPercent, pValueBeyondText } from '../../engine/figures/figureTexts';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ExactMark } from '../../kit/blocks/ExactnessTags';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { figureText } from '../../widgets/charts/figureFormats';
import { bayesFigureText } from './bayesFactorTexts';

const useStyles = makeStyles({
  answer: {
    display: 'flex',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    gap: '12px',
    padding: '5px 0',
    borderBottom: '1px solid var(--colorNeutralStroke3)',
    fontVariantNumeric: 'tabular-nums',
  },
  figure: { flexShrink: 0, fontWeight: 600 },
});

const SIDES: Record<ThresholdAnswer['op'], string> = { '>': 'above', '<': 'below' };

/** How likely parameters lie above or below the values that were asked about. */
export function ThresholdsSection({ answers }: { answers: readonly ThresholdAnswer[] }) {
  const styles = useStyles();
  if (!answers.length) return null;
  return (
    <AnalysisSection
      title="Above or below a value"
      copy={{ what: 'these probabilities', tsv: () => thresholdsTsv(answers) }}
    >
      <div>
        {answers.map((answer, i) => (
          <AppTooltip key={i} content={tipOf(answer)} relationship="description">
            <div className={styles.answer}>
              <span>{`P(${answer.label} ${answer.op} ${figureText(answer.value)})`}</span>
              <span className={styles.figure}>
                {pValueBeyondText(answer) ?? formatProbabilityAsPercent(answer.p)}
                {answer.exact && (
                  <ExactMark tip="Exact: read from the exact law, so it has no sampling error." />
                )}
              </span>
            </div>
          </AppTooltip>
        ))}
      </div>
    </AnalysisSection>
  );
}

/** How much the data moved the odds of the statement, and why its probability is only a bound. */
function tipOf(answer: ThresholdAnswer): string | undefined {
  const { label, op, value, pWhy = 'Beyond the resolved range: a bound.' } = answer;
  const factor =
    hasBayesFactor(answer, 'bf') &&
    `Bayes factor for ${bayesFigureText(answer, 'bf', `${label} ${SIDES[op]} ${figureText(value)}, against not`).tip}`;
  return [pValueBeyondText(answer) && pWhy, factor].filter(Boolean).join(' ') || undefined;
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
