/*
 * Lets the user choose how a node takes part in a dynamic network and, for a node that changes by
 * step, what it is at the first step. The role decides which section follows: a note on links for
 * an input, expressions for a continuous dynamic node, or probabilities for a discrete one.
 * Choices and expressions go straight to the model store. Probabilities are held as typed text
 * until a field is left, then scaled by firstStepRows and stored.
 */
import { Input, makeStyles, mergeClasses, Radio, RadioGroup } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network, Node, TimeRole } from '../../../common/document/documentTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import { commitOnEnter } from '../../kit/controls/commitOnEnter';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { typedNumber } from '../../kit/text/typedNumber';
import { networkById } from '../../model/document/modelLookUps';
import { maxLagByParent } from '../../model/dynamic/lagRules';
import { incomingStepLinkBundle, stepLinkBundleText } from '../../model/links/stepLinkBundles';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { ExpressionTableEditor } from '../expression/ExpressionTableEditor';
import { NODE_TIME_ROLES } from '../tableVocabularies';
import { FirstStepExpressionEditor, FirstStepHeading } from './FirstStepExpressionEditor';
import { useFormStyles } from './useFormStyles';

const useStyles = makeStyles({
  section: { paddingTop: '8px', borderTop: '1px solid var(--colorNeutralStroke2)' },
  share: { display: 'flex', flexDirection: 'column', gap: '2px' },
});

