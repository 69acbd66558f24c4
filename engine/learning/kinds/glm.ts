/*
 * Turns a regression spec into a network of nodes and answers what else the table of kinds asks
 * about regressions. Nearly all of it starts from `designOf`, which lays the spec out as terms,
 * outcomes and categories. From that design `build` writes the data in one of three layouts: a
 * single regression node, a few summaries of Gaussian rows, or a node for a row or a group of
 * equal rows. `layoutTerm` makes the same choices again to correct the evidence, so the two must
 * change together. Nodes refer to one another by the ids in their law texts.
 */
import { entryOf } from '../../../common/document/entryOf';
import { safeIdentifier } from '../../../common/document/identifiers';
import type { GlmFactor, GlmSpec } from '../../../common/document/learningTypes';
import { logChoose, logFactorial, logGamma } from '../../../common/laws/specialFunctions';
import {
  collapsesToOneNode,
  countChain,
  summarisesRows,
} from '../../../common/learning/regressionNetworkForm';
import {
  mainFactors,
  nestedLevel,
  parentFactor,
  regressionRows,
} from '../../../common/learning/regressionRows';
import { regressionTerms } from '../../../common/learning/regressionTerms';
import { factorise, solveLower } from '../../numeric/linear';
import { Refusal } from '../../work/refusal';
import { caseGroup, noteGone, UNKNOWN } from '../caseGroup';
import { dataToken } from '../dataTokens';
import type { NetworkWriter } from '../networkWriter';
import { priorLaw } from '../priorLaws';
import { regressionAlternatives } from '../regression/alternatives';
import { classicalRegression } from '../regression/classicalRegression';
import { CUT_PRIOR, FIRST_CUT, parametersOf, suffixesOf } from '../regression/equations';
import { atZero, coefficientLaw, residualPrior } from '../regression/priors';
import { regressionChecks } from '../regression/regressionChecks';
import { type Design, designOf, shownTerms, type Term } from '../regression/regressionDesign';
import { countTerm } from '../regression/regressionLikelihoods';
import { regressionPosterior } from '../regression/regressionPosterior';
import { shownFactors } from '../regression/scales';
import { checkSelection, selectionPosterior } from '../regression/selection';
import type { KindRules } from './kindRules';
import { spreadNode } from './normal';
import { leftOutNote } from './rowGroups';

