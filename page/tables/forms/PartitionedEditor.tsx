/*
 * Edits a node that has one expression for each combination of its partition parents' states.
 * Ticking parents rewrites the partitions in the store, unless the combinations would exceed the
 * limit; such a choice is kept only locally and the stored table stays as it was. Below the ticks,
 * each combination gets either a choice of state or an expression editor, depending on the node's
 * type, its other parents and the text already there. Expressions and combinations are matched by
 * position alone, so both lists must keep the same order.
 */
import { Button, Checkbox } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { INTERVAL_TYPES, isCategoricalType } from '../../../common/document/nodeTypeClasses';
import {
  nodeParents,
  PARTITION_COMBINATION_LIMIT,
  type ParentCombination,
  type ParentEntry,
  parentCombinationCount,
  parentCombinations,
  partitionableParents,
} from '../../../common/document/parentCombinations';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { GrowingList } from '../../kit/controls/GrowingList';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { networkById } from '../../model/document/modelLookUps';
import { namedWithStep } from '../../model/dynamic/lagRules';
import { useModelStore } from '../../model/store/modelStore';
import { isMultinomialLogit } from '../../model/tables/choiceModels';
import { stateLiteralExpression, stateOfLiteralExpression } from '../../model/tables/clauseRules';
import { expressionsInPlace } from '../../model/tables/partitionedExpressions';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { ExpressionTableEditor } from '../expression/ExpressionTableEditor';
import { Chooser } from './Chooser';
import { CombinationChips, PartitionBlock } from './PartitionBlock';
import { PartitionCell } from './PartitionCell';
import { useFormStyles } from './useFormStyles';

/** Defines a node by one expression for each combination of some parents' states. */
export function PartitionedEditor({ node }: { node: Node }) {
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // No network may be found for the current id. The split into two components lets Partitions use
  // its hooks with a network at hand.
  return network ? <Partitions network={network} node={node} /> : null;
}

/** All expressions are edited the same way. */
type Mode = 'guided' | 'raw';

interface PartitionsProps {
  network: Network;
  node: Node;
}

