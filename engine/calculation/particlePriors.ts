import type { ExactForm } from '../../common/document/resultTypes';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import { records, texts } from '../document/foreignRecords';
import type { Feed } from '../document/groupAnswer';
import type { CalculationGroup, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { stateNamed } from '../document/states';
import { movedBy } from '../results/errors';
import { sharedColumn } from '../work/sharedColumns';

/** What a request brings as draws, without what is none. */
export function completePriors(priors: ParticlePrior[] | undefined): ParticlePrior[] {
  return records(priors).map((prior) => ({
    ...prior,
    nodes: texts(prior.nodes),
    values: Array.isArray(prior.values) ? prior.values.map((draw) => (Array.isArray(draw) ? draw : [])) : [],
  }));
}

/**
 * Draws and laws that a request brings for nodes of a group, in place of their tables; `part`: as they would be without
 * that part of the runs that they rest on.
 */
export function priorFeeds(
  { model, positions, variables }: CalculationGroup,
  priors: readonly ParticlePrior[],
  part?: number,
): Map<number, Feed> {
  const feeds = new Map<number, Feed>();
  for (const { network, nodes, values, law, error = 0 } of priors) {
    if (!law && !values.length) continue;
    const home = model.networks.find(({ id }) => id === network);
    nodes.forEach((id, place) => {
      const node = home?.nodes[home.positions.get(id) ?? -1];
      const own = node && variables[positions.get(nodeKey(node)) ?? -1];
      if (!own) return;
      // Where the state has the table, the number follows from it.
      const position = node.states ? (own.state ?? own.index) : own.index;
      feeds.set(
        position,
        law
          ? { marginal: { kind: 'form', form: movedLaw(law as ExactForm, error, position, part) } }
          : drawnFeed(node!, values, place),
      );
    });
  }
  return feeds;
}

function movedLaw(law: ExactForm, error: number, position: number, part?: number): ExactForm {
  if (part === undefined || !error || law.kind !== 'mixture') return law;
  const by = movedBy(error, part, position);
  const components = law.components.map(({ params: [place, ...rest], ...component }) => ({
    ...component,
    params: [place + by, ...rest],
  }));
  return { ...law, components };
}

function drawnFeed(node: ModelNode, values: ParticlePrior['values'], place: number): Feed {
  const draws = sharedColumn(values.length);
  values.forEach((draw, i) => {
    const value = draw[place];
    const state = node.states ? stateNamed(node, String(value)) : Number(value);
    draws[i] = node.states && state < 0 ? Number.NaN : state;
  });
  return { marginal: { kind: 'draws' }, draws };
}

/** Variables of a group whose tables hold what was sampled elsewhere. */
export function sampledTables(
  { model, positions }: CalculationGroup,
  priors: readonly ParticlePrior[],
): number[] {
  return priors.flatMap(({ network, nodes, values, law, independent }) => {
    if (law || values.length || !independent) return [];
    const home = model.networks.find(({ id }) => id === network);
    return nodes.flatMap((id) => {
      const node = home?.nodes[home.positions.get(id) ?? -1];
      return (node && positions.get(nodeKey(node))) ?? [];
    });
  });
}
