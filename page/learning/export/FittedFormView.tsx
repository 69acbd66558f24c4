/*
 * Shows a fitted model before it is exported: the sentence on how it was estimated, its equations,
 * the regimes it went through and what it takes as input. The form is sorted into inputs, outputs
 * and transforms by fittedNodes, and the other functions of fittedFormTexts turn it into words.
 * The view keeps no state: picks of input laws come in as picked and go out through onPick, so the
 * equations drawn here don't change with a pick.
 */
import { makeStyles } from '@fluentui/react-components';
import type { LearningSpec } from '../../../common/document/learningTypes';
import type { FittedForm } from '../../../common/routes/learningRouteTypes';
import { WarningText } from '../../kit/text/MutedText';
import { fitSentence, fittedModelWords, fittedNodes, nodeEquations, regimeText } from './fittedFormTexts';
import { InputFamilyPickers } from './InputFamilyPickers';
import type { PickedFamilies } from './inputFamilies';

/**
 * An equation can be one long run without spaces, so it may break anywhere instead of running out
 * of the box.
 */
const useStyles = makeStyles({
  box: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '16px' },
  head: { fontSize: '13px', fontWeight: 600, color: 'var(--colorNeutralForeground1)' },
  equations: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    padding: '8px 10px',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontFamily: 'var(--fontFamilyMonospace)',
    overflowWrap: 'anywhere',
  },
});

interface FittedFormViewProps {
  form: FittedForm;
  spec: LearningSpec;
  isRegression: boolean;
  picked: PickedFamilies;
  onPick(node: string, family: string): void;
}

/** What an export would write. */
export function FittedFormView({ form, spec, isRegression, picked, onPick }: FittedFormViewProps) {
  const styles = useStyles();
  const { inputs, outputs, transforms } = fittedNodes(form, isRegression);
  const { text, warns } = fitSentence(form, isRegression);
  const regimes = regimeText(form, spec);
  // Outputs come before transforms. Inputs get no equation here, as InputFamilyPickers tells their
  // laws. The whole node list goes along because a partitioned node names its parents by id only.
  const equations = [...outputs, ...transforms].flatMap((node) => nodeEquations(node, form.nodes));
  return (
    <div className={styles.box}>
      <div className={styles.head}>The fitted {fittedModelWords(form, isRegression)}</div>
      {warns ? <WarningText>{text}</WarningText> : <div>{text}</div>}
      {equations.length > 0 && (
        <div className={styles.equations}>
          {equations.map((equation) => (
            <div key={equation}>{equation}</div>
          ))}
        </div>
      )}
      {regimes && <div>{regimes}</div>}
      {inputs.length > 0 && (
        <div>
          {isRegression ? 'Covariates' : 'Values to set'}: {inputs.map(({ name }) => name).join(', ')}.
        </div>
      )}
      <InputFamilyPickers
        inputs={inputs}
        inputFamilies={form.inputFamilies}
        picked={picked}
        onPick={onPick}
      />
      {form.droppedDependence && <div>{form.droppedDependence}</div>}
    </div>
  );
}
