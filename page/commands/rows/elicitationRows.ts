/*
 * Builds the rows for working through the nodes whose values experts are asked for, and for
 * keeping the list of them. Most handlers do no elicitation themselves: they pass a network, a
 * node and perhaps a request to focusElicitation in the store. Removing an elicitation and
 * changing the list write to the store directly. Ids are read on the click, while labels and
 * enabled flags come from the conditions given.
 */
import {
  AddSquareRegular,
  ArrowCircleRightRegular,
  CheckmarkCircleRegular,
  MathFormulaRegular,
  PersonDeleteRegular,
  PersonVoiceRegular,
  SubtractSquareRegular,
  TaskListLtrRegular,
} from '@fluentui/react-icons';
import { elicitationList, nextNodeToElicit } from '../../elicitation/record/elicitationList';
import { networkById } from '../../model/document/modelLookUps';
import { withNodeListed } from '../../model/elicitation/elicitationPlan';
import { useModelStore } from '../../model/store/modelStore';
import { type Command, section } from '../../widgets/commands/command';
import type { CommandConditions } from '../commandConditions';

const store = useModelStore.getState;

/** The commands of the Elicitation tab; a model that is only used has none. */
export function elicitationRows(now: CommandConditions): Command[] {
  if (now.mode === 'use') return [];
  const { idle } = now;
  return [
    ...section('Elicitation', 'Checklist', [
      {
        id: 'elicitation.list',
        label: 'Elicitation list',
        icon: TaskListLtrRegular,
        ribbonOnly: true,
        checked: now.workspace === 'elicitation',
        run: () => store().setWorkspace('elicitation'),
      },
      {
        id: 'elicitation.next',
        label: 'Next node to elicit',
        icon: ArrowCircleRightRegular,
        enabled: now.hasNodeToElicit,
        run: elicitNext,
      },
    ]),
    ...section('Elicitation', 'Selected node', [
      {
        id: 'elicitation.node',
        label: 'Elicit selected node',
        icon: PersonVoiceRegular,
        enabled: now.canElicit,
        // Called without a request, so the node is brought up and nothing further is asked for.
        run: () => focus(),
      },
      {
        id: 'elicitation.fitMainEffects',
        label: 'Fit main effects…',
        icon: MathFormulaRegular,
        enabled: idle && now.hasMainEffects,
        run: () => focus('fitMainEffects'),
      },
      {
        id: 'elicitation.signOff',
        label: 'Accept',
        icon: CheckmarkCircleRegular,
        enabled: idle && now.isAcceptable,
        run: () => focus('signOff'),
      },
      {
        id: 'elicitation.remove',
        label: 'Remove elicitation',
        icon: PersonDeleteRegular,
        enabled: idle && now.isElicited,
        // The `!` leans on the row's condition: isElicited must imply a selected node, as nothing
        // here tests for one.
        run: () => store().removeElicitation(store().activeNetworkId, store().selectedNodeId!),
      },
      {
        id: 'elicitation.listed',
        label: now.isListed ? 'Take off the list' : 'Add to the list',
        icon: now.isListed ? SubtractSquareRegular : AddSquareRegular,
        enabled: idle && now.canElicit,
        // The wanted state is fixed together with the label, so a click does what the label says:
        // "Take off the list" passes false.
        run: () => setListed(!now.isListed),
      },
    ]),
  ];
}

/**
 * Without a selected node this does nothing. The request is handed on as it is, undefined
 * included.
 */
function focus(request?: 'signOff' | 'fitMainEffects') {
  const { activeNetworkId, selectedNodeId, focusElicitation } = store();
  if (selectedNodeId) focusElicitation(activeNetworkId, selectedNodeId, request);
}

function elicitNext() {
  const { model, activeNetworkId, focusElicitation } = store();
  const network = networkById(model, activeNetworkId);
  // The list is worked out anew from the current model on each run. Without an active network, or
  // with no node left to elicit, nothing is focused.
  const next = network && nextNodeToElicit(elicitationList(model, network).rows);
  if (next) focusElicitation(next.network, next.node);
}

function setListed(listed: boolean) {
  const { model, activeNetworkId, selectedNodeId, setElicitationPlan } = store();
  // The plan may be undefined, and withNodeListed receives it as such. Its result replaces the
  // network's plan in the store.
  const plan = networkById(model, activeNetworkId)?.elicitationPlan;
  if (selectedNodeId) setElicitationPlan(activeNetworkId, withNodeListed(plan, selectedNodeId, listed));
}
