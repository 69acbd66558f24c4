/*
 * Fits a linear regression with several outcomes at once, whose noise may be correlated and whose
 * groups may have their own intercepts. tableOf picks the complete rows and the ids that the other
 * methods build on. The network gets one working node for the whole posterior, and the shown nodes
 * read their values from it by id. The posterior works in standardised units: coefficients and
 * group intercepts are integrated out exactly, only spreads and correlations are searched, and
 * draws are turned back to the data's units. The classical path fits the outcomes one by one and
 * joins them through the correlations of their residuals.
 */
import { entryOf } from '../../../common/document/entryOf';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { GlmFactor, GlmSpec, MultiResponseSpec } from '../../../common/document/learningTypes';
import { standardNormalQuantile } from '../../../common/laws/standardNormal';
import type { Alternative, ClassicalTerm } from '../../../common/routes/learningRouteTypes';
import { factorise, solveLower, solveUpper } from '../../numeric/linear';
import { deviationOf, meanOf } from '../../numeric/moments';
import { inverse } from '../../numeric/optimise';
import { Refusal } from '../../work/refusal';
import { correlationTerm } from '../classicalTerms';
import { dataToken } from '../dataTokens';
import { correlationCount, correlationQuantiles, correlationRoot } from '../multivariate/correlations';
import { type KnownOutcome, knownOutcomes } from '../multivariate/knownOutcomes';
import { logDeterminantOf, lowerOf } from '../multivariate/wishart';
import { chainedMean, digits, normalChain } from '../normalChain';
import { classicalRegression, predicted, termsInPlace } from '../regression/classicalRegression';
import { designOf, shownTerms } from '../regression/regressionDesign';
import { soughtPosterior } from '../soughtPosterior';
import type { KindRules } from './kindRules';
import { leftOutNote, usedRows } from './rowGroups';

/** Slopes and intercepts lie within a few units of the outcomes' own spread. */
const [SLOPE_SD, INTERCEPT_SD] = [2.5, 10];
/** Of an outcome's own spread, so much cannot be explained. */
const LEAST_NOISE = 1e-5;

