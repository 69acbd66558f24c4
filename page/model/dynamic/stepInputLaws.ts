/*
 * Turns the results of other networks into laws for the nodes of a dynamic network: a list with
 * one law per step for nodes fed step by step, and a single Normal for nodes whose first step
 * comes from elsewhere. Each step's result is first brought into the forms that its law can take,
 * and the form for the node is chosen only after the last step, because it has to suit them all.
 * Sentences for the user are collected beside the laws, and a node fed step by step gets its laws
 * only when it has no such sentence.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type { NodeResult } from '../../../common/document/resultTypes';
import type { LawBins, NormalLaw, StepLaw } from '../../../common/routes/dynamicTypes';
import { stepRangeText } from '../links/stepLinkBundles';
import { isStepLink, stepUnitWord } from '../links/stepLinks';
import { type NodeResultSource, sourceResult } from './dbnNodeResults';
import { exactBins, exactSingleLaw, momentsOf, normalLaw, rangeBins, stateProbabilities } from './sourceLaws';
import { nameOfNode } from './stepPlanNodes';
import { networkName, nodeOf, unfitNumber } from './stepPlanSources';

interface PlannedLaws<T> {
  /** By node id. */
  laws: Record<string, T>;
  problems: string[];
}

/** The law of every step, from 1 to `steps`, of the nodes that other networks feed step by step. */
export function perStepInputLaws(
  model: Model,
  network: Network,
  nodes: readonly Node[],
  steps: number,
  resultOf: NodeResultSource | undefined,
): PlannedLaws<StepLaw[]> {
  const planned: PlannedLaws<StepLaw[]> = { laws: {}, problems: [] };
  for (const node of nodes) {
    const { laws, problems } = lawsOfNode(model, network, node, steps, resultOf);
    if (problems.length) planned.problems.push(...problems);
    else planned.laws[node.id] = laws;
  }
  return planned;
}

function lawsOfNode(
  model: Model,
  network: Network,
  node: Node,
  steps: number,
  resultOf: NodeResultSource | undefined,
): { laws: StepLaw[]; problems: string[] } {
  const name = nameOfNode(node);
  const unit = stepUnitWord(network);
  // Keyed by step, so a later link for the same step replaces an earlier one: of two links for
  // step 2, the second in the model's order feeds the node.
  const links = new Map(
    (model.links ?? [])
      .filter((link) => link.targetNetwork === network.id && link.targetNode === node.id && isStepLink(link))
      .map((link) => [link.step!, link]),
  );
  if (!links.size) {
    const problem = `${name} takes its value from another network ${unit} by ${unit}, but no link feeds it: link it, or give it a column in the time table.`;
    return { laws: [], problems: [problem] };
  }

  const overTime = new Set(model.networks.filter(isDynamicNetwork).map(({ id }) => id));
  const missing: number[] = [];
  // Sets, because one source can feed many steps and would otherwise give the same sentence for
  // each of them.
  const uncalculated = new Set<string>();
  const unfit = new Set<string>();
  const forms: LawForms[] = [];
  for (let step = 1; step <= steps; step++) {
    const link = links.get(step);
    if (!link) {
      missing.push(step);
      continue;
    }
    const result = sourceResult(model, link, resultOf);
    const found = lawForms(node, result);
    // What unfitNumber says goes before the request to calculate the source, which is given only
    // when there is nothing more precise to tell.
    const problem = found ? undefined : unfitNumber(model, node, link, result);
    if (problem) unfit.add(problem);
    else if (!found) uncalculated.add(link.sourceNetwork);
    else forms.push(overTime.has(link.sourceNetwork) ? alone(found) : found);
  }
  const problems = [...uncalculated].map((id) => {
    const source = networkName(model, id);
    return `${name} takes its value from ${source} ${unit} by ${unit}: calculate ${source} first.`;
  });
  problems.push(...unfit);
  if (missing.length) problems.unshift(`${name} has no link for ${stepRangeText(missing, unit)}.`);
  // One bad step withholds the laws of all steps, so alikeLaws gets exactly one entry per step, in
  // step order.
  return { laws: problems.length ? [] : alikeLaws(forms), problems };
}

