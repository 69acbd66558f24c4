import { entryOf } from '../../common/document/entryOf';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type Formula, parseFormula } from '../../common/expressions/formula';
import { lawOf, lawParameters } from '../../common/laws/lawTable';
import type { LawParameters } from '../../common/laws/lawTypes';
import type {
  ElicitationCase,
  FitAnswer,
  FitChild,
  FittedFigures,
} from '../../common/routes/elicitationRouteTypes';
import { logit } from './expertAnswers';
import { type FamilyFacts, type FamilyRow, STATED_WIDTH } from './families';
import { halved, rootNear, smoothCdf, smoothQuantile } from './lawSearch';
import { numberText, powerText, sumText, type Term } from './writing';

/** One form of a family, ready to be matched to answers. */
export interface FamilyLaw {
  /** The node counts. */
  isWhole: boolean;
  /** Effects add up on the logarithm of the value. */
  isAmount: boolean;
  hasSpread: boolean;
  /** The answer's typical value on the scale on which effects add up. */
  placeOf(answer: FitAnswer): number;
  /** How far apart the 10 % and the 90 % value are there; NaN where they are not stated. */
  widthOf(answer: FitAnswer): number;
  /** What a relative spread is a share of there: on a logarithmic scale it is the same whatever the unit. */
  sizeOf(answers: FitAnswer[]): number;
  /** The least standard error of an answer there, however narrow its range. */
  leastError: number;
  /** The law for a sum of effects and a spread; undefined where its parameters are out of range. */
  parameters(m: number, s: number, config: ElicitationCase): LawParameters | undefined;
  /** The sum of effects and the spread with which the law meets the answer. */
  match(answer: FitAnswer): { m: number; logSpread: number } | undefined;
  /** The sum of effects with which the law of that spread meets the answer's typical value, or comes nearest to it. */
  matchTypical(answer: FitAnswer, s: number): number | undefined;
  /** By how much the odds of a case below each stated value are off, in logarithms. */
  misses(answer: FitAnswer, parameters: LawParameters): Partial<Record<StatedValue, number>>;
  /** Whether a few extreme cases make the mean: it lies above what 1 in 10 cases exceed. */
  hasWildMean(parameters: LawParameters): boolean;
  /** The share of cases beyond the node's closed ends. */
  beyond(parameters: LawParameters): number;
  figures(parameters: LawParameters): FittedFigures;
  /** The expression for what the factors add up to, and for the logarithm of the spread. */
  write(sum: Term[], logSpread: Term[]): string;
}

/** Nobody knows an amount better than to one tenth of it. */
const ONE_TENTH = 0.1;

/** The share of cases below each value that experts state. */
const SHARES_BELOW = { low10: 0.1, typical: 0.5, high10: 0.9, high100: 0.99 };
export type StatedValue = keyof typeof SHARES_BELOW;

/** A law whose middle stays further from the typical value, as a share of it, is none for the answer. */
const CLOSE = 0.01;
/** Of numbers that come from a search. */
export const DIGITS = 6;
/** Sums of effects on a logarithmic scale beyond this make no difference. */
const FARTHEST = 16;

