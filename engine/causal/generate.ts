/*
 * Turns a causal question into a network that an ordinary calculation can answer. A question of
 * effects becomes one world per policy with a chosen reference; other kinds become the factual
 * world beside one counterfactual. Both build their worlds with worldNetworks, add effect nodes
 * that compare outcomes, and call finish last, because it receives the ids of those nodes.
 */
import type { GenerateConfig, GeneratedCausal, GeneratedNetwork } from '../../common/routes/causalRouteTypes';
import { settingsOf } from '../calculation/caseForAnalyses';
import { record, records } from '../document/foreignRecords';
import type { ModelNode } from '../document/networkModel';
import { isNumber } from '../document/states';
import type { Documents } from '../work/taskContext';
import { type CausalRequest, overridden, type Question, readQuestion } from './question';
import { type World, worldNetworks } from './worldNetworks';

/**
 * The question as a twin network (Balke and Pearl, 1994): worlds side by side that share what no intervention changes. In
 * place of a common noise, a copy reads its original. Nothing where that cannot be written; it can then still be answered
 * by itself.
 */
export async function generatedNetwork(
  request: CausalRequest<GenerateConfig>,
  documents: Documents,
): Promise<GeneratedCausal | undefined> {
  const question = await readQuestion(request, documents);
  const { outcome, interventions, policies, kind, referenceIndex = 0 } = settingsOf<GenerateConfig>(request);
  const node = question.nodeOf(outcome, 'outcome');
  if (kind !== 'effects') {
    const forced = question.forced(interventions);
    const made = forced.size ? counterfactualNetwork(question, node, forced) : undefined;
    return made && { counterfactual: made };
  }
  const all = records(policies).map((policy) => question.forced(record(policy).interventions));
  // A contrast needs a second policy, and the reference must be among those given.
  if (all.length < 2 || !all[referenceIndex]) return undefined;
  // Labels count from 1 while policyIndex counts from 0, so the policy at index 2 becomes
  // “world3”.
  const worlds = all.map((forced, i): World => {
    return i === referenceIndex
      ? { suffix: 'reference', label: 'reference', forced }
      : { suffix: `world${i + 1}`, label: `world ${i + 1}`, forced };
  });
  const made = worldNetworks(question, node, worlds);
  if (!made) return undefined;
  const reference = made.outcomes[referenceIndex];
  // The index is taken before the reference is dropped, so with reference 1 of three policies the
  // others remain 0 and 2.
  const others = made.outcomes.flatMap((id, policyIndex) =>
    policyIndex === referenceIndex ? [] : [{ policyIndex, node: id }],
  );
  const effects = others.map(({ node: id, policyIndex }) =>
    made.addEffect(id, reference, `of policy ${policyIndex + 1}`),
  );
  const read = {
    factualOutcome: reference,
    counterfactualOutcome: others.map((each) => each.node),
    effect: effects,
  };
  const generated = made.finish(read, { contrasts: { reference, policies: others } });
  return { effects: { ...generated, overridden: overridden(question, all) } };
}

function counterfactualNetwork(
  question: Question,
  node: ModelNode,
  forced: World['forced'],
): GeneratedNetwork | undefined {
  const made = worldNetworks(question, node, [{ suffix: 'counterfactual', label: 'counterfactual', forced }]);
  if (!made) return undefined;
  const [there] = made.outcomes;
  // States that are not numbers cannot be subtracted, so such an outcome gets no effect node and
  // finish is told of none.
  const effect =
    node.states && !isNumber(node) ? undefined : made.addEffect(there, node.id, 'of the intervention');
  return made.finish({ factualOutcome: node.id, counterfactualOutcome: there, ...(effect && { effect }) });
}
