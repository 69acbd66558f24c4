import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { networkById } from '../document/modelLookUps';
import { incomingLinksOf } from './linkRoles';
import { isStepLink, stepUnitWord } from './stepLinks';

/** The step links between one node and one other network, shown as one item. */
export interface StepLinkBundle {
  /** "in": the links lead into the node. */
  dir: 'in' | 'out';
  /** By rising step, as are `steps` and `remoteNodes`. */
  links: NetworkLink[];
  steps: number[];
  sourceNetwork: string;
  targetNetwork: string;
  /** The node at this end. */
  node: string;
  /** The nodes at the other end. */
  remoteNodes: string[];
}

/** The links with each family of step links in one bundle, where its first link stood. */
export function groupStepLinks(
  links: readonly NetworkLink[],
  dir: StepLinkBundle['dir'],
): (NetworkLink | StepLinkBundle)[] {
  const families = new Map<string, NetworkLink[]>();
  const items: (NetworkLink | NetworkLink[])[] = [];
  for (const link of links) {
    const key = JSON.stringify(
      dir === 'in' ? [link.targetNode, link.sourceNetwork] : [link.sourceNode, link.targetNetwork],
    );
    const family = families.get(key);
    if (!isStepLink(link)) items.push(link);
    else if (family) family.push(link);
    else {
      const started = [link];
      families.set(key, started);
      items.push(started);
    }
  }
  return items.map((item) => (Array.isArray(item) ? bundled(item, dir) : item));
}

function bundled(family: NetworkLink[], dir: StepLinkBundle['dir']): StepLinkBundle {
  const links = family.sort((a, b) => a.step! - b.step!);
  const { sourceNetwork, targetNetwork, sourceNode, targetNode } = links[0];
  return {
    dir,
    links,
    steps: links.map(({ step }) => step!),
    sourceNetwork,
    targetNetwork,
    node: dir === 'in' ? targetNode : sourceNode,
    remoteNodes: links.map((link) => (dir === 'in' ? link.sourceNode : link.targetNode)),
  };
}

export function isStepLinkBundle(item: NetworkLink | StepLinkBundle): item is StepLinkBundle {
  return 'links' in item;
}

/** The first bundle of step links into the node. */
export function incomingStepLinkBundle(
  model: Model,
  networkId: string,
  nodeId: string,
): StepLinkBundle | null {
  const links = incomingLinksOf(model, networkId, nodeId).filter(isStepLink);
  return groupStepLinks(links, 'in').find(isStepLinkBundle) ?? null;
}

/** "from Sales: Units, months 1-12". */
export function stepLinkBundleText(model: Model, bundle: StepLinkBundle): string {
  const remote = remoteNetworkOf(bundle);
  const name = networkById(model, remote)?.name || remote;
  const word = bundle.dir === 'in' ? 'from' : 'to';
  return `${word} ${name}: ${bundleNamesAndSteps(model, bundle)}`;
}

export function remoteNetworkOf({ dir, sourceNetwork, targetNetwork }: StepLinkBundle): string {
  return dir === 'in' ? sourceNetwork : targetNetwork;
}

/** "Units, months 1-12": the nodes at the other end, and the steps in words of the node's own network. */
export function bundleNamesAndSteps(model: Model, bundle: StepLinkBundle): string {
  const { dir, sourceNetwork, targetNetwork, remoteNodes, steps } = bundle;
  const networkWith = (sought: string) => networkById(model, sought);
  const nodes = networkWith(remoteNetworkOf(bundle))?.nodes ?? [];
  const names = remoteNodes.map((sought) => nodes.find(({ id }) => id === sought)?.name || sought);
  const own = networkWith(dir === 'in' ? targetNetwork : sourceNetwork);
  return `${namesSummary(names)}, ${stepRangeText(steps, own && stepUnitWord(own))}`;
}

/** "year 3" or "years 1-3, 7". */
export function stepRangeText(steps: readonly number[], unit = 'step'): string {
  const distinct = [...new Set(steps)].sort((a, b) => a - b);
  if (!distinct.length) return '';
  const runs: [first: number, last: number][] = [];
  for (const step of distinct) {
    const run = runs.at(-1);
    if (run?.[1] === step - 1) run[1] = step;
    else runs.push([step, step]);
  }
  const ranges = runs.map(([first, last]) => (first === last ? `${first}` : `${first}-${last}`));
  return `${unit}${distinct.length > 1 ? 's' : ''} ${ranges.join(', ')}`;
}

/** What numbered names have in common: "Units" for "Units_y1" and "Units_y2". */
export function commonNameStem(names: readonly string[]): string | undefined {
  if (names.length < 2) return names[0];
  const [stem, ...others] = names.map((name) =>
    name.replace(/[\s_.-]*(?:(?<=[\s_.-])(?:year|yr|y|step|t))?\s*\d+\s*$/i, '').trim(),
  );
  if (stem.length >= 2 && others.every((other) => other === stem)) return stem;
  let shared = names[0];
  for (const name of names) while (!name.startsWith(shared)) shared = shared.slice(0, -1);
  shared = shared.replace(/[\s_.-]+$/, '');
  return shared.length >= 3 ? shared : undefined;
}

export function namesSummary(names: readonly string[]): string {
  const stem = commonNameStem(names);
  if (stem) return stem;
  return names.length > 4 ? `${names[0]} … ${names.at(-1)}` : names.join(', ');
}