/** Several outcomes of the same rows: what covariates do to each, and how what is left of them goes together. */
export const multiResponse: KindRules<MultiResponseSpec> = {
  build(spec, network) {
    const { outcomes, covariates, ids, xIds, groups, leftOut, rows } = tableOf(spec);
    if (leftOut) network.note(leftOutNote(leftOut));
    const inputs = covariates.map((name, k) => {
      const id = `${xIds[k]}_pred`;
      // An input given by id comes first, then a value given by the covariate's name, then the
      // mean of the complete rows.
      const value =
        entryOf(spec.predict?.inputs, id) ??
        entryOf(spec.predict?.values, name) ??
        meanOf(rows.map(({ x }) => x[k]));
      return network.input({ id: network.id(id), name: `${name} (new case)` }, value);
    });
    // The token stands for the data in the law's text, so the table itself isn't written there.
    const token = dataToken('multiResponse', spec, `${rows.length} rows`);
    const holder = network.numeric(
      { id: network.id('mr'), name: 'All outcomes' },
      `MultiResponse("${token}")`,
      { role: 'regression', working: true },
    );
    // Only a new row depends on the inputs.
    const add = (id: string, name: string, role = 'parameter', reads: string[] = []) => {
      // The quoted id must be one that the posterior puts, or the node has nothing to read:
      // MultiResponseValue(mr, "b0_y") asks for the intercept of y.
      const law = `MultiResponseValue(${[holder, `"${id}"`, ...reads].join(', ')})`;
      network.numeric({ id: network.id(id), name }, law, { role });
    };
    outcomes.forEach((outcome, i) => {
      add(`b0_${ids[i]}`, `Intercept of ${outcome}`);
      for (const [k, name] of covariates.entries())
        add(`b_${xIds[k]}_${ids[i]}`, `Effect of ${name} on ${outcome}`);
      add(`sigma_${ids[i]}`, `Residual spread of ${outcome} (σ)`);
      if (groups.length) add(`tau_${ids[i]}`, `Spread of ${outcome} between groups (τ)`, 'hyperparameter');
    });
    if (!spec.independent)
      for (const [i, j] of pairs(outcomes.length))
        add(`cor_${ids[i]}_${ids[j]}`, `Correlation of what is left of ${outcomes[i]} and ${outcomes[j]}`);
    for (const [i, outcome] of outcomes.entries())
      add(`new_${ids[i]}`, `${outcome} (new row)`, 'prediction', inputs);
  },

  // The factors 2.5 and 10 are written out in these texts, so they must change together with
  // SLOPE_SD and INTERCEPT_SD.
  priors: (spec) => ({
    model: [
      `each outcome = intercept + slopes · covariates${spec.group ? ' + its group’s own intercept' : ''} + noise`,
      'slopes ~ Normal(0, (2.5·SD y/SD x)²), intercepts ~ Normal(ȳ, (10·SD y)²)',
      `σ${spec.group ? ' and τ' : ''} ~ half-normal(SD y)${spec.independent ? '' : ', all correlations of the noise equally likely'}`,
    ],
    slots: [],
  }),

  checks(spec) {
    const { rows, covariates } = tableOf(spec);
    // Asks for two rows per coefficient: with 3 covariates there are 4 coefficients, and fewer
    // than 8 rows bring the note.
    return rows.length < 2 * (covariates.length + 1)
      ? [`There are ${rows.length} complete rows for ${covariates.length + 1} coefficients of each outcome.`]
      : [];
  },

  data: ({ outcomes, variables, table }) => [
    outcomes,
    table?.map((row) => (outcomes ?? []).map((outcome) => row[variables.indexOf(outcome)])),
  ],

  // Findings can be entered on the new row's outcomes, not on coefficients, spreads or
  // correlations.
  takesFindings: (node) => node.startsWith('new_'),

  posterior(spec, asked) {
    const { found, inputs } = asked;
    const { outcomes, covariates, ids, xIds, groups, rows } = tableOf(spec);
    // m counts the outcomes and q the coefficients of one outcome, its intercept included.
    const [m, q] = [outcomes.length, covariates.length + 1];
    const yMeans = outcomes.map((_, i) => meanOf(rows.map(({ y }) => y[i])));
    const ySds = outcomes.map((name, i) =>
      positiveSpread(
        rows.map(({ y }) => y[i]),
        name,
      ),
    );
    const xMeans = covariates.map((_, k) => meanOf(rows.map(({ x }) => x[k])));
    const xSds = covariates.map((name, k) =>
      positiveSpread(
        rows.map(({ x }) => x[k]),
        name,
      ),
    );
    const fresh = covariates.map((name, k) => {
      const value = inputs.get(`${xIds[k]}_pred`);
      if (value === undefined || !Number.isFinite(value))
        throw new Refusal(`The new row needs a number for “${name}”.`);
      // The new row uses the data's means and spreads, not its own, so that it matches the
      // standardised coefficients.
      return (value - xMeans[k]) / xSds[k];
    });
    const newRow = [1, ...fresh];
    // Outcomes of the new row that are already known, by their place in the outcomes and in
    // standardised units. They inform the coefficients and the other new outcomes.
    const known = ids.flatMap((id, outcome): KnownOutcome[] => {
      const value = found.get(`new_${id}`);
      return value === undefined ? [] : [{ outcome, value: (value - yMeans[outcome]) / ySds[outcome] }];
    });
    // With every column at mean 0 and spread 1, one prior width suits all slopes. The leading 1 is
    // the intercept's column.
    const standard = rows.map(({ x, y, group }) => ({
      x: [1, ...x.map((value, k) => (value - xMeans[k]) / xSds[k])],
      y: y.map((value, i) => (value - yMeans[i]) / ySds[i]),
      group,
    }));
    // These sums replace the rows in the search, so the cost of a trial doesn't grow with their
    // number.
    const whole = productsOf(standard, q, m);
    // Groups of one size weigh alike, so their sums can be added up.
    const sizes = new Map<number, { count: number; products: Products }>();
    // A group enters the likelihood through its size and its sums. A hundred groups of 4 rows thus
    // need one matrix inverse per trial instead of a hundred.
    for (const group of groups) {
      const own = standard.filter((row) => row.group === group);
      // The sum over the intercept's column is the group's size.
      const sum = { x: sumOf(own.map(({ x }) => x)), y: sumOf(own.map(({ y }) => y)), group };
      const products = productsOf([sum], q, m);
      const known = sizes.get(own.length);
      sizes.set(
        own.length,
        known
          ? { count: known.count + 1, products: added(known.products, products) }
          : { count: 1, products },
      );
    }
    const size = m * q;
    const hasGroups = groups.length > 0;
    const correlated = !spec.independent && m > 1;
    // Quantile of a half-normal: a share of 0.5 asks for the normal quantile at 0.75, about 0.674.
    // The second argument is the upper tail.
    const half = (share: number) => standardNormalQuantile(0.5 + share / 2, 0.5 - share / 2);
    // Their order fixes how `solve` cuts up the values: a sigma for each outcome, then a tau for
    // each if there are groups, then the correlations.
    const quantiles = [
      ...outcomes.map(() => half),
      ...(hasGroups ? outcomes.map(() => half) : []),
      ...(correlated ? correlationQuantiles(m) : []),
    ];

    const knownGiven = (precision: Float64Array, lower: Float64Array, tau: Float64Array) => {
      const around = covarianceOf(lower, m);
      // The new row belongs to a group not seen before, so that group's intercept adds tau² to the
      // variance. Steps of m + 1 walk the diagonal.
      if (hasGroups) for (let i = 0; i < m; i++) around[i * (m + 1)] += tau[i] ** 2;
      return knownOutcomes(known, newRow, m, { precision, around });
    };

    // Gives the log likelihood of one set of spreads and correlations with all coefficients
    // integrated out, and what is needed to draw those coefficients.
    const solve = (values: Float64Array) => {
      const sigma = values.subarray(0, m);
      // Without groups this range holds no taus, and every use of it is guarded by there being
      // groups.
      const tau = values.subarray(m, 2 * m);
      // The lower triangular root of the correlations; uncorrelated noise has the identity.
      const root = correlated
        ? correlationRoot(values.subarray(values.length - correlationCount(m)), m)
        : Float64Array.from({ length: m * m }, (_, k) => Number(k % (m + 1) === 0));
      // Scaling row i by its sigma turns the root of the correlations into the root of the noise
      // covariance.
      const lower = root.map((each, k) => each * sigma[Math.floor(k / m)]);
      const weight = inverse(covarianceOf(lower, m), m);
      const precision = new Float64Array(size * size);
      const right = new Float64Array(size);
      // First the normal equations as if there were no groups; the loop then takes off what the
      // group intercepts account for.
      let squares = add(precision, right, whole, weight, 1, { m, q });
      let determinant = (rows.length / 2) * logDeterminantOf(lower, m);
      for (const [count, { count: alike, products }] of sizes) {
        // Precision of a group's intercepts given its rows: its size times the noise precision,
        // plus 1 / tau² on the diagonal. The floor of 1e-5 keeps this finite at tau 0, and the
        // same floor stands in the determinant below so that the two agree.
        const own = weight.map(
          (each, k) => count * each + (k % (m + 1) === 0 ? 1 / Math.max(1e-5, tau[k / (m + 1)]) ** 2 : 0),
        );
        const left = inverse(own, m);
        // Integrating the intercepts out removes W·own⁻¹·W, weighted by the products of the
        // group's sums.
        const between = multiplied(multiplied(weight, left, m), weight, m);
        squares += add(precision, right, products, between, -1, { m, q });
        determinant +=
          alike *
          (0.5 * logDeterminantOf(lowerOf(own, m), m) +
            tau.slice(0, m).reduce((sum, each) => sum + Math.log(Math.max(1e-5, each)), 0));
      }
      // Adds the priors of the coefficients. They are stored outcome by outcome, so each multiple
      // of q is an intercept: with q = 3, places 0 and 3.
      for (let i = 0; i < size; i++) {
        const sd = i % q ? SLOPE_SD : INTERCEPT_SD;
        precision[i * size + i] += 1 / sd ** 2;
        determinant += Math.log(sd);
      }
      // From here on `precision` holds its own triangular factor and `right` is only half solved.
      // The callers count on both.
      factorise(precision, size, 0);
      solveLower(precision, size, right);
      let explained = 0;
      for (let i = 0; i < size; i++) {
        determinant += Math.log(precision[i * size + i]);
        // The squares of the half-solved side add up to what the coefficients explain, so their
        // mean isn't needed here.
        explained += right[i] ** 2;
      }
      // The 2π factors of the coefficients' priors cancel against those of integrating them out,
      // which leaves only those of the rows.
      let logLikelihood =
        -0.5 * rows.length * m * Math.log(2 * Math.PI) - determinant - 0.5 * (squares - explained);
      if (known.length) {
        // Solving the other half gives the coefficients' mean. It is done on a copy, because
        // `show` still needs the half-solved side.
        const expected = right.slice();
        solveUpper(precision, size, expected);
        logLikelihood += knownGiven(precision, lower, tau).logDensity(expected);
      }
      return { logLikelihood, precision, right, lower, sigma, tau, root };
    };

    // Adding up `turn` moves the density from standardised to original units: each observed value
    // of an outcome, known ones of the new row included, costs the log of its spread. With a
    // spread of 2 and 100 rows that is −69.3.
    return soughtPosterior(
      {
        model: 'multi-response regression',
        rows: rows.length,
        quantiles,
        work: size ** 3 / 3 + 4 * size ** 2 * (1 + sizes.size) + 200,
        logLikelihood(values) {
          // The diagonal of `lower` is the spread an outcome has left once the earlier outcomes
          // are known, so this also rules out outcomes that are nearly sums of each other.
          const { logLikelihood, lower } = solve(values);
          // What is left of an outcome would be nothing but rounding.
          return outcomes.some((_, i) => lower[i * (m + 1)] < LEAST_NOISE) ? -Infinity : logLikelihood;
        },
        turn:
          -rows.length * ySds.reduce((sum, each) => sum + Math.log(each), 0) -
          known.reduce((sum, { outcome }) => sum + Math.log(ySds[outcome]), 0),
        show(values, stream, put) {
          const { precision, right, lower, sigma, tau, root } = solve(values);
          // Adding standard normals before the last solve gives a draw with the right mean and
          // covariance in one step.
          const drawn = right.map((each) => each + stream.normal());
          solveUpper(precision, size, drawn);
          // Drawn once for all outcomes: each takes its share through `lower`, which is what makes
          // their noise go together.
          const noise = outcomes.map(() => stream.normal());
          const next = outcomes.map((_, i) => {
            let value = newRow.reduce((sum, x, k) => sum + x * drawn[i * q + k], 0);
            if (hasGroups) value += tau[i] * stream.normal();
            for (let j = 0; j <= i; j++) value += lower[i * m + j] * noise[j];
            return value;
          });
          // Brings the drawn coefficients and the new row into line with the known outcomes. It
          // must come before the values are put.
          if (known.length) knownGiven(precision, lower, tau).agree(drawn, next);
          outcomes.forEach((_, i) => {
            const own = drawn.subarray(i * q, (i + 1) * q);
            // Back to the data's units. A standardised slope of 0.5 with spreads 4 of y and 2 of x
            // is a slope of 1; with means 30 and 10 and a standardised intercept of 0, the
            // intercept is 30 − 1·10 = 20.
            let intercept = yMeans[i] + ySds[i] * own[0];
            covariates.forEach((__, k) => {
              const slope = (own[k + 1] * ySds[i]) / xSds[k];
              put(`b_${xIds[k]}_${ids[i]}`, slope);
              intercept -= slope * xMeans[k];
            });
            put(`b0_${ids[i]}`, intercept);
            put(`sigma_${ids[i]}`, sigma[i] * ySds[i]);
            if (hasGroups) put(`tau_${ids[i]}`, tau[i] * ySds[i]);
            put(`new_${ids[i]}`, yMeans[i] + ySds[i] * next[i]);
          });
          if (!spec.independent) {
            for (const [i, j] of pairs(m)) {
              let correlation = 0;
              // Row i of the root is zero after place i, and i is less than j, so the sum can stop
              // there.
              for (let k = 0; k <= i; k++) correlation += root[i * m + k] * root[j * m + k];
              put(`cor_${ids[i]}_${ids[j]}`, correlation);
            }
          }
        },
      },
      asked,
    );
  },

  classical(spec) {
    const { outcomes, covariates, ids, xIds, groups, rows } = tableOf(spec);
    // Groups become one random factor, whose spread comes back as the term `tau_group`.
    const factors: GlmFactor[] = groups.length ? [{ name: 'group', effect: 'random' }] : [];
    const fits = outcomes.map((_, i) => {
      const own: GlmSpec = {
        family: 'gaussian',
        outcome: '',
        standardise: false,
        covariates: xIds,
        factors,
        rows: rows.map(({ x, y, group }) => ({ x, y: y[i], levels: groups.length ? [group] : [] })),
      };
      const design = designOf(own);
      const fit = classicalRegression(own, design);
      const terms = termsInPlace(design, fit);
      const estimates = terms.map(({ estimate }) => estimate);
      const shown = shownTerms(design);
      // What the fit leaves of each row, in row order, so that the outcomes' residuals can be
      // paired below.
      const left = Float64Array.from(design.outcome, (y, row) => y - predicted(shown, estimates, row));
      return { terms, method: fit.method, left };
    });
    const size = covariates.length + 1;
    const terms = fits.flatMap(({ terms: own }, i) => {
      const named = (id: string, term: ClassicalTerm): ClassicalTerm => ({
        ...term,
        id: `${id}_${ids[i]}`,
        node: `${id}_${ids[i]}`,
      });
      const spreads = own.filter(({ id }) => id === 'sigma' || id === 'tau_group');
      // The intercept stands first and the slopes follow in the covariates' order. Place 0 thus
      // becomes b0, and place k the slope of covariate k − 1.
      return [
        ...own.slice(0, size).map((term, k) => named(k ? `b_${xIds[k - 1]}` : 'b0', term)),
        ...spreads.map((term) => named(term.id === 'sigma' ? 'sigma' : 'tau', term)),
      ];
    });
    const correlations = spec.independent
      ? []
      : pairs(outcomes.length).map(([i, j]) => {
          const [a, b] = [fits[i].left, fits[j].left];
          const sum = (x: Float64Array, y: Float64Array) =>
            x.reduce((all, each, row) => all + each * y[row], 0);
          const id = `cor_${ids[i]}_${ids[j]}`;
          // The products are taken around 0, without subtracting a mean.
          return correlationTerm(id, sum(a, b) / Math.sqrt(sum(a, a) * sum(b, b)), rows.length);
        });
    return {
      method: `${fits[0].method}, each outcome by itself`,
      failures: [],
      terms: [...terms, ...correlations],
      fitStats: usedRows(tableOf(spec)),
    };
  },

  writeFitted(spec, network) {
    const { outcomes, covariates, ids, xIds, rows } = tableOf(spec);
    const { terms, method, failures } = multiResponse.classical!(spec);
    const estimates = new Map(terms.map(({ id, estimate }) => [id, estimate]));
    // Terms that were not estimated count as 0: tau without groups, and correlations where the
    // outcomes are independent.
    const of = (id: string) => estimates.get(id) ?? 0;
    const inputs = covariates.map((name, k) =>
      network.numeric(
        { id: network.id(xIds[k]), name },
        `Arithmetic(${digits(entryOf(spec.predict?.values, name) ?? meanOf(rows.map(({ x }) => x[k])))})`,
        { role: 'input' },
      ),
    );
    // Each outcome's mean as text, with signs tidied: `2 + -3 * x` becomes `2 - 3 * x`.
    const lines = ids.map((id) =>
      [digits(of(`b0_${id}`)), ...inputs.map((x, k) => `${digits(of(`b_${xIds[k]}_${id}`))} * ${x}`)]
        .join(' + ')
        .replaceAll('+ -', '- '),
    );
    // A new row comes from a group that is not in the data.
    const covariance = Float64Array.from({ length: ids.length ** 2 }, (_, at) => {
      // Correlations are stored under the earlier outcome first, so the places are sorted before
      // the lookup.
      const [i, j] = [Math.floor(at / ids.length), at % ids.length].sort((a, b) => a - b);
      const spreads = of(`sigma_${ids[i]}`) * of(`sigma_${ids[j]}`);
      // Group intercepts are independent between outcomes, so tau² enters the diagonal alone.
      // Sigmas of 2 and 3 with a correlation of 0.5 give a covariance of 3, and a tau of 1 makes
      // the first variance 5.
      return i === j ? spreads + of(`tau_${ids[i]}`) ** 2 : spreads * of(`cor_${ids[i]}_${ids[j]}`);
    });
    const nodes: string[] = [];
    // Writes the joint normal law as a chain in which each outcome depends on those before it. The
    // chain is asked for with means of 0, because the regression lines are added here.
    normalChain(new Float64Array(ids.length), covariance).forEach((link, i) => {
      // How far each earlier outcome lies from its own line; through these the correlation reaches
      // the next one.
      const left = nodes.map((node, k) => `${node} - (${lines[k]})`);
      // The leading 0 is the chain's own mean, and the first outcome has nothing after it.
      const rest = chainedMean(link, left).replace(/^0( \+ )?/, '');
      const mean = rest ? `${lines[i]} + ${rest}`.replaceAll('+ -', '- ') : lines[i];
      nodes.push(
        network.numeric(
          { id: network.id(ids[i]), name: outcomes[i] },
          `Normal(${mean}, ${digits(link.variance)})`,
          { role: 'prediction' },
        ),
      );
    });
    return { n: rows.length, method, failures };
  },

  alternatives(spec): Alternative[] {
    const form = (
      id: string,
      label: string,
      description: string,
      own: Partial<MultiResponseSpec>,
      current?: true,
    ) => ({
      id,
      type: 'pooling' as const,
      label,
      description,
      spec: { ...spec, ...own },
      ...(current && { current }),
    });
    // Takes out the covariate together with the value given for it in the new case.
    const without = (name: string): Partial<MultiResponseSpec> => {
      const { [name]: _, ...values } = spec.predict?.values ?? {};
      return {
        covariates: spec.covariates.filter((each) => each !== name),
        predict: { ...spec.predict, values },
      };
    };
    return [
      form('own', 'This regression', 'As it is.', {}, true),
      ...(spec.independent
        ? []
        : [
            form(
              'independent',
              'Independent outcomes',
              'What is left of the outcomes does not go together.',
              { independent: true },
            ),
          ]),
      ...(spec.group
        ? [form('without group', `Without ${spec.group}`, 'The groups don’t differ.', { group: undefined })]
        : []),
      ...(spec.covariates ?? []).map((name) =>
        form(`without:${name}`, `Without ${name}`, `${name} has no effect on any outcome.`, without(name)),
      ),
    ];
  },
};