/** Regressions: an outcome whose mean follows from covariates and from the levels of groups. */
export const glm: KindRules<GlmSpec> = {
  // Nodes are written before those whose laws name them: spreads, coefficients, the residual
  // spread or the cuts, then the data and last the new case.
  build(spec, network) {
    const design = designOf(spec);
    if (design.outcomeStates) network.outcomeStates(design.outcomeStates);
    if (spec.selection) checkSelection(spec, design);
    if (design.leftOut) network.note(leftOutNote(design.leftOut));
    if (spec.unplaced?.length) network.note(unplacedNote(spec.unplaced));
    // No node's own law says that it may not belong.
    const collapsed = collapsesToOneNode(spec) || spec.selection;
    if (collapsed && spec.predict)
      network.note('One node holds all rows, so there is no prediction of a new one.');
    const scale = design.standardised ? ('standardised' as const) : ('raw' as const);
    if (collapsed) {
      const token = dataToken('glm', spec, `${design.rows.length} rows`);
      // The returned reference goes into the law of each coefficient below, so this node comes
      // first. The early return then leaves out row nodes and prediction alike.
      const regression = network.numeric(
        { id: network.id('regression'), name: `Regression of ${spec.outcome || 'the outcome'}` },
        `Regression("${token}")`,
        { role: 'regression', working: true },
      );
      for (const { id, name, role } of parametersOf(design)) {
        network.numeric({ id: network.id(id), name }, `RegressionCoefficient(${regression}, "${id}")`, {
          role,
          scale,
        });
      }
      return;
    }
    for (const { id, name, law } of design.spreads)
      network.numeric({ id: network.id(id), name }, priorLaw(law, name, 'positive').text, {
        role: 'hyperparameter',
      });
    // In the covariates' own units the intercept's law reads the slopes.
    const isLast = ({ kind }: Term) => !design.standardised && kind === 'intercept';
    // With terms intercept, x1, x2 in raw units the order becomes x1, x2, intercept. In a
    // standardised design `isLast` matches nothing and the order stays as it was.
    const terms = [...design.terms.filter((term) => !isLast(term)), ...design.terms.filter(isLast)];
    for (const suffix of suffixesOf(design)) {
      for (const term of terms) {
        const law = coefficientLaw(spec, design, term, suffix);
        // The first category is the one that the others are compared with and has no equation of
        // its own, hence the + 1: with categories A, B, C the first suffix is named after B and
        // the second after C.
        const name = suffix
          ? `${term.name} (${design.categories[suffixesOf(design).indexOf(suffix) + 1]})`
          : term.name;
        network.numeric({ id: network.id(`${term.id}${suffix}`), name }, law, { role: 'parameter', scale });
      }
    }
    if (design.family === 'gaussian') addResidualSpread(spec, design, network);
    if (design.family === 'ordinal') addCuts(design, network);
    // `addSummary` returns false before it has written anything, so falling back to the rows
    // cannot leave half a summary in the network.
    if (!(summarisesRows(spec) && addSummary(design, network))) {
      const write = rowWriter(design);
      for (const [i, group] of groupedRows(spec, design).entries()) write(network, group, i + 1);
    }
    if (spec.predict) addPrediction(spec, design, network);
  },

  priors(spec) {
    const design = designOf(spec);
    // The first slope gives the formula line for β; without covariates that line is dropped.
    const slope = design.terms.find(({ kind }) => kind === 'slope');
    const scale = slope && coefficientLaw(spec, design, slope);
    return {
      model: [
        `${design.family} regression, link ${design.link}`,
        ...(scale ? [`β ~ ${scale}`] : []),
        ...design.spreads.map(({ id, law }) => `${id} ~ ${law}`),
      ],
      slots: [],
    };
  },

  checks: (spec) => regressionChecks(designOf(spec)),

  describe(spec) {
    if (!spec.rows?.length) return {};
    try {
      const { standardisation, link, categories } = designOf(spec);
      return { standardisation, link, ...(categories.length && { categories }) };
    } catch (error) {
      // A refusal means that the data cannot be laid out yet, and then the description just has no
      // further members. Other errors are passed on, so that faults in the program are not hidden.
      if (error instanceof Refusal) return {};
      throw error;
    }
  },

  // Rows with a blank in a column that is read are not learned from.
  data: (spec) =>
    regressionRows(spec).rows.map(({ y, trials, exposure }) => [
      y,
      trials ?? spec.trialsEach ?? 1,
      exposure ?? null,
    ]),

  layoutTerm(spec) {
    if (collapsesToOneNode(spec) || spec.selection) return 0;
    const design = designOf(spec);
    if (design.family === 'gaussian') {
      const summary = summarisesRows(spec) && summaryOf(design);
      // Without a summary `build` writes a normal law for each row. Its evidence is that of the
      // rows already, so the term is 0.
      if (!summary) return 0;
      const { freedom, squares } = summary;
      // This is the log density of the rows minus that of the summaries and the scatter; sigma
      // cancels, and what remains depends on the data alone. With freedom 2 and squares 14 it is 0
      // - log π + 0, about -1.14.
      return (
        logGamma(freedom / 2) - (freedom / 2) * Math.log(Math.PI) + (1 - freedom / 2) * Math.log(squares)
      );
    }
    let term = countTerm(design);
    for (const { count, trials, exposure, counts } of groupedRows(spec, design)) {
      // Each binomial law in the chain of label counts brings a binomial coefficient that the
      // single rows do not have, so it is taken off again.
      for (const part of countChain(counts ?? [])) term -= logChoose(part.left, part.count);
      // The Poisson law of a group holds exposure^count / count!, which is removed here: a count
      // of 3 at exposure 2 adds log 6 - 3 log 2, about -0.29. A count of 0 skips the product, as 0
      // times an infinite logarithm would be NaN.
      if (design.family === 'poisson') term += logFactorial(count) - (count ? count * Math.log(exposure) : 0);
      // Single true-or-false rows have no binomial coefficient; they get one only when merged. A
      // merged group of one trial adds log 1 = 0, so it needs no case of its own.
      if (design.family === 'binomial' || (design.family === 'bernoulli' && isMerged(spec, design)))
        term -= logChoose(trials, count);
    }
    return term;
  },

  // The family is tested first, so the design is laid out only for Gaussian outcomes.
  hasClosedEvidence: (spec) =>
    spec.family === 'gaussian' && designOf(spec).spreads.length === 0 && !spec.coefPriors && !spec.selection,

  posterior: (spec, { random, stop, run, draws }) =>
    spec.selection
      ? selectionPosterior(spec, designOf(spec), random, stop)
      : regressionPosterior(spec, designOf(spec), random, stop, { run, draws }),

  classical: (spec, stop) => classicalRegression(spec, designOf(spec), stop),
  alternatives: (spec) => regressionAlternatives(spec),

  priorEffects(spec) {
    // The rows, which may be many, are only read for the labels in them.
    const hasLabels = !!spec.factors?.length || spec.family === 'categorical';
    const { terms, equations } = regressionTerms(hasLabels ? spec : { ...spec, rows: [] });
    // Intercepts are left out, and so are effects whose size is governed by a spread. The rest
    // counts once for each equation: 3 such terms in 2 equations give 6.
    const effects = terms.filter(({ kind, spread }) => kind !== 'intercept' && !spread);
    return { count: effects.length * equations.length, name: 'effects' };
  },
};

