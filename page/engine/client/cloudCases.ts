import type { Case, Observation, ObservationEntry } from '../../../common/document/documentTypes';

/** An observation as callers may give it: with all its entries, or with one value. */
export interface GivenObservation {
  network?: string;
  node?: string;
  entries?: ObservationEntry[];
  entry?: string | number;
}

/** A case for the calculation service; what is no whole observation is dropped. */
export function createDataset({
  id = 'Scenario 1',
  observations = [],
}: {
  id?: string;
  observations?: GivenObservation[];
}): Case {
  const whole = observations.flatMap(({ network, node, entry, entries }): Observation[] => {
    const given = entries ?? (entry === undefined ? undefined : [{ value: entry, weight: 1 }]);
    return network && node && given ? [{ network, node, entries: given }] : [];
  });
  return { id, displayable: true, active: true, observations: whole, results: [] };
}

interface CaseTable {
  /** CSV text, or its lines. The first one names the nodes, or a node and its state as "Rain=Heavy". */
  data: string | string[];
  /** Without it each line names its network in its second cell. */
  network?: string;
  separator?: string;
}

/** The cases of a table, one a line: an id, then what is found on each node. */
export function readCsv({ data, network, separator = ',' }: CaseTable): Case[] {
  const [header = '', ...lines] = Array.isArray(data) ? data : data.trim().split(/\r?\n/);
  const cellsOf = (line: string) => line.split(separator).map((cell) => cell.replace(/^[\s"]+|[\s"]+$/g, ''));
  const first = network === undefined ? 2 : 1;
  const columns = cellsOf(header).map((name) => name.split(/\s*=\s*/));
  return lines.map((line) => {
    const cells = cellsOf(line);
    const found = new Map<string, ObservationEntry[]>();
    for (const [i, [node, state]] of columns.entries()) {
      const cell = cells[i];
      if (i < first || !cell) continue;
      const weight = state === undefined ? 1 : Number(cell);
      if (Number.isNaN(weight))
        throw new Error(`${cells[0]}: “${cell}” is no probability of ${node} = ${state}.`);
      const entry = { value: state ?? cell, weight };
      found.set(node, [...(found.get(node) ?? []), entry]);
    }
    const observations = [...found].map(([node, entries]) => ({
      network: network ?? cells[1],
      node,
      entries,
    }));
    return createDataset({ id: cells[0], observations });
  });
}
