/*
 * Gathers from the model store, the assistant panel and the list of problems what the commands
 * need to know, as one flat object. useCommandConditions gives it to views and keeps it current,
 * and commandConditionsNow reads it once for other code; both rest on conditionsOf and
 * assistantConditions. The entries are compared one by one with their former values, so they have
 * to be flags, counts, ids or text and not freshly built lists or objects. Work that takes long is
 * remembered between calls, as in tableFormOf.
 */
import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { Model, Network, Node } from '../../common/document/documentTypes';
import type { LearningConstruct } from '../../common/document/learningTypes';
import { isSimulationNode } from '../../common/document/nodePredicates';
import type { TableForm } from '../../common/document/tableTypes';
import { modelProblemsNow, useModelProblems } from '../calculation/problems/useModelProblems';
import { isCalculationBusy } from '../calculation/run/useCalculationBusy';
import { hasCommonCause, interventionsIn } from '../canvas/network/causalActions';
import { influenceNote, isInfluenceShown } from '../canvas/network/influenceOverlay';
import { hasLearningForm } from '../learning/dialog/learningForms';
import { caseNeedsCalc } from '../model/cases/caseCalcStatus';
import { isSpecFromTable } from '../model/document/constructSpecs';
import { caseById, networkById } from '../model/document/modelLookUps';
import { isGeneratedOrLearningNetwork } from '../model/document/ownedNetworkView';
import { looksWrittenOut } from '../model/dynamic/rollUpRules';
import { nodeOf } from '../model/networkEdits/editedNodes';
import {
  constructOfGroup,
  constructOfNetwork,
  constructOfNode,
  constructsOfNetwork,
} from '../model/networks/constructLookups';
import { groupOfNetwork, nodeGroupsOfNetwork } from '../model/networks/groups';
import { isLearningOwned, ownCases } from '../model/networks/ownedNetworks';
import { isBuildMode } from '../model/storage/appSettings';
import { type ModelStore, useModelStore } from '../model/store/modelStore';
import { usageModeOf } from '../model/store/storeModelHelpers';
import { classifyTableForm } from '../model/tables/tableForm';
import { type AssistantPanelState, useAssistantPanelStore } from '../model/views/assistantPanelStore';
import { chosenNetworks } from '../model/views/mapCards';
import { isModelLocked } from '../widgets/useModelLocked';
import { ringedNodes, shownNodeGroup } from './actions/groupActions';
import { analysisMenuText } from './analysisMenuFacts';
import { elicitationConditions } from './elicitationConditions';

/**
 * What decides whether commands can be used, what they are called, and whether they are on. All of it are
 * plain values: the commands are listed anew only when one of them changes.
 */
export type CommandConditions = ReturnType<typeof conditionsOf> & {
  /** A problem stands against every calculation. */
  blocked: boolean;
  /**
   * Warnings count as well as errors, so this can be true while blocked is false.
   */
  hasProblems: boolean;
  assistantOpen: boolean;
  /** The conversation with the assistant has begun and rests. */
  canClearConversation: boolean;
};

export function useCommandConditions(): CommandConditions {
  // conditionsOf builds a new object each time, and useShallow hands back the former one while all
  // its entries are equal. One entry that is a new array or object each time would defeat this and
  // render the view anew at every change of the store.
  const state = useModelStore(useShallow(conditionsOf));
  const assistant = useAssistantPanelStore(useShallow(assistantConditions));
  const { blocking: blocked, counts } = useModelProblems();
  const hasProblems = counts.errors + counts.warnings > 0;
  // Keeps the merged object the same between renders, so that code which depends on it as a whole
  // does not run again without need.
  return useMemo(
    () => ({ ...state, ...assistant, blocked, hasProblems }),
    [state, assistant, blocked, hasProblems],
  );
}