function unplacedNote(levels: string[]): string {
  const names = levels.map((level) => `“${level}”`).join(', ');
  return levels.length > 1
    ? `${names} are new and stand last among the outcome’s levels: put them in order in Settings.`
    : `${names} is new and stands last among the outcome’s levels: put it in its place in Settings.`;
}

/**
 * The laws of rows, summaries and the new case name this node literally as sigma, so its id must
 * not change on its own.
 */
function addResidualSpread(spec: GlmSpec, design: Design, network: NetworkWriter) {
  const prior = residualPrior(spec, design);
  spreadNode(network, prior, {
    id: 'sigma',
    name: 'Residual spread (σ)',
    typical: prior.sigmaSpread,
    law: prior.sigmaPrior,
    role: 'parameter',
  });
}

/**
 * Writes one cut fewer than there are categories. The first has a normal law and each later one is
 * the cut before it plus a gap, so the cuts keep their order as long as the law of the gaps gives
 * no negative values. Four categories give cut_1, cut_2 and cut_3, with gap_2 and gap_3 between
 * them.
 */
function addCuts(design: Design, network: NetworkWriter) {
  const { categories } = design;
  // Holds the reference to the latest cut; being empty marks the first round.
  let before = '';
  categories.slice(1).forEach((category, i) => {
    const text = { id: network.id(`cut_${i + 1}`), name: `Cut ${categories[i]} | ${category}` };
    const { mean, variance } = FIRST_CUT;
    if (!before)
      before = network.numeric(text, `Normal(${atZero(design, `${mean}`, '+')}, ${variance})`, {
        role: 'parameter',
      });
    else {
      const gap = network.numeric(
        { id: network.id(`gap_${i + 1}`), name: `Gap before ${text.name}` },
        CUT_PRIOR.gap,
        {
          role: 'transform',
          working: true,
        },
      );
      before = network.numeric(text, `Arithmetic(${before} + ${gap})`, { role: 'parameter' });
    }
  });
}

interface RowGroup {
  /** Positions of the rows, which have the same covariates and levels. */
  rows: number[];
  /**
   * The sum of the outcomes in the group. For labels this adds up positions and means nothing, so
   * `counts` is used there.
   */
  count: number;
  trials: number;
  exposure: number;
  /** Of rows with labels that are summed up: how many have each. */
  counts?: number[];
}

/** Rows with equal covariates may share nodes where their outcomes can be added up. */
function isMerged(spec: GlmSpec, { family, link }: Design) {
  // Gaussian and ordinal outcomes are never added up here, nor are true-or-false ones with a
  // probit link: those keep a node for each row.
  const summable =
    ['binomial', 'poisson', 'categorical'].includes(family) || (family === 'bernoulli' && link === 'logit');
  return summable && spec.compact === true;
}

/**
 * Gathers rows into groups in the order in which they first appear. When nothing may be merged,
 * each row is a group of its own, so callers need no second path. `build` and `layoutTerm` both
 * rely on getting the same groups.
 */
