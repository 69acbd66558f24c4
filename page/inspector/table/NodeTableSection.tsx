/*
 * Shows a node's probability table in the form it is recognised as having, and lets the user move
 * to another form. Forecast and input nodes are answered with a notice first; the rest go to the
 * switcher, where the classification picks the row of `FORMS` whose editor is shown. A generated
 * grid can stand in front of that editor until it is converted or discarded. Banners say when the
 * calculation rests on something other than what is shown, such as a link or an older expression.
 * Requests for a form that come through the store end in the same switch as a click.
 */
import { Button } from '@fluentui/react-components';
import { type ComponentType, useEffect, useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import type { NodeTable, TableForm } from '../../../common/document/tableTypes';
import { canFitMainEffects } from '../../elicitation/fit/fittedTable';
import { FitMainEffectsDialog } from '../../elicitation/pages/FitMainEffectsDialog';
import { ElicitedTableView } from '../../elicitation/table/ElicitedTableView';
import { Banner } from '../../kit/blocks/Banner';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { elicitationBlocker } from '../../model/elicitation/elicitationRecord';
import { useModelStore } from '../../model/store/modelStore';
import { lostInputs } from '../../model/tables/booleanFunctions';
import {
  isCompiledRankedTable,
  isHandRankedTable,
  isRankedWithParents,
} from '../../model/tables/rankedTables';
import { readDecisionRules } from '../../model/tables/readDecisionRules';
import { recordedForm } from '../../model/tables/recordedTables';
import { classifyTableForm, isComputedNode, type TableFormInfo } from '../../model/tables/tableForm';
import { isAuthored, keptGrid } from '../../model/tables/tableStash';
import { incomingLinkText, receivesText } from '../../rules/links/linkWords';
import { AsymmetricRulesEditor } from '../../tables/forms/AsymmetricRulesEditor';
import { BooleanFunctionEditor } from '../../tables/forms/BooleanFunctionEditor';
import { booleanFunctionOf } from '../../tables/forms/booleanFunctionEdits';
import { DecisionRulesEditor } from '../../tables/forms/DecisionRulesEditor';
import { DynamicRoleEditor } from '../../tables/forms/DynamicRoleEditor';
import { PartitionedEditor } from '../../tables/forms/PartitionedEditor';
import { ManualGridEditor } from '../../tables/grid/ManualGridEditor';
import { switchTableForm } from '../../tables/switchTableForm';
import { TABLE_FORM_ICONS, TableFormSwitcher } from '../../tables/TableFormSwitcher';
import { tableFormAvailability } from '../../tables/tableFormAvailability';
import { useGeneratedGrid } from '../../tables/useGeneratedGrid';
import { useCurrentNetworkId, useIsOtherNetworkContext } from '../../widgets/NetworkContext';
import { useFunctionsMeta } from '../../widgets/useFunctionsMeta';
import { GeneratedTablePreview } from './GeneratedTablePreview';
import { InputNodeNotice } from './InputNodeNotice';
import { NodeExpressionEditor } from './NodeExpressionEditor';
import { RankedTableFit } from './RankedTableFit';

interface FormRow {
  /**
   * Matched against the classified form to find the editor, so each form that the classification
   * can return needs a row.
   */
  form: TableForm;
  label: string;
  /** Shown while the form is active. */
  description: string;
  /**
   * Gets nothing but the node; network and store are the editor's own business, which is why the
   * wrappers at the end of these components read them again.
   */
  editor: ComponentType<{ node: Node }>;
  /** Whether the form holds what the user made in it. `keepsGrid`: a grid waits to come back. */
  holds(table: NodeTable, info: TableFormInfo, keepsGrid: boolean): boolean;
}

/** In the order in which they are offered. */
const FORMS: readonly FormRow[] = [
  {
    form: 'manual',
    label: 'Manual grid',
    description: 'Enter each probability directly; every column must sum to 1.',
    editor: ManualTable,
    // A grid that another form wrote stays when the table goes back to this one.
    holds: (table, _info, keepsGrid) =>
      table.type === 'Expression' || table.type === 'Partitioned'
        ? keepsGrid
        : isAuthored(table, 'manual') && !table.exprGenerated,
  },
  {
    form: 'expression',
    label: 'Expression',
    description: 'A single formula fills the probability table over the node’s fixed states.',
    editor: NodeExpressionEditor,
    // Only the length of the list counts here, so a list with one blank text is still held.
    holds: (table) => isAuthored(table, 'expression') && !!table.expressions?.length,
  },
  {
    form: 'partitioned',
    label: 'Partitioned',
    description: 'A separate expression per combination of the partition parents’ states.',
    editor: PartitionedEditor,
    // Either a present choice of parents or a stash kept from an earlier one is enough.
    holds: (table) =>
      isAuthored(table, 'partitioned') && (!!table.partitions?.length || !!table.partitionStash),
  },
  {
    form: 'asymmetric',
    label: 'Asymmetric rules',
    description:
      'Reusable fragments + rules fill the table; the first matching rule wins, the rest use the default.',
    editor: AsymmetricRulesEditor,
    holds: (table) => isAuthored(table, 'asymmetric') && !!table.asymmetric,
  },
  {
    form: 'boolean',
    label: 'Boolean function',
    description:
      'Combine the Boolean parents with a logical function. Saved as an engine expression, so the table stays small however many parents there are.',
    editor: BooleanFunctionEditor,
    // The stash comes from the classification, not from the table itself, so what counts as live
    // is decided in one place for this row and the rules row.
    holds: (table, { liveBooleanStash }) => isAuthored(table, 'boolean') && !!liveBooleanStash,
  },
  {
    form: 'rules',
    label: 'Decision rules',
    description:
      'When–then rules — numeric thresholds and/or discrete-parent states → a state or a distribution; first match wins.',
    editor: DecisionRulesEditor,
    holds: (table, { liveRulesStash }) => isAuthored(table, 'rules') && !!liveRulesStash,
  },
];

/** A ranked node with parents is its expression, and its grid is only read. */
const READ_ONLY_GRID = {
  label: 'Table (read-only)',
  description:
    'A ranked node is defined by its expression; this table is read-only. Fit a ranked expression to convert it.',
};

/** A node's probability table in the form that it has, with the ways to the other forms. */
export function NodeTableSection({ node }: { node: Node }) {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const networkId = useCurrentNetworkId();
  // The hooks above must stay ahead of these early returns, since React needs them to run in the
  // same order on each render. The forecast test comes first, so a forecast node that is also
  // flagged as an input gets the forecast notice.
  if (node.timeRole === 'forecast') {
    // A missing step counts as 1, which also keeps the plural 's' out of the text.
    const steps = node.forecastStep ?? 1;
    return (
      <Banner intent="info">
        <b>Forecast node.</b> It is {node.forecastOf} {steps} step{steps > 1 && 's'} past the data, one value
        taken from the dynamic network's answer, so it has no table of its own.
      </Banner>
    );
  }
  if (node.configuration.input)
    return <InputNodeNotice model={model} particle={particle} networkId={networkId} node={node} />;
  // A component of its own, because it calls further hooks that could not stand after the returns
  // above.
  return (
    <TableForms
      node={node}
      network={networkById(model, networkId)}
      supply={incomingLinkText(model, particle, networkId, node.id)}
    />
  );
}

interface TableFormsProps {
  node: Node;
  network: Network | undefined;
  /** What a link gives the node in place of its table. */
  supply?: string;
}

function TableForms({ node, network, supply }: TableFormsProps) {
  const networkId = useCurrentNetworkId();
  // Goes into the editor's key below: a new tick mounts the editor afresh, and any local state it
  // had is dropped.
  const historyTick = useModelStore((state) => state.historyTick);
  const info = classifyTableForm(network, node);
  const { available } = tableFormAvailability(network, node, useFunctionsMeta());
  // The generated grid is a preview beside the model. It reaches the model only through the
  // convert action further down.
  const generated = useGeneratedGrid(network, node, info.form);
  const { grid, error, hiddenColumns, generating } = generated;
  // A ranked node with parents keeps its expression as its definition: its manual row turns
  // read-only, and the preview gets no convert action.
  const isComputed = isRankedWithParents(network, node);
  const table = node.configuration.table ?? {};
  // Lets the manual row claim a stash even while the table is of type Expression or Partitioned.
  const keepsGrid = !!keptGrid(network, node);
  // No sign that the shown form was ever filled in: the node is not computed, no form is recorded
  // for it, and there is no elicitation.
  const isUnwritten = !isComputedNode(node) && !recordedForm(network, node) && !table.elicitation;
  const isStillGrid = info.form !== 'manual' && !info.simParent && isUnwritten;
  // Names what the calculation still uses where the shown form is not it. For example, an
  // unwritten table opened as 'rules' gives 'manual grid', and the banner reads "Still the manual
  // grid".
  const otherTable = isStillGrid ? 'manual grid' : network && unshownExpression(network, node, info);
  // A changed copy, so the shared `FORMS` stays as it is for other nodes. Only label and
  // description are replaced; editor and `holds` remain those of the manual row.
  const rows = FORMS.map((row) =>
    isComputed && row.form === 'manual' ? { ...row, ...READ_ONLY_GRID } : row,
  );
  // The `!` rests on `FORMS` having a row for the classified form; without one, this line throws.
  const { description, editor: Editor } = rows.find(({ form }) => form === info.form)!;

  // While a generated grid exists it covers the editor and marks 'manual' as active, so it has to
  // go before another form can appear. For 'manual' it may stay, and `generate` is handed on so
  // that the switch can ask for a grid.
  const switchTo = (form: TableForm) => {
    if (form !== 'manual') generated.clear();
    switchTableForm(form, { node, networkId, info, generate: generated.generate });
  };
  // The request is already used up when this runs, so one for a form that is not available is
  // dropped without a word.
  useFormRequest(node.id, (form) => {
    if (available[form]) switchTo(form);
  });

  // The tab marked active follows the preview, while the description and the editor's key follow
  // the classified form. For `usedInstead` a link wins over everything, then comes a generated
  // grid, which means the expression still counts, and last the other table found above.
  return (
    <TableFormSwitcher
      forms={rows.map(({ form, label, holds }) => ({
        key: form,
        label,
        available: available[form],
        hasStash: holds(table, info, keepsGrid),
        busy: form === 'manual' && generating,
        icon: TABLE_FORM_ICONS[form],
      }))}
      active={grid ? 'manual' : info.form}
      onSwitch={switchTo}
      usedInstead={supply ? 'link' : grid ? 'expression' : otherTable}
      description={
        info.form === 'expression' && isSimulationNode(node)
          ? 'Simulation node — states are generated automatically (dynamic discretisation).'
          : description
      }
    >
      {hiddenColumns !== undefined && (
        <div>
          <b>{hiddenColumns.toLocaleString('en-US')} columns — not shown.</b> The engine computes this ranked
          node exactly from its expression without ever building its full table, so there is no table to
          display. Change the weights or the variance in the expression.
        </div>
      )}
      {error !== undefined && (
        <Banner intent="error">
          <b>Couldn’t generate this table</b> — {error} The node is unchanged and is still defined by its
          expression.
        </Banner>
      )}
      {supply && (
        <Banner intent="info">
          <b>Supplied by a link</b> — this node {receivesText(supply, 'takes')}. The table below is not used
          while the link exists; it is retained in case you remove the link.
        </Banner>
      )}
      {otherTable && !grid && (
        <Banner intent="info">
          <b>Still the {otherTable}</b> — calculations use it until you define something here.
        </Banner>
      )}
      {network && !grid && (info.form === 'manual' || info.form === 'partitioned') && (
        <MainEffects network={network} node={node} />
      )}
      {grid && network ? (
        <GeneratedTablePreview
          network={network}
          node={node}
          probabilities={grid}
          onConvert={
            isComputed
              ? undefined
              : () => {
                  // The grid is stored first and the preview cleared afterwards, which brings the
                  // editor back. The network id is passed along because the section may stand in a
                  // network other than the active one.
                  useModelStore.getState().applyGeneratedManualNpt(node.id, grid, networkId);
                  generated.clear();
                }
          }
          onDiscard={generated.clear}
        />
      ) : (
        // Undo and redo fill every editor anew.
        <Editor key={`${networkId} ${node.id} ${info.form} ${historyTick}`} node={node} />
      )}
      {network?.kind === 'dynamic' && <DynamicRoleEditor node={node} />}
    </TableFormSwitcher>
  );
}

/** What the node is calculated from where that is an expression that the shown form can't show. */
function unshownExpression(network: Network, node: Node, { form, liveRulesStash }: TableFormInfo) {
  const { type, expressions = [] } = node.configuration.table ?? {};
  // A partitioned table is named unless its own form is shown, whatever its expressions contain.
  if (type === 'Partitioned') return form === 'partitioned' ? undefined : 'partitioned expressions';
  // Only the first expression is looked at, and a blank one counts as none. With type 'Expression'
  // and form 'manual' the test falls through, and the answer is 'expression'.
  if (type !== 'Expression' || !expressions[0]?.trim() || form === 'expression') return undefined;
  // The Boolean and rules forms can show an expression if they can read it back. For Boolean that
  // takes parents found in it or inputs it has lost; for rules, a live stash, with the expression
  // itself parsed only when there is no stash.
  const isShown =
    (form === 'boolean' &&
      (booleanFunctionOf(network, node).parentIds.length > 0 || lostInputs(network, node).length > 0)) ||
    (form === 'rules' && !!(liveRulesStash ?? readDecisionRules(network, node, expressions[0])));
  return isShown ? undefined : 'expression';
}

/** Offers to read the table as one effect for each state of each parent. */
function MainEffects({ network, node }: { network: Network; node: Node }) {
  const [open, setOpen] = useState(false);
  const blocker = useModelStore(({ model }) => elicitationBlocker(network, node, model));
  // Renders nothing where elicitation is blocked or the table does not lend itself to the fit, so
  // the button never opens a dialog for such a table.
  if (blocker || !canFitMainEffects(network, node)) return null;
  return (
    <div>
      <AppTooltip
        relationship="description"
        content="Read this table as a baseline plus one effect per parent state (on the log-odds scale), see how much it leaves out, and use it as one expression that can be refined by question and answer."
      >
        <Button size="small" onClick={() => setOpen(true)}>
          Fit main effects…
        </Button>
      </AppTooltip>
      <FitMainEffectsDialog node={node} open={open} onClose={() => setOpen(false)} />
    </div>
  );
}

/** Commands and problems ask for a form. Each request is answered once, by a section of the active network. */
function useFormRequest(nodeId: string, answer: (form: TableForm) => void) {
  // Asking twice for the same form on the same node gives a new number and so runs the effect
  // again; comparing node and form alone would miss the second request.
  const nonce = useModelStore((state) => state.nptFormRequest?.nonce);
  // The same node may be shown in a section for another network. That section leaves the request
  // alone, so that the active one can take it.
  const isElsewhere = useIsOtherNetworkContext();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request is new when its number is, or the node
  useEffect(() => {
    // Read from the store when the effect runs, not from the render, so a request that another
    // section has already taken is seen as gone.
    const request = useModelStore.getState().nptFormRequest;
    // Also returns when there is no request, since undefined differs from any node id. A request
    // for another node stays in the store for its own section.
    if (request?.nodeId !== nodeId || isElsewhere) return;
    // Cleared before it is answered, so it can't be answered twice. Clearing changes the number to
    // undefined; the effect runs once more and stops at the check above.
    useModelStore.setState({ nptFormRequest: null });
    answer(request.form as TableForm);
  }, [nonce, nodeId, isElsewhere]);
}

/** The node's grid to edit; a ranked node's is only read. */
function ManualTable({ node }: { node: Node }) {
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // The two ranked cases come before the editable grid: numbers typed by hand are offered a fit,
  // and a table compiled from elicitation is only displayed. Whatever passes both tests, including
  // a node whose network is not found, gets the editor.
  if (network && isHandRankedTable(network, node))
    return <RankedTableFit network={network} node={node} networkId={networkId} />;
  if (network && isCompiledRankedTable(network, node))
    return (
      <>
        <Banner intent="info">
          <b>The table the expert gave</b> — every case answered in elicitation, kept as the table. It is
          read-only here; change it by eliciting again.
        </Banner>
        <ElicitedTableView
          network={network}
          node={node}
          probabilities={node.configuration.table?.probabilities ?? []}
        />
      </>
    );
  return (
    <>
      <KeptGrid node={node} networkId={networkId} />
      <ManualGridEditor node={node} />
    </>
  );
}

/** A form may have written the grid over one that the user typed, which was kept. */
function KeptGrid({ node, networkId }: { node: Node; networkId: string }) {
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // No offer while the present grid was generated from an expression, even if an earlier one is
  // kept.
  if (node.configuration.table?.exprGenerated || !keptGrid(network, node)) return null;
  return (
    <Banner
      intent="info"
      actions={
        <Button size="small" onClick={() => useModelStore.getState().restoreManualStash(node.id, networkId)}>
          Bring it back
        </Button>
      }
    >
      <b>An earlier grid is kept.</b> Bringing it back replaces the one below.
    </Banner>
  );
}
