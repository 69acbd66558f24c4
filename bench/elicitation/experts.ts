/*
 * Simulates people who answer questions about a node, so that tables fitted to their answers can
 * be held against a known truth. A kind joins a rule for how factors combine with a range of
 * sizes, and its expert function draws the hidden truth from a seed. The expert keeps that truth:
 * say gives it with noise and rounding, off compares a fitted table with it exactly. The noise
 * comes from the same random stream as the truth, so answers depend on the order in which say is
 * called.
 */
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import { seededRandom } from '../../common/learning/seededRandom';
import type {
  ElicitationCase,
  FitAnswer,
  FitChild,
  FitFactor,
  FittedFigures,
} from '../../common/routes/elicitationRouteTypes';

/** Somebody who knows a node with yes/no factors, and says what he knows not quite right and in round numbers. */
export interface Expert {
  child: FitChild;
  factors: FitFactor[];
  say(config: ElicitationCase): Partial<FitAnswer>;
  /** How far a table is off in a case: in 100, or for a number 20 for each factor of 2. */
  off(config: ElicitationCase, fitted: FittedFigures): number;
}

interface Kind {
  truth: string;
  where: string;
  expert(seed: number): Expert;
}

/** What is known of each factor alone, as the chances of all states but the usual one, the first. */
interface Effects {
  /**
   * One chance for each state but the first, whose chance is whatever is left up to 1. The rows of
   * alone are laid out the same way, one for each factor.
   */
  usual: number[];
  alone: number[][];
}

/** The same chances with several factors moved. */
type Nature = (effects: Effects, moved: number[]) => number[];
type Draw = ReturnType<typeof drawFrom>;

function drawFrom(seed: number) {
  const { rnd, gauss } = seededRandom(seed);
  // Five numbers are thrown away at the start. Another count would change every expert drawn from
  // a given seed.
  for (let i = 0; i < 5; i++) rnd();
  const between = (low: number, high: number) => low + (high - low) * rnd();
  return {
    between,
    gauss,
    // Even on a log scale, so that small sizes get their share: between 0.001 and 0.02, half of
    // the draws lie below about 0.0045.
    logBetween: (low: number, high: number) => Math.exp(between(Math.log(low), Math.log(high))),
    // The high end is included: whole(2, 4) gives 2, 3 or 4 with equal chance.
    whole: (low: number, high: number) => Math.floor(between(low, high + 1)),
    /** Parts of a sum, one for each state but the first. */
    parts(states: number, sum: number) {
      const sizes = Array.from({ length: states - 1 }, () => between(0.3, 1));
      const all = total(sizes);
      return sizes.map((size) => (size / all) * sum);
    },
  };
}

const total = (values: number[]) => values.reduce((a, b) => a + b, 0);
/**
 * Odds against the first state, so the shares must sum to less than 1. Shares 0.2 and 0.3 leave
 * 0.5 and give odds 0.4 and 0.6; sharesOf turns these back by dividing by 2.
 */
const oddsOf = (shares: number[]) => shares.map((share) => share / (1 - total(shares)));
const sharesOf = (odds: number[]) => odds.map((each) => each / (1 + total(odds)));

/** Each cause brings about a state by itself; the highest one shows. */
const causes: Nature = ({ usual, alone }, moved) => {
  // The chance of being no higher than state s, counting the first state as 0.
  const below = (shares: number[], s: number) => 1 - total(shares.slice(s));
  // The state stays at or below s only if no cause lifts it higher, so the chances multiply, each
  // taken relative to the usual one. With a usual share of 0.1 and 0.28 and 0.37 alone, 0.9 ×
  // (0.72 / 0.9) × (0.63 / 0.9) = 0.504, so the share becomes 0.496.
  const upTo = usual.map((_, s) =>
    moved.reduce((p, i) => (p * below(alone[i], s)) / below(usual, s), below(usual, s)),
  );
  // The difference between neighbouring cumulative chances is the share of one state; above the
  // highest state the cumulative chance is 1.
  return upTo.map((p, s) => (upTo[s + 1] ?? 1) - p);
};

