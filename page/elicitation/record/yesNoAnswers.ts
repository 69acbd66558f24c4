import { trueStateIndex } from '../../../common/document/booleanStates';
import type { Node } from '../../../common/document/documentTypes';
import { stateCount } from '../../../common/document/nodePredicates';
import type { ElicitationAnswer } from '../../../common/document/tableTypes';

/** The row of a two-state node that the expert is asked about. */
export function trueStateRow(node: Node): number {
  const { type, states = [] } = node.configuration;
  if (type !== 'Boolean') return Math.max(0, Math.min(1, stateCount(node) - 1));
  const row = trueStateIndex(states);
  return row < 0 ? 1 : row;
}

export function trueProbabilityOf(
  node: Node,
  { probabilities }: Pick<ElicitationAnswer, 'probabilities'>,
): number | undefined {
  const share = probabilities?.[trueStateRow(node)];
  return Number.isFinite(share) ? share : undefined;
}

/** In the order of the node's states. */
export function binaryProbabilities(node: Node, probability: number): [number, number] {
  return trueStateRow(node) === 0 ? [probability, 1 - probability] : [1 - probability, probability];
}

/** The probability that is "so many times as likely"; it stays below certainty. */
export function scaleProbability(probability: number, factor: number): { p: number; capped: boolean } {
  const scaled = probability * factor;
  return scaled >= 1 ? { p: 0.999, capped: true } : { p: Math.max(0, scaled), capped: false };
}

/** The probability whose odds are `ratio` times those of another; certainty has no odds, so it counts as near it. */
export function applyOddsRatio(ratio: number, probability: number): number {
  const base = Math.min(0.999, Math.max(0.001, probability));
  const odds = (base / (1 - base)) * ratio;
  return odds === Infinity ? 1 : odds / (1 + odds);
}

const NUMBER = String.raw`([\d.]+)`;
const SHARE_FORMS: [RegExp, (x: number, y: number) => number][] = [
  [new RegExp(`^all but ${NUMBER}\\s*(?:in|out of)\\s*${NUMBER}$`), (x, y) => 1 - x / y],
  [new RegExp(`^${NUMBER}\\s*(?:in|out of|/)\\s*${NUMBER}$`), (x, y) => x / y],
  [new RegExp(`^${NUMBER}\\s*%$`), (x) => x / 100],
  // A probability is written with its zero; any other number counts cases out of 100.
  [/^(0[\d.]*)$/, (x) => (x < 1 ? x : x / 100)],
  [new RegExp(`^${NUMBER}$`), (x) => x / 100],
];

/** Cases are counted whole, so in "1 in 1,000" the comma parts thousands. */
function withoutThousandsCommas(text: string): string {
  return text.replace(/(?<![\d.,])[1-9]\d{0,2}(?:,\d{3})+(?![\d,])/g, (digits) => digits.replaceAll(',', ''));
}

/** Reads "3 out of 4", "all but 1 in 20", "12.5%", "0.3" and "30"; nothing for what is no share. */
export function parseProbabilityText(text: string): number | undefined {
  const typed = withoutThousandsCommas(text).trim().toLowerCase();
  for (const [form, shareOf] of SHARE_FORMS) {
    const match = form.exec(typed);
    if (!match) continue;
    const share = shareOf(Number(match[1]), Number(match[2]));
    return share >= 0 && share <= 1 ? share : undefined;
  }
  return undefined;
}
