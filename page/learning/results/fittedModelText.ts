/*
 * Turns a fitted summary into text: the right side of an equation, the names of factors, a table
 * to copy and a paragraph on the classical fit. What is shown on the page is rounded, and a figure
 * that is missing is left out or replaced by a symbol. The table passes the numbers on as they
 * are. Sentences are first gathered as a list in which absent ones are falsy, then filtered and
 * joined, so no stray separators remain.
 */
import type { ClassicalFitRecord } from '../../../common/routes/learningRouteTypes';
import { countOf } from '../../../common/text/countTexts';
import { withMinusSign } from '../../../common/text/minusSign';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { formatParameterNumber, isFiniteNumber, NO_FIGURE } from '../../kit/text/displayNumbers';
import { withoutFullStop } from './fitDisagreements';
import type { FittedFactor, FittedModelSummary, FittedTerm } from './fittedModel';
import { joinWithAnd } from './learningTexts';

/** "[−0.52, −0.24]"; "" without both ends. */
export function fittedIntervalText({ lo, hi }: { lo?: number; hi?: number }): string {
  return isFiniteNumber(lo) && isFiniteNumber(hi)
    ? `[${formatParameterNumber(lo)}, ${formatParameterNumber(hi)}]`
    : '';
}

/** Deviance, degrees of freedom, rows: large ones grouped and whole, others with two decimals at most. */
function fitStatisticText(value: unknown): string {
  if (!isFiniteNumber(value)) return NO_FIGURE;
  // The size decides, not the sign: 1400.2 becomes 1,400 and −92.813 becomes −92.81.
  const maximumFractionDigits = Math.abs(value) >= 100 ? 0 : 2;
  return withMinusSign(value.toLocaleString('en-GB', { maximumFractionDigits }));
}

/** The right side of an equation: "1.5 ± 0.2  −0.2 ± 0.1 · x  + u(site)". */
export function fittedEquationText(terms: readonly FittedTerm[], factors: readonly FittedFactor[]): string {
  const pieces = [
    ...terms.map((term) => `${coefficientTerm(term)}${term.intercept ? '' : ` · ${countedText(term)}`}`),
    ...factors.map(({ name, random, slopeOf }) =>
      slopeOf ? `u(${name}, ${slopeOf}) · (${slopeOf} − average)` : random ? `u(${name})` : name,
    ),
  ];
  // Looks for the typographic minus that the number formatter writes; a piece with a plain hyphen
  // would come out as "+ -3". The first piece gets no plus, and an equation without pieces reads
  // "0".
  return pieces.map((piece, i) => (i && !piece.startsWith('−') ? `+ ${piece}` : piece)).join('  ') || '0';
}

/**
 * An average of 0 is treated like a missing one, since subtracting it changes nothing. 1.5 gives
 * "(x − 1.5)" and −1.5 gives "(x + 1.5)".
 */
function countedText({ label, countsFrom }: FittedTerm) {
  if (!countsFrom) return label;
  return `(${label} ${countsFrom < 0 ? '+' : '−'} ${formatParameterNumber(Math.abs(countsFrom))})`;
}

/** What the levels of a factor change, and where. */
export function factorText({ name, slopeOf, at }: FittedFactor): string {
  if (slopeOf) return `${name}: slope of ${slopeOf}`;
  return at ? `${name}, at average ${joinWithAnd(at)}` : name;
}

/**
 * Before there is a figure the coefficient stands as a symbol, so the equation can be read before
 * anything is calculated.
 */
function coefficientTerm({ intercept, label, mean, sd }: FittedTerm) {
  if (!isFiniteNumber(mean)) return intercept ? 'b₀' : `b(${label})`;
  return `${formatParameterNumber(mean)}${isFiniteNumber(sd) ? ` ± ${formatParameterNumber(sd)}` : ''}`;
}

/** The figures as a table to copy, in full precision. The spreads of random factors are left out. */
export function fittedModelTsv({ lines, terms, equations, extra }: FittedModelSummary): string | null {
  // The order of the cells has to follow `COPIED_COLUMNS`; a cell added to one needs its place in
  // the other.
  const rowOf = (equation: string, label: string, { mean, sd, lo, hi, classical }: FittedTerm) => [
    equation,
    label,
    mean,
    sd,
    lo,
    hi,
    classical?.estimate,
    classical?.se,
    classical?.lo,
    classical?.hi,
  ];
  // `lines` marks a kind without equations, even when it is an empty list, and its figures are all
  // in `terms`. For a regression `terms` only repeats the first equation, so the rows come from
  // `equations`, which also covers the later ones.
  const rows = lines
    ? terms.map((term) => rowOf('', term.label, term))
    : [
        ...equations.flatMap(({ lhs, terms: own, factors }) => [
          ...own.map((term) => rowOf(lhs, term.label, term)),
          ...factors.flatMap((factor) =>
            factor.levels.map((term) =>
              rowOf(lhs, `${factorText(factor)}: ${term.level}${term.reference ? ' (reference)' : ''}`, term),
            ),
          ),
        ]),
        ...extra.map((term) => rowOf('', term.label, term)),
      ];
  return tsvFromRows(COPIED_COLUMNS, rows);
}

