/*
 * Gives each origin of a column its ground, bar and legend text. The Record type demands a style
 * for every origin, so a new one does not compile until it has an entry here.
 */
import { ANSWER_COLOUR, LAVENDER_GROUND, LAVENDER_MARK } from '../charts/answerColours';
import type { ColumnProvenance } from './elicitedColumns';

interface ProvenanceStyle {
  /** Behind the numbers; nothing leaves the column's own stripe. */
  ground?: string;
  bar: { colour: string; opacity?: number };
  label: string;
}

/**
 * The legend lists its entries in the order of these keys.
 */
export const PROVENANCE_STYLES: Record<ColumnProvenance, ProvenanceStyle> = {
  given: {
    ground: 'var(--colorBrandBackground2)',
    bar: { colour: ANSWER_COLOUR },
    label: 'Answered, as the expert said',
  },
  adjusted: {
    ground: LAVENDER_GROUND,
    bar: { colour: LAVENDER_MARK },
    label: 'Answered, adjusted to fit the other answers',
  },
  inferred: {
    bar: { colour: ANSWER_COLOUR, opacity: 0.38 },
    label: 'Inferred, not asked',
  },
};
