/*
 * Shows the case a question asks about as one chip for each parent, marking what differs from the
 * case it is compared with. Two cases play a part: the reference, worked out from the record,
 * decides whether this is a baseline and which values are called usual, while the previous case,
 * passed in by the caller, decides which chips are marked as changed. When every case is asked,
 * the lines about partitions and comparison are left out.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { MutedText } from '../../kit/text/MutedText';
import { asksEveryCase, isPartFixed, isPartitionedRecord } from '../../model/elicitation/partitionFactors';
import { factorValueWords } from '../record/answerTexts';
import { partKeyOf, partLabel, partReferenceConfig } from '../record/elicitationParts';
import { factorNode, referenceConfig } from '../record/questionCases';

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '6px', fontSize: '12px', lineHeight: '16px' },
  chips: { display: 'flex', flexWrap: 'wrap', gap: '6px' },
  chip: {
    display: 'inline-flex',
    alignItems: 'baseline',
    flexWrap: 'wrap',
    gap: '0 6px',
    padding: '4px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
  },
  changed: { border: '1px solid var(--colorStatusDangerForeground1)' },
  value: { color: 'var(--colorStatusDangerForeground1)' },
  note: { fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
});

interface CaseFactorsCardProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
  config: ElicitationCase;
  /** The case that this one is compared with; nothing for the baseline. */
  previous?: ElicitationCase;
}

/** Which case a question is about, factor by factor, and what it changes from the baseline. */
export function CaseFactorsCard({ network, node, record, config, previous }: CaseFactorsCardProps) {
  const styles = useStyles();
  // Needed before the comparison below: with no parents, every() would be true and the case would
  // pass for a baseline.
  if (!record.parents.length)
    return <MutedText>{node.name} has no parents: one question, about cases in general.</MutedText>;
  const isAlone = asksEveryCase(record);
  // When every case is asked there is one reference for the whole record; otherwise it is that of
  // the partition this case falls in.
  const reference = isAlone ? referenceConfig(record) : partReferenceConfig(record, config);
  // True only if all the parents have their reference value; one that differs is enough to make it
  // a comparison.
  const isBaseline = record.parents.every(({ id }) => entryOf(config, id) === entryOf(reference, id));
  const isPartitioned = isPartitionedRecord(record);
  const key = partKeyOf(record, config);
  return (
    <div className={styles.card}>
      {isPartitioned && !isAlone && (
        <span>
          Partition: {partLabel(network, record, { key, states: config })}
          {isPartFixed(record, key) && ' (fixed)'}
        </span>
      )}
      {!isAlone && <MutedText>{comparisonText(isPartitioned, isBaseline)}</MutedText>}
      <div className={styles.chips}>
        {record.parents.map(({ id }) => {
          // May find no node, in which case the chip falls back to the parent's id.
          const parent = factorNode(network, id);
          const words = factorValueWords(parent, config[id]);
          // Measured against the previous case, not the reference. Without a previous case no chip
          // is marked.
          const isChanged = !!previous && entryOf(config, id) !== entryOf(previous, id);
          // Rendered only on unchanged chips, which is why a previous case can give the same note
          // to all of them. Without one, a value equal to the reference is called usual and a
          // different one gets no note.
          const note = previous
            ? 'as in the baseline'
            : entryOf(config, id) === entryOf(reference, id) && 'usual';
          return (
            <span key={id} className={mergeClasses(styles.chip, isChanged && styles.changed)}>
              {parent?.name ?? id}
              {isChanged ? (
                <span>
                  {factorValueWords(parent, previous[id])} (baseline) →{' '}
                  <b className={styles.value}>{words}</b>
                </span>
              ) : (
                <>
                  <b>{words}</b>
                  {note && <span className={styles.note}>{note}</span>}
                </>
              )}
            </span>
          );
        })}
      </div>
    </div>
  );
}

/**
 * Used only when not every case is asked. The texts ending in a colon lead into the chips that
 * follow.
 */
function comparisonText(isPartitioned: boolean, isBaseline: boolean) {
  if (isPartitioned)
    return isBaseline
      ? 'This partition’s baseline: every other factor at its usual case.'
      : 'Compared with this partition’s baseline:';
  return isBaseline
    ? 'The baseline: every factor at its usual case.'
    : 'Compared with the baseline (question 1):';
}