function groupedRows(spec: GlmSpec, design: Design): RowGroup[] {
  const groups = new Map<string, RowGroup>();
  const merged = isMerged(spec, design);
  design.rows.forEach((_, row) => {
    // Rows belong together when they agree in the value of every term, not just in the columns as
    // given. Unmerged rows use their position as key, which is unique.
    const key = merged ? design.terms.map(({ values }) => values[row]).join() : `${row}`;
    const group = groups.get(key);
    // The offset is a logarithm. Exposures are added on their own scale, since Poisson counts with
    // one rate add up: 2 events in exposure 1 and 3 in exposure 4 become 5 in exposure 5.
    const [count, trials, exposure] = [design.outcome[row], design.trials[row], Math.exp(design.offset[row])];
    if (!group) groups.set(key, { rows: [row], count, trials, exposure });
    else {
      group.rows.push(row);
      group.count += count;
      group.trials += trials;
      group.exposure += exposure;
    }
  });
  const all = [...groups.values()];
  const { family, categories, outcome, rows } = design;
  // Where no two rows are alike there is nothing to count.
  if (family !== 'categorical' || all.length === rows.length) return all;
  return all.map((group) => {
    const counts = categories.map(() => 0);
    // The outcome of a row with labels is the position of its category, which serves as the index
    // here.
    for (const row of group.rows) counts[outcome[row]]++;
    return { ...group, counts };
  });
}

/**
 * Writes the sum of value times coefficient for one row as a formula. Values 1, -2 and 0 for a, b
 * and c give “a - 2 * b”: factors of 1 are not written, zero terms vanish, and the sign moves into
 * the operator. A row with nothing but zeros gives “0”, so the law around it stays a valid
 * formula.
 */
function predictorText(terms: Term[], row: number, suffix = ''): string {
  let text = '';
  for (const { id, values } of terms) {
    const value = values[row];
    if (!value) continue;
    const factor = Math.abs(value) === 1 ? '' : `${Math.abs(value)} * `;
    text += text
      ? ` ${value < 0 ? '-' : '+'} ${factor}${id}${suffix}`
      : `${value < 0 ? '-' : ''}${factor}${id}${suffix}`;
  }
  return text || '0';
}

/**
 * Works out terms and suffixes once and returns the function that writes one group. The position
 * counts groups from 1, so after merging “Row 3” is the third group and not the third row of the
 * data.
 */
function rowWriter(design: Design) {
  const { family, categories, outcome } = design;
  const terms = shownTerms(design);
  const suffixes = suffixesOf(design);
  return (network: NetworkWriter, group: RowGroup, position: number) => {
    const { rows, count, trials, exposure, counts } = group;
    // The first row can speak for the group, since all its rows have the same term values.
    const [row] = rows;
    const predictors = suffixes.map((suffix) => predictorText(terms, row, suffix));
    if (counts) return addCounts(network, counts, predictors, { position, categories });
    const text = { id: network.id(`y_${position}`), name: `Row ${position}` };
    const law = outcomeLaw(design, predictors, { trials: `${trials}`, exposure: `${exposure}` });
    if (family === 'gaussian') network.data(text, law, outcome[row]);
    else if (family === 'binomial' || family === 'poisson') network.data(text, law, count, 'IntegerInterval');
    else if (family === 'bernoulli' && trials > 1)
      network.data(
        text,
        `Binomial(${trials}, ${chanceText(design, predictors[0])})`,
        count,
        'IntegerInterval',
      );
    else {
      const states = family === 'bernoulli' ? ['False', 'True'] : categories;
      const type = family === 'bernoulli' ? 'Boolean' : 'Labelled';
      network.states(text, type, states, law, { role: 'likelihood', working: true });
      // A node with states is written first and then observed, unlike numbers, which
      // `network.data` takes together with their law.
      network.observe(text.id, states[outcome[row]]);
    }
  };
}

