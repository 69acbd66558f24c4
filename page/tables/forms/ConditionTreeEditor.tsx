/*
 * Edits the condition of a rule as a tree of groups, state tests and number comparisons.
 * ConditionGroupEditor draws a group and calls itself for nested ones, passing down the whole tree
 * together with the path of positions to the part being drawn. A change anywhere makes a new tree
 * from that path and hands it to the onChange of the root, so no part holds a state of its own.
 * Path and tree must come from the same render, since a position means something only in the tree
 * it was counted in.
 */
import { Button, Checkbox, makeStyles, mergeClasses } from '@fluentui/react-components';
import { AddRegular, DismissRegular, GroupDismissRegular } from '@fluentui/react-icons';
import type { NodeConstant } from '../../../common/document/documentTypes';
import type { ParentEntry } from '../../../common/document/parentCombinations';
import type {
  ComparisonOperator,
  ConditionGroup,
  ConditionTree,
  DiscreteTest,
  NumericComparison,
} from '../../../common/document/tableTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import {
  addConditionAt,
  conditionAt,
  removeConditionAt,
  ungroupConditionAt,
  updateConditionAt,
} from '../../model/tables/conditionTreeEdits';
import { InsertParentButtons } from '../expression/InsertParentButtons';
import {
  CONDITION_MAX_DEPTH,
  newComparison,
  newStateTest,
  RULE_JOINS,
  RULE_OPERATORS,
} from '../tableVocabularies';
import { Chooser } from './Chooser';
import { newGroupIn } from './decisionRuleEdits';
import { useFormStyles } from './useFormStyles';

/** What the conditions of a node's rules may test. */
interface ConditionContext {
  numericParents: readonly { id: string; name: string; text?: string }[];
  discreteParents: readonly ParentEntry[];
  /**
   * Offered to both sides of a comparison, next to the numeric parents.
   */
  constants: readonly NodeConstant[];
  /** A table with a distribution can't follow comparisons of numbers. */
  numericAllowed?: boolean;
}

interface TreeProps {
  tree: ConditionGroup;
  context: ConditionContext;
  /**
   * Receives the complete new tree, even when only one deep condition has changed.
   */
  onChange(tree: ConditionGroup): void;
}

/** A part of the tree: the positions that lead to it from the root. */
type PartProps<Part> = TreeProps & { part: Part; path: number[] };

const useStyles = makeStyles({
  group: { display: 'flex', flexDirection: 'column', gap: '6px', minWidth: 0, flex: 1 },
  nested: {
    padding: '4px 6px 6px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderLeft: '2px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
  },
  child: { display: 'flex', alignItems: 'flex-start', gap: '6px', minWidth: 0 },
  connector: {
    flexShrink: 0,
    width: '22px',
    lineHeight: '24px',
    color: 'var(--colorNeutralForeground3)',
  },
  test: { display: 'flex', alignItems: 'flex-start', gap: '2px', flex: 1, minWidth: 0 },
  words: { flex: 1 },
});

/** The condition of a rule: tests and comparisons in groups. */
export function ConditionTreeEditor(props: TreeProps) {
  // The root is the part at the empty path. Its child 2 has the path [2], and the first child of
  // that one has [2, 0].
  return <ConditionGroupEditor {...props} part={props.tree} path={[]} />;
}

/**
 * The word shown between two conditions. The Record type makes the compiler ask for a word when a
 * new join is added.
 */
const CONNECTORS: Record<ConditionGroup['join'], string> = { all: 'and', any: 'or', odd: 'xor' };

/**
 * Draws one group: its join and its negation, then its children, then the buttons that add to it.
 * The rest of the props passes unchanged to the children, which get a path one position longer.
 */