function Partitions({ network, node }: PartitionsProps) {
  const styles = useFormStyles();
  // Held here rather than in each editor, so that one switch changes all the blocks together.
  const [mode, setMode] = useState<Mode>('guided');
  /** The parents that are ticked, while they make too many combinations to be written. */
  const [refused, setRefused] = useState<string[]>();
  const { partitions: written, expressions } = expressionsInPlace(network, node);
  // A refused choice takes precedence, so the boxes show what the user ticked and the next click
  // starts from there, although the store still has the older partitions.
  const partitions = refused ?? written;
  const candidates = namedWithStep(network, node.id, partitionableParents(network, node));
  // Ids that are no longer candidates drop out here, as flatMap discards the empty array.
  const chosen = partitions.flatMap((id) => candidates.find((parent) => parent.id === id) ?? []);
  const isChosen = (id: string) => chosen.some((parent) => parent.id === id);
  // The parents that the partitions do not cover, which the expressions themselves have to read.
  const others = nodeParents(network, node).filter(({ id }) => !isChosen(id));
  const takesStates = isCategoricalType(node);
  // A plain state for each combination is not enough in two cases: a remaining parent is of an
  // interval type, so the result has to be computed from its value, or an expression is already a
  // multinomial logit.
  const needsFormulas =
    takesStates &&
    (others.some(({ configuration }) => INTERVAL_TYPES.includes(configuration.type)) ||
      expressions.some(isMultinomialLogit));
  // Only the number is computed here. The combinations are built in Combinations, which is
  // rendered only within the limit, so a huge product costs no more than a warning.
  const count = parentCombinationCount(chosen);
  const choose = (id: string, ticked: boolean) => {
    // The clicked parent takes its new tick and the others keep theirs. Filtering the candidates
    // makes the result follow their order, not the order of clicks: with candidates A, B, C and C
    // chosen, ticking A gives A, C.
    const next = candidates.filter((parent) => (parent.id === id ? ticked : isChosen(parent.id)));
    const ids = next.map((parent) => parent.id);
    const isTooMany = parentCombinationCount(next) > PARTITION_COMBINATION_LIMIT;
    // A choice that fits clears the refused one, so that the display follows the store again.
    setRefused(isTooMany ? ids : undefined);
    // The store is written only when the choice fits; otherwise the expressions in place would be
    // replaced for a table that cannot be shown.
    if (!isTooMany) useModelStore.getState().setPartitions(node.id, ids, undefined, network.id);
  };
  // The switch between guided and raw appears only where some expression editor can be shown. A
  // node whose combinations are blank or plain states has rows of choosers, for which the mode
  // means nothing.
  return (
    <div className={styles.form}>
      {(!takesStates || needsFormulas || expressions.some(isFormula)) && (
        <div className={styles.line}>
          <SegmentedChoice<Mode>
            ariaLabel="How expressions are edited"
            value={mode}
            options={[
              ['guided', 'Guided'],
              ['raw', 'Raw'],
            ]}
            onChange={setMode}
          />
        </div>
      )}
      <TitledBlock title="Partition on">
        {candidates.length === 0 && <div className={styles.note}>No discrete parents to partition on.</div>}
        <div className={styles.line}>
          {candidates.map(({ id, name }) => (
            <Checkbox
              key={id}
              label={name || id}
              checked={isChosen(id)}
              onChange={(_, { checked }) => choose(id, checked === true)}
            />
          ))}
        </div>
      </TitledBlock>
      {chosen.length === 0 && (
        <div className={styles.note}>Select at least one discrete parent above to partition on.</div>
      )}
      {count > PARTITION_COMBINATION_LIMIT && (
        <div className={styles.problem}>
          These partition parents make {count.toLocaleString('en-US')} combinations — one expression each, too
          many to show or author here. Untick a parent, or define the node with a single expression that
          references the parents directly. The table itself is untouched.
        </div>
      )}
      {chosen.length > 0 && count <= PARTITION_COMBINATION_LIMIT && (
        <>
          {!takesStates && others.length > 0 && (
            <div className={styles.note}>
              Reference each other parent ({others.map(({ id, name }) => name || id).join(', ')}) in at least
              one expression — the engine rejects a parent used in none, but a branch may use only the parents
              it needs.
            </div>
          )}
          <Combinations
            network={network}
            node={node}
            parents={chosen}
            expressions={expressions}
            mode={mode}
            picksStates={takesStates && !needsFormulas}
          />
        </>
      )}
    </div>
  );
}

function isFormula(expression: string) {
  // Blank text has to be ruled out first, as it names no state either; without that test an unset
  // combination would count as a formula.
  return !!expression.trim() && stateOfLiteralExpression(expression) === undefined;
}

interface CombinationsProps extends PartitionsProps {
  parents: ParentEntry[];
  expressions: string[];
  mode: Mode;
  /** A combination is given a state rather than an expression. */
  picksStates: boolean;
}

function Combinations({ network, node, parents, expressions, mode, picksStates }: CombinationsProps) {
  const styles = useFormStyles();
  const { setPartitionExpression, setPartitionExpressions } = useModelStore.getState();
  // The order of the parents decides which combination gets which position, and position i here is
  // the one read and written in expressions.
  const combinations = parentCombinations(parents);
  return (
    <>
      {picksStates && combinations.length > 2 && (
        <BulkStates
          node={node}
          parents={parents}
          expressions={expressions}
          combinations={combinations}
          onChange={(next) => setPartitionExpressions(node.id, next, network.id)}
        />
      )}
      <GrowingList
        count={combinations.length}
        item={(i) => {
          const combination = combinations[i];
          // A list shorter than the combinations reads as unset at its end.
          const expression = expressions[i] ?? '';
          // Writes one position and leaves the others to the store, whereas the bulk card replaces
          // the whole list.
          const write = (text: string) => setPartitionExpression(node.id, i, text, network.id);
          // Decided for each row, not for the whole table. Where states are picked, two plain
          // states and one formula give two rows with choosers and one block with an editor, so
          // the formula can still be edited.
          if (picksStates && !isFormula(expression))
            return (
              <div className={styles.line} style={{ flexWrap: 'nowrap' }}>
                <CombinationChips cells={combination.cells} />
                <span className={styles.word}>→</span>
                <PartitionCell
                  node={node}
                  value={expression}
                  onChange={write}
                  label={`State for ${combination.label}`}
                />
              </div>
            );
          // The partition parents are left out of what the editor offers, since their states are
          // already fixed within this block.
          return (
            <PartitionBlock combination={combination} expression={expression}>
              <ExpressionTableEditor
                node={node}
                value={expression}
                onChange={write}
                excludeParentIds={parents.map(({ id }) => id)}
                contextExprs={expressions}
                showSemantics={false}
                mode={mode}
                partitioned
                position={i}
              />
            </PartitionBlock>
          );
        }}
      />
    </>
  );
}