/** The counts of the labels among rows that say the same. */
function addCounts(
  network: NetworkWriter,
  counts: number[],
  predictors: string[],
  { position, categories }: { position: number; categories: string[] },
) {
  // Splits a multinomial count into binomial ones: each label is counted among the rows that
  // earlier labels left over. The chain has to end before the last category, whose count follows
  // from the rest and for which `others` would be empty.
  for (const { label, count, left } of countChain(counts)) {
    const category = categories[label];
    const text = {
      id: network.id(`y_${position}_${safeIdentifier(category)}`),
      name: `Row ${position}: count of ${category}`,
    };
    // The first label has no predictor: the others are told against it.
    const own = label ? ` - (${predictors[label - 1]})` : '';
    // The chance of a label among itself and those after it. With three labels and predictors p
    // and q, the first gets 1 / (1 + exp(p) + exp(q)) and the second 1 / (1 + exp(q - (p))).
    const others = predictors.slice(label).map((predictor) => `exp(${predictor}${own})`);
    network.data(text, `Binomial(${left}, 1 / (1 + ${others.join(' + ')}))`, count, 'IntegerInterval');
  }
}

function chanceText({ link }: Design, predictor: string) {
  return `${link === 'probit' ? 'phi' : 'expit'}(${predictor})`;
}

/** The law of an outcome whose predictors are these formulas. */
function outcomeLaw(
  design: Design,
  predictors: string[],
  { trials, exposure }: { trials: string; exposure: string },
): string {
  const [predictor] = predictors;
  switch (design.family) {
    case 'gaussian':
      // The second argument is a variance, hence the square of the residual spread.
      return `Normal(${predictor}, sigma^2)`;
    case 'poisson':
      return `Poisson(${exposure === '1' ? '' : `${exposure} * `}exp(${predictor}))`;
    case 'binomial':
      return `Binomial(${trials}, ${chanceText(design, predictor)})`;
    case 'bernoulli':
      // The probit form has unit variance and one cut at 0, so it has no residual spread to learn.
      // The logit form takes one predictor for two states, as the first state is the one compared
      // with.
      return design.link === 'probit' ? `Probit(${predictor}, 1, 0)` : `MultinomialLogit(${predictor})`;
    case 'categorical':
      return `MultinomialLogit(${predictors.join(', ')})`;
    case 'ordinal':
      // The cuts are named by the ids that `addCuts` gives them, one for each category after the
      // first.
      return `Probit(${predictor}, 1, ${design.categories
        .slice(1)
        .map((_, i) => `cut_${i + 1}`)
        .join(', ')})`;
  }
}

/** The rows turned so that each of the first reads one coefficient more, and all others are scatter. */
function summaryOf({ terms, outcome, rows }: Design) {
  const size = terms.length;
  // At least one row more than there are terms is needed, or no scatter would be left to tell
  // sigma. Ten rows and two terms leave 8.
  const freedom = rows.length - size;
  if (!size || freedom < 1) return undefined;
  const lower = new Float64Array(size * size);
  const products = new Float64Array(size);
  // Gathers the products of the terms with each other and with the outcome. For an intercept alone
  // and outcomes 1, 2, 6 these are 3 and 9.
  terms.forEach(({ values }, i) => {
    for (let j = 0; j <= i; j++) {
      let sum = 0;
      for (let row = 0; row < rows.length; row++) sum += values[row] * terms[j].values[row];
      lower[i * size + j] = lower[j * size + i] = sum;
    }
    for (let row = 0; row < rows.length; row++) products[i] += values[row] * outcome[row];
  });
  // Terms that depend on one another cannot be factorised; the caller then falls back to rows.
  if (factorise(lower, size, 1e-9).length) return undefined;
  // Afterwards `products` holds the turned outcomes. In the example the factor is √3, so 9 becomes
  // 9 / √3, about 5.2.
  solveLower(lower, size, products);
  // The fitted values are taken off row by row: differences of large sums would lose the scatter.
  const coefficients = products.slice();
  // Solves with the transposed factor, from the last coefficient back, since each needs those
  // after it. The example gives 3, the mean of the outcomes.
  for (let i = size - 1; i >= 0; i--) {
    for (let k = i + 1; k < size; k++) coefficients[i] -= lower[k * size + i] * coefficients[k];
    coefficients[i] /= lower[i * size + i];
  }
  let squares = 0;
  for (let row = 0; row < rows.length; row++) {
    const fitted = terms.reduce((sum, { values }, i) => sum + values[row] * coefficients[i], 0);
    squares += (outcome[row] - fitted) ** 2;
  }
  // A perfect fit leaves no scatter, whose logarithm `layoutTerm` needs, so it counts as no
  // summary. In the example the squares are 4 + 1 + 9 = 14.
  return squares > 1e-12 ? { lower, products, squares, freedom } : undefined;
}