function ConditionGroupEditor({ part, path, ...props }: PartProps<ConditionGroup>) {
  const styles = useStyles();
  const form = useFormStyles();
  const { tree, context, onChange } = props;
  // Only a nested group gets a frame and the buttons to ungroup or remove it. Leaving these off
  // the root is what keeps the cast in commit true.
  const isRoot = path.length === 0;
  // No edit takes the root away, which is a group.
  const commit = (next: ConditionTree) => onChange(next as ConditionGroup);
  // Merges the changes into the part of this render, so children and the other settings stay.
  // Unticking "not" sets negate to undefined instead of false, so an unnegated group carries no
  // false flag.
  const change = (changes: Partial<ConditionGroup>) =>
    commit(updateConditionAt(tree, path, () => ({ ...part, ...changes })));
  const add = (child: ConditionTree) => commit(addConditionAt(tree, path, child));
  // Comparisons are allowed unless the context says otherwise. The flag only hides the button that
  // adds one; comparisons already in the tree are still drawn and can be edited or removed.
  const { numericParents, discreteParents, numericAllowed = true } = context;
  // A group may be added while the path is shorter than CONDITION_MAX_DEPTH, so the deepest
  // possible group has a path of exactly that length and shows the note instead. Tests and
  // comparisons can still be added there, as they open no further level.
  return (
    <div className={mergeClasses(styles.group, !isRoot && styles.nested)}>
      <div className={form.line}>
        <Chooser
          label="How the conditions join"
          value={part.join}
          options={Object.entries(RULE_JOINS) as [ConditionGroup['join'], string][]}
          onChange={(join) => change({ join })}
        />
        <Checkbox
          label="not"
          checked={part.negate ?? false}
          onChange={(_, { checked }) => change({ negate: checked === true || undefined })}
        />
        {!isRoot && (
          <span className={form.end}>
            {canUngroup(tree, part, path) && (
              <IconButton
                tip="Ungroup — lift these conditions into the group above"
                name="Ungroup"
                icon={<GroupDismissRegular />}
                onClick={() => commit(ungroupConditionAt(tree, path))}
              />
            )}
            <IconButton
              tip="Remove group"
              icon={<DismissRegular />}
              onClick={() => commit(removeConditionAt(tree, path))}
            />
          </span>
        )}
      </div>
      {part.children.map((child, i) => (
        <div key={i} className={styles.child}>
          {i > 0 && <span className={styles.connector}>{CONNECTORS[part.join]}</span>}
          {child.kind === 'group' ? (
            <ConditionGroupEditor {...props} part={child} path={[...path, i]} />
          ) : (
            <ConditionEditor {...props} part={child} path={[...path, i]} />
          )}
        </div>
      ))}
      <div className={form.line}>
        {numericAllowed && numericParents.length > 0 && (
          <AddButton onClick={() => add(newComparison())}>Comparison</AddButton>
        )}
        {discreteParents.length > 0 && (
          <AddButton onClick={() => add(newStateTest(discreteParents))}>State test</AddButton>
        )}
        {path.length < CONDITION_MAX_DEPTH ? (
          <AppTooltip
            content="A nested group — its own match all / match any, bracketed for you"
            relationship="description"
          >
            <Button
              size="small"
              appearance="subtle"
              icon={<AddRegular />}
              onClick={() => add(newGroupIn(part))}
            >
              Group
            </Button>
          </AppTooltip>
        ) : (
          <span className={form.note}>Deepest level — use Raw for anything more nested.</span>
        )}
      </div>
    </div>
  );
}

function AddButton({ onClick, children }: { onClick(): void; children: string }) {
  return (
    <Button size="small" appearance="subtle" icon={<AddRegular />} onClick={onClick}>
      {children}
    </Button>
  );
}

/** Whether the conditions mean the same in the group above. */
function canUngroup(tree: ConditionGroup, { negate, children, join }: ConditionGroup, path: number[]) {
  // Dropping the last position gives the path of the enclosing group: [2, 0] becomes [2], and [2]
  // becomes the empty path of the root.
  const above = conditionAt(tree, path.slice(0, -1));
  // A negated group can't be dissolved, because its "not" covers the conditions together.
  // Otherwise the joins must agree: b and c inside "a and (b and c)" can be lifted, but those in
  // "a and (b or c)" can't. With at most one child the group's own join connects nothing, so it
  // may differ.
  return !negate && above?.kind === 'group' && (children.length <= 1 || join === above.join);
}

