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

interface CsvCases {
  /** The text, or its lines. */
  data: string | string[];
  /** Absent: the second column names each line's network. */
  network?: string;
  separator?: string;
}

/**
 * Cases from a table with one case a line. A column "<node>=<state>" holds the weight of that state; any other
 * holds values of the node it names.
 */
export function readCsv({ data, network, separator = ',' }: CsvCases): Pick<Case, 'id' | 'observations'>[] {
  const lines = typeof data === 'string' ? data.trim().split(/\r?\n|\r/) : data;
  const [header = [], ...rows] = lines.map((line) => line.split(separator).map(cellText));
  const columns = header.map((name) => name.split('=').map((part) => part.trim()));
  const firstNode = network ? 1 : 2;
  return rows.map((cells) => {
    const byNode = new Map<string, ObservationEntry[]>();
    cells.forEach((cell, i) => {
      if (i < firstNode || !cell || !columns[i]) return;
      const [node, state] = columns[i];
      const entry = state === undefined ? { value: cell, weight: 1 } : { value: state, weight: Number(cell) };
      byNode.set(node, [...(byNode.get(node) ?? []), entry]);
    });
    const home = network ?? cells[1];
    const observations = [...byNode].map(([node, entries]) => ({ network: home, node, entries }));
    return { id: cells[0], observations };
  });
}

function cellText(cell: string) {
  return cell.replace(/^[\s"]+|[\s"]+$/g, '');
}
