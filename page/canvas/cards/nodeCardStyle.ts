import type { Position } from '../../../common/document/documentTypes';
import { LAYOUT_NODE_HEIGHT, LAYOUT_NODE_WIDTH } from '../../model/layout/nodePositions';
import type { SizedBox } from '../layout/boxPlacement';
import type { CanvasNodeData } from '../network/canvasProjection';

/** The room that the hover bar needs beside its card. */
const BAR_ROOM = 48;
/** It is higher than most cards. */
const BAR_HEIGHT = 252;

interface PlacedCard {
  id: string;
  position: Position;
  hidden?: boolean;
  measured?: { width?: number; height?: number };
}

/**
 * The side on which a card's hover bar covers no other card. Where both have one it lies over a card, and never below
 * the tools.
 */
export function hoverBarSide(
  cards: readonly PlacedCard[],
  id: string,
  tools: readonly SizedBox[] = [],
): 'left' | 'right' {
  const card = cards.find((each) => each.id === id);
  if (!card) return 'right';
  const { x, y, w, h } = areaOf(card);
  const sides = { right: x + w, left: x - BAR_ROOM };
  const meets = (from: number) => (area: SizedBox) =>
    area.x < from + BAR_ROOM &&
    area.x + area.w > from &&
    area.y < y + Math.max(h, BAR_HEIGHT) &&
    area.y + area.h > y;
  const others = cards.filter((other) => other !== card && !other.hidden).map(areaOf);
  const offered = (['right', 'left'] as const).filter((side) => !tools.some(meets(sides[side])));
  return offered.find((side) => !others.some(meets(sides[side]))) ?? offered[0] ?? 'right';
}

function areaOf({ position, measured }: PlacedCard): SizedBox {
  const { width: w = LAYOUT_NODE_WIDTH, height: h = LAYOUT_NODE_HEIGHT } = measured ?? {};
  return { ...position, w, h };
}

export type CardView = 'chart' | 'data' | 'compact';

/** A card that is set to its entry boxes or its name alone stays so while charts are shown. */
export function cardView({ chart }: Pick<CanvasNodeData, 'chart'>, showNodeCharts: boolean): CardView {
  if (chart?.view === 'data') return 'data';
  return showNodeCharts ? (chart?.view ?? 'chart') : 'compact';
}

/** An observed node shows its value alone, unless cases are compared in its chart. */
export function isObservedLayout({ observed, softEvidence, cases }: CanvasNodeData, view: CardView): boolean {
  return observed !== null && !softEvidence && view !== 'data' && !(cases.length > 1 && view === 'chart');
}

const ALL_STATES = 10;
const FIRST_STATES = 6;
const LAST_STATES = 3;

/** The states of a node without results: all, or the first and last with the number between them. */
export function abbreviatedStates(states: readonly string[]): {
  first: string[];
  more: number;
  last: string[];
} {
  if (states.length <= ALL_STATES) return { first: [...states], more: 0, last: [] };
  return {
    first: states.slice(0, FIRST_STATES),
    more: states.length - FIRST_STATES - LAST_STATES,
    last: states.slice(-LAST_STATES),
  };
}

/** About how high the card will be, until it is measured. */
export function cardHeightEstimate(
  data: CanvasNodeData,
  showNodeCharts: boolean,
  showExpressions = false,
): number {
  const view = cardView(data, showNodeCharts);
  if (isObservedLayout(data, view)) return 51;
  const head = data.twoLineNames ? 44 : 29;
  if (view === 'compact') return head + 5;
  const strip = view === 'chart' && showExpressions ? 36 : 0;
  if (data.continuous) return head + (data.rawMarginals ? 98 : 44) + strip;
  const rows = data.rawMarginals?.length ?? Math.ceil(data.states.length / 3);
  return head + 8 + Math.min(10, rows) * 19 + strip;
}
