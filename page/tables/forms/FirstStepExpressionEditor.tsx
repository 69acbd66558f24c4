/*
 * Edits the expression or expressions a node uses at its first step, where there is no earlier
 * step to read. The stored list itself tells the mode: more than one initial expression means one
 * for each partition, otherwise a single one holds everywhere. Edits go straight to the model
 * store and no copy is kept here, so what is shown next comes from the node passed in. The node's
 * regular expressions are read only for their number, which sets how many initial ones are
 * written.
 */
import { Radio, RadioGroup } from '@fluentui/react-components';
import type { Network, Node } from '../../../common/document/documentTypes';
import {
  PARTITION_COMBINATION_LIMIT,
  parentCombinations,
  partitionableParents,
} from '../../../common/document/parentCombinations';
import { GrowingList } from '../../kit/controls/GrowingList';
import { useModelStore } from '../../model/store/modelStore';
import { ExpressionTableEditor } from '../expression/ExpressionTableEditor';
import { PartitionBlock } from './PartitionBlock';
import { useFormStyles } from './useFormStyles';

interface FirstStepExpressionEditorProps {
  node: Node;
  network: Network;
  networkId: string;
  /** How many steps back the node reads at most. */
  lag: number;
}

/** What a partitioned node is at the first step: the same everywhere, or one expression for each partition. */
export function FirstStepExpressionEditor({ node, network, networkId, lag }: FirstStepExpressionEditorProps) {
  const styles = useFormStyles();
  const { partitions = [], expressions = [], initialExpressions = [] } = node.configuration.table ?? {};
  const candidates = partitionableParents(network, node);
  // Keeps the order in which the partitions are stored. An id without a matching candidate gives
  // an empty array, which flatMap drops, so no undefined parent gets through.
  const parents = partitions.flatMap((id) => candidates.find((parent) => parent.id === id) ?? []);
  // The number of expressions is tested first, so that a node over the limit does not have its
  // combinations spelled out. An empty list also disables "One per partition".
  const combinations = expressions.length > PARTITION_COMBINATION_LIMIT ? [] : parentCombinations(parents);
  const perPartition = initialExpressions.length > 1;
  const { setNodeInitialExpression, setNodeInitialExpressions } = useModelStore.getState();
  const choose = (each: boolean) => {
    // Without this, choosing the present mode again would overwrite the partitions' own texts with
    // the first one.
    if (each === perPartition) return;
    // Both directions start from the first expression. With four partitions ['a'] becomes ['a',
    // 'a', 'a', 'a']; going back keeps 'a' and drops what the other three held.
    const [first = ''] = initialExpressions;
    if (each)
      setNodeInitialExpressions(
        node.id,
        expressions.map(() => first),
        networkId,
      );
    else setNodeInitialExpression(node.id, first, networkId);
  };
  // Writes the whole list, as long as the regular expressions, with gaps filled by ''. With three
  // of those and ['a'] stored, writing 'c' at position 2 gives ['a', '', 'c'].
  const writeOne = (position: number, text: string) =>
    setNodeInitialExpressions(
      node.id,
      expressions.map((_, i) => (i === position ? text : (initialExpressions[i] ?? ''))),
      networkId,
    );
  return (
    <>
      <FirstStepHeading node={node} lag={lag} />
      <RadioGroup
        layout="horizontal"
        className={styles.choices}
        aria-label="Expressions at the first step"
        value={perPartition ? 'each' : 'same'}
        onChange={(_, { value }) => choose(value === 'each')}
      >
        <Radio value="same" label="The same in every partition" />
        <Radio value="each" label="One per partition" disabled={!combinations.length} />
      </RadioGroup>
      {!perPartition && (
        <ExpressionTableEditor
          node={node}
          value={initialExpressions[0] ?? ''}
          onChange={(text) => setNodeInitialExpression(node.id, text, networkId)}
          showSemantics={false}
          firstStep
        />
      )}
      {perPartition && (
        <GrowingList
          count={combinations.length}
          item={(i) => (
            <PartitionBlock combination={combinations[i]} expression={initialExpressions[i] ?? ''}>
              <ExpressionTableEditor
                node={node}
                value={initialExpressions[i] ?? ''}
                onChange={(text) => writeOne(i, text)}
                excludeParentIds={partitions}
                showSemantics={false}
                partitioned
                firstStep
                position={i}
              />
            </PartitionBlock>
          )}
        />
      )}
      <div className={styles.note}>
        There is no earlier step to read at the start, so{' '}
        {perPartition
          ? "each partition's expression here is used"
          : 'this expression is used in every partition'}{' '}
        instead. It may read this step's other nodes, the time table's inputs and the network's fixed nodes;
        not Previous.
      </div>
    </>
  );
}

export function FirstStepHeading({ node, lag }: { node: Node; lag: number }) {
  // A lag of 1 leaves out the bracket; a lag of 2 adds "(its first 2 steps)".
  return (
    <div className={useFormStyles().title}>
      At the first step{lag > 1 && ` (its first ${lag} steps)`}: {node.name || node.id}'s starting
      distribution
    </div>
  );
}