export function familyLaw(
  { family, link }: FamilyRow,
  form: string[],
  { u, lo, hi, n, least }: FamilyFacts,
  child: Omit<FitChild, 'id'>,
): FamilyLaw {
  const law = lawOf(family)!;
  const formulas: Formula[] = form.map((text) => parseFormula(text));
  const trials = (config: ElicitationCase) => (typeof n === 'string' ? Number(entryOf(config, n)) : n);
  const counted = law.kind === 'discrete';
  const bounded = link === 'logit' && !counted;
  const isWhole = child.type === 'IntegerInterval';

  const linked = (value: number, config: ElicitationCase) => {
    if (link === 'identity') return value;
    if (link === 'log') return Math.log(value - u);
    const top = family === 'Binomial' ? trials(config) : hi;
    const share = (value - lo) / (top - lo);
    return Math.log(share / (1 - share));
  };
  /** There may well be none, or all that there can be: such an answer stands for one near the end. */
  const within = (value: number, config: ElicitationCase) => {
    if (!counted) return value || least;
    const top = family === 'Binomial' ? trials(config) - NEAR_END : Number.POSITIVE_INFINITY;
    return Math.min(top, Math.max(u + NEAR_END, value));
  };
  const middleOf = ({ typical = Number.NaN, config }: FitAnswer) => within(typical, config);
  const quantile = (p: number, given: LawParameters) =>
    counted ? smoothQuantile(law, p, given) : law.quantile(p, ...given);

  function parameters(m: number, s: number, config: ElicitationCase): LawParameters | undefined {
    const scope = { m, s, u, lo, hi, w: hi - lo, n: trials(config) };
    const given = lawParameters(
      law,
      formulas.map((formula) => Number(evaluateFormula(formula, scope))),
    );
    return law.check(...given) ? undefined : given;
  }

  /** The sum of effects with which the share p lies below a value, or as near to it as it comes. */
  function placeAt(p: number, value: number, s: number, config: ElicitationCase) {
    const excess = (m: number) => {
      const given = parameters(m, s, config);
      return given ? (counted ? smoothCdf(law, value, given) : law.cdf(value, ...given)) - p : Number.NaN;
    };
    return halved(excess, -FARTHEST, link === 'logit' ? FARTHEST : FARTHEST + Math.log1p(value));
  }

  function matchTypical(answer: FitAnswer, s: number) {
    const { config } = answer;
    if (counted && saysNone(answer)) {
      const { p, value } = upperOfNone(answer);
      const m = placeAt(p, value, s, config);
      // A count has the stated upper value over a range of sums: it is one with which most cases have none.
      const most = placeAt(MOST / 2, 0, s, config);
      const given = value && most < m ? parameters(most, s, config) : undefined;
      return given && law.quantile(p, ...given) === value ? most : m;
    }
    const wanted = linked(middleOf(answer), config);
    if (!Number.isFinite(wanted)) return undefined;
    if (bounded) return placeAt(0.5, middleOf(answer), s, config);
    let m = wanted;
    let missing = Number.NaN;
    const unit = link === 'identity' ? s : 1;
    for (let step = 0; step < 60; step++) {
      const given = parameters(m, s, config);
      if (!given) return undefined;
      const middle = counted ? within(quantile(0.5, given), config) : quantile(0.5, given);
      missing = wanted - linked(middle, config);
      if (!Number.isFinite(missing)) return undefined;
      m += missing;
      if (Math.abs(missing) < 1e-9 * (unit + Math.abs(m))) break;
      // A middle that cannot go further would send m away for ever.
      if (counted && link === 'logit' && Math.abs(m) > 12) return 12 * Math.sign(m);
    }
    return Math.abs(missing) < CLOSE * (unit + Math.abs(wanted)) ? m : undefined;
  }

  /** How far apart the stated values are where effects add up; counts and shares are compared as they are. */
  function widthOf(
    low: number | undefined,
    middle: number,
    high: number | undefined,
    config: ElicitationCase,
  ) {
    const place = (value: number) => (counted || bounded ? value : linked(value, config));
    const ends = [low, high].map((end) => (end === undefined || !Number.isFinite(place(end)) ? middle : end));
    return { width: place(ends[1]) - place(ends[0]), lower: ends[0] !== middle, upper: ends[1] !== middle };
  }

  /** A value beyond the end of the scale, such as a low value of 0, leaves the other half to go by. */
  function statedWidth(answer: FitAnswer) {
    const { config, low10 = Number.NaN, high10 = Number.NaN } = answer;
    const middle = linked(middleOf(answer), config);
    const halves = [middle - linked(low10, config), linked(high10, config) - middle].filter(Number.isFinite);
    const sum = halves.reduce((a, b) => a + b, 0);
    return halves.length && sum > 0 ? (2 * sum) / halves.length : Number.NaN;
  }

  function match(answer: FitAnswer) {
    const { config, low10, high10 } = answer;
    const none = counted && saysNone(answer) ? upperOfNone(answer) : undefined;
    const stated = widthOf(low10, middleOf(answer), high10, config);
    if (!hasSpread || (none ? !none.value : !(stated.width > 0))) {
      const m = matchTypical(answer, link === 'identity' ? (hi - lo) / 10 : 1);
      return m === undefined ? undefined : { m, logSpread: Number.NaN };
    }
    /** ln of the law's width over the stated one, or for none of its odds over those that are right. */
    const excess = (logSpread: number) => {
      const s = Math.exp(logSpread);
      const m = matchTypical(answer, s);
      const given = m === undefined ? undefined : parameters(m, s, config);
      if (!given) return Number.NaN;
      if (none) {
        const share = openLogit(law.cdf(0, ...given));
        if (!none.high100) return share - logit(none.share);
        const tail = logit(0.99) - openLogit(smoothCdf(law, none.high100, given));
        return Math.max(share - logit(MOST_NONE), Math.min(share - logit(MOST), tail));
      }
      const [low, middle, high] = [0.1, 0.5, 0.9].map((p) => quantile(p, given));
      if (bounded && Math.abs(middle - middleOf(answer)) > CLOSE * stated.width) return Number.NaN;
      return Math.log(
        widthOf(stated.lower ? low : undefined, middle, stated.upper ? high : undefined, config).width /
          stated.width,
      );
    };
    let start = link === 'identity' ? Math.log(stated.width / 2.5) : 0;
    if (bounded) {
      const share = (middleOf(answer) - lo) / (hi - lo);
      start = Math.log(Math.max(1, share * (1 - share) * ((hi - lo) / (stated.width / STATED_WIDTH)) ** 2));
      // A narrow curve has its middle nearer to the ends than a wide one.
      while (Number.isNaN(excess(start)) && start < FARTHEST) start += 0.5;
    }
    const logSpread = rootNear(excess, start);
    const m = matchTypical(answer, Math.exp(logSpread));
    if (m === undefined) return undefined;
    // Counts that vary no more than their mean says have any large shape: others that share it would be bent to it.
    return { m, logSpread: counted ? Math.min(logSpread, m + ALIKE) : logSpread };
  }

  /** Nothing lies beyond a closed end, so a curve that does is a poor one. */
  function beyond(given: LawParameters) {
    const [below, above] = child.closed ?? [false, false];
    const [lower, upper] = child.bounds ?? [0, 0];
    const step = counted ? 1 : 0;
    return (below ? law.cdf(lower - step, ...given) : 0) + (above ? law.survival(upper - step, ...given) : 0);
  }

  /** Any share between those below and up to a count is right for it, and any small value for one of none. */
  function misses(answer: FitAnswer, given: LawParameters) {
    const { typical = 0 } = answer;
    const ends = (value: number) => {
      if (counted) return [value - 1, value];
      if (isWhole) return [value - 0.5, value + 0.5];
      return value || !least ? [value, value] : [0, Math.max(typical, 100 * least) / 10];
    };
    const found: Partial<Record<StatedValue, number>> = {};
    for (const [key, share] of Object.entries(SHARES_BELOW) as [StatedValue, number][]) {
      const value = answer[key];
      // A range without any width says nothing of the spread.
      if (value === undefined || (key !== 'typical' && value === typical && value && !isWhole)) continue;
      const [from, to] = ends(value).map((end) => openLogit(law.cdf(end, ...given)));
      found[key] = Math.max(0, from - logit(share)) + Math.min(0, to - logit(share));
    }
    return found;
  }

  /** Amounts that stand for none, and what rounding leaves of a 0, are shown as 0. */
  function shownFigures(given: LawParameters) {
    const [low10, typical, high10, high100] = Object.values(SHARES_BELOW).map((p) =>
      law.quantile(p, ...given),
    );
    const none = Math.max(10 * least, 1e-9 * (high10 - low10));
    const shown = (value: number) => (isWhole ? Math.round(value) : Math.abs(value) < none ? 0 : value);
    return { typical: shown(typical), low10: shown(low10), high10: shown(high10), high100: shown(high100) };
  }

  const hasSpread = form.some((text) => /\bs\b/.test(text));
  return {
    isWhole,
    isAmount: link === 'log',
    hasSpread,
    placeOf: (answer) => linked(middleOf(answer), answer.config),
    widthOf: statedWidth,
    sizeOf: (answers) =>
      (link === 'identity' && Math.max(...answers.map((answer) => Math.abs(middleOf(answer))))) || 1,
    leastError: link === 'identity' ? 0 : ONE_TENTH,
    parameters,
    match,
    matchTypical,
    misses,
    hasWildMean: (given) => !counted && law.mean(...given) > law.quantile(0.9, ...given),
    beyond,
    figures: (given) => ({
      ...shownFigures(given),
      distribution: `${family}(${given
        .slice(0, law.parameters.length)
        .map((value) => numberText(value, DIGITS))
        .join(', ')})`,
    }),
    write(sum, logSpread) {
      const fixed = logSpread.every(({ text }) => !text);
      const spread = Math.exp(logSpread.reduce((total, { factor }) => total + factor, 0));
      const moved = (way: number) => sumText([...sum, { factor: way * spread, text: '' }], DIGITS);
      const m = sumText(sum, DIGITS);
      const written: Record<string, string> = {
        m,
        'exp(m)': powerText(sum, DIGITS),
        s: fixed ? numberText(spread, DIGITS) : `exp(${sumText(logSpread, DIGITS)})`,
        // A fixed spread joins the number that stands in the sum.
        ...(fixed && { 'm + s': moved(1), 'm - s': moved(-1) }),
        u: numberText(u),
        lo: numberText(lo),
        hi: numberText(hi),
        w: numberText(hi - lo),
        n: typeof n === 'string' ? n : numberText(n),
      };
      const names = fixed ? /exp\(m\)|\b(m [+-] s|m|s|u|lo|hi|w|n)\b/g : /exp\(m\)|\b(m|s|u|lo|hi|w|n)\b/g;
      const argument = (text: string) =>
        worked(
          text
            .replace(names, (name) => written[name])
            .replace(/^0 \+ /, '')
            .replace(/(^| )1 \* expit/, '$1expit'),
        );
      return `${family}(${form.map(argument).join(', ')})`;
    },
  };
}

