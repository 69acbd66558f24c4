import type { DerivedFrom, GeneratedNodes, Node } from '../../common/document/documentTypes';
import type {
  GenerateConfig,
  GeneratedCausal,
  GeneratedNetwork,
  NodeSetting,
} from '../../common/routes/causalRouteTypes';
import { settingsOf } from '../calculation/calculatedCase';
import { record, records } from '../document/foreignRecords';
import type { CaseSetting, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import type { Documents } from '../work/taskContext';
import { copiedNode, forcedNode } from './copiedNode';
import { type CausalRequest, overridden, type Question, readQuestion } from './question';

interface World {
  /** Ends the ids of its nodes. */
  suffix: string;
  label: string;
  forced: CaseSetting['interventions'];
}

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
  if (all.length < 2 || !all[referenceIndex]) return undefined;
  const worlds = all.map((forced, i): World => {
    return i === referenceIndex
      ? { suffix: 'reference', label: 'reference', forced }
      : { suffix: `world${i + 1}`, label: `world ${i + 1}`, forced };
  });
  const made = worldsNetwork(question, node, worlds);
  if (!made) return undefined;
  const reference = made.outcomes[referenceIndex];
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
  const made = worldsNetwork(question, node, [{ suffix: 'counterfactual', label: 'counterfactual', forced }]);
  if (!made) return undefined;
  const [there] = made.outcomes;
  const effect = node.states ? undefined : made.addEffect(there, node.id, 'of the intervention');
  return made.finish({ factualOutcome: node.id, counterfactualOutcome: there, ...(effect && { effect }) });
}

/** The places of the nodes on which the outcome hangs, itself included: what is forced hangs on none. */
function leadingTo(outcome: ModelNode, parentsFirst: readonly ModelNode[], forced: World['forced']) {
  const found = new Set([outcome.index]);
  for (const node of parentsFirst.toReversed())
    if (found.has(node.index) && !forced.has(nodeKey(node)))
      for (const parent of node.parents) found.add(parent);
  return found;
}

function worldsNetwork(question: Question, outcome: ModelNode, worlds: World[]) {
  const { document, model, facts } = question;
  const home = model.networks[outcome.network];
  const source = document.networks.find(({ id }) => id === home.id)!;
  const place = model.groups.findIndex(({ networks }) => networks.includes(home.index));
  const here = (key: string) => home.nodes.some((node) => nodeKey(node) === key);
  // What other networks say of the question would be lost.
  const alone =
    model.groups[place].networks.length === 1 &&
    source.kind !== 'dynamic' &&
    worlds.every(({ forced }) => [...forced.keys()].every(here)) &&
    facts.observations.every(({ network }) => !network || network === home.id);
  if (!alone) return undefined;

  const parentsFirst = preparedGroup(model, place).group.variables.flatMap(({ as }) => as);
  const nodes: Node[] = source.nodes.slice();
  const links = source.links.map(({ parent, child }) => ({ parent, child }));
  const labels: Record<string, string> = Object.fromEntries(source.nodes.map(({ id }) => [id, 'shared']));
  const sets: NodeSetting[] = [];
  const taken = new Set(source.nodes.map(({ id }) => id.toLowerCase()));
  const freeId = (text: string) => {
    let id = text;
    for (let n = 2; taken.has(id.toLowerCase()); n++) id = `${text}${n}`;
    taken.add(id.toLowerCase());
    return id;
  };
  const outcomes: string[] = [];
  for (const { suffix, label, forced } of worlds) {
    const names = new Map<string, string>();
    const asked = leadingTo(outcome, parentsFirst, forced);
    const changed = new Set<number>();
    for (const own of parentsFirst) {
      const set = forced.get(nodeKey(own));
      if (!set && (own.fedBy !== undefined || !own.parents.some((parent) => changed.has(parent)))) continue;
      changed.add(own.index);
      labels[own.id] = 'factual';
      if (!set && !asked.has(own.index)) continue;
      const node = source.nodes[own.index];
      const text = { id: freeId(`${own.id}_${suffix}`), name: `${own.name} (${label})` };
      const copy = set
        ? forcedNode(node, text, own.states?.labels, set)
        : copiedNode(model, own, node, text, names);
      if (!copy) return undefined;
      names.set(own.id, text.id);
      nodes.push(copy.node);
      links.push(...copy.parents.map((parent) => ({ parent, child: text.id })));
      labels[text.id] = label;
      if (set)
        sets.push({
          node: text.id,
          ...(set.kind === 'state' ? { state: own.states!.labels[set.state] } : { value: set.value }),
        });
    }
    outcomes.push(names.get(outcome.id) ?? outcome.id);
  }

  return {
    outcomes,
    addEffect(there: string, before: string, words: string): string {
      const id = freeId('effect');
      nodes.push({
        id,
        name: `Effect ${words} on ${outcome.name}`,
        configuration: {
          type: 'ContinuousInterval',
          simulated: true,
          states: [],
          table: { type: 'Expression', expressions: [`Arithmetic(${there} - ${before})`] },
        },
      });
      links.push(...[...new Set([there, before])].map((parent) => ({ parent, child: id })));
      return id;
    },
    finish(read: GeneratedNodes, more: Pick<DerivedFrom, 'contrasts'> = {}): GeneratedNetwork {
      const { id, name, settings } = source;
      return {
        network: {
          id,
          name,
          kind: 'causal',
          nodes,
          links,
          ...(settings && { settings }),
          derivedFrom: { outcome: outcome.id, worlds: labels, read, do: sets, ...more },
        },
        observations: facts.observations.map(({ node, entries: [{ value }] }) =>
          typeof value === 'number' ? { node, value } : { node, state: String(value) },
        ),
        interventions: [],
        fixedInputLinks: records(document.links).filter(({ targetNetwork }) => targetNetwork === id),
        read,
      };
    },
  };
}
