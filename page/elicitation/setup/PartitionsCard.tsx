/*
 * Lets the user divide a node's table into parts that are asked about separately, or have every
 * case asked. PartitionsCard switches between CaseList and Partitions by the record's mode, and
 * both draw their parts with PartRow. The settings of a part live in record.parts under the part's
 * key and are changed through withPart. Changes go out as new records through onCommit; choosing
 * partition factors also sets the node's parent order in the model store.
 */
import { Checkbox, makeStyles } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isCategoricalType } from '../../../common/document/nodeTypeClasses';
import type { ElicitationPartSettings, ElicitationRecord } from '../../../common/document/tableTypes';
import { counted } from '../../../common/text/countTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import {
  asksEveryCase,
  isDiscreteFactor,
  MAX_PARTITION_FACTORS,
  partEffectsMode,
  partitionFactors,
  withEveryCase,
  withPartitionBy,
} from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { Chooser } from '../../tables/forms/Chooser';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { isNumericKind } from '../fit/answerVerdicts';
import { useElicitationFamilies } from '../fit/distributionFamilies';
import {
  askedParts,
  type ElicitationPart,
  elicitationParts,
  everyCaseBlocker,
  partLabel,
} from '../record/elicitationParts';
import { factorNode } from '../record/questionCases';
import { requiredAnswers } from '../record/questionCounts';
import { ColumnOrderControl } from './ColumnOrderControl';
import { familyOptions } from './familyTexts';
import { NumberField, SetupStepHeading, SeveralChooser, useSetupStyles } from './SetupFields';
import type { SetupProps } from './setupProps';

/** Above this no case is listed. */
const EVERY_CASE_LIST_LIMIT = 48;
/** Above this asking about every case makes a long session. */
const EVERY_CASE_WARN_LIMIT = 60;

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '8px' },
  parts: { display: 'flex', flexDirection: 'column', gap: '4px' },
  part: { minHeight: '26px', borderTop: '1px solid var(--colorNeutralStroke3)', paddingTop: '4px' },
  label: { fontWeight: 600 },
});

/** Splits the table by factors that change everything, or asks about each of its cases. */
export function PartitionsCard(props: SetupProps) {
  // Hooks come before the return of null below, so that their order stays the same when the last
  // discrete factor goes away.
  const { network, node, record, kind, onCommit } = props;
  const styles = useStyles();
  const setup = useSetupStyles();
  // Both ways of dividing the table need a factor with separate cases; numeric factors alone give
  // nothing to split by.
  if (!record.parents.some(isDiscreteFactor)) return null;
  const everyCase = asksEveryCase(record);
  // A reason why every case cannot be asked, shown both as the tooltip and under the checkbox. It
  // disables the checkbox only while the mode is off: a record already in that mode must still be
  // able to leave it.
  const blocker = everyCaseBlocker(network, node, record);
  const curves = isNumericKind(kind) ? ' (one curve per case, the same kind of curve for all)' : '';
  return (
    <>
      <SetupStepHeading n={3} title={everyCase ? 'Every case' : 'Partitions'} />
      <div className={`${setup.card} ${styles.card}`}>
        <div>
          <AppTooltip
            relationship="description"
            content={
              blocker ??
              `One question for each combination of ${node.name}’s factors; each answer is that column of the table as given${curves}. Nothing is filled in from the other answers; a case that stands apart from the others is pointed out, never changed.`
            }
          >
            <Checkbox
              label="Ask about every case (nothing inferred)"
              checked={everyCase}
              disabled={!!blocker && !everyCase}
              onChange={(_, { checked }) => onCommit(withEveryCase(record, checked === true))}
            />
          </AppTooltip>
        </div>
        {blocker && <span className={setup.faint}>{blocker}</span>}
        {everyCase ? <CaseList {...props} /> : <Partitions {...props} />}
      </div>
    </>
  );
}

const questions = (count: number) => counted(count, 'question');

/** A ranked node's grades come from a function, which has no one outcome. */
const isFixable = (node: Node, kind: ElicitationKind) => isNumericKind(kind) || isCategoricalType(node);

/**
 * Lists the cases of the table when each one is asked. The two limits work separately: 50 cases
 * are too many to list but bring no warning, while 61 bring both.
 */
