/*
 * Builds the answer as an SVG string, one row per state: a right-aligned label, a track for 0 to
 * 100 and, if there is a count, a filled bar with its number. The width of the label column comes
 * from the longest state and shifts all that stands right of it. A second function makes a file
 * name from the same caption.
 */
import { clamp } from '../../kit/charts/scales';
import { escapeXml } from '../../kit/charts/svgText';
import { ANSWER_COLOUR } from '../charts/answerColours';
import { type AnswerCaption, exactCount, type StateCounts } from './pastedAnswer';

const MARGIN = 12;
const BAR = 320;
const ROW = 26;
const CAPTION = 44;

/** The answer's bars as a picture on white. */
export function answerPictureSvg(states: string[], counts: StateCounts, caption?: AnswerCaption): string {
  // The 0 keeps an empty list of states from giving -Infinity.
  const longest = Math.max(0, ...states.map((state) => state.length));
  // Seven units a character is an estimate: 10 characters give 78, so the bars begin at 90.
  const left = MARGIN + clamp(longest * 7 + 8, 60, 220);
  const top = MARGIN + (caption ? CAPTION : 0);
  const width = left + BAR + 70 + MARGIN;
  const height = top + ROW * states.length + MARGIN;
  const text = (x: number, y: number, content: string, more = '') =>
    `<text x="${x}" y="${y}"${more}>${escapeXml(content)}</text>`;
  const rows = states.map((state, i) => {
    const y = top + ROW * i;
    const count = counts[i];
    const label = text(left - 8, y + 17, state, ' text-anchor="end"');
    const track = `<rect x="${left}" y="${y + 3}" width="${BAR}" height="20" fill="none" stroke="#d1d1d1"/>`;
    if (count === undefined) return label + track;
    // A count of 25 gives 80 of the 320 units. The clamp holds the bar inside its track, while the
    // number beside it stays as given.
    const length = (clamp(count, 0, 100) / 100) * BAR;
    const bar = `<rect x="${left}" y="${y + 6}" width="${length}" height="14" fill="${ANSWER_COLOUR}"/>`;
    return label + track + bar + text(left + BAR + 8, y + 17, exactCount(count));
  });
  const head = caption
    ? text(MARGIN, 26, caption.node, ' font-size="14" font-weight="600" fill="#242424"') +
      text(MARGIN, 44, caption.case, ' fill="#616161"')
    : '';
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}" ` +
    `font-family="'Segoe UI', sans-serif" font-size="12">` +
    `<rect width="${width}" height="${height}" fill="#ffffff"/>${head}${rows.join('')}</svg>`
  );
}

/** A file name made of what the answer is about. */
export function answerFileBase(caption: AnswerCaption | undefined): string {
  if (!caption) return 'answer';
  // A run of other characters, accented letters included, becomes one underscore: "Pump A" and
  // "Load: high" give "Pump_A_Load_high".
  return `${caption.node} ${caption.case}`.replace(/[^A-Za-z0-9_-]+/g, '_').slice(0, 80);
}