/**
 * May stand below the function that reads it, because that function runs only after the module has
 * loaded.
 */
const COPIED_COLUMNS = [
  'equation',
  'term',
  'mean',
  'sd',
  '2.5%',
  '97.5%',
  'classical estimate',
  'SE',
  'CI low',
  'CI high',
];

/** How the classical fit was made and how good it is. */
export function classicalFitText({ method, fitStats = {} }: ClassicalFitRecord, ciMethods: string[] = []) {
  const { nUsed, rowsLeftOut, rowsLeftOutWhy = 'incomplete' } = fitStats;
  // With 0 or no rows left out the addition disappears. It is shown only behind the number of rows
  // used.
  const leftOut = rowsLeftOut
    ? `, ${fitStatisticText(rowsLeftOut)} left out (${withoutFullStop(String(rowsLeftOutWhy))})`
    : '';
  // Each entry is a text or something falsy; an empty list of interval methods gives 0, which the
  // filter drops like the others.
  const sentences = [
    method || 'no classical fit',
    devianceText(fitStats),
    ciMethods.length && `95% intervals: ${ciMethods.join('; ')}`,
    varianceText(fitStats),
    isFiniteNumber(nUsed) && `${countOf(nUsed, 'row')} used${leftOut}`,
  ];
  return `${sentences
    .filter(Boolean)
    .map((text) => capitalised(String(text)))
    .join('. ')}.`;
}

/**
 * Leaves the rest of the text alone, so names and symbols further on keep their case.
 */
export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

type FitStatistics = NonNullable<ClassicalFitRecord['fitStats']>;

function devianceText({ deviance, dfResidual, nullDeviance, dfNull, aic, logLik }: FitStatistics) {
  // A log-likelihood or null deviance is not shown by itself: it needs the deviance or the AIC
  // beside it.
  if (!isFiniteNumber(deviance) && !isFiniteNumber(aic)) return '';
  // Adds nothing when the degrees of freedom are unknown. Only the residual ones carry the unit,
  // as in "on 287 df".
  const on = (freedom: unknown, unit = '') =>
    isFiniteNumber(freedom) ? ` on ${fitStatisticText(freedom)}${unit}` : '';
  const parts = [
    isFiniteNumber(deviance) && `deviance ${fitStatisticText(deviance)}${on(dfResidual, ' df')}`,
    isFiniteNumber(nullDeviance) && `null deviance ${fitStatisticText(nullDeviance)}${on(dfNull)}`,
    isFiniteNumber(aic) && `AIC ${fitStatisticText(aic)}`,
    isFiniteNumber(logLik) && `log-likelihood ${fitStatisticText(logLik)}`,
  ];
  return parts.filter(Boolean).join('; ');
}

/** Whether the groups' means differ: "One-way ANOVA: F = 4.2 on 3 and 20 df, p = 0.018". */
function varianceText({ anova = 'one-way', anovaF, anovaDfBetween, anovaDfWithin, anovaP }: FitStatistics) {
  if (!isFiniteNumber(anovaF)) return '';
  const freedom =
    isFiniteNumber(anovaDfBetween) && isFiniteNumber(anovaDfWithin)
      ? ` on ${fitStatisticText(anovaDfBetween)} and ${fitStatisticText(anovaDfWithin)} df`
      : '';
  const p = isFiniteNumber(anovaP) ? `, p = ${smallProbabilityText(anovaP)}` : '';
  return `${anova} ANOVA: F = ${formatParameterNumber(anovaF)}${freedom}${p}`;
}

/**
 * Two significant digits, with `Number` dropping trailing zeros: 0.01834 gives "0.018" and 0.5
 * gives "0.5". Below 0.001 it switches to powers of ten, so 0.00004 gives "4.0e-5".
 */
function smallProbabilityText(p: number) {
  return p < 0.001 ? p.toExponential(1) : String(Number(p.toPrecision(2)));
}