interface Row {
  x: number[];
  y: number[];
  group: string;
}

function tableOf(spec: MultiResponseSpec) {
  const { variables = [], table = [], outcomes = [], covariates = [], group, labelIds } = spec;
  if (outcomes.length < 2) throw new Refusal('A multi-response regression needs at least 2 outcomes.');
  const place = (name: string) => {
    // A missing column is refused here, before its place −1 could be used to read cells.
    const at = variables.indexOf(name);
    if (at < 0) throw new Refusal(`The column “${name}” is not in the data.`);
    return at;
  };
  // A place of −1 means there is no group column.
  const [yAt, xAt, groupAt] = [outcomes.map(place), covariates.map(place), group ? place(group) : -1];
  const rows = table.flatMap((cells): Row[] => {
    const [x, y] = [xAt, yAt].map((columns) => columns.map((at) => cells[at] as number));
    // Group labels are compared as trimmed text, so the number 3 and “ 3 ” are one group.
    const own = groupAt < 0 ? '' : String(cells[groupAt] ?? '').trim();
    // A row counts only if every cell in use is a finite number and, where groups are asked for,
    // its label isn't blank. One gap drops the row for all outcomes.
    return [...x, ...y].every((value) => typeof value === 'number' && Number.isFinite(value)) &&
      (groupAt < 0 || own)
      ? [{ x, y, group: own }]
      : [];
  });
  // Two outcomes need at least 4 complete rows, whatever the number of covariates.
  if (rows.length < outcomes.length + 2)
    throw new Refusal('There are too few complete rows for so many outcomes.');
  return {
    outcomes,
    covariates,
    ids: safeIdentifiers(outcomes, labelIds?.outcome),
    xIds: safeIdentifiers(covariates, labelIds?.covariate),
    groups: group ? [...new Set(rows.map((row) => row.group))] : [],
    rows,
    leftOut: table.length - rows.length,
  };
}

