import { formatSignificant } from '../../../common/document/stateIntervals';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { MATH_FUNCTIONS, type MathFunction } from '../../../common/functions/mathFunctions';
import { type LawCurveSeries, lawCurve } from '../../../common/laws/lawCurve';
import { mathToPlainText } from '../../kit/text/mathMarkup';
import { functionHelp } from './functionHelp';
import type { LawShape } from './lawHelp';

/** What the function picker offers: an engine function, or a formula of the catalogue. */
export interface FunctionPickerEntry {
  id: string;
  label: string;
  /** The arguments, after the label. */
  signature?: string;
  /** Help, with TeX between dollar signs. */
  description?: string;
  formula?: string;
  keywords?: readonly string[];
  kind: 'recipe' | 'function';
  /** The text that a formula begins with. */
  seed?: string;
  recipeName?: string;
  group?: string;
  /** The engine function's key. */
  display?: string;
  distribution?: boolean;
  /** The seed is the whole expression, not a formula inside one. */
  whole?: boolean;
}

export interface FunctionPickerSection {
  key: string;
  heading: string;
  entries: FunctionPickerEntry[];
}

/** Engine functions over many items, in the order offered. They are no distributions to choose. */
export const ENGINE_AGGREGATES: readonly string[] = ['CountTrue', 'AggregateCount', 'AggregateLoss'];

/** The curves of one law at several parameters, used in turn. */
export const PREVIEW_COLOURS: readonly string[] = ['#2F6FE0', '#C6402F', '#2E9E6B', '#8A5CC9'];

const MATH_FUNCTION_NAMES = new Set(MATH_FUNCTIONS.map(({ name }) => name));

/** A category's formulas as entries. */
export function mathRecipes(category: string): FunctionPickerEntry[] {
  return MATH_FUNCTIONS.filter((row) => row.category === category).map((row) => ({
    id: `recipe:${row.name}:${row.sig}`,
    label: row.sig,
    description: row.summary,
    kind: 'recipe',
    seed: recipeSeed(row),
    recipeName: row.name,
    ...(row.group && { group: row.group }),
  }));
}

/** The snippet with its fields filled in. */
export function recipeSeed({ snippet }: Pick<MathFunction, 'snippet'>): string {
  return snippet.replace(/\$\{\d+(?::([^}]*))?\}/g, (_, text = '') => text);
}

/** The catalogue function that the text calls, when it is one such call. */
export function mathCallToken(text: string | null | undefined): string | null {
  const token = parseExpressionCall(text)?.token;
  return token && MATH_FUNCTION_NAMES.has(token) ? token : null;
}

/**
 * The entries that hold every typed word, and the sections that keep any. Names that begin with the text come first, then
 * those that hold it: "pert" means BetaPert, not what an expert judges.
 */
export function filterPickerSections(
  sections: readonly FunctionPickerSection[],
  query: string,
): readonly FunctionPickerSection[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (!words.length) return sections;
  const start = words.join(' ');
  const rank = ({ label }: FunctionPickerEntry) => {
    const place = label.toLowerCase().indexOf(start);
    return place < 0 ? 2 : Math.min(place, 1);
  };
  return sections
    .map((section) => ({
      ...section,
      entries: section.entries
        .filter((entry) => {
          const text = searchText(entry);
          return words.every((word) => text.includes(word));
        })
        .toSorted((a, b) => rank(a) - rank(b)),
    }))
    .filter(({ entries }) => entries.length)
    .toSorted((a, b) => rank(a.entries[0]) - rank(b.entries[0]));
}

function searchText({ label, description = '', keywords = [] }: FunctionPickerEntry) {
  // A word is never found across two of them.
  return [label, mathToPlainText(description), ...keywords].join(' \u0001 ').toLowerCase();
}

export interface PreviewCurve {
  label: string;
  series: LawCurveSeries;
}

/** The law at its example parameters; none when it has no examples. */
export function previewSeries(token: string, names?: readonly string[]): PreviewCurve[] {
  return (functionHelp(token).shapes ?? []).flatMap((shape) => {
    const series = lawCurve(token, shape.args);
    return series && series.points.length >= 2 ? { label: shapeLabel(shape, names), series } : [];
  });
}

/** "Mean 0, Variance 4", with its note behind; the values alone without a name for each. */
export function shapeLabel({ args, note }: LawShape, names: readonly string[] = []): string {
  const named = names.length === args.length;
  const items = args.map((value, i) => {
    const text = formatSignificant(value, 4);
    return named ? `${names[i].replace(/\s*\([^()]*\)$/, '')} ${text}` : text;
  });
  return items.join(', ') + (note ? `: ${note}` : '');
}