/** How a node of a dynamic network changes from step to step, and what it is at the first. */
export function DynamicRoleEditor({ node }: { node: Node }) {
  const styles = useStyles();
  const form = useFormStyles();
  const networkId = useCurrentNetworkId();
  // Takes the whole model and not just the network, because the links that feed an input node may
  // come from other networks.
  const model = useModelStore((state) => state.model);
  const network = networkById(model, networkId);
  if (!network) return null;
  // A node without a recorded role is treated as dynamic.
  const role = node.timeRole ?? 'dynamic';
  const discrete = isDiscreteNode(node);
  // The furthest step back that any parent link reads: lags of 1 and 3 give 3. The leading 0
  // covers a node without such parents, where Math.max without arguments would give -Infinity.
  const lag = Math.max(0, ...maxLagByParent(network, node.id).values());
  const { type, expressions = [], initialExpressions = [] } = node.configuration.table ?? {};
  // A partitioned table uses all its expressions, any other only the first. Texts left behind that
  // one must not make the node look as if it read an earlier step.
  const read = type === 'Partitioned' ? expressions : expressions.slice(0, 1);
  // A start is asked for when a link reaches back, when one is already stored, or when an
  // expression calls Previous itself. The pattern allows spaces before the bracket, and the word
  // boundary keeps a longer name that merely ends in Previous from matching.
  const startsByExpression =
    lag > 0 || initialExpressions.length > 0 || read.some((text) => /\bPrevious\s*\(/.test(text));
  const bundle = incomingStepLinkBundle(model, networkId, node.id);
  // The static choice is disabled for a discrete node. Among dynamic continuous nodes, a
  // partitioned table gets its own editor for the first step, while others edit only the first
  // initial expression, empty if there is none.
  return (
    <div className={mergeClasses(form.form, styles.section)}>
      <div className={form.title}>In the dynamic network</div>
      <RadioGroup
        layout="horizontal"
        className={form.choices}
        aria-label="In the dynamic network"
        value={role}
        onChange={(_, { value }) =>
          useModelStore.getState().setNodeTimeRole(node.id, value as TimeRole, networkId)
        }
      >
        {NODE_TIME_ROLES.map(({ key, label, help }) => (
          <AppTooltip key={key} content={help} relationship="description">
            <Radio value={key} label={label} disabled={key === 'static' && discrete} />
          </AppTooltip>
        ))}
      </RadioGroup>
      {role === 'input' && (bundle || node.perStepLink) && (
        <div className={form.note}>
          {bundle
            ? `Set each step by its links, ${stepLinkBundleText(model, bundle)}: each step takes that node's distribution, one-way. No time-table column.`
            : 'Set each step by links from another network, one per step; it has none yet.'}
        </div>
      )}
      {role === 'dynamic' && !discrete && startsByExpression && type === 'Partitioned' && (
        <FirstStepExpressionEditor node={node} network={network} networkId={networkId} lag={lag} />
      )}
      {role === 'dynamic' && !discrete && startsByExpression && type !== 'Partitioned' && (
        <>
          <FirstStepHeading node={node} lag={lag} />
          <ExpressionTableEditor
            node={node}
            value={initialExpressions[0] ?? ''}
            onChange={(text) => useModelStore.getState().setNodeInitialExpression(node.id, text, networkId)}
            showSemantics={false}
            firstStep
          />
          <div className={form.note}>
            There is no earlier step to read at the start, so this expression is used instead, for example
            Normal(10, 4). It may read this step's other nodes, the time table's inputs and the network's
            fixed nodes; not Previous.
          </div>
        </>
      )}
      {role === 'dynamic' && discrete && !!node.configuration.states?.length && (
        <FirstStepProbabilities node={node} network={network} lag={lag} />
      )}
    </div>
  );
}

interface FirstStepProbabilitiesProps {
  node: Node;
  network: Network;
  lag: number;
}

/**
 * Takes one share for each state in any proportion. The typed texts stand apart from the stored
 * probabilities, since scaling after each field would change the numbers the user is still
 * relating to one another.
 */
function FirstStepProbabilities({ node, network, lag }: FirstStepProbabilitiesProps) {
  const styles = useStyles();
  const form = useFormStyles();
  const { states = [], table } = node.configuration;
  // The first initial expression that isn't empty. When there is one, the note names it in place
  // of the text on why the numbers are used.
  const given = table?.initialExpressions?.find(Boolean);
  const use =
    lag > 0
      ? 'Needed: this node reads an earlier step, which the first step does not have.'
      : 'Used at the first step in place of its table.';
  /** As typed, while one of the fields has the focus: 1, 1 and 2 stay so until all are written. */
  const [typed, setTyped] = useState<string[]>();
  // Stored probabilities have a row for each state with the value in its first column. A missing
  // row shows as an empty field, not as 0.
  const texts = typed ?? states.map((_, i) => String(table?.initialProbabilities?.[i]?.[0] ?? ''));
  const commit = () => {
    // Without typed text there is nothing to store, so passing through the fields leaves the model
    // alone.
    const rows = typed && firstStepRows(typed);
    // Compared as text because the rows are new arrays each time. Clearing fields where nothing is
    // stored gives null on both sides and so writes nothing.
    const isNew = JSON.stringify(rows) !== JSON.stringify(table?.initialProbabilities ?? null);
    // Undefined marks a text that is no share, and the stored values then stay. Null does go to
    // the store, as the result of fields that are all empty or 0.
    if (rows !== undefined && isNew)
      useModelStore.getState().setNodeInitialProbabilities(node.id, rows, network.id);
  };
  return (
    <>
      <div className={form.title}>At the first step</div>
      {/* biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out as a line */}
      <div
        role="group"
        aria-label="Probabilities at the first step"
        className={form.line}
        onBlur={({ currentTarget, relatedTarget }) => {
          // In React, onBlur on the group also runs when a field inside it loses the focus, so
          // each field left is stored at once: after the first 1 of 1, 1 and 2 in empty fields,
          // the rows are 1, 0, 0. The typed texts are dropped only when the focus leaves the
          // group, and the scaled values show from then on.
          commit();
          if (!currentTarget.contains(relatedTarget)) setTyped(undefined);
        }}
      >
        {states.map((state, i) => (
          <span key={state} className={styles.share}>
            <span className={form.word}>{state}</span>
            <Input
              size="small"
              inputMode="decimal"
              className={form.field}
              style={{ width: 72 }}
              aria-label={`Probability of ${state} at the first step`}
              value={texts[i]}
              onChange={(_, { value }) => setTyped(texts.with(i, value))}
              onKeyDown={commitOnEnter}
            />
          </span>
        ))}
      </div>
      <div className={form.note}>
        {given ? `Now given by ${given}; numbers take its place.` : use} Numbers in proportion; they are
        scaled to add to 1.
      </div>
    </>
  );
}

/** One row for each state, adding up to 1; null when all are 0, and nothing where a text is no share. */
export function firstStepRows(texts: readonly string[]): number[][] | null | undefined {
  // An empty text counts as 0, so a state can be left blank. A text that gives no number becomes
  // NaN.
  const numbers = texts.map((text) => (text.trim() ? (typedNumber(text) ?? Number.NaN) : 0));
  // NaN >= 0 is false, so this one test rejects both unreadable texts and negative numbers.
  if (!numbers.every((value) => value >= 0)) return undefined;
  const sum = numbers.reduce((total, value) => total + value, 0);
  // The texts 1, 1 and 2 have the sum 4 and give 0.25, 0.25 and 0.5, each in a row of its own.
  // Testing the sum first avoids a division by 0.
  return sum > 0 ? numbers.map((value) => [value / sum]) : null;
}
