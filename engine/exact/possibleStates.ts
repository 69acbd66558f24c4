import type { Stop } from '../work/stop';
import type { Factor, FactorNetwork } from './factors';

/**
 * For each variable the states that the zeros in the tables leave, given the observed ones. A state stays as
 * long as every table has a cell above 0 for it among the states that are left of the others. Undefined when a
 * variable has none left: the findings are impossible. Generalised arc consistency, as AC-3 finds it (Mackworth, 1977).
 */
export function possibleStates(
  { sizes, factors }: FactorNetwork,
  observed: ReadonlyMap<number, number> = new Map(),
  stop?: Stop,
): number[][] | undefined {
  const open = Array.from(sizes, (size, variable) => {
    const state = observed.get(variable);
    return new Uint8Array(size).fill(1).map((_, i) => (state === undefined || state === i ? 1 : 0));
  });
  const holders = open.map((): number[] => []);
  const waiting: number[] = [];
  const isWaiting = new Uint8Array(factors.length);
  factors.forEach(({ variables, table }, i) => {
    for (const variable of variables) holders[variable].push(i);
    if (!table.includes(0) && !variables.some((variable) => observed.has(variable))) return;
    waiting.push(i);
    isWaiting[i] = 1;
  });
  for (let next = 0; next < waiting.length; next++) {
    stop?.check();
    const i = waiting[next];
    isWaiting[i] = 0;
    const { variables } = factors[i];
    const seen = seenStates(factors[i], sizes, open);
    for (let k = 0; k < variables.length; k++) {
      const states = open[variables[k]];
      let left = 0;
      let fewer = false;
      for (let state = 0; state < states.length; state++) {
        if (states[state] > seen[k][state]) fewer = true;
        left += states[state] &= seen[k][state];
      }
      if (left === 0) return undefined;
      if (!fewer) continue;
      for (const other of holders[variables[k]]) {
        if (isWaiting[other] || other === i) continue;
        isWaiting[other] = 1;
        waiting.push(other);
      }
    }
  }
  return open.map((states) => Array.from(states.keys()).filter((state) => states[state] === 1));
}

/** By variable of a factor which states some cell above 0 has. */
function seenStates({ variables, table }: Factor, sizes: ArrayLike<number>, open: readonly Uint8Array[]) {
  const seen = variables.map((variable) => new Uint8Array(sizes[variable]));
  const count = variables.length;
  const states = new Int32Array(count);
  let unseen = 0;
  for (const variable of variables) for (const isOpen of open[variable]) unseen += isOpen;
  for (let cell = 0; cell < table.length; cell++) {
    if (table[cell] > 0) {
      let k = 0;
      while (k < count && open[variables[k]][states[k]] === 1) k++;
      if (k === count) {
        for (k = 0; k < count; k++) {
          unseen -= 1 - seen[k][states[k]];
          seen[k][states[k]] = 1;
        }
        if (unseen === 0) break;
      }
    }
    for (let k = count - 1; k >= 0; k--) {
      if (++states[k] < sizes[variables[k]]) break;
      states[k] = 0;
    }
  }
  return seen;
}

/** The network with only these states. A variable with one state is in no table any more. */
export function withStates(
  { sizes, factors }: FactorNetwork,
  states: readonly (readonly number[])[],
): FactorNetwork {
  const left = factors.map((factor) => narrowedFactor(factor, sizes, states));
  const isOne = ({ table }: Factor) => table.every((value) => Math.abs(value - 1) <= ROUNDING);
  return {
    sizes: states.map(({ length }) => length),
    factors: left.filter((factor) => !isOne(factor)),
  };
}

const ROUNDING = 1e-12;

function narrowedFactor(
  factor: Factor,
  sizes: ArrayLike<number>,
  states: readonly (readonly number[])[],
): Factor {
  if (
    factor.variables.every((variable) => states[variable].length === sizes[variable] && sizes[variable] > 1)
  ) {
    return factor;
  }
  let cells = new Int32Array(1);
  for (const variable of factor.variables) {
    const left = states[variable];
    const next = new Int32Array(cells.length * left.length);
    for (let i = 0, to = 0; i < cells.length; i++) {
      for (let k = 0; k < left.length; k++) next[to++] = cells[i] * sizes[variable] + left[k];
    }
    cells = next;
  }
  const table = new Float64Array(cells.length);
  for (let i = 0; i < cells.length; i++) table[i] = factor.table[cells[i]];
  const variables = factor.variables.filter((variable) => states[variable].length > 1);
  const narrowed = { variables, table, child: factor.child };
  return sumsToOne(narrowed, states) ? narrowed : { variables, table };
}

/** Whether the columns of the child have kept their whole probability. */
function sumsToOne({ variables, table, child }: Factor, states: readonly (readonly number[])[]) {
  const at = child === undefined ? -1 : variables.indexOf(child);
  if (at < 0) return false;
  const size = states[variables[at]].length;
  const stride = variables.slice(at + 1).reduce((product, variable) => product * states[variable].length, 1);
  for (let start = 0; start < table.length; start += size * stride) {
    for (let column = start; column < start + stride; column++) {
      let sum = 0;
      for (let i = 0; i < size; i++) sum += table[column + i * stride];
      if (Math.abs(sum - 1) > 1e-9) return false;
    }
  }
  return true;
}

/**
 * The network with a table of ones for each variable that only has a place in the tables of others: do() on those
 * others takes their tables away, and what is known of the variable with them.
 */
export function withLoneVariables({ sizes, factors }: FactorNetwork): FactorNetwork {
  const held = new Set(factors.flatMap(({ variables, child }) => (child === undefined ? variables : child)));
  const lone = Array.from(sizes, (_, variable) => variable).filter((variable) => !held.has(variable));
  const ones = lone
    .filter((variable) => sizes[variable] > 1)
    .map((variable) => ({
      variables: [variable],
      table: new Float64Array(sizes[variable]).fill(1),
    }));
  return { sizes, factors: [...factors, ...ones] };
}

/** The network in which some variables are set from outside: they no longer depend on anything. */
export function withFixed(
  { sizes, factors }: FactorNetwork,
  fixed: ReadonlyMap<number, number>,
): FactorNetwork {
  const free = factors.filter(({ child }) => child === undefined || !fixed.has(child));
  const set = Array.from(fixed, ([child, state]): Factor => {
    const table = new Float64Array(sizes[child]);
    table[state] = 1;
    return { variables: [child], table, child };
  });
  return { sizes, factors: [...free, ...set] };
}
