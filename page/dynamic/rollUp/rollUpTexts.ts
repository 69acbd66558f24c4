/*
 * Words the texts of the roll-up dialog: what is folded, what the new network looks like and what
 * replacing the old ones would do to the rest of the model. The functions work on a folded run
 * that has not been applied and return plain strings, so the dialog can call them on each render.
 * Links in both directions go through one shared function, which names them differently for each
 * direction.
 */
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { timeRoleOf } from '../../../common/document/nodePredicates';
import type { FoldedRun } from '../../../common/routes/dynamicTypes';
import { networkById } from '../../model/document/modelLookUps';
import { matchDbnOutputsToTarget } from '../../model/dynamic/rollUpRules';
import { referenceRemovalMessages, removeNetworkReferences } from '../../model/links/removedReferences';
import {
  groupStepLinks,
  isStepLinkBundle,
  type StepLinkBundle,
  stepLinkBundleText,
} from '../../model/links/stepLinkBundles';

/**
 * Tests just the two parts without which there is nothing to show or apply; null gives false.
 */
export function isFoldedRun(answer: Partial<FoldedRun> | null): answer is FoldedRun {
  return !!answer?.network && !!answer.dataTable;
}

/** What is folded: “Sales”, or 12 networks (January … December). */
export function foldedNetworksText(model: Model, networkIds: readonly string[]): string {
  // A network that is not found, or has no name, appears under its id. Three ids give “3 networks
  // (January … March)”, from the first and last in the given order.
  const names = networkIds.map((id) => networkById(model, id)?.name || id);
  return names.length === 1 ? `“${names[0]}”` : `${names.length} networks (${names[0]} … ${names.at(-1)})`;
}

/** The lines that describe the new network and its links into it. */
export function foldedRunLines(model: Model, { network, dataTable, links }: FoldedRun): string[] {
  const namesOf = (test: (node: Node) => boolean) => network.nodes.filter(test).map(nameOf).join(', ');
  const isRole = (role: string) => (node: Node) => timeRoleOf(node) === role;
  const fixed = namesOf(isRole('static'));
  // Inputs that have a per-step link are left out, so this line does not claim that the time table
  // sets them.
  const inputs = namesOf((node) => isRole('input')(node) && !node.perStepLink);
  // The first column is skipped as it holds no observations: columns t, a, b give “a, b”.
  const observed = dataTable.columns.slice(1).join(', ');
  const incoming = linkTexts(model, network, links, 'in');
  return [
    `The step: ${namesOf(isRole('dynamic')) || 'no node'}.`,
    fixed && `Fixed for the whole run: ${fixed}.`,
    inputs && `Set each step from the time table: ${inputs}.`,
    `Time table: ${dataTable.rows.length} rows, ${observed ? `columns ${observed}` : 'no observations'}.`,
    incoming.length && `Linked in: ${incoming.join('; ')}.`,
  ].filter((line): line is string => !!line);
}

/** What happens to the rest of the model when the new network takes the place of the old ones. */
export function replacementTexts(
  model: Model,
  run: FoldedRun,
): { links: string[]; notes: string[]; removed: string[] } {
  const { network, replaces } = run;
  const { links, notes } = matchDbnOutputsToTarget(model, network, replaces, run);
  // Of this trial removal only the list of lost references is used; the dialog shows it before
  // anything is applied.
  const { removed } = removeNetworkReferences(model, new Set(replaces));
  return {
    links: linkTexts(model, network, links, 'out'),
    notes,
    removed: referenceRemovalMessages(removed),
  };
}

function nameOf({ name, id }: Pick<Node, 'name' | 'id'>) {
  return name || id;
}

function linkTexts(
  model: Model,
  network: Network,
  links: NetworkLink[],
  dir: StepLinkBundle['dir'],
): string[] {
  // The new network is not in the model yet, but its steps are to be named.
  const extended = { ...model, networks: [...model.networks, network] };
  // The new network is searched directly, since the model does not hold it yet; a node that is not
  // found keeps its id as its name.
  const own = (id: string) => nameOf(network.nodes.find((node) => node.id === id) ?? { id, name: '' });
  return groupStepLinks(links, dir).map((item) => {
    if (isStepLinkBundle(item)) return `${own(item.node)} ${stepLinkBundleText(extended, item)}`;
    const remote = networkById(model, dir === 'in' ? item.sourceNetwork : item.targetNetwork);
    if (dir === 'in') return `${remote?.name || item.sourceNetwork}.${item.sourceNode}`;
    const target = remote?.nodes.find(({ id }) => id === item.targetNode);
    const place = `${remote?.name || item.targetNetwork}: ${target ? nameOf(target) : item.targetNode}`;
    // A static node has one value for the whole run, so no step is named for it. Another node
    // reads, for example, “Stock to Plan: Start, at the last step”.
    const isFixed = network.nodes.some(({ id, timeRole }) => id === item.sourceNode && timeRole === 'static');
    return `${own(item.sourceNode)} to ${place}${isFixed ? '' : ', at the last step'}`;
  });
}
