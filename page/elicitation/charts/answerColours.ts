import { tintColor } from '../../kit/charts/displayColours';

// Data colours of the elicitation pages; the dark theme draws them as their lighter partners.

/** What the expert said. */
export const ANSWER_COLOUR = '#2E54C8';
/** What the fit moved, and its marks where it can't match an answer. */
export const LAVENDER_MARK = '#7A4FC4';
export const BASELINE_COLOUR = '#8A94A6';
export const OUT_OF_LINE_COLOUR = '#C4314B';
export const FITTED_COLOUR = '#2F6FE0';
export const FITTED_BAND = 'rgba(47,111,224,0.14)';

export const LAVENDER_GROUND = tintColor(LAVENDER_MARK, 'var(--colorNeutralBackground1)');
/** Behind the word for an answer that the fit moved a little. */
export const ADJUSTED_GROUND = tintColor('#EAB308', 'var(--colorNeutralBackground1)', 30);

const QUESTION_COLOURS = [
  '#2F5BEA',
  '#E07B39',
  '#1F9E89',
  '#7A4FD8',
  '#D14D8B',
  '#8A9A2B',
  '#9C6B3F',
  '#3AA0D8',
];

/** A question has the same colour in the list and in the charts. */
export function questionColour(index: number): string {
  return QUESTION_COLOURS.at(index % QUESTION_COLOURS.length)!;
}