function positiveSpread(values: number[], name: string): number {
  const spread = deviationOf(values);
  // A constant column would make standardising divide by 0; a spread of NaN fails this test too.
  if (spread > 0) return spread;
  throw new Refusal(`“${name}” has the same value in every row: leave it out.`);
}

function pairs(size: number): [number, number][] {
  // Lists each pair once with the smaller place first: size 3 gives [0, 1], [0, 2], [1, 2]. The
  // correlation ids rely on that order.
  return Array.from({ length: size }, (_, j) =>
    Array.from({ length: j }, (__, i): [number, number] => [i, j]),
  ).flat();
}

/** Σ x·xᵀ, Σ x·yᵀ and Σ y·yᵀ. */
interface Products {
  /**
   * Row by row, q × q; `xy` is q × m and `yy` is m × m.
   */
  xx: Float64Array;
  xy: Float64Array;
  yy: Float64Array;
}

function productsOf(rows: Row[], q: number, m: number): Products {
  const products = { xx: new Float64Array(q * q), xy: new Float64Array(q * m), yy: new Float64Array(m * m) };
  for (const { x, y } of rows) {
    for (let i = 0; i < q; i++) {
      for (let j = 0; j < q; j++) products.xx[i * q + j] += x[i] * x[j];
      for (let j = 0; j < m; j++) products.xy[i * m + j] += x[i] * y[j];
    }
    for (let i = 0; i < m; i++) for (let j = 0; j < m; j++) products.yy[i * m + j] += y[i] * y[j];
  }
  return products;
}