function CaseList(props: SetupProps) {
  const { network, node, record, kind } = props;
  const styles = useStyles();
  const setup = useSetupStyles();
  const cases = elicitationParts(network, record);
  const { minimum } = requiredAnswers(network, node, record);
  // Rows appear just where a case can be fixed at one value. For a ranked node the count of
  // questions is all there is, as its rows would have nothing to set.
  return (
    <>
      <MutedText>
        {cases.length} cases, {questions(minimum)}; nothing is filled in from the other answers.
        {cases.length > EVERY_CASE_WARN_LIMIT &&
          ' That is a long session: partitions or the usual questions ask far fewer.'}
      </MutedText>
      {cases.length > EVERY_CASE_LIST_LIMIT ? (
        <span className={setup.faint}>
          Too many cases to list here; a case can be fixed at one value from a smaller table.
        </span>
      ) : (
        isFixable(node, kind) && (
          <div className={styles.parts}>
            {cases.map((part) => (
              <PartRow key={part.key} {...props} part={part} checkLabel="Always one value (no question)" />
            ))}
          </div>
        )
      )}
    </>
  );
}

/**
 * Chooses the factors to split by and, once there are parts, shows the settings that depend on
 * them.
 */
function Partitions(props: SetupProps) {
  const { network, node, record, kind, onCommit } = props;
  const styles = useStyles();
  const setup = useSetupStyles();
  const networkId = useCurrentNetworkId();
  // An empty list means that the table is not split, and the whole lower half of the card goes by
  // this.
  const parts = elicitationParts(network, record);
  const { minimum, columns } = requiredAnswers(network, node, record);
  // The factors in use now. Comparing their number with that of the parents tells whether any
  // factor is left whose effect could be shared: with 3 parents and 2 split factors one remains,
  // with 2 and 2 the question about shared effects is dropped.
  const split = partitionFactors(record).map(({ id }) => id);
  // Keeps two places in step: the record gets the new split, and the model store gets the split
  // factors as this node's parent order in the current network. The order is taken from the new
  // record, not from the raw choice, so both hold the same list. Without a partitionBy in the new
  // record the parent order is left as it stands.
  const choose = (chosen: string[]) => {
    const next = withPartitionBy(record, chosen);
    onCommit(next);
    if (next.partitionBy) useModelStore.getState().setParentOrder(node.id, next.partitionBy, networkId);
  };
  // Just discrete factors are offered, at most MAX_PARTITION_FACTORS of them. The faint text below
  // names the limit as 2 in words, so it must be changed along with the constant.
  return (
    <>
      <div className={setup.line}>
        <AppTooltip
          relationship="description"
          content={`When ${node.name} behaves completely differently in some cases (a control in place or not, a breach or none), partition its table by that factor. Each partition gets its own answers and its own curve; the result is a partitioned table.`}
        >
          <span className={setup.name}>Partition by</span>
        </AppTooltip>
        <SeveralChooser
          label="Partition by"
          placeholder="No partitions"
          most={MAX_PARTITION_FACTORS}
          options={record.parents
            .filter(isDiscreteFactor)
            .map(({ id }) => [id, factorNode(network, id)?.name ?? id])}
          chosen={split}
          onChange={choose}
        />
      </div>
      {parts.length ? (
        <MutedText>
          {parts.length} partitions · {questions(minimum)}
          {columns !== undefined && ` for ${columns} columns`}
        </MutedText>
      ) : (
        <span className={setup.faint}>
          No partitions: one curve, shifted by the factors. Partition by up to 2 factors when some cases
          behave so differently that one curve cannot cover them all.
        </span>
      )}
      {parts.length > 0 && (
        <>
          <ColumnOrderControl {...props} />
          {record.parents.length > split.length && <SharedEffects {...props} />}
          <div className={styles.parts}>
            {parts.map((part) => (
              <PartRow
                key={part.key}
                {...props}
                part={part}
                checkLabel="Always one value (no questions)"
                named
              />
            ))}
          </div>
          {kind === 'ranked' && (
            <span className={setup.faint}>
              A ranked node’s partition cannot be fixed at one grade; give it a baseline answer instead.
            </span>
          )}
        </>
      )}
    </>
  );
}

/** Whether the other factors act the same way in every part, and where the expert is asked about them. */
function SharedEffects({ network, node, record, onCommit }: SetupProps) {
  const setup = useSetupStyles();
  const effects = partEffectsMode(record);
  const asked = askedParts(network, record);
  // The stored home part may no longer be among those asked, for instance after another split; the
  // first asked part then takes its place without a commit. If no part is asked, home is
  // undefined, which is why it is read only behind the check for more than one asked part.
  const home = asked.find(({ key }) => key === record.homePart) ?? asked[0];
  // Where to ask is a question only when the effects are shared and there are at least two parts
  // to choose from. Switching to separate leaves homePart in the record, so switching back finds
  // the earlier choice.
  return (
    <>
      <div className={setup.line}>
        <span>Do the other factors change {node.name} in the same way in every partition?</span>
        <Chooser
          label="Effects across the parts"
          value={effects}
          options={[
            ['shared', 'Yes, the same way'],
            ['separate', 'No, ask in each partition'],
          ]}
          onChange={(partEffects) => onCommit({ ...record, partEffects })}
        />
      </div>
      {effects === 'shared' && asked.length > 1 && (
        <div className={setup.line}>
          <span>Ask about them in</span>
          <Chooser
            label="Part the shared effects are asked in"
            value={home.key}
            options={asked.map((part) => [part.key, partLabel(network, record, part)])}
            onChange={(homePart) => onCommit({ ...record, homePart })}
          />
          <span className={setup.faint}>
            the partition the expert knows best; each other partition gets its own baseline and one check
          </span>
        </div>
      )}
    </>
  );
}

