import type { Factor } from './factors';

/** A variable with states false and true that is a logical function of others of that kind. */
export interface Gate {
  kind: GateKind;
  child: number;
  parents: readonly number[];
  /** Noisy gates: how surely each parent acts alone. */
  strengths?: readonly number[];
  /** Noisy gates: the chance that the gate trips without any parent. */
  leak?: number;
  /** `mfromn`: how many parents must be true. */
  least?: number;
}

export type GateKind = 'and' | 'or' | 'nand' | 'nor' | 'xor' | 'xnor' | 'mfromn' | 'noisyor' | 'noisyand';

/**
 * The gate as a chain of tables that each take in one parent, so that it grows with the number of parents and
 * not with the number of their combinations. `addVariable` makes the variables in between. In the books: causal
 * independence, decomposed as Heckerman (1993) does.
 */
export function gateFactors(gate: Gate, addVariable: (states: number) => number): Factor[] {
  const { child, parents } = gate;
  const { start, states, next, result } = RULES[gate.kind](gate);
  const factors: Factor[] = [];
  let carried = -1;
  parents.forEach((parent, i) => {
    const last = i === parents.length - 1;
    const to = last ? child : addVariable(states);
    const width = last ? 2 : states;
    const before = i === 0 ? [start] : Array.from({ length: states }, (_, state) => certain(state, states));
    const table = new Float64Array(before.length * 2 * width);
    before.forEach((chances, row) => {
      for (let truth = 0; truth < 2; truth++) {
        chances.forEach((chance, state) => {
          next(state, truth === 1, i).forEach((share, after) => {
            table[(row * 2 + truth) * width + (last ? Number(result(after)) : after)] += chance * share;
          });
        });
      }
    });
    factors.push({ variables: i === 0 ? [parent, to] : [carried, parent, to], table, child: to });
    carried = to;
  });
  return factors;
}

/** What is carried from parent to parent, and what it means in the end. */
interface Rule {
  states: number;
  start: number[];
  next(state: number, truth: boolean, parent: number): number[];
  result(state: number): boolean;
}

const isTrue = (state: number) => state === 1;
const isFalse = (state: number) => state === 0;

const RULES: Record<GateKind, (gate: Gate) => Rule> = {
  or: () => anyTrue(isTrue),
  nor: () => anyTrue(isFalse),
  and: () => allTrue(isTrue),
  nand: () => allTrue(isFalse),
  xor: () => parity(isTrue),
  xnor: () => parity(isFalse),
  noisyor: ({ strengths, leak }) => anyTrue(isTrue, strengths, leak),
  noisyand: ({ strengths, leak }) => allTrue(isTrue, strengths, leak),
  mfromn: ({ least = 1 }) => ({
    states: least + 1,
    start: certain(0, least + 1),
    next: (state, truth) => certain(Math.min(least, state + Number(truth)), least + 1),
    result: (state) => state >= least,
  }),
};

function anyTrue(result: Rule['result'], strengths?: readonly number[], leak = 0): Rule {
  const next: Rule['next'] = (state, truth, parent) => {
    const stays = state === 1 ? 0 : truth ? 1 - (strengths?.[parent] ?? 1) : 1;
    return [stays, 1 - stays];
  };
  return { states: 2, start: [1 - leak, leak], next, result };
}

function allTrue(result: Rule['result'], strengths?: readonly number[], leak = 0): Rule {
  const next: Rule['next'] = (state, truth, parent) => {
    const stays = state === 0 ? 0 : truth ? 1 : 1 - (strengths?.[parent] ?? 1);
    return [1 - stays, stays];
  };
  return { states: 2, start: [leak, 1 - leak], next, result };
}

function parity(result: Rule['result']): Rule {
  return { states: 2, start: [1, 0], next: (state, truth) => certain(state ^ Number(truth), 2), result };
}

function certain(state: number, states: number) {
  return Array.from({ length: states }, (_, i) => Number(i === state));
}
