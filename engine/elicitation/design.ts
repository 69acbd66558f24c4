import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationCase,
  FactorShape,
  FactorValue,
  FitFactor,
} from '../../common/routes/elicitationRouteTypes';
import { nameOf, valueWords } from './expertAnswers';
import { numberText, type Term, valueText } from './writing';

/** One coefficient's part in every case: what it is multiplied by, as a function and as a formula. */
export interface Column {
  key: string;
  label: string;
  parent?: string;
  state?: string;
  /** An intercept, of all cases or of one part. */
  intercept?: true;
  part?: string;
  shape?: ColumnShape;
  /** `at` is a share of the change that the factor makes to the amount itself, not to its logarithm. */
  ofAmount?: true;
  /** The factor's value that shows this effect alone, beside the reference of all others. */
  moved: ElicitationCase;
  at(config: ElicitationCase): number;
  /** Formulas whose sum, each times its factor, is `at`; "" for 1. */
  pieces: Term[];
}

/** "straight": a line through the usual value, told by what the factor does at the last value asked about. */
export type ColumnShape = FactorShape | 'straight';

export interface DesignChoice {
  shapes: Record<string, ColumnShape>;
  codings: Record<string, 'perState' | 'equalSteps'>;
}

/** A factor whose curve hangs on another value than the usual one, at which nobody was asked. */
export interface HungFactor extends FitFactor {
  anchor?: number;
}

/** A table split by some of its factors: each part has an intercept of its own. */
export interface Parts {
  by: string[];
  parts: { key: string; states: ElicitationCase }[];
  /** The key of the part in which the other factors' effects were asked about. */
  home: string;
}

const INTERCEPT: Column = {
  key: 'intercept',
  label: 'Baseline',
  intercept: true,
  moved: {},
  at: () => 1,
  pieces: [{ factor: 1, text: '' }],
};

/** The columns of the factors that are in no partition, after an intercept for all or one for each part. */
export function designColumns(
  factors: HungFactor[],
  interactions: { parents: [string, string] }[],
  { shapes, codings }: DesignChoice,
  parts?: Parts,
): Column[] {
  const own = new Map(
    factors
      .filter(({ id }) => !parts?.by.includes(id))
      .map((factor) => [
        factor.id,
        isDiscrete(factor)
          ? stateColumns(factor, entryOf(codings, factor.id) ?? 'perState')
          : scaleColumns(factor, entryOf(shapes, factor.id) ?? 'linear'),
      ]),
  );
  const pairs = interactions.flatMap(({ parents: [first, second] }) =>
    (own.get(first) ?? []).flatMap((a) => (own.get(second) ?? []).map((b) => product(a, b))),
  );
  return [...interceptsOf(factors, parts), ...[...own.values()].flat(), ...pairs];
}

function interceptsOf(factors: FitFactor[], parts?: Parts): Column[] {
  if (!parts) return [INTERCEPT];
  return parts.parts.map(({ key, states }) => ({
    ...INTERCEPT,
    key: `${key}/intercept`,
    label: `Baseline (${partWords(states, factors)})`,
    part: key,
    moved: states,
    at: (config) => Number(partKey(config, parts.by) === key),
  }));
}

/** The values that a part of the table has, as a person calls them. */
export function partWords(states: ElicitationCase, factors: FitFactor[]): string {
  return Object.entries(states)
    .map(([id, value]) =>
      valueWords(factors.find((factor) => factor.id === id) ?? { id, reference: value }, value),
    )
    .join(', ');
}

export function partKey(config: ElicitationCase, by: string[]): string {
  return by.map((id) => String(entryOf(config, id))).join('|');
}

export function isDiscrete({ range, states }: FitFactor): boolean {
  return !range && !!states;
}

export function referenceCase(factors: FitFactor[]): ElicitationCase {
  return Object.fromEntries(factors.map(({ id, reference }) => [id, reference]));
}

/** The position of a value among a factor's states, however the number was written; -1 for none. */
export function statePosition({ states = [] }: FitFactor, value: FactorValue | undefined): number {
  return states.findIndex((state) => String(state) === String(value));
}

/** The values that a factor is asked at beside its reference. */
export function askedValues(factor: FitFactor): FactorValue[] {
  const { states = [], knots, range = [], reference } = factor;
  const values = isDiscrete(factor) ? states : knots?.length ? knots : range;
  return values.filter((value) => String(value) !== String(reference));
}

export function rowOf(columns: Column[], config: ElicitationCase): Float64Array {
  return Float64Array.from(columns, (column) => column.at(config));
}

/** The terms of what the factors add up to, in one part. */
export function predictorTerms(columns: Column[], coefficients: ArrayLike<number>, part?: string): Term[] {
  const effects = withoutRounding(coefficients);
  return columns.flatMap((column, i) =>
    column.part !== undefined && column.part !== part
      ? []
      : column.pieces.map(({ factor, text }) => ({ factor: factor * effects[i], text })),
  );
}