function addSummary(design: Design, network: NetworkWriter): boolean {
  const summary = summaryOf(design);
  if (!summary) return false;
  const { lower, products, squares, freedom } = summary;
  const size = design.terms.length;
  design.terms.forEach((_, i) => {
    // Column i of the lower factor holds what the coefficients from i on contribute to turned
    // outcome i; earlier ones contribute nothing.
    const factors = Float64Array.from({ length: size }, (__, k) => (k >= i ? lower[k * size + i] : 0));
    const shown = shownFactors(design, factors);
    // Each term gets a single value in place of its rows, so that `predictorText` can write the
    // formula as if for row 0.
    const turned = design.terms.map((term, k) => ({ ...term, values: Float64Array.of(shown[k]) }));
    const text = { id: network.id(`y_${i + 1}`), name: `Summary ${i + 1} of the rows` };
    network.data(text, `Normal(${predictorText(turned, 0)}, sigma^2)`, products[i]);
  });
  // The squares divided by sigma^2 follow a chi-square law with `freedom` degrees, which is this
  // gamma law with shape freedom / 2 and scale 2 sigma^2.
  network.data(
    { id: network.id('scatter'), name: 'Scatter about the fitted line' },
    `Gamma(${freedom / 2}, 2 * sigma^2)`,
    squares,
  );
  return true;
}

function addPrediction(spec: GlmSpec, design: Design, network: NetworkWriter) {
  const { x = [], inputs = {}, levels = [], levelProbabilities = {}, levelLabels = {} } = spec.predict!;
  const { trials, exposure } = spec.predict!;
  const { centre } = design;
  const { mean, sd } = design.standardisation;
  // A value stored under the input's id wins over the one handed in as default.
  const input = (id: string, name: string, value: number) =>
    network.input({ id: network.id(id), name: `${name} (new case)` }, entryOf(inputs, id) ?? value);
  const covariates = (spec.covariates ?? []).map((covariate, k) => {
    // Without a value the new case sits at the covariate's mean. In a standardised design the node
    // still holds the covariate's own units, and the formula converts it: 12 with mean 10 and sd 4
    // enters as 0.5.
    const node = input(design.inputs.covariates[k], covariate, x[k] ?? mean[k]);
    return design.standardised ? `((${node} - ${mean[k]}) / ${sd[k]})` : node;
  });
  const main = mainFactors(spec);
  /** The level of the new row: a nested one is looked for within the level that is chosen above it. */
  const chosenLevel = (k: number): string => {
    const chosen = levels[k]?.trim() ?? '';
    const own = design.levels.get(main[k].name)!;
    const parent = parentFactor(main, k);
    if (!chosen || own.includes(chosen) || parent < 0) return chosen;
    // If no level is chosen above, a fixed parent falls back to its first level; for other parents
    // the result stays empty.
    const above = chosenLevel(parent) || (main[parent].effect === 'fixed' ? firstLevel(parent) : '');
    // Whatever lies in a new level is new.
    return above && nestedLevel(above, chosen);
  };
  // Declared after `chosenLevel`, which reads it, but set before the loop below makes the first
  // call.
  const firstLevel = (k: number) => design.levels.get(main[k].name)![0];
  const choices = new Map<string, { node: string; states: string[] }>();
  let isOpen = false;
  main.forEach(({ name, effect }, k) => {
    const id = design.inputs.factors[k];
    const choice = { label: chosenLevel(k), shares: levelProbabilities[id], labels: levelLabels[id] };
    const group = caseGroup(
      design.levels.get(name)!,
      effect === 'fixed' ? undefined : `a new ${name}`,
      choice,
    );
    noteGone(network, name, group);
    const { states, shares, gone } = group;
    // One factor with a level that is gone is enough to add `UNKNOWN` to every predictor of the
    // new case.
    isOpen ||= gone.length > 0;
    const text = { id: network.id(id), name: `${name} (new case)` };
    choices.set(name, { node: network.labelled(text, states, shares, { role: 'input' }), states });
  });
  const predictors = suffixesOf(design).map((suffix) => {
    const parts = design.terms.flatMap(({ id, kind, covariate }) =>
      kind === 'intercept'
        ? [`${id}${suffix}`]
        : kind === 'slope'
          ? [`${id}${suffix} * ${covariates[covariate!]}`]
          : [],
    );
    // What a level does to a slope counts from the covariate's average, where its own effect holds.
    const varying = covariates.map((node, k) =>
      design.standardised || !centre[k] ? node : `(${node} - ${centre[k]})`,
    );
    for (const factor of spec.factors ?? [])
      parts.push(...effectsOf(design, network, factor, { choices, covariates: varying, suffix }));
    if (isOpen) parts.push(UNKNOWN);
    return parts.join(' + ') || '0';
  });
  const numbers = {
    trials: design.family === 'binomial' ? input(design.inputs.trials, 'Trials', trials ?? 1) : '1',
    exposure:
      design.family === 'poisson' && design.offset.some(Boolean)
        ? input(design.inputs.exposure, 'Exposure', exposure ?? 1)
        : '1',
  };
  const law = outcomeLaw(design, predictors, numbers);
  const text = { id: network.id('y_pred'), name: `${spec.outcome || 'Outcome'} (new case)` };
  const role = { role: 'prediction' };
  if (design.family === 'gaussian') network.numeric(text, law, role);
  else if (design.family === 'binomial' || design.family === 'poisson')
    network.numeric(text, law, role, 'IntegerInterval');
  else if (design.family === 'bernoulli') network.states(text, 'Boolean', ['False', 'True'], law, role);
  else network.states(text, 'Labelled', design.categories, law, role);
}

