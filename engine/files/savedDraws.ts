import { parquetRead } from 'hyparquet';
import type { DrawnNode, HeldDraws } from '../calculation/populations';
import type { ModelNetwork, ModelNode } from '../document/networkModel';
import { statesHolding } from '../results/numberStates';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import { type DrawnColumn, drawnColumns, uniqueName } from './drawnTable';

/*
 * The draws of a network as a table: a column for each node, and last the weights. Of a node whose states are ranges it
 * holds the numbers, from which the states follow; where one doesn't, as of a number that is rounded to the end of its
 * state, these stand in a column of their own.
 */

/** What the columns hold, in order; the weights stand last. */
export interface SavedColumns {
  nodes: string[];
  /** Nodes with states whose column holds numbers. */
  numbers?: string[];
  /** Nodes with a further column, of their states. */
  states?: string[];
}

interface SaveOptions {
  header?: string;
  /** Numbers of 32 bits. */
  single: boolean;
}

export function savedColumns(
  network: ModelNetwork,
  draws: HeldDraws,
  { header, single }: SaveOptions,
): SavedColumns & { columns: DrawnColumn[] } {
  const nodes = network.nodes.filter(({ id }) => draws.nodes.has(id));
  const taken = new Set<string>();
  const own = drawnColumns(nodes, draws, header, taken);
  const numbers = nodes.filter(({ id }) => draws.nodes.get(id)!.numbers);
  const states = numbers.filter((node) => {
    const drawn = draws.nodes.get(node.id)!;
    const written = single ? Float64Array.from(drawn.numbers!, Math.fround) : drawn.numbers!;
    const following = statesHolding(node.states!, node, written);
    return following.some((state, i) => !Object.is(state, drawn.column[i]));
  });
  const columns = own.map(({ name, ...column }, i) => {
    const { numbers: values } = draws.nodes.get(nodes[i].id)!;
    return { name, ...(values ? { values } : column) };
  });
  const further = states.map((node): DrawnColumn => {
    const { name, ...column } = own[nodes.indexOf(node)];
    return { name: uniqueName(`${name} (state)`, taken), ...column };
  });
  const ids = (some: ModelNode[]) => some.map(({ id }) => id);
  return {
    nodes: ids(nodes),
    numbers: ids(numbers),
    states: ids(states),
    columns: [...columns, ...further, weightColumn(draws, taken)],
  };
}

function weightColumn({ count, weights }: HeldDraws, taken: Set<string>): DrawnColumn {
  const sum = weights?.reduce((a, b) => a + b, 0) ?? 1;
  const values = weights ? weights.map((weight) => (weight / sum) * count) : new Float64Array(count).fill(1);
  return { name: uniqueName('weight', taken), values };
}

export function unfit() {
  return new Refusal('These particles do not fit the model: a network or a node is missing.');
}

/** The draws of each node, and what they weigh unless all weigh alike. */
export async function readSavedColumns(
  network: ModelNetwork,
  { nodes: ids, numbers = [], states = [] }: SavedColumns,
  bytes: Uint8Array,
  count: number,
): Promise<Pick<HeldDraws, 'nodes' | 'weights'>> {
  const nodeOf = (id: string) => {
    const node = network.nodes[network.positions.get(id) ?? -1];
    if (!node) throw unfit();
    return node;
  };
  const labels = [
    ...ids.map((id) => (numbers.includes(id) ? undefined : nodeOf(id).states?.labels)),
    ...states.map((id) => nodeOf(id).states?.labels),
    undefined,
  ];
  const columns = await readColumns(labels, bytes, count);
  const weights = columns.pop()!;
  const nodes = ids.map((id, i): [string, DrawnNode] => {
    const node = nodeOf(id);
    const drawn = { states: node.states?.labels };
    if (!numbers.includes(id)) return [id, { ...drawn, column: columns[i] }];
    const further = states.indexOf(id);
    const column =
      further < 0 ? statesHolding(node.states!, node, columns[i]) : columns[ids.length + further];
    return [id, { ...drawn, column, numbers: columns[i] }];
  });
  const even = weights.every((weight) => weight === weights[0]);
  return { nodes: new Map(nodes), ...(!even && { weights }) };
}

/** `labels`: of the states that a column holds. */
async function readColumns(labels: (string[] | undefined)[], bytes: Uint8Array, count: number) {
  const columns = labels.map(() => sharedColumn(count));
  const positions = labels.map(
    (own) => own && new Map<unknown, number>(own.map((label, state) => [label, state])),
  );
  const places = new Map<string, number>();
  await parquetRead({
    file: new Uint8Array(bytes).buffer,
    geoparquet: false,
    onChunk({ columnName, columnData, rowStart }) {
      if (!places.has(columnName)) places.set(columnName, places.size);
      const place = places.get(columnName)!;
      const states = positions[place];
      for (let i = 0; i < columnData.length && rowStart + i < count; i++) {
        const value = columnData[i];
        const number = states && value !== null ? states.get(value) : (value ?? Number.NaN);
        if (number === undefined || !columns[place]) throw unfit();
        columns[place][rowStart + i] = Number(number);
      }
    },
  });
  if (places.size !== columns.length) throw unfit();
  return columns;
}
