/*
 * Changes a table of asymmetric rules without touching the spec that is passed in: each edit
 * returns a new one. Rules and the default refer to fragments by id, so removing a fragment also
 * has to redirect those references. Edits of cells first bring a fragment's lists to one place for
 * each state, then write the number and its constant's name side by side, so that the two lists
 * stay in step. A fragment whose numbers change is rebuilt through `withNumbers`, which drops its
 * `typed` entry.
 */
import type { NodeConstant } from '../../../common/document/documentTypes';
import type { ParentEntry } from '../../../common/document/parentCombinations';
import type { AsymmetricFragment, AsymmetricRule, AsymmetricSpec } from '../../../common/document/tableTypes';
import { normalisedColumn } from '../../model/tables/normalisedShares';
import { nextFreeId } from '../tableVocabularies';

// Edits of asymmetric rules: fragments are columns of probabilities, and each rule names the one it uses.

export const NO_ASYMMETRIC_RULES: AsymmetricSpec = { fragments: [], rules: [], defaultFragmentId: '' };

/**
 * A spec without a default takes the new fragment as its default; one that has a default keeps it.
 */
export function withFragmentAdded(spec: AsymmetricSpec, stateCount: number): AsymmetricSpec {
  const { fragments, defaultFragmentId } = spec;
  const id = nextFreeId('f', idsOf(fragments));
  // The first state gets all the probability, so a new column already sums to 1: three states give
  // [1, 0, 0].
  const probs = Array.from({ length: stateCount }, (_, i) => Number(i === 0));
  return {
    ...spec,
    fragments: [...fragments, { id, name: `Fragment ${fragments.length + 1}`, probs }],
    defaultFragmentId: defaultFragmentId || id,
  };
}

/** What used the fragment then uses the first that is left. */
export function withoutFragment(spec: AsymmetricSpec, id: string): AsymmetricSpec {
  const fragments = spec.fragments.filter((fragment) => fragment.id !== id);
  // Called after the removal, so `fragments[0]` is the first one left. With f1 and f2, removing f1
  // turns each reference to f1 into f2; references to other fragments stay.
  const followed = (fragmentId = '') => (fragmentId === id ? (fragments[0]?.id ?? '') : fragmentId);
  return {
    fragments,
    rules: spec.rules.map((rule) => ({ ...rule, fragmentId: followed(rule.fragmentId) })),
    defaultFragmentId: followed(spec.defaultFragmentId),
  };
}

export function fragmentSum({ probs }: AsymmetricFragment): number {
  return probs.reduce((sum, value) => sum + value, 0);
}

export function withFragmentsNormalised(spec: AsymmetricSpec): AsymmetricSpec {
  const fragments = spec.fragments.map((fragment) => {
    // Undefined means that there is nothing to write; the fragment then stays the same object and
    // keeps what was typed.
    const probs = normalisedFragment(fragment);
    return probs ? withNumbers(fragment, { probs }) : fragment;
  });
  return { ...spec, fragments };
}

export function normalisedFragment({ probs, probRefs = [] }: AsymmetricFragment): number[] | undefined {
  return normalisedColumn(probs, probRefs);
}

/** Writes rows of numbers from a cell on. What is no number, or lies outside the grid, changes nothing. */
export function withFragmentCells(
  spec: AsymmetricSpec,
  stateCount: number,
  row: number,
  column: number,
  block: number[][],
): AsymmetricSpec {
  const fragments = spec.fragments.map((fragment, position) => {
    // The block's first column lands on fragment `column`. For fragments outside the block the
    // index is negative or too large and yields undefined, which `Number.isFinite` rejects along
    // with NaN and infinities.
    const written = block
      .map((values, i) => ({ state: row + i, value: values[position - column] }))
      .filter(({ state, value }) => state < stateCount && Number.isFinite(value));
    if (!written.length) return fragment;
    // These are fresh arrays, so the loop may write into them without changing the old spec.
    const { probs, probRefs } = filledFragment(fragment, stateCount);
    for (const { state, value } of written) {
      probs[state] = value;
      // A number written over a constant ends the binding; otherwise the cell would still name the
      // constant.
      probRefs[state] = null;
    }
    // The list of names is stored only if the fragment had one, so a fragment of plain numbers
    // does not gain a list of nulls.
    return withNumbers(fragment, { probs, ...(fragment.probRefs && { probRefs }) });
  });
  return { ...spec, fragments };
}

/** The cell shows the constant from now on. */
export function withFragmentConstant(
  spec: AsymmetricSpec,
  stateCount: number,
  row: number,
  column: number,
  { name, value }: NodeConstant,
): AsymmetricSpec {
  const fragments = spec.fragments.map((fragment, position) => {
    if (position !== column) return fragment;
    const { probs, probRefs } = filledFragment(fragment, stateCount);
    // The number is kept beside the name, so sums can be taken without looking up the constant.
    // `with` throws a RangeError when `row` is not below `stateCount`.
    const bound = { probs: probs.with(row, Number(value)), probRefs: probRefs.with(row, name) };
    return withNumbers(fragment, bound);
  });
  return { ...spec, fragments };
}

/** What was typed before, for other values of its constants, is over then. */
function withNumbers(
  { typed, ...fragment }: AsymmetricFragment,
  numbers: Partial<AsymmetricFragment>,
): AsymmetricFragment {
  return { ...fragment, ...numbers };
}

/** Copies of the fragment's lists with a place for each state. */
function filledFragment({ probs, probRefs }: AsymmetricFragment, stateCount: number) {
  const states = Array.from({ length: stateCount }, (_, i) => i);
  // Missing places become 0 or null and places past the last state are cut off: [0.3] for three
  // states becomes [0.3, 0, 0].
  return {
    probs: states.map((i) => probs[i] ?? 0),
    probRefs: states.map((i) => probRefs?.[i] ?? null),
  };
}

type Condition = AsymmetricRule['conditions'][number];

/** Tests the first state of the parent. */
export function conditionOn(parent: ParentEntry | undefined): Condition {
  return { parentId: parent?.id ?? '', state: parent?.states[0] ?? '' };
}

/**
 * Only the first parent is used, for a first condition; without parents the rule starts with no
 * conditions.
 */
export function withRuleAdded(spec: AsymmetricSpec, [parent]: readonly ParentEntry[]): AsymmetricSpec {
  const rule: AsymmetricRule = {
    id: nextFreeId('r', idsOf(spec.rules)),
    conditions: parent ? [conditionOn(parent)] : [],
    fragmentId: spec.defaultFragmentId ?? '',
  };
  return { ...spec, rules: [...spec.rules, rule] };
}

const idsOf = (items: readonly { id: string }[]) => items.map(({ id }) => id);