/** The same for code outside of views. */
export function commandConditionsNow(): CommandConditions {
  // Takes the present state without subscribing to it. A value added to the hook has to be added
  // here too, as the two merge their parts separately.
  const { blocking: blocked, counts } = modelProblemsNow();
  return {
    ...conditionsOf(useModelStore.getState()),
    ...assistantConditions(useAssistantPanelStore.getState()),
    blocked,
    hasProblems: counts.errors + counts.warnings > 0,
  };
}

/**
 * While the assistant is busy the conversation cannot be cleared, even when it has entries.
 */
const assistantConditions = ({ open, entries, busy }: AssistantPanelState) => ({
  assistantOpen: open,
  canClearConversation: entries.length > 0 && !busy,
});

/**
 * Runs as a selector at each change of the store, not only when a command is used, so anything
 * slow added here has to be remembered from call to call.
 */
export function conditionsOf(state: ModelStore) {
  const { model, activeNetworkId, selectedNodeId, usageMode } = state;
  const network = networkById(model, activeNetworkId);
  const node = selectedNodeId ? nodeOf(network, selectedNodeId) : undefined;
  // Leaves out notes, unlike the selected count below, which takes all selected ids.
  // hasOtherNodeGroup applies the test that chooseGroup applies to these nodes, so it is true just
  // when there is a group to offer.
  const ringed = ringedNodes(state);
  const nodeGroup = shownNodeGroup(state);
  // It may have been deleted since.
  const group = model.groups?.find(({ id }) => id === state.selectedGroupId);
  // Rests on the setting alone, while mode below also takes the model into account. editable goes
  // by mode, canRollUp by building.
  const building = isBuildMode(usageMode);
  const mode = usageModeOf(usageMode, model);
  const shown = caseById(model, state.activeCaseId);
  // Counts the nodes of the active network that have the role set in their configuration; 0 when
  // there is no network.
  const nodesWith = (role: 'input' | 'output') =>
    network?.nodes.filter(({ configuration }) => configuration[role]).length ?? 0;
  // Optional things leave here as a flag, a count or an id: !! turns a missing network or node
  // into false, and lists are reduced to their length. The analyses are passed as text for the
  // same reason, since a list built anew would look like a change each time.
  return {
    idle: !isModelLocked(state),
    calculationBusy: isCalculationBusy(state),
    building,
    mode,
    canUndo: state.past.length > 0,
    canRedo: state.future.length > 0,

    hasNetwork: !!network,
    hasNetworks: model.networks.length > 0,
    /** Nodes may come and go: the network can be seen, and no analysis and no learning made it. */
    editable: mode === 'build' && !!network && !isGeneratedOrLearningNetwork(model, activeNetworkId),
    hasNode: !!node,
    isSimulation: !!node && isSimulationNode(node),
    tableForm: node && tableFormOf(network, node),
    ...elicitationConditions(model, network, node),
    selected: state.selectedNodeIds.length,
    /** How many are chosen. */
    networks: chosenNetworks(state).length,
    canRollUp: building && looksWrittenOut(model, chosenNetworks(state)),
    isCausal: network?.kind === 'causal',
    /** It may become a causal network. */
    isOrdinary: !!network && !network.kind && !isGeneratedOrLearningNetwork(model, activeNetworkId),
    /** Learned from data, and the user's own: it may become an ordinary one. */
    isLearned: !!constructOfNetwork(model, activeNetworkId) && !isLearningOwned(network),
    editedConstruct: constructToEdit(model, activeNetworkId, selectedNodeId),
    isIntervened: interventionsIn(shown, activeNetworkId).length > 0,
    hasCommonCause: !!network?.confounders?.length && isMarkedPair(network, state.selectedNodeIds),
    hasSavedLayout: Object.keys(network?.savedLayout ?? {}).length > 0,
    inputs: nodesWith('input'),
    outputs: nodesWith('output'),
    hasCopiedNodes: !!state.nodeClipboard?.nodes.length,

    needsCalc: !!shown && caseNeedsCalc(model, shown),
    hasSavedMap: Object.keys(model.mapSavedLayout ?? {}).length > 0,

    analyses: analysisMenuText(model, activeNetworkId),

    hasGroups: !!model.groups?.length,
    isGroupSelected: !!group,
    isGroupCollapsed: !!group?.collapsed,
    isGrouped: !!groupOfNetwork(model.groups, activeNetworkId),
    hasOtherGroup: !!model.groups?.some(({ members }) => !members.includes(activeNetworkId)),
    isNodeGrouped: !!nodeGroup,
    /** What the nodes of the selected node's group were learned by. */
    constructOfNodes: idWithForm(constructOfGroup(model, nodeGroup?.id)),
    hasOtherNodeGroup: nodeGroupsOfNetwork(model, activeNetworkId).some(
      ({ members }) => !ringed.every((id) => members.includes(id)),
    ),
    cases: ownCases(model).length,

    tool: state.graphTool,
    painting: state.colourPainting,
    hasColour: state.colourClipboardSet,
    direction: state.graphDirection,
    interactive: state.graphInteractive,
    mapDirection: state.modelDirection,
    mapInteractive: state.modelInteractive,
    mapCompact: state.modelCompact === 'compact',
    edgeStyle: state.edgeStyle,
    showGrid: state.showGrid,
    showNodeCharts: state.showNodeCharts,
    showNodeTypes: state.showNodeTypes,
    showExactMarkers: state.showExactMarkers,
    showExpressions: state.showExpressions,
    canShowInfluence: state.particle && influenceNote(state) === null,
    onParticles: state.particle,
    showsInfluence: isInfluenceShown(state),
    autoCalculate: state.autoCalculate,
    workspace: state.workspace,
    dataTableMode: state.dataTableMode,
    dataSide: state.dataSide,
    theme: state.theme,
    shell: state.shell,
    uiScale: state.uiScale,
  };
}

