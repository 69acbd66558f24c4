/*
 * Enters and clears the evidence on a node in the active case, refusing what cannot be entered
 * with a text that says why. Setting goes through findingToEnter, which resolves case and node,
 * rules out nodes that take no evidence and turns the text into a state or number; precheck and
 * run both call it, so they apply the same rules. Clearing resolves the node by itself, and its
 * precheck also demands that evidence is present. The writes go through the context, whose falsy
 * answer becomes an error.
 */
import type { Model, Node, Observation } from '../../../common/document/documentTypes';
import { isSimulationNode, isSummaryNode } from '../../../common/document/nodePredicates';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import { isNumericList } from '../../../common/expressions/expressionCall';
import { isSteppedNetwork } from '../../engine/planning/plannedNetworks';
import { entryProblem } from '../../inspector/observations/commitObservation';
import { boundedTrials, OBSERVED_OVER_TIME } from '../../inspector/observations/ObservationCell';
import { findFindingEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool, FoundNode, ToolArguments, ToolContext, ToolSchema } from '../turn/toolTypes';
import { findToolNode, labelOf, nodeForUser } from './nodeLookup';

/**
 * Caps the states sent back with an unknown state name; a node with 100 states lists its first 40.
 */
const MOST_STATES = 40;

const nodeParameter: ToolSchema = { type: 'string', maxLength: 200, description: 'The node by name or id.' };

export const setEvidenceTool: AssistantTool = {
  name: 'set_evidence',
  description:
    'Enter evidence on a node in the active case: a state of a discrete node, or a number for a numeric one. Clears the network’s results; calculate afterwards to see the effect.',
  parameters: {
    type: 'object',
    properties: {
      node: nodeParameter,
      value: {
        type: 'string',
        maxLength: 200,
        description: 'A state name, or a number written as text, e.g. "High" or "12.5".',
      },
    },
    required: ['node', 'value'],
  },
  permission: 'edit',
  describe: ({ node, value }, context) =>
    `enter evidence ${nodeForUser(context, node)} = ${modelText(textOf(value))}`,
  precheck(args, context) {
    // The value is worked out here just to learn whether it can be; the result is dropped unless
    // it is an error.
    const finding = findingToEnter(args, context);
    return 'error' in finding ? finding : undefined;
  },
  run(args, context) {
    // Worked out anew from the current context, so run does not rely on precheck having been
    // called or on the model having stayed the same since.
    const finding = findingToEnter(args, context);
    if ('error' in finding) return finding;
    const { network, node, value, caseId } = finding;
    if (!context.setEvidence(network.id, node.id, value)) return { error: 'The evidence was not entered.' };
    // The value returned is the one stored, which may differ from the argument: "high" comes back
    // as "High" if the state is spelled so.
    return { ok: true, node: labelOf(node), value, case: caseId };
  },
};

export const clearEvidenceTool: AssistantTool = {
  name: 'clear_evidence',
  description: 'Remove the evidence on a node in the active case.',
  parameters: { type: 'object', properties: { node: nodeParameter }, required: ['node'] },
  permission: 'edit',
  describe: ({ node }, context) => `clear the evidence on ${nodeForUser(context, node)}`,
  precheck({ node }, context) {
    const found = findToolNode(context, textOf(node));
    if ('error' in found) return found;
    if (findingOn(found, context)) return undefined;
    return { error: `${labelOf(found.node)} has no evidence in this case.` };
  },
  run({ node }, context) {
    const found = findToolNode(context, textOf(node));
    if ('error' in found) return found;
    if (!context.clearEvidence(found.network.id, found.node.id))
      return { error: 'The evidence was not removed.' };
    return { ok: true, node: labelOf(found.node) };
  },
};

/** What is known of the node in the active case. */
export function findingOn({ network, node }: FoundNode, context: ToolContext): Observation | undefined {
  // Without an active case there are no observations to search, and undefined is passed on in
  // their place.
  const observed = caseById(context.model() as Model, context.activeCaseId())?.observations;
  return findFindingEntry(observed, network.id, node.id);
}

type EnteredValue = { value: string | number } | { error: string; states?: string[] };

/** A state as the node has it, or a number for a node without named states. */
function readEvidenceValue(node: Node, text: string): EnteredValue {
  // Missing states count as none, so a discrete node without states refuses every text.
  const { type, states = [] } = node.configuration;
  const isNumber = isNumericList([text]);
  // A discrete node must match a state even when the text is a number. Another node with states,
  // unless it is a simulation node, tries them just for text that is not a number: "12.5" is read
  // as a number, "High" as a state.
  if (isDiscreteNode(node) || (!isSimulationNode(node) && states.length > 0 && !isNumber)) {
    // From strict to loose: the exact spelling comes first, so states that differ just in case
    // stay apart; then case is ignored; then a DiscreteReal node compares by number, so "1.0"
    // finds the state "1". The state is returned as the node spells it, since that is what gets
    // stored.
    const state =
      states.find((each) => each.trim() === text) ??
      states.find((each) => each.trim().toLowerCase() === text.toLowerCase()) ??
      states.find((each) => type === 'DiscreteReal' && isNumber && Number(each) === Number(text));
    if (state !== undefined) return { value: state };
    return { error: `${labelOf(node)} has no state "${text}".`, states: states.slice(0, MOST_STATES) };
  }
  return isNumber ? { value: Number(text) } : { error: `${labelOf(node)} is numeric: give a number.` };
}

type FindingToEnter = (FoundNode & { value: string | number; caseId: string }) | { error: string };

/** The arguments as a finding that the store takes, or why there can be none. */
function findingToEnter(args: ToolArguments, context: ToolContext): FindingToEnter {
  // The order of the checks decides which reason is given: case, node, kind of node, network, and
  // last the value, which is read only once the node is known to take evidence.
  const caseId = context.activeCaseId();
  if (!caseId) return { error: 'The model has no case to enter evidence in.' };
  const found = findToolNode(context, textOf(args.node));
  if ('error' in found) return found;
  const { network, node } = found;
  const label = labelOf(node);
  if (node.configuration.input)
    return {
      error: `${label} is an input node: its distribution comes from another network, so it takes no evidence.`,
    };
  if (isSummaryNode(network, node))
    return {
      error: `${label} reads a single figure from another node's results, so evidence on it would not propagate.`,
    };
  if (isSteppedNetwork(network)) return { error: `${label} takes no evidence here. ${OBSERVED_OVER_TIME}` };
  const model = context.model() as Model;
  if (boundedTrials(model, node))
    return { error: `${label} is a number of trials that its learning network infers: nobody enters it.` };
  const read = readEvidenceValue(node, textOf(args.value));
  if ('error' in read) return read;
  const { value } = read;
  // A state name skips this check, which is for numbers. Only a problem of level "block" stops the
  // entry; one of another level lets the value through and is not reported.
  const problem = typeof value === 'number' && entryProblem(value, model, network, node, caseId);
  if (problem && problem.level === 'block') return { error: problem.message };
  return { ...found, value, caseId };
}