interface BulkStatesProps {
  node: Node;
  parents: ParentEntry[];
  expressions: string[];
  combinations: ParentCombination[];
  /**
   * Takes the complete list, an entry for each combination, in their order.
   */
  onChange(expressions: string[]): void;
}

/** Gives many combinations a state at once. */
function BulkStates({ node, parents, expressions, combinations, onChange }: BulkStatesProps) {
  const styles = useFormStyles();
  // The three choices are one object because they depend on each other: a new parent also clears
  // parentState, which belonged to the former parent's states.
  const [rule, setRule] = useState({ parentId: '', parentState: '', result: '' });
  const { parentId, parentState, result } = rule;
  const { states = [] } = node.configuration;
  // The chosen parent can be unticked while its id remains in the rule. It is then not found,
  // which empties the list of its states and disables Apply.
  const parent = parents.find(({ id }) => id === parentId);
  const expressionAt = (i: number) => expressions[i] ?? '';
  const labels = (list: readonly string[] = []) => list.map((label) => [label] as const);
  // Replaces only the combinations that contain the chosen parent in the chosen state. With A (x,
  // y) and B (p, q) there are four; "A is x" sets x·p and x·q, and the two with y keep their text,
  // or '' where they have none.
  const apply = () =>
    onChange(
      combinations.map(({ cells }, i) =>
        cells.some(({ id, state }) => id === parentId && state === parentState)
          ? stateLiteralExpression(result)
          : expressionAt(i),
      ),
    );
  // The buttons in the first line act at once on each combination, whatever it holds. The rule
  // below waits for Apply, which needs a parent, its state and a result.
  return (
    <div className={styles.card} style={{ paddingTop: 8 }}>
      <div className={styles.line}>
        <span className={styles.word}>Set all →</span>
        {states.map((state) => (
          <Button
            key={state}
            size="small"
            onClick={() => onChange(combinations.map(() => stateLiteralExpression(state)))}
          >
            {state}
          </Button>
        ))}
      </div>
      <div className={styles.line}>
        <span className={styles.word}>Where</span>
        <Chooser
          label="Partition parent"
          placeholder="parent"
          value={parentId}
          options={parents.map(({ id, name }) => [id, name || id] as const)}
          onChange={(id) => setRule({ ...rule, parentId: id, parentState: '' })}
        />
        <span className={styles.word}>is</span>
        <Chooser
          label="State of the parent"
          placeholder="state"
          value={parentState}
          options={labels(parent?.states)}
          onChange={(state) => setRule({ ...rule, parentState: state })}
        />
        <span className={styles.word}>set →</span>
        <Chooser
          label="State to set"
          placeholder="state"
          value={result}
          options={labels(states)}
          onChange={(state) => setRule({ ...rule, result: state })}
        />
        <Button
          size="small"
          appearance="primary"
          disabled={!parent || !parentState || !result}
          onClick={apply}
        >
          Apply
        </Button>
      </div>
      <div className={styles.note}>
        {combinations.length} combinations · {stateCounts(combinations.map((_, i) => expressionAt(i)))}
      </div>
    </div>
  );
}

/** "High ×4 · unset ×2" */
function stateCounts(expressions: string[]) {
  // A Map keeps the order of insertion, so states are listed as they first occur, not by name or
  // number.
  const counts = new Map<string, number>();
  for (const expression of expressions) {
    // Texts read as High, undefined, High leave High at 2 and unset at 1, which gives "High ×2 ·
    // unset ×1".
    const state = stateOfLiteralExpression(expression) ?? 'unset';
    counts.set(state, (counts.get(state) ?? 0) + 1);
  }
  return [...counts].map(([state, count]) => `${state} ×${count}`).join(' · ');
}
