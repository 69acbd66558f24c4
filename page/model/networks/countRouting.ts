/*
 * Turns the routing that a case's diagnostics hold for one network into English for one node's
 * card. countRoutingWords walks the nodes that count units or add up events and asks of each how
 * it treats the given node: drawn again each time, drawn once, or the counting node itself. Ids
 * become display names through nameOf, and the longer sentences come from summedWords and
 * sharedUncertainty.
 */
import type { Case, Model, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { SummedEvents } from '../../../common/document/resultTypes';
import { networkById } from '../document/modelLookUps';

/** What the calculation of nodes that count units or add up events says on a node's card. */
export interface CountRouting {
  marks: {
    kind: 'private' | 'shared';
    words: string;
    /** The id of the node that counts or adds up. */
    count: string;
  }[];
  /** For such a node itself: what it counts or adds up, and how. */
  count: string | null;
}

export function countRoutingWords(
  model: Model,
  each: Case | null | undefined,
  networkId: string,
  nodeId: string,
): CountRouting {
  // Without a case, diagnostics or routing for this network, the loop has nothing to walk and the
  // result stays empty: no marks and a null count.
  const routing = entryOf(each?.diagnostics, networkId)?.routing;
  const words: CountRouting = { marks: [], count: null };
  const nodes = networkById(model, networkId)?.nodes ?? [];
  for (const [count, { countTrue: counted, summed }] of Object.entries(routing?.nodes ?? {})) {
    if (summed) {
      const severity = `“${nameOf(nodes, summed.severity)}”`;
      // Private is tested first, so a node that stands in both lists gets the private mark alone.
      if (summed.private?.includes(nodeId))
        words.marks.push({
          kind: 'private',
          words: `private to each event: drawn again for every ${severity} that “${nameOf(nodes, count)}” adds up`,
          count,
        });
      else if (summed.shared?.includes(nodeId))
        words.marks.push({ kind: 'shared', words: 'shared by all events: drawn once', count });
      if (count === nodeId) words.count = summedWords(severity, summed, (id) => nameOf(nodes, id));
    }
    // Tested after the sum, so an entry with both parts adds marks for both, while the count's
    // text replaces the sum's.
    if (!counted) continue;
    const unitName = nameOf(nodes, counted.unit);
    // Large numbers are grouped in the British way: 12000 reads “12,000”.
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

/**
 * The severity arrives already in quotation marks, while the listed ids are named and quoted here.
 * An empty or absent list drops its clause.
 */
function summedWords(severity: string, { private: own, shared }: SummedEvents, name: (id: string) => string) {
  const list = (ids: string[] = []) => ids.map((id) => `“${name(id)}”`).join(', ');
  return [
    `Adds up a new ${severity} for every event${own?.length ? `, drawn with its own ${list(own)}` : ''}.`,
    shared?.length && `Drawn once for all events: ${list(shared)}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** The engine's remark that all units of a node are alike. */
function sharedUncertainty(decisions: string[], unitNames: string[]) {
  // The remark may name the unit by id or by display name, so the caller passes both and the first
  // text that matches either is used.
  const decision = decisions.find((text) =>
    unitNames.some((name) => text.includes(`'${name}' has no private uncertainty`)),
  );
  // Cuts everything up to the first colon: “size: all alike” becomes “All alike.” A text without a
  // colon stays whole, and no match gives undefined, which the caller filters out.
  const remark = decision?.replace(/^[^:]*:\s*/, '');
  return remark && `${remark[0].toUpperCase()}${remark.slice(1)}.`;
}

function nameOf(nodes: Node[], id: string) {
  // An empty name falls back to the id too, as does a node that isn't found.
  return nodes.find((node) => node.id === id)?.name || id;
}