/** The id of the construct whose settings are meant: the network's own, else that of a group of its nodes. */
function constructToEdit(model: Model, networkId: string, nodeId: string | null): string | undefined {
  // Used only when there is exactly one. With two learned groups and no node selected it would be
  // unclear which is meant, so the result is undefined.
  const ofGroups = constructsOfNetwork(model, networkId);
  // The first construct found decides, and only then is it asked whether it has a form. When the
  // network's own construct has none, the selected node's is not tried instead.
  return idWithForm(
    constructOfNetwork(model, networkId) ??
      (nodeId ? constructOfNode(model, nodeId) : undefined) ??
      (ofGroups.length === 1 ? ofGroups[0] : undefined),
  );
}

/** The construct's id, when its settings can be opened. */
function idWithForm(construct: LearningConstruct | undefined): string | undefined {
  // Both must hold: the kind has a form, and the construct's specification does not come from a
  // table. A missing construct gives undefined as well.
  const isReady = construct && hasLearningForm(construct.kind) && !isSpecFromTable(construct);
  return isReady ? construct.id : undefined;
}

/**
 * Exactly a pair is meant: with three ids marked, others holds one and the answer is false without
 * asking hasCommonCause.
 */
function isMarkedPair(network: Network, [first, second, ...others]: string[]) {
  return !others.length && hasCommonCause(network, first, second);
}

/**
 * Keyed by the node object itself, so an entry can be collected once its node is no longer used.
 * This counts on edits making a new node object: one changed in place would keep its old form.
 */
const tableForms = new WeakMap<Node, { network?: Network; form: TableForm }>();

/** Nothing for a node without a table of its own. It takes a while to tell, and the store changes often. */
function tableFormOf(network: Network | undefined, node: Node): TableForm | undefined {
  // Stands before the lookup, so inputs and forecast nodes are neither classified nor remembered.
  if (node.configuration.input || node.timeRole === 'forecast') return undefined;
  let known = tableForms.get(node);
  // The form depends on the network too. The same node within a new network object is therefore
  // classified again, and the new entry replaces the old one, which leaves one per node.
  if (!known || known.network !== network) {
    known = { network, form: classifyTableForm(network, node).form };
    tableForms.set(node, known);
  }
  return known.form;
}