/** What a factor adds to the predictor of a new row: a node that takes the effect of the chosen level. */
function effectsOf(
  { terms }: Design,
  network: NetworkWriter,
  factor: GlmFactor,
  {
    choices,
    covariates,
    suffix,
  }: {
    choices: ReadonlyMap<string, { node: string; states: string[] }>;
    covariates: string[];
    suffix: string;
  },
): string[] {
  const own = terms.filter((term) => term.factor === factor.name);
  const crossed = (factor.interaction ?? [factor.name]).map((name) => choices.get(name)!);
  // All combinations of states, with the last factor changing fastest: a1, a2 crossed with b1, b2
  // gives a1 b1, a1 b2, a2 b1, a2 b2. The options below follow this order, and the parents of the
  // switch are listed in the order of the factors.
  const combinations = crossed.reduce<string[][]>(
    (all, { states }) => all.flatMap((before) => states.map((state) => [...before, state])),
    [[]],
  );
  // Undefined stands for the plain effect of a level, a number for its effect on the slope of that
  // covariate. Each gets a switch of its own.
  const slopes = [...new Set(own.map(({ slopeOf }) => slopeOf))];
  return slopes.map((slope) => {
    const effects = own.filter(({ slopeOf }) => slopeOf === slope);
    const { spread } = effects[0];
    const id = `effect_${safeIdentifier(factor.name)}${slope === undefined ? '' : `_${slope + 1}`}${suffix}`;
    const name = `Effect of ${factor.name} (new case)`;
    // A level without a learned effect draws one from the spread of its group. Fixed effects have
    // no spread, so such a level or combination adds 0, as the reference level does.
    const fresh = spread
      ? network.numeric(
          { id: network.id(`${id}_new`), name: `${name}, a new level` },
          `Normal(0, ${spread}^2)`,
          {
            role: 'transform',
            working: true,
          },
        )
      : '0';
    const options = combinations.map((levels) => {
      // Terms of crossed factors carry the joined names of their levels, so the separator must
      // match theirs exactly.
      const term = effects.find(({ level }) => level === levels.join(' × '));
      return term ? `${term.id}${suffix}` : fresh;
    });
    const node = network.chosen(
      { id: network.id(`${id}_pred`), name },
      crossed.map((choice) => choice.node),
      options,
      { role: 'switch', working: true },
    );
    return slope === undefined ? node : `${node} * ${covariates[slope]}`;
  });
}
