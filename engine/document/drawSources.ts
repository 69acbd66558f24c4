import { keptFor } from '../../common/lists/keptFor';
import { isLearning } from './learningGroups';
import { passesDistribution } from './links';
import type { CalculationGroup, CaseSetting, EngineModel, ModelNode } from './networkModel';
import { nodeKey } from './networkModel';

/** For each group those from which it takes more than numbers, which are the same in all draws. */
export const sourcesOfDraws = keptFor((model: EngineModel): number[][] => {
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
  return sources;
});

/** Variables whose draws other groups take, since their laws alone don't tell how they go with others. */
export function passedJointly({ model, group, variables }: CalculationGroup): Set<number> {
  const { groups, links } = model;
  const passed = links.filter(
    (link) => passesDistribution(link) && !link.inside && group.networks.includes(link.sourceNetwork),
  );
  const place = groups.indexOf(group);
  const isJoint = sourcesOfDraws(model).some((sources, reader) => {
    const ways = sources.filter((source) => upstream(model, source).has(place));
    const read = passed.filter(({ targetNetwork }) => groups[reader].networks.includes(targetNetwork));
    return ways.length > 1 || read.length > 1;
  });
  if (!isJoint) return new Set();
  const isPassed = ({ network, index }: ModelNode) =>
    passed.some(({ sourceNetwork, sourceNode }) => sourceNetwork === network && sourceNode === index);
  return new Set(variables.flatMap(({ as, index }) => (as.some(isPassed) ? index : [])));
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

/**
 * Whether a group and all that take draws from it can do with draws that don't weigh alike. What is found in one of them
 * says nothing of draws that others have from the same origin, so only the last may have findings.
 */
export function weighsOn(model: EngineModel, place: number, setting: CaseSetting): boolean {
  const below = new Set([place]);
  const read = new Set<number>();
  // Groups stand in the order in which they are solved.
  sourcesOfDraws(model).forEach((sources, each) => {
    for (const source of sources) {
      read.add(source);
      if (below.has(source)) below.add(each);
    }
  });
  return [...below].every(
    (each) =>
      !(read.has(each) && hasFindings(model, each, setting)) &&
      !isLearning({ group: { model, group: model.groups[each] } }),
  );
}

export function hasFindings({ groups, networks }: EngineModel, place: number, { findings }: CaseSetting) {
  return groups[place].networks.some((network) =>
    networks[network].nodes.some((node) => findings.has(nodeKey(node))),
  );
}

/** Whether a group's draws must weigh alike where nothing is found: they are paired with others, and not all can weigh them. */
export function staysEven(model: EngineModel, place: number, setting: CaseSetting): boolean {
  return !!model.settings.particle.evenDraws || (isPaired(model, place) && !weighsOn(model, place, setting));
}

/**
 * Whether a later group reads what comes from a group's draws together with others that have an origin in common with
 * them: both belong together by their positions.
 */
export function isPaired(model: EngineModel, place: number): boolean {
  return pairedGroups(model).has(place);
}

const pairedGroups = keptFor((model: EngineModel): Set<number> => {
  const paired = new Set<number>();
  for (const sources of sourcesOfDraws(model)) {
    const origins = sources.map((source) => upstream(model, source));
    for (const one of origins)
      for (const other of origins)
        if (one !== other && [...one].some((place) => other.has(place)))
          for (const place of one) if (!other.has(place)) paired.add(place);
  }
  return paired;
});
