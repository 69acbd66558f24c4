import { truncateText } from '../../kit/charts/chartText';

/** A text of the model as it may stand in a sentence: on one line, and not too long to read past. */
export function modelText(text: string): string {
  return truncateText(text.replace(/\s+/g, ' ').trim(), 80);
}
