/*
 * Draws the asked nodes and their ancestors from their own laws, with no findings, interventions
 * or constants set, so that the numbers show the state before any data. Variables are drawn one
 * after another into columns that later variables read as parents. Row i of every column therefore
 * belongs to one joint draw, and beliefs of several nodes can be compared row by row.
 */
import { exactDistribution } from '../../../common/results/exactForm';
import { hasOwnLaw } from '../../causal/places';
import type { EngineModel, ModelNode } from '../../document/networkModel';
import { nodeKey } from '../../document/networkModel';
import { preparedGroup } from '../../document/preparedGroup';
import { closedForm } from '../../exact/closedLaws';
import type { ParentColumns } from '../../expressions/variableColumns';
import { randomStream } from '../../numeric/random';
import { closedLaws } from '../../particles/ownLaws';
import { readsPlace, samplingOf } from '../../particles/sampling';
import { ancestorsOf } from '../../particles/solving';
import { type Belief, beliefFrom, EVEN_DRAWS } from './parameter';

/** `purpose` of these random numbers. */
const PRIOR = 311;

/**
 * What was thought of some nodes of one network before any data or finding, with joint draws; nothing when they read other
 * networks, or what has no law of its own.
 */
export function priorBeliefs(model: EngineModel, nodes: readonly ModelNode[]): Belief[] | undefined {
  // The first node alone picks the group, so the list must not be empty and the others must lie in
  // the same group.
  const place = model.groups.findIndex(({ networks }) => networks.includes(nodes[0].network));
  const { group, fed, numbers } = preparedGroup(model, place);
  const wanted = nodes.map((node) => group.positions.get(nodeKey(node))!);
  const above = ancestorsOf(group.variables, wanted);
  const needed = group.variables.filter(({ index }) => above.has(index));
  // One ancestor that is fed, takes a number from elsewhere or lacks its own law is enough to give
  // up, since everything below it would be wrong.
  const alone =
    !fed.some(({ variable }) => above.has(variable)) &&
    !numbers.some(({ target }) => above.has(group.positions.get(nodeKey(target))!)) &&
    needed.every((variable) => hasOwnLaw(variable) && !readsPlace(group, variable));
  if (!alone) return undefined;
  const setting = { id: '', findings: new Map(), interventions: new Map(), constants: new Map() };
  const sampling = samplingOf({ group, setting, feeds: new Map() });
  const columns: ParentColumns[] = [];
  for (const variable of needed) {
    const { index, parents } = variable;
    const values = new Float64Array(EVEN_DRAWS);
    const noise = new Float64Array(EVEN_DRAWS);
    randomStream({ seed: 1, group: place, node: index, purpose: PRIOR }).fillNormal(noise);
    // Parents must come before their children in the group's variables, or their columns would
    // still be undefined here.
    const given = parents.map((parent) => columns[parent]);
    sampling.law(variable).draw(values, noise, given, EVEN_DRAWS);
    columns[index] = { ...(variable.node.states && { states: values }), numbers: values };
  }
  const laws = closedLaws(sampling, []);
  return wanted.map((index) => {
    const draws = columns[index].numbers;
    // A closed law counts only if it depends on no other variable; otherwise the belief is
    // estimated from the draws.
    const own = laws.find((each) => each.index === index && !each.upon.length);
    const form = own && closedForm(own.laws[0], own.whole);
    return form ? { law: exactDistribution(form), draws, form } : beliefFrom(draws);
  });
}
