import type { Case, Model, Node } from '../../../common/document/documentTypes';

/** What the calculation of count nodes says on a node's card. */
export interface CountRouting {
  marks: {
    kind: 'private' | 'shared';
    words: string;
    /** The id of the count node. */
    count: string;
  }[];
  /** For a count node itself: what it counts, and how. */
  count: string | null;
}

/** How the engine counted the units in a given state, by count node. */
interface CountTrue {
  units: number;
  unit: string;
  state: string;
  method?: string;
  /** Drawn again for every unit. */
  private?: string[];
  /** Drawn once. */
  shared?: string[];
}

export function countRoutingWords(
  model: Model,
  each: Case | null | undefined,
  networkId: string,
  nodeId: string,
): CountRouting {
  const routing = each?.diagnostics?.[networkId]?.routing;
  const words: CountRouting = { marks: [], count: null };
  const nodes = model.networks.find(({ id }) => id === networkId)?.nodes ?? [];
  for (const [count, { countTrue }] of Object.entries(routing?.nodes ?? {})) {
    if (!countTrue) continue;
    const counted = countTrue as unknown as CountTrue;
    const unitName = nameOf(nodes, counted.unit);
    const units = `${counted.units.toLocaleString('en-GB')} units of “${unitName}”`;
    if (counted.private?.includes(nodeId))
      words.marks.push({
        kind: 'private',
        words: `private to each unit: drawn again for every one of the ${units}`,
        count,
      });
    else if (counted.shared?.includes(nodeId))
      words.marks.push({ kind: 'shared', words: 'shared by all units: drawn once', count });
    if (count === nodeId)
      words.count = [
        `Counts how many of the ${units} are “${counted.state}”.`,
        counted.method && `How: ${counted.method}.`,
        sharedUncertainty(routing?.decisions ?? [], [counted.unit, unitName]),
      ]
        .filter(Boolean)
        .join(' ');
  }
  return words;
}

/** The engine's remark that all units of a node are alike. */
function sharedUncertainty(decisions: string[], unitNames: string[]) {
  const decision = decisions.find((text) =>
    unitNames.some((name) => text.includes(`'${name}' has no private uncertainty`)),
  );
  const remark = decision?.replace(/^[^:]*:\s*/, '');
  return remark && `${remark[0].toUpperCase()}${remark.slice(1)}.`;
}

function nameOf(nodes: Node[], id: string) {
  return nodes.find((node) => node.id === id)?.name || id;
}