/** An effect so much smaller than the others is none. */
export function withoutRounding(effects: ArrayLike<number>): number[] {
  const all = Array.from(effects);
  const least = 1e-13 * Math.max(...all.map(Math.abs));
  return all.map((effect) => (Math.abs(effect) > least ? effect : 0));
}

function stateColumns(factor: FitFactor, coding: 'perState' | 'equalSteps'): Column[] {
  const { id, states = [], reference } = factor;
  const usual = Math.max(0, statePosition(factor, reference));
  const indicator = (state: FactorValue) => `Indicator(${id}, ${valueText(state)})`;
  const others = states.map((state, i) => ({ state, steps: i - usual })).filter(({ steps }) => steps !== 0);
  if (coding === 'equalSteps' && others.length) {
    const last = others[others.length - 1].state;
    return [
      {
        key: id,
        label: `${nameOf(factor)}, each step`,
        parent: id,
        moved: { [id]: last },
        at: (config) => Math.max(0, statePosition(factor, entryOf(config, id))) - usual,
        pieces: others.map(({ state, steps }) => ({ factor: steps, text: indicator(state) })),
      },
    ];
  }
  return others.map(({ state }) => ({
    key: `${id}:${state}`,
    label: `${nameOf(factor)}: ${valueWords(factor, state)}`,
    parent: id,
    state: String(state),
    moved: { [id]: state },
    at: (config) => Number(String(entryOf(config, id)) === String(state)),
    pieces: [{ factor: 1, text: indicator(state) }],
  }));
}

/** In widths of a line, how far from 0 it may lie and still be told from there. */
const FAR = 10;

function scaleColumns(factor: HungFactor, shape: ColumnShape): Column[] {
  const { id } = factor;
  const name = nameOf(factor);
  const reference = Number(factor.reference);
  const asked = askedValues(factor).map(Number);
  const column = (
    key: string,
    label: string,
    moved: number,
    at: (x: number) => number,
    text: string,
  ): Column => ({
    key,
    label,
    parent: id,
    shape,
    moved: { [id]: moved },
    at: (config) => at(Number(entryOf(config, id) ?? reference)),
    pieces: [{ factor: 1, text }],
  });
  const last = asked.at(-1) ?? reference;
  const from = numberText(reference);
  switch (shape) {
    case 'straight': {
      const width = last - reference || 1;
      const line = column(`${id}:${last}`, `${name} at ${last}`, last, (x) => (x - reference) / width, '');
      // Of years, a formula that starts at 0 would lose the digits that matter.
      const isFar = Math.abs(reference) > FAR * Math.abs(width);
      const pieces = isFar
        ? [{ factor: 1 / width, text: above(id, reference) }]
        : [
            { factor: 1 / width, text: id },
            { factor: -reference / width, text: '' },
          ];
      return [{ ...line, state: String(last), pieces }];
    }
    case 'linear':
      return [column(id, `${name}, each unit`, last, (x) => x - reference, above(id, reference))];
    case 'log':
      return [
        column(id, `${name}, each doubling`, last, (x) => Math.log2(x / reference), `lg(${id} / ${from})`),
      ];
    case 'loglog':
      return [column(id, `${name}, 10% more`, last, (x) => Math.log(x / reference), `ln(${id} / ${from})`)];
    case 'piecewise': {
      const { anchor = reference } = factor;
      const knots = [...new Set([...asked, anchor])].sort((a, b) => a - b);
      return knots.flatMap((knot, i) => {
        if (knot === anchor) return [];
        const hat = hatOf(id, knots[i - 1], knot, knots[i + 1]);
        return [
          { ...column(`${id}:${knot}`, `${name} at ${knot}`, knot, hat.at, hat.text), state: String(knot) },
        ];
      });
    }
  }
}

/** How far a factor is above a number, as a formula. */
function above(id: string, from: number) {
  if (!from) return id;
  return from < 0 ? `(${id} + ${numberText(-from)})` : `(${id} - ${numberText(from)})`;
}

/** 1 at the knot, falling to 0 at its neighbours; it stays 1 beyond the outermost knots. */
function hatOf(id: string, before: number | undefined, knot: number, after: number | undefined) {
  const sides: string[] = ['1'];
  if (before !== undefined) sides.push(`${above(id, before)} / ${numberText(knot - before)}`);
  if (after !== undefined)
    sides.push(`${after ? `(${numberText(after)} - ${id})` : `-${id}`} / ${numberText(after - knot)}`);
  return {
    text: `max(0, min(${sides.join(', ')}))`,
    at: (x: number) =>
      Math.max(
        0,
        Math.min(
          1,
          before === undefined ? 1 : (x - before) / (knot - before),
          after === undefined ? 1 : (after - x) / (after - knot),
        ),
      ),
  };
}

function product(a: Column, b: Column): Column {
  return {
    key: `${a.key} × ${b.key}`,
    label: `${a.label} with ${b.label}`,
    moved: { ...a.moved, ...b.moved },
    at: (config) => a.at(config) * b.at(config),
    pieces: a.pieces.flatMap((x) =>
      b.pieces.map((y) => ({
        factor: x.factor * y.factor,
        text: [x.text, y.text].filter(Boolean).join(' * '),
      })),
    ),
  };
}