const added: Nature = ({ usual, alone }, moved) => {
  // Adds only what a factor brings beyond the usual share: 0.1 usual with 0.3 and 0.4 alone gives
  // 0.6. Sums of 0.99 or more are scaled down to 0.99, which leaves the first state a chance and
  // oddsOf a divisor above 0.
  const sum = usual.map((share, s) => moved.reduce((all, i) => all + alone[i][s] - share, share));
  return total(sum) < 0.99 ? sum : sum.map((share) => (share / total(sum)) * 0.99);
};

const multiplied: Nature = ({ usual, alone }, moved) => {
  // Multiplies the usual odds by the ratio that each moved factor causes alone. A usual share of
  // 0.2 has odds 0.25; two factors with 0.5 alone have odds 1, so 0.25 × 4 × 4 = 4, a share of
  // 0.8.
  const odds = oddsOf(usual);
  return sharesOf(odds.map((each, s) => moved.reduce((all, i) => (all * oddsOf(alone[i])[s]) / each, each)));
};

/** The last factor prevents most of what the others bring about. */
const prevented: Nature = (effects, moved) => {
  // The last factor is kept out of the causes and then cuts their shares to a fifth, 0.5 to 0.1.
  // Moved alone, it cuts the usual shares in the same way.
  const last = effects.alone.length - 1;
  const others = causes(
    effects,
    moved.filter((i) => i !== last),
  );
  return moved.includes(last) ? others.map((share) => 0.2 * share) : others;
};

/** The first two factors bring about more when they meet. */
const joined: Nature = (effects, moved) => {
  const found = causes(effects, moved);
  if (!moved.includes(0) || !moved.includes(1)) return found;
  // Gives away 30 % of what the first state still has, in proportion to the shares found: 0.4
  // leaves 0.6 free and becomes 0.58. The sum therefore stays below 1.
  const free = 1 - total(found);
  return found.map((share) => share + 0.3 * free * (share / total(found)));
};

const USUAL = { rare: [0.001, 0.02], common: [0.05, 0.2] };
const MORE = { rare: [0.03, 0.2], common: [0.05, 0.35] };

/** Each factor raises the chances by itself. */
function raising(draw: Draw, where: keyof typeof USUAL, states: number, factors: number): Effects {
  const [least, most] = USUAL[where];
  const usual = draw.parts(states, draw.logBetween(least, most));
  const alone = Array.from({ length: factors }, () => {
    const more = draw.parts(states, draw.between(MORE[where][0], MORE[where][1]));
    // The increase applies only to the chance the usual shares leave over, so the sum cannot pass
    // 1: 0.1 usual and 0.3 more give 0.1 + 0.3 × 0.9 = 0.37.
    return usual.map((share, s) => share + more[s] * (1 - total(usual)));
  });
  return { usual, alone };
}

/** Each factor moves the odds so many times. */
function moving(least: number, most: number): typeof raising {
  return (draw, where, states, factors) => {
    // The rare case has a range of its own here, higher than the one in USUAL. With least below 1
    // a factor can also lower the odds, and each state gets its own multiplier.
    const [low, high] = where === 'rare' ? [0.01, 0.05] : USUAL.common;
    const usual = draw.parts(states, draw.logBetween(low, high));
    const alone = Array.from({ length: factors }, () =>
      sharesOf(oddsOf(usual).map((odds) => odds * draw.logBetween(least, most))),
    );
    return { usual, alone };
  };
}

const yesNo = (_: unknown, i: number): FitFactor => ({
  id: `f${i}`,
  type: 'Boolean',
  states: ['False', 'True'],
  reference: 'False',
});
/**
 * The positions of the factors set to True, which index alone and times; a factor with any other
 * value counts as not moved.
 */
const movedIn = (config: ElicitationCase, factors: FitFactor[]) =>
  factors.flatMap(({ id }, i) => (config[id] === 'True' ? [i] : []));