/** A test of a parent's state, or a comparison of numbers. */
function ConditionEditor({
  part,
  path,
  tree,
  context,
  onChange,
}: PartProps<DiscreteTest | NumericComparison>) {
  const styles = useStyles();
  const form = useFormStyles();
  // Replaces the condition at the path outright, so the callers pass a complete part. The cast
  // holds because a single condition has a path of at least one position, which leaves the root a
  // group.
  const set = (next: ConditionTree) => onChange(updateConditionAt(tree, path, () => next) as ConditionGroup);
  // The kind decides which of the two forms is drawn, while the button to remove the condition is
  // common to both.
  return (
    <div className={styles.test}>
      <div className={mergeClasses(form.line, styles.words)}>
        {part.kind === 'numeric' && <Comparison part={part} context={context} onChange={set} />}
        {part.kind === 'discrete' && (
          <StateTest part={part} parents={context.discreteParents} onChange={set} />
        )}
      </div>
      <IconButton
        tip="Remove condition"
        icon={<DismissRegular />}
        onClick={() => onChange(removeConditionAt(tree, path) as ConditionGroup)}
      />
    </div>
  );
}

interface ComparisonProps {
  part: NumericComparison;
  context: ConditionContext;
  /**
   * Receives the whole comparison with one of its three fields replaced.
   */
  onChange(part: NumericComparison): void;
}

/**
 * Both sides are kept as text and may be expressions, so nothing is parsed here. An operator that
 * isn't among the options is shown as it stands instead of as an empty choice.
 */
function Comparison({ part, context: { numericParents, constants }, onChange }: ComparisonProps) {
  // Shared by the left and right side so that both offer the same parents and constants.
  const side = { parents: numericParents, constants, width: 84 };
  return (
    <>
      <InsertParentButtons
        {...side}
        placeholder="expression"
        value={part.lhs}
        onChange={(lhs) => onChange({ ...part, lhs })}
      />
      <Chooser<ComparisonOperator>
        label="Comparison"
        unknown={part.op}
        value={part.op}
        options={RULE_OPERATORS}
        onChange={(op) => onChange({ ...part, op })}
      />
      <InsertParentButtons
        {...side}
        placeholder="expression / value"
        value={part.rhs}
        onChange={(rhs) => onChange({ ...part, rhs })}
      />
    </>
  );
}

interface StateTestProps {
  part: DiscreteTest;
  /**
   * The discrete parents that can be chosen, with the states they have now.
   */
  parents: readonly ParentEntry[];
  onChange(part: DiscreteTest): void;
}

/**
 * Choosing another parent also sets the state to that parent's first one, or to an empty text if
 * it has none. Otherwise the test would keep a state that belongs to the former parent.
 */
function StateTest({ part, parents, onChange }: StateTestProps) {
  const { parentId, state, negate } = part;
  // Not found when the test names a node that is no longer a parent. The list of states is then
  // empty and both choosers show their placeholder, but the stored test stays as it is until
  // something is chosen.
  const parent = parents.find(({ id }) => id === parentId);
  return (
    <>
      <Chooser
        label="Parent"
        width={64}
        placeholder="parent"
        value={parentId}
        options={parents.map(({ id, name }) => [id, name || id] as const)}
        onChange={(id) =>
          onChange({
            ...part,
            parentId: id,
            state: parents.find((each) => each.id === id)?.states[0] ?? '',
          })
        }
      />
      <Chooser
        label="Is or is not"
        width={56}
        value={negate ? 'not' : 'is'}
        options={[
          ['is', 'is'],
          ['not', 'is not'],
        ]}
        onChange={(word) => onChange({ ...part, negate: word === 'not' || undefined })}
      />
      <Chooser
        label="State"
        width={64}
        placeholder="state"
        value={state}
        options={(parent?.states ?? []).map((label) => [label] as const)}
        onChange={(label) => onChange({ ...part, state: label })}
      />
    </>
  );
}
