/*
 * Holds the title and opening place for each kind of floating window, and finds the card that is
 * drawn inside one. The record is typed over the kinds, so a new kind does not compile until it
 * has an entry here.
 */
import type { Node } from '../../../common/document/documentTypes';
import { NODE_CARDS } from '../../inspector/nodeCards';
import type { FloatingSectionKind } from '../../model/store/storeModelHelpers';
import type { WindowPlace } from '../../widgets/FloatingWindow';

interface FloatingSection {
  title: string;
  place: WindowPlace;
  /** The window is as high as what it holds. */
  fits?: boolean;
}

/** How the window of each kind of card opens. */
export const FLOATING_SECTIONS: Record<FloatingSectionKind, FloatingSection> = {
  node: { title: 'Node', place: { x: 200, y: 150, w: 340, h: 260 }, fits: true },
  io: { title: 'Input / output', place: { x: 220, y: 170, w: 340, h: 220 }, fits: true },
  npt: { title: 'Probability table', place: { x: 220, y: 170, w: 520, h: 560 } },
  states: { title: 'States', place: { x: 200, y: 150, w: 420, h: 420 } },
  marginals: { title: 'Marginals', place: { x: 240, y: 190, w: 360, h: 360 } },
  evidence: { title: 'Observation', place: { x: 260, y: 210, w: 360, h: 320 }, fits: true },
  chart: { title: 'Chart', place: { x: 280, y: 130, w: 520, h: 560 }, fits: true },
  statistics: { title: 'Statistics', place: { x: 300, y: 200, w: 360, h: 360 }, fits: true },
  constants: { title: 'Constants', place: { x: 320, y: 180, w: 380, h: 320 } },
  appearance: { title: 'Appearance', place: { x: 340, y: 200, w: 300, h: 220 }, fits: true },
};

/** The card of the kind for the node; nothing where the node has none. */
export function floatingSectionEditor(kind: FloatingSectionKind, node: Node, builds: boolean) {
  const row = NODE_CARDS.find((each) => each.kind === kind);
  // Nothing is drawn for a kind without a card, for a card that edits while builds is false, or
  // where applies says no. The comparison with false matters: a card without applies yields
  // undefined and counts as fitting.
  if (!row || (row.edits && !builds) || row.applies?.(node) === false) return null;
  return (
    <div style={{ fontSize: 12, lineHeight: '16px' }}>
      <row.card node={node} />
    </div>
  );
}
