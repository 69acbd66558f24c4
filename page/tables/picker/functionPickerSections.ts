/*
 * Builds the sections of the function picker from the functions a node is allowed. Each allowed
 * key becomes an entry paired with its token, and the tokens decide which section takes it.
 * Formula recipes join the entries of their category, empty sections are dropped, and whatever has
 * found no place is gathered in a last section.
 */
import { MATH_CATEGORY_LABELS } from '../../../common/functions/mathFunctions';
import { BETA_COUNT_LAWS } from '../../../common/laws/lawTable';
import type { EngineFunctionInfo } from '../../../common/routes/functionTypes';
import { functionHelp } from '../functions/functionHelp';
import { engineCategoryLabel, hideLearnedNodeFunctions, sortByGroupOrder } from '../functions/functionSearch';
import {
  ENGINE_AGGREGATES,
  type FunctionPickerEntry,
  type FunctionPickerSection,
  mathRecipes,
} from '../functions/pickerEntries';

export type EngineFunctions = Readonly<Record<string, EngineFunctionInfo>>;

/** The catalogue's categories in the order of the picker, and whether their groups are put in order. */
const CATEGORIES: [category: string, byGroup?: 'byGroup'][] = [
  ['Aggregation'],
  ['Statistics', 'byGroup'],
  ['Finance', 'byGroup'],
  ['Economics', 'byGroup'],
  ['SPC'],
  ['Growth curves', 'byGroup'],
  ['Marketing', 'byGroup'],
  ['Epidemiology'],
  ['Reliability', 'byGroup'],
  ['Logic'],
  ['Basic'],
  ['Powers & logs'],
  ['Rounding'],
  ['Trigonometry'],
  ['Constants'],
];

const COMPOUNDS = ['CompoundSum', 'nFold'];
const POINT_AVAILABILITY = 'pointAvailability';

/** All that a node may be defined by: the engine's functions allowed for it, and formulas where it takes them. */
export function functionPickerSections(
  allowed: readonly string[],
  functions: EngineFunctions,
): FunctionPickerSection[] {
  const shown = hideLearnedNodeFunctions(allowed, functions).map((key) => functionEntry(key, functions));
  // Keeps the order of the allowed functions, not that of the tokens asked for. This is why the
  // aggregates below are called one by one: they keep the order of ENGINE_AGGREGATES.
  const called = (...tokens: string[]) => shown.filter(({ token }) => tokens.includes(token));
  // Recipes that are formulas are offered only when Arithmetic is allowed, since it is what makes
  // a node take formulas.
  const hasFormulas = called('Arithmetic').length > 0;
  const hasBeta = called('Beta').length > 0;

  // Engine functions that belong in a catalogue category; they are put ahead of that category's
  // recipes.
  const engineEntries: Record<string, FunctionPickerEntry[]> = {
    Aggregation: [...called(...COMPOUNDS), ...ENGINE_AGGREGATES.flatMap((token) => called(token))].map(
      entryOf,
    ),
    Reliability: called(POINT_AVAILABILITY).map((each) => ({ ...entryOf(each), group: 'Availability' })),
  };
  const recipes = (category: string) =>
    mathRecipes(category).flatMap((recipe) => {
      // A law of its own, not a formula.
      const whole = BETA_COUNT_LAWS.has(recipe.recipeName!);
      // A recipe in BETA_COUNT_LAWS depends on Beta being allowed, any other on Arithmetic. The
      // empty array makes flatMap leave the recipe out.
      if (!(whole ? hasBeta : hasFormulas)) return [];
      return whole ? { ...recipe, whole } : recipe;
    });

  const sections = [
    { key: 'formula', heading: 'Formula', entries: called('Arithmetic').map(entryOf) },
    {
      key: 'distributions',
      heading: 'Distributions',
      entries: shown.map(entryOf).filter(({ distribution }) => distribution),
    },
    ...CATEGORIES.map(([category, byGroup]) => {
      const entries = [...(engineEntries[category] ?? []), ...recipes(category)];
      return {
        key: category,
        heading: MATH_CATEGORY_LABELS[category],
        entries: byGroup ? sortByGroupOrder(entries) : entries,
      };
    }),
  ].filter(({ entries }) => entries.length);

  // Compared by id, because the availability entries are copies and would not be found by
  // identity.
  const placed = new Set(sections.flatMap(({ entries }) => entries.map(({ id }) => id)));
  const others = shown.map(entryOf).filter(({ id }) => !placed.has(id));
  if (!others.length) return sections;
  // With no section before it, this one holds all the choices, and 'Other builders' would have
  // nothing to contrast with.
  const heading = sections.length ? 'Other builders' : 'Table type';
  return [...sections, { key: 'other', heading, entries: others }];
}

interface ShownFunction {
  token: string;
  entry: FunctionPickerEntry;
}

const entryOf = ({ entry }: ShownFunction) => entry;

function functionEntry(key: string, functions: EngineFunctions): ShownFunction {
  // A key missing from the engine's table serves as its own token and, with an empty category, is
  // not taken for a law.
  const { token, category } = functions[key] ?? { token: key, category: '' };
  const isLaw = category === 'continuous' || category === 'discrete';
  const { description, formula, synonyms = [] } = functionHelp(token);
  // Aggregates are kept from counting as distributions even if their category is a law's, so they
  // are not listed under Distributions as well.
  const entry: FunctionPickerEntry = {
    id: `fn:${key}`,
    label: engineCategoryLabel(key),
    signature: functionHelp(key).template,
    description,
    formula,
    keywords: [token, ...synonyms],
    kind: 'function',
    display: key,
    distribution: isLaw && !ENGINE_AGGREGATES.includes(token),
  };
  return { token, entry };
}
