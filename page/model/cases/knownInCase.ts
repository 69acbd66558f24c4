import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { nodeKey } from '../../../common/document/ids';
import { readFinding } from '../../../common/document/readFinding';
import { timeTableColumns, timeTableOf } from '../document/timeTable';

/** What is known of nodes in a case, by their `nodeKey`. */
interface KnownInCase {
  /** Their value is certain. */
  certain: Set<string>;
  /** Something was found of them; among them are those above. */
  evidence: Set<string>;
  /** do(): nothing acts on them any more. */
  forced: Set<string>;
}

/** A range, also one that is a state of the node, or chances of several values, leave a node free to vary. */
export function knownInCase(
  model: Model,
  { observations = [], interventions = [] }: Partial<Case> = {},
): KnownInCase {
  const keysOf = (
    { network, node }: { network?: string; node: string },
    isMeant: (node: Node) => boolean = () => true,
  ) =>
    model.networks.flatMap(({ id, nodes }) =>
      (!network || network === id) && nodes.some((each) => each.id === node && isMeant(each))
        ? nodeKey(id, node)
        : [],
    );
  const found = observations.filter(({ constantName, entries }) => !constantName && entries?.length);
  const single = found.flatMap((finding) =>
    keysOf(finding, (node) => {
      const said = readFinding(node, finding);
      // The calculation ignores a state that the node does not have.
      return said?.kind === 'value' || (said?.kind === 'state' && said.state >= 0);
    }),
  );
  const forced = interventions.flatMap((each) => keysOf(each));
  const overTime = model.networks.filter(isDynamicNetwork).map((network) => foundOverTime(model, network));
  const certain = [...single, ...forced, ...overTime.flatMap((each) => each.throughout)];
  return {
    certain: new Set(certain),
    evidence: new Set([
      ...found.flatMap((each) => keysOf(each)),
      ...certain,
      ...overTime.flatMap((each) => each.sometimes),
    ]),
    forced: new Set(forced),
  };
}

/** The nodes that a time table tells at every step, and those that it tells at some. */
function foundOverTime(model: Model, network: Network) {
  const table = timeTableOf(model, network);
  const [throughout, sometimes]: string[][] = [[], []];
  for (const [node, column] of timeTableColumns(network, table)) {
    const at = table!.columns.indexOf(column);
    const told = table!.rows.filter((row) => row[at]?.trim()).length;
    if (told) (told === table!.rows.length ? throughout : sometimes).push(nodeKey(network.id, node));
  }
  return { throughout, sometimes };
}
