/*
 * Sets the fitted answer for the baseline case beside that for the selected case. Both are looked
 * up by question key, first in the plan and then among the predictions, and a case missing from
 * either is dropped. What remains is shown as small curves in a row if at least one distribution
 * can be turned into a law, and otherwise as plain lines of text; `figuresText` words the figures
 * for both layouts.
 */
import { makeStyles } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { LawShapePreview } from '../../tables/laws/LawShapePreview';
import { predictionsByKey } from '../fit/answerVerdicts';
import type { AnswersFit, PredictedCase } from '../fit/elicitationClient';
import { caseDescription, formatThreeSignificant } from '../record/answerTexts';
import { answerKey, type ElicitationQuestion, referenceConfig } from '../record/questionCases';
import { lawOfDistribution } from './fittedCurves';

const useStyles = makeStyles({
  row: { display: 'flex', gap: '16px', fontSize: '12px', lineHeight: '16px' },
  lines: { display: 'flex', flexDirection: 'column', gap: '4px', fontSize: '12px', lineHeight: '16px' },
  case: { display: 'flex', flexDirection: 'column', gap: '4px', flex: '1 1 0', minWidth: 0 },
  heading: { fontWeight: 600, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

interface FittedShapesAtCasesProps {
  network: Network;
  record: ElicitationRecord;
  fit: AnswersFit | undefined;
  plan: ElicitationQuestion[];
  /** A question's key. */
  selected: string | undefined;
}

/** The fitted shape of the baseline beside that of the selected case. */
export function FittedShapesAtCases({ network, record, fit, plan, selected }: FittedShapesAtCasesProps) {
  const styles = useStyles();
  const predictions = predictionsByKey(record, fit);
  const baseline = answerKey(referenceConfig(record), record);
  // The set keeps the baseline first and merges the two when the baseline itself is selected, so
  // it isn't shown twice. With nothing selected, `undefined` matches no question and adds nothing.
  // The empty array makes `flatMap` leave a case out.
  const cases = [...new Set([baseline, selected])].flatMap((key) => {
    const question = plan.find((each) => each.key === key);
    const prediction = question && predictions.get(question.key);
    return prediction ? { question, prediction, law: lawOfDistribution(prediction.distribution) } : [];
  });
  if (!cases.length) return null;
  // One law is enough for the row of shapes; a case without one then has its heading and figures
  // but no curve.
  if (!cases.some(({ law }) => law))
    return (
      <div className={styles.lines}>
        {cases.map(({ question, prediction }) => (
          <span key={question.key}>
            {caseDescription(network, record, question.config)}:{' '}
            {figuresText(prediction, (low, high) => `, 1 in 10 below ${low} and above ${high}`)}
          </span>
        ))}
      </div>
    );
  return (
    <div className={styles.row}>
      {cases.map(({ question, prediction, law }) => {
        // The baseline is known by its key, so it keeps this heading even when it is also the
        // selected case.
        const heading =
          question.key === baseline ? 'Baseline' : caseDescription(network, record, question.config, true);
        return (
          <div key={question.key} className={styles.case}>
            <AppTooltip content={heading} whenTruncated>
              <span className={styles.heading}>{heading}</span>
            </AppTooltip>
            {law && <LawShapePreview law={law} />}
            <MutedText>
              {figuresText(prediction, (low, high) => ` · 1 in 10 below ${low}, above ${high}`)}
            </MutedText>
          </div>
        );
      })}
    </div>
  );
}

function figuresText(
  { typical, low10, high10 }: PredictedCase,
  tailsText: (low: string, high: string) => string,
) {
  // The tails are told as a pair: with one of the two missing, neither is shown. The wording comes
  // from the caller, because the lines and the row join it to the typical value differently.
  const tails =
    low10 === undefined || high10 === undefined
      ? ''
      : tailsText(formatThreeSignificant(low10), formatThreeSignificant(high10));
  return `typically ${formatThreeSignificant(typical ?? NaN)}${tails}`;
}