function ofStates(truth: string, nature: Nature, effectsOf: typeof raising): Kind[] {
  return (['rare', 'common'] as const).map((where) => ({
    truth,
    where,
    expert(seed) {
      // The draws below must keep their order, since the seed fixes only the sequence of numbers
      // and not what each is used for.
      const draw = drawFrom(seed);
      const states = draw.whole(2, 4);
      const effects = effectsOf(draw, where, states, draw.whole(2, 4));
      const factors = effects.alone.map(yesNo);
      const known = (config: ElicitationCase) => {
        const shares = nature(effects, movedIn(config, factors));
        return [1 - total(shares), ...shares];
      };
      return {
        child: {
          id: 'x',
          type: states === 2 ? 'Boolean' : 'Labelled',
          states: ['no', 'a', 'b', 'c'].slice(0, states),
        },
        factors,
        say(config) {
          // The noise multiplies the odds, so the shares stay between 0 and 1. One deviation is a
          // factor of about 1.16 up or down.
          const odds = oddsOf(known(config).slice(1)).map((each) => each * Math.exp(0.15 * draw.gauss()));
          const counts = sharesOf(odds).map((share) => Math.round(share * 100));
          // The first state takes what the rounded counts leave, so the answer sums to 100: counts
          // 13 and 4 give 0.83, 0.13 and 0.04.
          return { probabilities: [100 - total(counts), ...counts].map((count) => count / 100) };
        },
        // The worst state counts, in percentage points: 0.37 fitted where 0.30 is known makes 7.
        off: (config, { probabilities }) =>
          100 * Math.max(...known(config).map((share, s) => Math.abs(share - probabilities![s]))),
      };
    },
  }));
}

const LAWS = {
  amounts: ['LogNormal', 'ContinuousInterval'],
  counts: ['Poisson', 'IntegerInterval'],
} as const;

function ofNumbers(truth: string, adds: boolean): Kind[] {
  return (['amounts', 'counts'] as const).map((where) => ({
    truth,
    where,
    expert(seed) {
      const draw = drawFrom(seed);
      const [family, type] = LAWS[where];
      const law = lawOf(family)!;
      const usual = adds ? draw.logBetween(0.3, 2) : draw.logBetween(1, 5);
      const times = Array.from({ length: draw.whole(2, 4) }, () =>
        adds ? draw.logBetween(2, 8) : draw.logBetween(0.5, 4),
      );
      const factors = times.map(yesNo);
      // Moved alone, a factor multiplies the usual value either way; the rules differ once several
      // are moved. A usual 1 with times 3 and 5 gives 1 + 2 + 4 = 7 when sources add, and 15 when
      // factors scale.
      const mean = (config: ElicitationCase) =>
        movedIn(config, factors).reduce(
          (all, i) => (adds ? all + usual * (times[i] - 1) : all * times[i]),
          usual,
        );
      return {
        child: { id: 'x', type },
        factors,
        say(config) {
          const said = mean(config) * Math.exp(0.15 * draw.gauss());
          // For counts the value said is the mean of the Poisson law. For amounts its logarithm is
          // the first parameter, which makes it the median of the LogNormal law.
          const given = lawParameters(law, where === 'counts' ? [said] : [Math.log(said), 0.5]);
          // Two significant digits, as people say numbers: 12.7 becomes 13.
          const value = (p: number) => Number(law.quantile(p, ...given).toPrecision(2));
          return { low10: value(0.1), typical: value(0.5), high10: value(0.9) };
        },
        off(config, { typical, distribution }) {
          // Takes the fitted law apart into its name and parameters, from a text of the form
          // Name(a, b). Counts are compared by the mean of that law, amounts by the typical value.
          const [, name, texts] = /^(\w+)\((.*)\)$/.exec(distribution!)!;
          const fitted = lawOf(name)!;
          const found =
            where === 'counts'
              ? fitted.mean(...lawParameters(fitted, texts.split(', ').map(Number)))
              : typical!;
          // The logarithm treats too high and too low alike: 6 or 1.5 where 3 is right are both 20
          // off.
          return 20 * Math.abs(Math.log2(found / mean(config)));
        },
      };
    },
  }));
}

/**
 * The position in this list goes into the seeds of the experts, so a new kind in the middle
 * changes those drawn for the kinds after it.
 */
export const KINDS: Kind[] = [
  ...ofStates('independent causes', causes, raising),
  ...ofStates('chances add', added, raising),
  ...ofStates('causes and protections', prevented, raising),
  ...ofStates('odds multiply, mild effects', multiplied, moving(0.3, 10)),
  ...ofStates('odds multiply, all strongly upwards', multiplied, moving(3, 10)),
  ...ofStates('causes, two of which do more together', joined, raising),
  ...ofNumbers('sources add', true),
  ...ofNumbers('factors scale', false),
];
