/*
 * Builds the command rows that a causal network alone has, and those that turn one kind of network
 * into another. A CommandConditions object decides which rows exist, what they are called and
 * whether they are enabled. The handlers mostly read the store again when they run, so they act on
 * the network, case and selection of that moment. Setting an intervention takes the longest path:
 * it shows the network workspace, finds the selected node, asks for a state or hands over to
 * askInterventionValue, and then writes to the store.
 */
import {
  BranchRegular,
  CutRegular,
  EraserRegular,
  FlowRegular,
  QuestionCircleRegular,
  SettingsRegular,
} from '@fluentui/react-icons';
import {
  askInterventionValue,
  clearInterventions,
  convertToStandard,
  showIdentifiability,
  toggleCommonCause,
} from '../../canvas/network/causalActions';
import { confirmConvertToBayesianNetwork } from '../../learning/compare/revealAndConvert';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import { showWorkspace } from '../../model/views/workspaceViews';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

/**
 * This keeps the getter and not a state, so each store() call sees the values current at that
 * moment.
 */
const store = useModelStore.getState;

/**
 * The `!` removes the not-found case from the type without testing for it. Call this only while
 * the active id names a network of the model.
 */
function activeNetwork() {
  const { model, activeNetworkId } = store();
  return networkById(model, activeNetworkId)!;
}

/** What only a causal network has. The canvas shows buttons for it, so these stand in the palette. */
export function causalCommands(now: CommandConditions): Command[] {
  // For other networks the rows are absent, not merely disabled.
  if (!now.isCausal) return [];
  // Rows that change the network need both conditions. The identifiability check leaves them out
  // and asks only for two selected nodes.
  const mayChange = now.idle && now.building;
  const rows = [
    {
      id: 'network.causal.do',
      label: 'Set do() intervention',
      icon: CutRegular,
      enabled: mayChange && now.selected === 1,
      run: askIntervention,
    },
    {
      id: 'network.causal.clearDo',
      label: 'Clear do() intervention',
      icon: EraserRegular,
      enabled: mayChange && now.isIntervened,
      run() {
        const { activeNetworkId, activeCaseId, selectedNodeIds } = store();
        clearInterventions(activeNetworkId, activeCaseId, selectedNodeIds[0]);
      },
    },
    {
      id: 'network.causal.confounder',
      label: `${now.hasCommonCause ? 'Remove' : 'Add'} unmeasured common cause`,
      icon: BranchRegular,
      enabled: mayChange && now.selected === 2,
      run() {
        // The row is enabled at exactly two selected nodes, so both names are filled. The label
        // was settled when the row was built, while the action is a toggle.
        const [first, second] = store().selectedNodeIds;
        toggleCommonCause(activeNetwork(), first, second);
      },
    },
    {
      id: 'network.causal.identify',
      label: 'Check causal effect (do) identifiability',
      icon: QuestionCircleRegular,
      enabled: now.selected === 2,
      run: () => showIdentifiability(store().activeNetworkId, store().selectedNodeIds),
    },
  ];
  // The flag is added to all rows here, so a row added above gets it too.
  return section(
    'Network',
    'Causal',
    rows.map((row) => ({ ...row, paletteOnly: true })),
  );
}

/** Sets the selected node in the active case: to a state when it has some, else to a number. */
async function askIntervention() {
  showWorkspace('network');
  // Case and selection are taken before the question is asked. The answer therefore goes to the
  // case it was asked for, even if another becomes active while the choice is open.
  const { activeCaseId: caseId, selectedNodeIds, askChoice, setIntervention } = store();
  const network = activeNetwork();
  const node = network.nodes.find(({ id }) => id === selectedNodeIds[0]);
  if (!node) return;
  // Missing states count as an empty list, which leads to the question for a number. With states
  // "Yes" and "No" the user gets two choices whose id and label are both the state's name.
  const { states = [] } = node.configuration;
  if (!states.length) return askInterventionValue({ node, networkId: network.id, caseId });
  const state = await askChoice(
    `do( ${node.name || node.id} = ? )`,
    states.map((each) => ({ id: each, label: each })),
    {
      message:
        'Clamp this node to a state for this case — do() cuts its incoming influences (graph surgery), unlike observing it.',
    },
  );
  // Only null means that nothing was chosen; any string that comes back is set as the state.
  if (state !== null) setIntervention(node.id, { state }, caseId, network.id);
}

/** What a network was learned from, and what kind of network it becomes. */
export function networkKindCommands(now: CommandConditions): Command[] {
  const { editedConstruct } = now;
  // Each conditional spread adds one row or none, so conversions that do not apply are left out,
  // while those that do apply wait for idle.
  return section('Model', 'Define network', [
    ...(editedConstruct
      ? [
          {
            id: 'construct.edit',
            label: 'Network settings',
            icon: SettingsRegular,
            enabled: now.idle,
            run: () => store().openConstructDialog(editedConstruct),
          },
        ]
      : []),
    ...(now.isLearned
      ? [
          {
            id: 'network.convertToStandard',
            label: 'Convert to a Bayesian network',
            icon: FlowRegular,
            enabled: now.idle,
            run() {
              const { model, activeNetworkId } = store();
              // The construct is looked up at the moment of the run, and without one nothing
              // happens. `void` discards the result, so the handler does not wait for the
              // confirmation.
              const construct = constructOfNetwork(model, activeNetworkId);
              if (construct) void confirmConvertToBayesianNetwork(construct);
            },
          },
        ]
      : []),
    ...(now.isOrdinary
      ? [
          {
            id: 'network.convertToCausal',
            label: 'Convert to a causal network',
            icon: BranchRegular,
            enabled: now.idle,
            run() {
              store().setNetworkCausal(store().activeNetworkId, true);
              // Elsewhere nothing would tell that it has happened.
              showWorkspace('network');
            },
          },
        ]
      : []),
    ...(now.isCausal
      ? [
          {
            id: 'network.causal.toStandard',
            label: 'Convert to a Bayesian network',
            icon: FlowRegular,
            enabled: now.idle,
            run: () => convertToStandard(store().activeNetworkId),
          },
        ]
      : []),
  ]);
}
