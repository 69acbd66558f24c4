/*
 * Lets the user see which distribution a numeric node was fitted with, choose another and answer
 * what that choice needs to know beyond the expert's answers. The controls hold no record of their
 * own: each takes the current one, builds a changed copy and hands it to onCommit. The list of
 * families is derived from the fit and passed down, so the chooser and the extra questions work
 * from the same list.
 */
import { Select } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationFamily, FamilyQuestion } from '../../../common/routes/elicitationRouteTypes';
import { MutedText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { Chooser } from '../../tables/forms/Chooser';
import { isNumericKind } from '../fit/answerVerdicts';
import { useFamiliesOf, withFamily } from '../fit/distributionFamilies';
import type { AnswersFit } from '../fit/elicitationClient';
import { valuesLabel } from '../record/elicitationParts';
import { factorNode } from '../record/questionCases';
import { familyChoiceText, familyOptions, fitFamilySummary } from './familyTexts';
import { NumberField, useSetupStyles } from './SetupFields';

interface RecordEditorProps {
  record: ElicitationRecord;
  /**
   * Receives the whole changed record, not just the field that was edited.
   */
  onCommit(record: ElicitationRecord): void;
}

interface CurveShapeChooserProps extends RecordEditorProps {
  network: Network;
  kind: ElicitationKind;
  fit: AnswersFit | undefined;
}

/** What a numeric node was fitted as, and the choice of something else. */
export function CurveShapeChooser({ network, record, kind, fit, onCommit }: CurveShapeChooserProps) {
  const styles = useSetupStyles();
  // Called before the early return below, because a hook must run on each render.
  const served = useFamiliesOf(fit);
  // Nothing is shown for a node that is not numeric, nor for one whose family is "function".
  if (!isNumericKind(kind) || record.model.family === 'function') return null;
  const summary = fitFamilySummary(record, fit, ({ states }) => valuesLabel(network, Object.entries(states)));
  // A factor whose node is not found in the network is listed under its id.
  const factors = record.parents.map(({ id }) => [id, factorNode(network, id)?.name ?? id] as const);
  return (
    <div className={styles.line}>
      {summary && <span>{summary}</span>}
      <span className={styles.name}>Each factor</span>
      <DistributionChooser record={record} kind={kind} served={served} onCommit={onCommit} />
      <FamilyExtraQuestions record={record} served={served} factors={factors} onCommit={onCommit} />
    </div>
  );
}

interface DistributionChooserProps extends RecordEditorProps {
  kind: ElicitationKind;
  /**
   * Undefined as long as no list of families is at hand; the texts and options must cope with
   * that.
   */
  served: ElicitationFamily[] | undefined;
}

export function DistributionChooser({ record, kind, served, onCommit }: DistributionChooserProps) {
  // A record without a family shows as "auto"; the record itself is not changed by this.
  const family = record.model.family ?? 'auto';
  return (
    <Chooser
      label="Distribution"
      value={family}
      options={familyOptions(kind, served)}
      unknown={familyChoiceText(family, kind, served)}
      width={160}
      onChange={(chosen) => onCommit(withFamily(record, chosen, served))}
    />
  );
}

/**
 * The factor names are optional, so the questions can also be used where only the record is at
 * hand.
 */
interface FamilyExtraQuestionsProps extends RecordEditorProps {
  served: ElicitationFamily[] | undefined;
  /** The factors by name; by id when absent. */
  factors?: readonly (readonly [id: string, name: string])[];
}

/** What the chosen family must know beside the answers. */
export function FamilyExtraQuestions({ record, served, factors, onCommit }: FamilyExtraQuestionsProps) {
  const styles = useSetupStyles();
  const { model } = record;
  // No questions appear while the list is absent or does not hold the record's family.
  const { extraQuestions = [] } = served?.find(({ family }) => family === model.family) ?? {};
  // Stores one answer in the model under the question's key. Undefined removes the key altogether
  // instead of leaving it there with an undefined value.
  const answer = (key: FamilyQuestion['key'], value: string | number | undefined) => {
    // Takes the old value out first, so both outcomes start from a model without it and the record
    // passed in stays unmodified.
    const { [key]: _, ...others } = model;
    onCommit({ ...record, model: value === undefined ? others : { ...others, [key]: value } });
  };
  return extraQuestions.map(({ key, label, kind }) => {
    // The type is checked before display: a number stored under a question about a parent shows as
    // "None", and text under a numeric question as an empty field. Choosing "None" yields an empty
    // string, which is turned into undefined and so clears the key.
    const value = model[key];
    return (
      <span key={key} className={styles.line}>
        <MutedText>{label}</MutedText>
        {kind === 'parent' ? (
          <Select
            size="small"
            aria-label={label}
            value={typeof value === 'string' ? value : ''}
            onChange={(_, data) => answer(key, data.value || undefined)}
          >
            <option value="">None</option>
            {(factors ?? record.parents.map(({ id }) => [id, id] as const)).map(([id, name]) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        ) : (
          <NumberField
            ariaLabel={label}
            width={80}
            value={typeof value === 'number' ? value : undefined}
            onCommit={(number) => answer(key, number)}
          />
        )}
      </span>
    );
  });
}