/** The forms that the law of one step can take. */
interface LawForms {
  law: StepLaw;
  bins?: LawBins | null;
  normal?: StepLaw;
}

function lawForms(node: Node, result: NodeResult | null | undefined): LawForms | null {
  // A discrete node gets neither bins nor a Normal. All its steps are of the kind `probabilities`,
  // so alikeLaws returns before it would ask for them.
  if (isDiscreteNode(node)) {
    const probabilities = stateProbabilities(result, node);
    return probabilities && { law: { probabilities } };
  }
  const moments = momentsOf(result);
  if (!moments) return null;
  const bins = exactBins(result) ?? rangeBins(result);
  // Built even when a better law exists, because alikeLaws falls back on it when another step has
  // no bins.
  const normal: StepLaw = { ...normalLaw(moments), approximate: true };
  return { law: exactSingleLaw(result) ?? (bins ? { bins } : normal), bins, normal };
}

/** The steps of a source over time depend on one another, which their laws one by one don't tell. */
function alone(forms: LawForms): LawForms {
  return { ...forms, law: { ...forms.law, approximate: true } };
}

/** The engine takes one kind of law for all steps of a node. */
function alikeLaws(forms: LawForms[]): StepLaw[] {
  const laws = forms.map(({ law }) => law);
  if (new Set(laws.map(kindOfLaw)).size <= 1) return padBins(laws);
  // Steps of mixed kinds meet in bins if each has them, keeping their own `approximate` marks; a
  // single step without bins turns them all into Normals.
  if (forms.every(({ bins }) => bins))
    return padBins(
      forms.map(({ law: { approximate }, bins }) => ({ bins: bins!, ...(approximate && { approximate }) })),
    );
  return forms.map(({ normal }) => normal!);
}

function kindOfLaw(law: StepLaw) {
  // A law without a family is told by its first key, so `bins` or `probabilities` must stand
  // before `approximate`, as they do when `alone` spreads the law first.
  return 'family' in law ? `${law.family} ${law.params.length}` : Object.keys(law)[0];
}

/** Bins get as many as the longest list has, by empty ones at their end. */
function padBins(laws: StepLaw[]): StepLaw[] {
  const longest = Math.max(0, ...laws.map((law) => ('bins' in law ? law.bins.probs.length : 0)));
  return laws.map((law) => {
    if (!('bins' in law)) return law;
    const { edges, probs } = law.bins;
    // With a longest list of 2, edges [-3, 3] and probs [1] become [-3, 3, 3] and [1, 0]: the
    // added bin has neither width nor weight.
    const short = longest - probs.length;
    return {
      ...law,
      bins: {
        edges: [...edges, ...Array<number>(short).fill(edges.at(-1)!)],
        probs: [...probs, ...Array<number>(short).fill(0)],
      },
    };
  });
}

/** The first step's law of the nodes that another network starts. */
export function firstStepLaws(
  model: Model,
  network: Network,
  resultOf: NodeResultSource | undefined,
): PlannedLaws<NormalLaw> {
  const planned: PlannedLaws<NormalLaw> = { laws: {}, problems: [] };
  for (const link of model.links ?? []) {
    const { targetNetwork, targetNode, sourceNetwork, sourceNode, step } = link;
    const target = network.nodes.find(({ id }) => id === targetNode);
    if (targetNetwork !== network.id || step !== 0 || !target) continue;
    const name = nameOfNode(target);
    const source = nodeOf(model, sourceNetwork, sourceNode)?.name || sourceNode;
    const result = sourceResult(model, link, resultOf);
    const law = exactSingleLaw(result);
    if (!result) {
      planned.problems.push(`${name}'s first step comes from ${source}: calculate it first.`);
    } else if (law?.family !== 'Normal') {
      planned.problems.push(
        `${name}'s first step takes a Normal law for now, and ${source}'s law is not an exact Normal: link it for the whole run, or give ${source} a Normal.`,
      );
    } else {
      planned.laws[target.id] = normalLaw({ mean: law.params[0], variance: law.params[1] });
    }
  }
  return planned;
}
