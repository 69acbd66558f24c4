import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { CorrectedTexts } from '../../../common/learning/correctedTexts';
import { withPosition } from '../layout/nodePositions';
import { withMembers } from '../networkEdits/editedNodes';
import { renameNodeInTable } from '../tables/nodeIdsInTables';
import { renameStatesInObservations } from '../tables/stateRenames';

/** What a rebuild knows beside the node. */
export interface Rebuild {
  /** As they were, with the construct's nodes. */
  construct: LearningConstruct;
  network: Network;
  before: ReadonlyMap<string, Node>;
  /** Of now. */
  links: Network['links'];
  /** Worked out when it is needed: large data take a moment. */
  corrected(): CorrectedTexts;
}

/** A node of before with what the engine says of it now: how it is calculated, unless its user typed a law. */
export function nodeMadeAgain(made: Node, rebuild: Rebuild): Node {
  const old = rebuild.before.get(made.id)!;
  const position = made.graphics?.graph?.position;
  const { input, output, simulationConvergence, table } = old.configuration;
  const own = { input, output, simulationConvergence, ...(keepsLaw(made, old, rebuild) && { table }) };
  const node: Node = {
    ...old,
    name: nameNow(made, old, rebuild),
    configuration: withMembers(made.configuration, own),
  };
  return position ? withPosition(node, position) : node;
}

/** The engine's name, unless the user chose another one. */
function nameNow(made: Node, { name }: Node, { construct, corrected }: Rebuild): string {
  const role = entryOf(construct.roles, made.id);
  if (name === made.name || role?.working) return made.name;
  // Older files don't say what the engine called it, but it would have called it so.
  const given = role?.name ?? corrected().reduce((text, [old, now]) => text.replaceAll(now, old), made.name);
  return name === given ? made.name : name;
}

/** A typed law holds on as long as all that it reads is still above the node. */
function keepsLaw(made: Node, { configuration }: Node, { construct, network, links }: Rebuild): boolean {
  const { table, type, states = [] } = configuration;
  const { role, working } = entryOf(construct.roles, made.id) ?? {};
  if (!table?.authored?.length || working || role === 'input') return false;
  if (type !== made.configuration.type || String(states) !== String(made.configuration.states ?? []))
    return false;
  const parentsIn = (among: Network['links']) =>
    among.flatMap(({ parent, child }) => (child === made.id ? parent : []));
  const now = parentsIn(links);
  const reads = (parent: string) => renameNodeInTable(table, parent, `${parent}_`) !== table;
  return parentsIn(network.links).every((parent) => now.includes(parent) || !reads(parent));
}

/**
 * Findings and do() settings follow the names of the node's states. One on a state that has gone goes: no calculation
 * would heed it, though it looks as if it counted.
 */
export function withStatesOf(
  made: Node,
  model: Model,
  networkId: string,
  { before, corrected }: Rebuild,
): Model {
  const old = before.get(made.id)!.configuration.states ?? [];
  const { states = [] } = made.configuration;
  if (isContinuousNode(made) || old.every((label) => states.includes(label))) return model;
  const renames = new Map(
    corrected().flatMap(([label, now]) =>
      old.includes(label) && states.includes(now) ? [[label, now] as const] : [],
    ),
  );
  const renamed = renameStatesInObservations(model, networkId, made.id, renames);
  return { ...renamed, dataSets: renamed.dataSets.map((each) => withoutLostStates(each, networkId, made)) };
}

function withoutLostStates(each: Case, networkId: string, { id, configuration }: Node): Case {
  const isHere = ({ network = networkId, node }: { network?: string; node: string }) =>
    network === networkId && node === id;
  const isThere = (state: unknown) => configuration.states!.includes(String(state));
  return {
    ...each,
    observations: each.observations.filter(
      (found) => !isHere(found) || found.constantName || found.entries.every(({ value }) => isThere(value)),
    ),
    ...(each.interventions && {
      interventions: each.interventions.filter(
        (setting) => !isHere(setting) || setting.state === undefined || isThere(setting.state),
      ),
    }),
  };
}
