import type { Solved } from '../calculation/solveInStages';
import { type CaseState, planOf, solvePlaces, workOf } from '../calculation/solvePlaces';
import { readCase } from '../document/findings';
import type { CaseSetting, EngineModel, ModelNode, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { ancestorsOf } from '../particles/solving';
import { statesHolding } from '../results/numberStates';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { type Background, backgroundOf } from './background';
import { drawnLaw, type OutcomeLaw, variableAs } from './outcomeLaw';
import type { Question } from './question';

type Forced = CaseSetting['interventions'];

/** The laws of a node in worlds that differ by what is forced and share everything else. */
interface Worlds {
  /** What is forced in one of them. */
  law(forced: Forced): Promise<OutcomeLaw>;
}

/**
 * `all`: everything that will be forced. While nothing known lies at or below it, a world is the model with its links
 * cut, calculated as any other case. Otherwise what is known tells about the noise, which is carried over.
 */
export function worldsOf(question: Question, node: ModelNode, all: Forced[], context: RouteContext): Worlds {
  if (!all.some((forced) => isSeenBelow(question, node, forced))) {
    return {
      async law(forced) {
        const { task, answer } = await solved(question, node, forced, context);
        return { variable: variableOf({ task, answer }, node), answer };
      },
    };
  }
  let real: Promise<RealWorld> | undefined;
  return {
    async law(forced) {
      real ??= realWorld(question, node, context);
      const { background, variable, world } = await real;
      const column = world(forced)[variable.index];
      return drawnLaw(variable, column, background);
    },
  };
}

/** Whether something is known of what is forced, or of what follows from it. */
export function isSeenBelow(question: Question, node: ModelNode, forced: Forced): boolean {
  const { model, facts } = question;
  const changed = changedBy(model, placesBefore(question, node), forced);
  return [...readCase(model, facts).findings.keys()].some((key) => changed.has(key));
}

interface RealWorld {
  background: Background;
  /** The outcome. */
  variable: Variable;
  /** The draws of another node that is calculated together with the outcome: its states where it has any. */
  levelsOf(node: ModelNode): Float64Array | undefined;
  world: Background['world'];
}

/** What is known of the real world, as joint draws that can be followed into others. */
export async function realWorld(
  question: Question,
  node: ModelNode,
  context: RouteContext,
  others: readonly ModelNode[] = [],
): Promise<RealWorld> {
  const own = await solved(question, node, new Map(), context);
  const background = backgroundOf(own, [node, ...others], context);
  const { group } = own.task;
  return {
    background,
    variable: variableOf(own, node),
    levelsOf(other) {
      const { node: drawn, index } = group.variables[group.positions.get(nodeKey(other)) ?? -1] ?? {};
      const column = background.draws.columns[index];
      return other.states && drawn && !drawn.states ? statesHolding(other.states, other, column) : column;
    },
    world(forced) {
      requireTogether(question, node, forced);
      return background.world(forced);
    },
  };
}

function variableOf({ task: { group } }: Solved, node: ModelNode): Variable {
  return variableAs(group.variables[group.positions.get(nodeKey(node))!], node);
}

/** Solves the node's group, with all that it reads, under do(). */
async function solved(
  { document, model, token, facts, particlePrior }: Question,
  node: ModelNode,
  forced: Forced,
  context: RouteContext,
): Promise<Solved> {
  const setting = { ...readCase(model, facts), interventions: forced };
  const networkIds = [model.networks[node.network].id];
  const request = { token, particle: true, networkIds, ancestors: true, particlePrior };
  const state: CaseState = { document, model, request, data: facts, setting, solved: new Map() };
  const { places } = planOf(state);
  context.run.expect(workOf(model, places));
  const all = await solvePlaces(state, places, model.settings.particle.count, {
    ...context,
    workers: context,
  });
  return all.get(placeOf(model, node))!;
}

function placeOf({ groups }: EngineModel, { network }: ModelNode): number {
  return groups.findIndex(({ networks }) => networks.includes(network));
}

function placesBefore({ model, facts }: Question, node: ModelNode): number[] {
  const networkIds = [model.networks[node.network].id];
  return planOf({ model, request: { token: '', particle: true, networkIds, ancestors: true }, data: facts })
    .places;
}

/** Keys of the nodes that are forced, and of all that depends on them. */
function changedBy(model: EngineModel, places: number[], forced: Forced): Set<string> {
  const changed = new Set(forced.keys());
  for (let before = -1; before < changed.size; ) {
    before = changed.size;
    for (const place of places) {
      const { group, fed, numbers } = preparedGroup(model, place);
      const reads = new Set([
        ...fed.filter(({ source }) => changed.has(nodeKey(source))).map(({ variable }) => variable),
        ...numbers
          .filter(({ source }) => changed.has(nodeKey(source)))
          .map(({ target }) => group.positions.get(nodeKey(target))!),
      ]);
      for (const { index, as, parents } of group.variables) {
        if (
          !reads.has(index) &&
          !parents.some((parent) => reads.has(parent)) &&
          !as.some((node) => changed.has(nodeKey(node)))
        )
          continue;
        reads.add(index);
        for (const node of as) changed.add(nodeKey(node));
      }
    }
  }
  return changed;
}

/** Noise is carried over inside a group of networks only: refuses what would reach the outcome from another one. */
function requireTogether(question: Question, node: ModelNode, forced: Forced) {
  const { model } = question;
  const changed = changedBy(model, placesBefore(question, node), forced);
  const { group, fed, numbers } = preparedGroup(model, placeOf(model, node));
  // What doesn't lead to the outcome may read what it likes.
  const above = ancestorsOf(group.variables, [group.positions.get(nodeKey(node))!]);
  const readings = [
    ...fed.map(({ source, variable }) => ({ source, reader: variable })),
    ...numbers.map(({ source, target }) => ({ source, reader: group.positions.get(nodeKey(target))! })),
  ];
  const source = readings.find((each) => above.has(each.reader) && changed.has(nodeKey(each.source)))?.source;
  if (!source) return;
  throw new Refusal(
    `The outcome reads “${source.name}” through a figure or from a network that is calculated apart, so the worlds cannot share what is known. Link “${source.name}” by its value, or ask without observations.`,
  );
}
