import { passesDistribution } from './links';
import type { EngineModel } from './networkModel';

const sourcesByModel = new WeakMap<EngineModel, number[][]>();

/** For each group those from which it takes more than numbers, which are the same in all draws. */
export function sourcesOfDraws(model: EngineModel): number[][] {
  const known = sourcesByModel.get(model);
  if (known) return known;
  const { groups, links } = model;
  const passing = links.filter(passesDistribution);
  const sources = groups.map(({ after, networks }) =>
    after.filter((source) =>
      passing.some(
        ({ sourceNetwork, targetNetwork }) =>
          networks.includes(targetNetwork) && groups[source].networks.includes(sourceNetwork),
      ),
    ),
  );
  sourcesByModel.set(model, sources);
  return sources;
}

/** A group with all from which its draws come. */
export function upstream(model: EngineModel, place: number): Set<number> {
  const found = new Set([place]);
  for (const each of found) for (const source of sourcesOfDraws(model)[each]) found.add(source);
  return found;
}

/** The groups above one that reads what comes from a common origin by several ways; else none. */
export function meetingOrigins(model: EngineModel, place: number): number[] {
  const ways = sourcesOfDraws(model)[place].flatMap((source) => [...upstream(model, source)]);
  // Dynamic discretisation passes laws alone, which stored results tell as well.
  const drawn = ways.filter((each) => model.groups[each].engine !== 'dd');
  return new Set(drawn).size < drawn.length ? [...new Set(ways)] : [];
}

const pairedByModel = new WeakMap<EngineModel, Set<number>>();

/**
 * Whether a group's draws must weigh alike where nothing is found. They must when a later group reads what comes from them
 * together with draws that have an origin in common with them: both belong together by their positions.
 */
export function staysEven(model: EngineModel, place: number): boolean {
  if (model.settings.particle.evenDraws) return true;
  const known = pairedByModel.get(model) ?? pairedGroups(model);
  pairedByModel.set(model, known);
  return known.has(place);
}

function pairedGroups(model: EngineModel): Set<number> {
  const paired = new Set<number>();
  for (const sources of sourcesOfDraws(model)) {
    const origins = sources.map((source) => upstream(model, source));
    for (const one of origins)
      for (const other of origins)
        if (one !== other && [...one].some((place) => other.has(place)))
          for (const place of one) if (!other.has(place)) paired.add(place);
  }
  return paired;
}
