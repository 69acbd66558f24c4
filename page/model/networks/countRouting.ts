import type { Case, Model, Node } from '../../../common/document/documentTypes';
import { networkById } from '../store/storeModelHelpers';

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

export function countRoutingWords(
  model: Model,
  each: Case | null | undefined,
  networkId: string,
  nodeId: string,
): CountRouting {
  const routing = each?.diagnostics?.[networkId]?.routing;
  const words: CountRouting = { marks: [], count: null };
  const nodes = networkById(model, networkId)?.nodes ?? [];
  for (const [count, { countTrue: counted }] of Object.entries(routing?.nodes ?? {})) {
    if (!counted) continue;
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