function added(a: Products, b: Products): Products {
  // Makes new arrays, so neither argument changes.
  const sum = (first: Float64Array, second: Float64Array) => first.map((each, i) => each + second[i]);
  return { xx: sum(a.xx, b.xx), xy: sum(a.xy, b.xy), yy: sum(a.yy, b.yy) };
}

function sumOf(rows: number[][]): number[] {
  // Needs at least one row, which holds because the groups are taken from the rows themselves.
  return rows[0].map((_, i) => rows.reduce((sum, row) => sum + row[i], 0));
}

/** Adds weighted products to the normal equations, outcome by outcome; gives the weighted squares. */
function add(
  precision: Float64Array,
  right: Float64Array,
  { xx, xy, yy }: Products,
  weight: Float64Array,
  sign: 1 | -1,
  { m, q }: { m: number; q: number },
): number {
  let squares = 0;
  for (let a = 0; a < m; a++) {
    for (let b = 0; b < m; b++) {
      // A sign of −1 takes the group part off again with the same code.
      const factor = sign * weight[a * m + b];
      squares += factor * yy[a * m + b];
      for (let i = 0; i < q; i++) {
        right[a * q + i] += factor * xy[i * m + b];
        // Coefficient i of outcome a has place a·q + i, so with q = 3 the first slope of the
        // second outcome is at 4. Both arrays are changed in place.
        for (let j = 0; j < q; j++) precision[(a * q + i) * m * q + b * q + j] += factor * xx[i * q + j];
      }
    }
  }
  return squares;
}

/**
 * The product of a lower root with its own transpose, row by row.
 */
function covarianceOf(lower: Float64Array, size: number): Float64Array {
  return Float64Array.from(lower, (_, at) => {
    const [i, j] = [Math.floor(at / size), at % size];
    let sum = 0;
    for (let k = 0; k < size; k++) sum += lower[i * size + k] * lower[j * size + k];
    return sum;
  });
}

/**
 * A plain matrix product, in which the order of the factors matters.
 */
function multiplied(a: Float64Array, b: Float64Array, size: number): Float64Array {
  return Float64Array.from(a, (_, at) => {
    const [i, j] = [Math.floor(at / size), at % size];
    let sum = 0;
    for (let k = 0; k < size; k++) sum += a[i * size + k] * b[k * size + j];
    return sum;
  });
}
