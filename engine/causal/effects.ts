/*
 * Computes the law of one outcome under several sets of forced settings and reports either the
 * laws themselves, one per policy, or the contrasts between two worlds. All sets are resolved
 * before worldsOf is called, since it takes them together.
 */
import type { EffectsConfig, EffectsReport } from '../../common/routes/causalRouteTypes';
import { settingsOf } from '../calculation/caseForAnalyses';
import { record, records } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { contrastsOf } from './contrasts';
import { isDrawn, lawRecord, type OutcomeLaw } from './outcomeLaw';
import { type CausalRequest, overridden, readQuestion } from './question';
import { worldsOf } from './worlds';

/** What interventions change in an outcome. */
export async function effectsReport(
  request: CausalRequest<EffectsConfig>,
  context: RouteContext,
): Promise<EffectsReport> {
  const question = await readQuestion(request, context.documents);
  const { outcome, policies, worldA, worldB } = settingsOf<EffectsConfig>(request);
  const node = question.nodeOf(outcome, 'outcome');
  // Without policies, worldA and worldB take positions 0 and 1, which contrastsOf reads below. An
  // empty list of policies is refused, but a policy that forces nothing is not refused here.
  const given = policies ? records(policies) : [record(worldA), record(worldB)];
  if (!given.length) throw new Refusal('Name at least one policy.');
  const forced = given.map(({ interventions }) => question.forced(interventions));
  const worlds = worldsOf(question, node, forced, context);
  const laws: OutcomeLaw[] = [];
  for (const each of forced) laws.push(await worlds.law(each));
  return {
    outcomeLaws: policies && laws.map((law, policyIndex) => ({ policyIndex, result: lawRecord(law) })),
    contrasts: policies ? undefined : contrastsOf(laws[0], laws[1]),
    drawn: laws.some(isDrawn) || undefined,
    overridden: overridden(question, forced),
  };
}