interface PartRowProps extends SetupProps {
  part: ElicitationPart;
  checkLabel: string;
  /** Says what the fixed value is of, and offers a curve of the part's own. */
  named?: boolean;
}

/**
 * One line for a case or partition. Both lists use it: Partitions passes named and so gets the
 * node's name and a curve chooser, CaseList does not.
 */
function PartRow({ network, node, record, kind, onCommit, part, checkLabel, named }: PartRowProps) {
  const styles = useStyles();
  const setup = useSetupStyles();
  const served = useElicitationFamilies();
  const label = partLabel(network, record, part);
  // A part without stored settings has no entry, hence the empty object: it is not fixed and
  // follows the curve of the rest.
  const { fixed, family } = entryOf(record.parts, part.key) ?? {};
  const states = node.configuration.states ?? [];
  // Sends just the changed settings; withPart keeps the others and drops those given as undefined.
  const set = (changes: ElicitationPartSettings) => onCommit(withPart(record, part.key, changes));
  // A fixed part has no uncertainty and needs no curve, and with the function family there is none
  // to choose.
  const hasCurve = named && !fixed && isNumericKind(kind) && record.model.family !== 'function';
  // Ticking the checkbox starts from 0 for a numeric node and from the first state otherwise. A
  // part fixed at 0 still counts as fixed, because the object around the value is tested, not the
  // value. The 'value' in and 'state' in checks then pick the matching editor. For the curve, the
  // empty string stands for "As for the rest" and is stored as no family at all.
  return (
    <div className={`${setup.line} ${styles.part}`}>
      <span className={styles.label}>{label}</span>
      {isFixable(node, kind) && (
        <Checkbox
          aria-label={`${label}: ${checkLabel}`}
          label={checkLabel}
          checked={!!fixed}
          onChange={(_, { checked }) =>
            set({ fixed: checked ? (isNumericKind(kind) ? { value: 0 } : { state: states[0] }) : undefined })
          }
        />
      )}
      {fixed && named && <span>{node.name} is always</span>}
      {fixed && 'value' in fixed && (
        <NumberField
          ariaLabel={`${label}: fixed value`}
          width={96}
          value={fixed.value}
          // An emptied field leaves the part as it is: nothing is no value.
          onCommit={(value) => value !== undefined && set({ fixed: { value } })}
        />
      )}
      {fixed && 'state' in fixed && (
        <Chooser
          label={`${label}: fixed state`}
          value={fixed.state}
          options={states.map((state) => [state])}
          unknown={fixed.state}
          onChange={(state) => set({ fixed: { state } })}
        />
      )}
      {hasCurve && (
        <>
          <span className={setup.name}>Curve</span>
          <Chooser
            label={`${label}: distribution`}
            value={family ?? ''}
            options={[['', 'As for the rest'], ...familyOptions(kind, served)]}
            text={family && family !== 'auto' ? family : undefined}
            onChange={(chosen) => set({ family: chosen || undefined })}
          />
        </>
      )}
    </div>
  );
}

/** The record with settings of one part changed; a setting given as undefined goes. */
function withPart(
  record: ElicitationRecord,
  key: string,
  changes: ElicitationPartSettings,
): ElicitationRecord {
  // A fresh object, so the deletions below do not touch the record that is still on screen. The
  // changes come last and win, even when they are undefined.
  const settings = { ...entryOf(record.parts, key), ...changes };
  // Removes cleared settings instead of leaving undefined keys. With a stored value of 3 and a
  // family, unticking the checkbox deletes fixed and keeps family, so the part's own curve comes
  // back.
  for (const name of ['fixed', 'family'] as const) if (!settings[name]) delete settings[name];
  // The entry stays under its key even when no setting is left, as an empty object, which PartRow
  // reads like a missing one.
  return { ...record, parts: { ...record.parts, [key]: settings } };
}
