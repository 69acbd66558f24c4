/*
 * Defines two assistant tools, one that calculates the model and one that runs a sensitivity
 * analysis, and the rule for when a calculation is long enough to ask the user first. Each tool
 * has a precheck that returns an error or nothing, a mustAsk that returns a reason or nothing, and
 * a run that does the work through the context. The answers tell the assistant whether it worked,
 * not the figures, which the user sees in the app.
 */
import type { Model } from '../../../common/document/documentTypes';
import { grouped } from '../../../common/text/countTexts';
import { overTimeNote } from '../../analyses/particles/particleScope';
import { isSmallModel, modelWork } from '../../engine/planning/workEstimate';
import { caseById } from '../../model/document/modelLookUps';
import { nodeTitle } from '../../model/networkEdits/editedNodes';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool, FoundNode, ToolContext } from '../turn/toolTypes';
import { findingOn } from './evidenceTools';
import { findToolNode, labelOf, nodeForUser } from './nodeLookup';

export const calculateTool: AssistantTool = {
  name: 'calculate',
  description:
    'Calculate the model, as the Calculate button does. The results are shown in the app; you are told only whether it worked. Do not describe results you have not been given.',
  parameters: { type: 'object', properties: {} },
  permission: 'calculate',
  describe: () => 'calculate the model',
  precheck: (_, context) => (context.model() ? undefined : { error: 'No model is open.' }),
  mustAsk: (_, context) => longCalculationReason(context),
  async run(_, context) {
    const answer = await context.calculate();
    if (answer.ok) return { ok: true, note: 'Calculated. The results are shown in the app.' };
    return { ok: false, error: answer.error || 'The calculation failed.' };
  },
};

export const runAnalysisTool: AssistantTool = {
  name: 'run_analysis',
  description:
    'Run an analysis on its own page in the Analyses view. kind "sensitivity": which nodes most affect a target node, in the active case. You are told only whether it worked; the charts are shown to the user.',
  parameters: {
    type: 'object',
    properties: {
      kind: { type: 'string', enum: ['sensitivity'] },
      target: { type: 'string', maxLength: 200, description: 'The target node by name or id.' },
    },
    required: ['kind', 'target'],
  },
  permission: 'calculate',
  describe: ({ kind, target }, context) =>
    `run a ${textOf(kind)} analysis of ${nodeForUser(context, target)}`,
  // Turns down targets that cannot be analysed, in this order: one that is not found, an input
  // node, one in a network over time, and one with evidence in the active case. Each error says
  // what is wrong, so the assistant can pick another target or explain.
  precheck({ target }, context) {
    const found = findToolNode(context, textOf(target));
    if ('error' in found) return found;
    const label = labelOf(found.node);
    if (found.node.configuration.input)
      return {
        error: `${label} is an input node, so it cannot be a sensitivity target. Use the node it comes from.`,
      };
    const overTime = overTimeNote([found.network]);
    if (overTime) return { error: overTime };
    if (!findingOn(found, context)) return undefined;
    return {
      error: `${label} has evidence in this case, so it cannot vary. Clear it, or pick another target.`,
    };
  },
  mustAsk: (_, context) => longCalculationReason(context),
  async run({ target }, context) {
    // Looked up afresh, since the precheck hands nothing on but its error.
    const found = findToolNode(context, textOf(target));
    if ('error' in found) return found;
    // Gathered before the wait, so it names the evidence as it stood when the analysis was
    // started.
    const heldFixed = observedNodes(found, context);
    const answer = await context.runSensitivity(found.network.id, found.node.id);
    const { title: analysis, ok, error } = answer;
    if (!ok) return { ok: false, analysis, error: error || 'The analysis did not finish.' };
    // Only a count of exactly 0 means that nothing was ranked; a missing count is reported as
    // done. The optional parts are spread in, and a false or 0 in their place adds no field at
    // all.
    return {
      ok: true,
      analysis,
      target: answer.target || labelOf(found.node),
      note:
        answer.tables === 0
          ? 'It ran, but ranked no input: the analysis page says why. Tell the user to look there, and do not describe results.'
          : 'Done. The results are on the analysis page, which is open.',
      ...(answer.sampled === true && {
        sampled:
          'No input had an exact joint with the target, so the page drew particles from the exact laws first, as its button does.',
      }),
      ...(heldFixed.length && {
        held_fixed: heldFixed,
        held_fixed_note:
          'These nodes have evidence in this case, so the analysis cannot vary them or rank them. Tell the user, and offer to clear the evidence and run it again.',
      }),
    };
  },
};

/** Why the user should be asked before a calculation of the model; nothing for one that is soon done. */
export function calculationAskReason(model: Model, lastFullCalcMs?: number): string | undefined {
  // Small models return at once. For the rest, a last time of 2400 ms rounds to 2 and is quoted;
  // 1400 ms rounds to 1, and a missing time counts as 0, so both fall back on the estimated work.
  if (isSmallModel(model, lastFullCalcMs)) return undefined;
  const seconds = Math.round((lastFullCalcMs ?? 0) / 1000);
  return seconds >= 2
    ? `The last calculation of this model took about ${seconds} seconds.`
    : `This model is large (estimated work ${grouped(modelWork(model))}), so calculating may take a while.`;
}

/**
 * Without a model there is nothing to ask about; calculate's precheck reports that case.
 */
function longCalculationReason(context: ToolContext) {
  const model = context.model();
  return model && calculationAskReason(model, context.lastFullCalcMs());
}

/** The names of the network's nodes that are known in the active case. */
function observedNodes({ network }: FoundNode, context: ToolContext): string[] {
  // An active case that cannot be found counts as one without observations.
  const { observations = [] } = caseById(context.model() as Model, context.activeCaseId()) ?? {};
  // Leaves out observations that carry a constantName. One that names no network is taken to
  // belong to this one.
  const observed = observations.filter(
    (each) => !each.constantName && (!each.network || each.network === network.id),
  );
  // The set drops repeated titles, so a node observed twice is named once.
  return [...new Set(observed.map(({ node }) => nodeTitle(network, node)))];
}
