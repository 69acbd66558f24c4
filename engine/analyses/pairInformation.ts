import type { Block, ReadNode } from '../calculation/caseForAnalyses';
import { type Information, neighbourInformation, tableInformation } from '../numeric/information';
import { type Categories, categoriesOf, countedTable, type Ordered } from './nodeColumns';

/** Draws that are looked at for their neighbours. */
const NEIGHBOURLY = 2000;
const MOST_BINS = 20;

/** A node's draws, ready to be compared with those of any other node. */
export interface InformedColumn extends Categories {
  /** It has states, or few enough values to count them one by one. */
  discrete: boolean;
  /** For others: some draws of equal weight in ascending order, and where they stand in the column. */
  sample?: { values: Float64Array; positions: Uint32Array };
}

/** What is left of a node when it goes to another worker. */
export type SampledNode = Pick<ReadNode, 'drawn' | 'type' | 'block'>;

/** `ordered`: its draws in order, where they are at hand. */
export function informedColumn(node: SampledNode, ordered?: Ordered): InformedColumn {
  const { block, drawn } = node;
  const bins = Math.max(3, Math.min(MOST_BINS, Math.floor(Math.sqrt(block.effective / 5))));
  const cut = categoriesOf(node, { bins }, ordered);
  const discrete = cut.parts.every((part) => 'label' in part);
  return { ...cut, discrete, ...(!discrete && { sample: sampleOf(drawn.column, block) }) };
}

/** Each draw stands in it once at most: a copy would be its neighbour, whatever the other node says. */
function sampleOf(column: Float64Array, { count, weights }: Block) {
  const weightOf = (draw: number) => (weights ? weights[draw] : 1);
  let [sum, most] = [0, 0];
  for (let i = 0; i < count; i++) {
    sum += weightOf(i);
    most = Math.max(most, weightOf(i));
  }
  const step = Math.max(sum / NEIGHBOURLY, most);
  const drawn: number[] = [];
  let reached = 0;
  for (let i = 0; i < count; i++) {
    reached += weightOf(i);
    if (reached > (drawn.length + 0.5) * step) drawn.push(i);
  }
  const positions = Uint32Array.from(drawn)
    .filter((position) => !Number.isNaN(column[position]))
    .sort((a, b) => column[a] - column[b]);
  return { positions, values: Float64Array.from(positions, (position) => column[position]) };
}

/** What two nodes of a block tell of each other. */
export function pairInformation(a: InformedColumn, b: InformedColumn, block: Block): Information {
  const table = countedTable(a, b, block.weights);
  const counted = tableInformation(table, b.parts.length, block.effective);
  if (a.discrete === b.discrete) return counted;
  const [states, { sample }] = a.discrete ? [a, b] : [b, a];
  const stated = Array.from(sample!.positions.keys()).filter((i) => states.of[sample!.positions[i]] >= 0);
  const near = neighbourInformation(
    Float64Array.from(stated, (i) => sample!.values[i]),
    stated.map((i) => states.of[sample!.positions[i]]),
    states.parts.length,
  );
  // Neighbours show what ranges hide, but of fewer draws: where both agree, the counts are nearer to the truth.
  return near && near.bits > counted.bits + 2 * near.error ? { ...counted, ...near } : counted;
}