const NEAR_END = 0.3;
/** The logarithm of how many means a count's shape is where it makes no difference any more. */
const ALIKE = Math.log(10);
/** Where most cases have none, so many do at least and at most. */
const MOST = 0.52;
const MOST_NONE = 0.97;

function openLogit(share: number) {
  return logit(Math.min(1 - 1e-9, Math.max(1e-9, share)));
}

/** Whether most cases have none at all; 0 is a value like others where some are less. */
export function saysNone({ typical, low10 = 0 }: FitAnswer): boolean {
  return typical === 0 && low10 >= 0;
}

/** Whether there is none in any case worth telling. */
export function saysNever(answer: FitAnswer): boolean {
  return saysNone(answer) && !answer.high10 && !answer.high100;
}

/**
 * Of a count that is usually none the values above say how it varies: `p` of all cases lie below `value`. The answer
 * means that between half and nine tenths of the cases have none; with both values above, `high100` says how many.
 */
function upperOfNone({ high10, high100 }: FitAnswer) {
  if (high10) return { share: 0.7, p: 0.9, value: high10, high100 };
  const share = high10 === 0 ? 0.95 : 0.7;
  return high10 === 0 && high100 ? { share, p: 0.99, value: high100 } : { share, p: share / 2, value: 0 };
}

/** A formula without names as its number. */
function worked(text: string): string {
  try {
    const value = evaluateFormula(parseFormula(text));
    return typeof value === 'number' ? numberText(value, DIGITS) : text;
  } catch {
    return text;
  }
}
