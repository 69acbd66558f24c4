import type { Model } from '../../common/document/documentTypes';
import type { Feed, GroupTask } from '../document/groupAnswer';
import type { CaseSetting, EngineModel } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { readModel } from '../document/readModel';
import { type Clique, cliquesOf } from '../exact/cliques';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { cellsWithFewestBins, MOST_CELLS, type Plan, tooManyInputs } from './discretisePlan';
import { domainsOf, planThatFits } from './planThatFits';

/** How large a network's tree gets when each of its numeric nodes without states has so many. */
interface TreeSizes {
  cliques: Clique[];
  /** Of nodes, then of the steps into which expressions are cut. */
  sizes: number[];
  names: string[];
  /** Nodes computed in several steps that share a parent with another such node. */
  sharing: string[];
  sharedParents: number;
  /** Why no tree can be built at all. */
  error?: string;
}

/** Cells of a tree take this many bytes with all that goes with them. */
export const BYTES_PER_CELL = 24;

/** The document as it is calculated by dynamic discretisation throughout: each network is a group of its own. */
export function discretisedModel(document: Model): EngineModel {
  const networks = document.networks.map((network) => ({
    ...network,
    settings: { ...network.settings, engine: 'dd' as const },
  }));
  const { particle, ...settings } = document.settings ?? {};
  return readModel({ ...document, networks, settings }, false);
}

/** The tree of a network of `discretisedModel`, as it would be calculated; nothing is. */
export function treeSizes(
  model: EngineModel,
  network: number,
  simulatedStates: number,
  stop?: Stop,
): TreeSizes {
  const place = model.groups.findIndex(({ networks }) => networks.includes(network));
  let plan: Plan;
  try {
    plan = planThatFits(taskWithoutCase(model, place), stop);
  } catch (error) {
    // What is wrong with an expression is told where it stands, or when it is calculated.
    if (error instanceof Refusal) return { cliques: [], sizes: [], names: [], sharing: [], sharedParents: 0 };
    throw error;
  }
  const { axes, steps } = plan;
  const sizes = axes.map(({ free, size }) => (free ? simulatedStates : size));
  /** By node that takes several steps: the nodes that they read. */
  const stepped = new Map<string, Set<number>>();
  let error: string | undefined;
  const { variables } = preparedGroup(model, place).group;
  for (const step of steps) {
    if (step.kind === 'expression') {
      const read = [...step.partitions, ...step.others];
      if (cellsWithFewestBins(step, axes) > MOST_CELLS) error ??= tooManyInputs(step);
      const parents = stepped.get(step.of.name) ?? new Set<number>();
      for (const axis of read) if (axis < variables.length) parents.add(axis);
      stepped.set(step.of.name, parents);
    }
  }
  const many = [...stepped].filter(([, parents]) => parents.size > 2);
  const shared = new Set(
    many.flatMap(([name, parents]) => {
      return [...parents].filter((parent) =>
        many.some(([other, read]) => other !== name && read.has(parent)),
      );
    }),
  );
  return {
    cliques: cliquesOf(sizes, domainsOf(plan), { stop }),
    sizes,
    names: axes.map(({ name }) => name),
    sharing: many
      .filter(([, parents]) => [...parents].some((parent) => shared.has(parent)))
      .map(([name]) => name),
    sharedParents: shared.size,
    ...(error && { error }),
  };
}

/** A task with something in place of what other groups pass on: only the shape of the tables counts. */
function taskWithoutCase(model: EngineModel, place: number): GroupTask {
  const { group, fed, numbers } = preparedGroup(model, place);
  const feeds = new Map<number, Feed>();
  for (const { variable } of fed) {
    const { states } = group.variables[variable].node;
    const shares = new Float64Array(states?.labels.length ?? 1).fill(1);
    const bins = { lower: Float64Array.of(0), upper: Float64Array.of(1), shares };
    feeds.set(variable, { marginal: states ? { kind: 'states', shares } : { kind: 'bins', ...bins } });
  }
  const constants = new Map<string, Map<string, number>>();
  for (const { target, name } of numbers) {
    const key = nodeKey(target);
    if (name !== undefined) constants.set(key, new Map([...(constants.get(key) ?? []), [name, 1]]));
    else feeds.set(group.positions.get(key)!, { marginal: { kind: 'value', value: 1 } });
  }
  const setting: CaseSetting = { id: '', findings: new Map(), interventions: new Map(), constants };
  const address = { token: '', particle: false, place, setting, count: 0, feeds };
  return { group, feeds, setting, count: 0, address };
}
