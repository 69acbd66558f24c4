import { safeIdentifier } from '../../../common/document/identifiers';
import type { MultiResponseSpec } from '../../../common/document/learningTypes';
import { standardNormalQuantile } from '../../../common/laws/standardNormal';
import { factorise, solveLower, solveUpper } from '../../numeric/linear';
import { inverse } from '../../numeric/optimise';
import { Refusal } from '../../work/refusal';
import { correlationCount, correlationQuantiles, correlationRoot } from '../multivariate/correlations';
import { logDeterminantOf, lowerOf } from '../multivariate/wishart';
import { deviationOf, meanOf } from '../regression/design';
import { soughtPosterior } from '../soughtPosterior';
import { dataToken } from '../tokens';
import { leftOutNote } from './groups';
import type { Alternative, KindRules } from './kindRules';

/** Slopes and intercepts lie within a few units of the outcomes' own spread. */
const [SLOPE_SD, INTERCEPT_SD] = [2.5, 10];

/** Several outcomes of the same rows: what covariates do to each, and how what is left of them goes together. */
export const multiResponse: KindRules<MultiResponseSpec> = {
  build(spec, network) {
    const { outcomes, covariates, ids, xIds, groups, leftOut, rows } = tableOf(spec);
    if (leftOut) network.note(leftOutNote(leftOut));
    const inputs = covariates.map((name, k) => {
      const id = `${xIds[k]}_pred`;
      const value =
        spec.predict?.inputs?.[id] ?? spec.predict?.values?.[name] ?? meanOf(rows.map(({ x }) => x[k]));
      return network.numeric({ id: network.id(id), name: `${name} (new case)` }, `Arithmetic(${value})`, {
        role: 'input',
      });
    });
    const token = dataToken('multiResponse', spec, `${rows.length} rows`);
    const holder = network.numeric(
      { id: network.id('mr'), name: 'All outcomes' },
      `MultiResponse("${token}"${inputs.map((id) => `, ${id}`).join('')})`,
      { role: 'regression', working: true },
    );
    const add = (id: string, name: string, role = 'parameter') =>
      network.numeric({ id: network.id(id), name }, `MultiResponseValue(${holder}, "${id}")`, { role });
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
    for (const [i, outcome] of outcomes.entries()) add(`new_${ids[i]}`, `${outcome} (new row)`, 'prediction');
  },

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
    return rows.length < 2 * (covariates.length + 1)
      ? [`There are ${rows.length} complete rows for ${covariates.length + 1} coefficients of each outcome.`]
      : [];
  },

  data: ({ outcomes, variables, table }) => [
    outcomes,
    table?.map((row) => (outcomes ?? []).map((outcome) => row[variables.indexOf(outcome)])),
  ],

  posterior(spec, random, stop, _found, inputs) {
    const { outcomes, covariates, ids, xIds, groups, rows } = tableOf(spec);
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
      return (value - xMeans[k]) / xSds[k];
    });
    const standard = rows.map(({ x, y, group }) => ({
      x: [1, ...x.map((value, k) => (value - xMeans[k]) / xSds[k])],
      y: y.map((value, i) => (value - yMeans[i]) / ySds[i]),
      group,
    }));
    const whole = productsOf(standard, q, m);
    // Groups of one size weigh alike, so their sums can be added up.
    const sizes = new Map<number, { count: number; products: Products }>();
    for (const group of groups) {
      const own = standard.filter((row) => row.group === group);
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
    const half = (share: number) => standardNormalQuantile(0.5 + share / 2, 0.5 - share / 2);
    const quantiles = [
      ...outcomes.map(() => half),
      ...(hasGroups ? outcomes.map(() => half) : []),
      ...(correlated ? correlationQuantiles(m) : []),
    ];

    const solve = (values: Float64Array) => {
      const sigma = values.subarray(0, m);
      const tau = values.subarray(m, 2 * m);
      const root = correlated
        ? correlationRoot(values.subarray(values.length - correlationCount(m)), m)
        : Float64Array.from({ length: m * m }, (_, k) => Number(k % (m + 1) === 0));
      const lower = root.map((each, k) => each * sigma[Math.floor(k / m)]);
      const weight = inverse(covarianceOf(lower, m), m);
      const precision = new Float64Array(size * size);
      const right = new Float64Array(size);
      let squares = add(precision, right, whole, weight, 1, { m, q });
      let determinant = (rows.length / 2) * logDeterminantOf(lower, m);
      for (const [count, { count: alike, products }] of sizes) {
        const own = weight.map(
          (each, k) => count * each + (k % (m + 1) === 0 ? 1 / Math.max(1e-5, tau[k / (m + 1)]) ** 2 : 0),
        );
        const left = inverse(own, m);
        const between = multiplied(multiplied(weight, left, m), weight, m);
        squares += add(precision, right, products, between, -1, { m, q });
        determinant +=
          alike *
          (0.5 * logDeterminantOf(lowerOf(own, m), m) +
            tau.slice(0, m).reduce((sum, each) => sum + Math.log(Math.max(1e-5, each)), 0));
      }
      for (let i = 0; i < size; i++) {
        const sd = i % q ? SLOPE_SD : INTERCEPT_SD;
        precision[i * size + i] += 1 / sd ** 2;
        determinant += Math.log(sd);
      }
      factorise(precision, size, 0);
      solveLower(precision, size, right);
      let explained = 0;
      for (let i = 0; i < size; i++) {
        determinant += Math.log(precision[i * size + i]);
        explained += right[i] ** 2;
      }
      const logLikelihood =
        -0.5 * rows.length * m * Math.log(2 * Math.PI) - determinant - 0.5 * (squares - explained);
      return { logLikelihood, precision, right, lower, sigma, tau, root };
    };

    return soughtPosterior(
      {
        model: 'multi-response regression',
        rows: rows.length,
        quantiles,
        work: size ** 3 / 3 + 4 * size ** 2 * (1 + sizes.size) + 200,
        logLikelihood: (values) => solve(values).logLikelihood,
        turn: -rows.length * ySds.reduce((sum, each) => sum + Math.log(each), 0),
        show(values, stream, put) {
          const { precision, right, lower, sigma, tau, root } = solve(values);
          const drawn = right.map((each) => each + stream.normal());
          solveUpper(precision, size, drawn);
          const noise = outcomes.map(() => stream.normal());
          outcomes.forEach((_, i) => {
            const own = drawn.subarray(i * q, (i + 1) * q);
            let intercept = yMeans[i] + ySds[i] * own[0];
            let next = own[0];
            covariates.forEach((__, k) => {
              const slope = (own[k + 1] * ySds[i]) / xSds[k];
              put(`b_${xIds[k]}_${ids[i]}`, slope);
              intercept -= slope * xMeans[k];
              next += own[k + 1] * fresh[k];
            });
            put(`b0_${ids[i]}`, intercept);
            put(`sigma_${ids[i]}`, sigma[i] * ySds[i]);
            if (hasGroups) {
              put(`tau_${ids[i]}`, tau[i] * ySds[i]);
              next += tau[i] * stream.normal();
            }
            for (let j = 0; j <= i; j++) next += lower[i * m + j] * noise[j];
            put(`new_${ids[i]}`, yMeans[i] + ySds[i] * next);
          });
          if (!spec.independent) {
            for (const [i, j] of pairs(m)) {
              let correlation = 0;
              for (let k = 0; k <= i; k++) correlation += root[i * m + k] * root[j * m + k];
              put(`cor_${ids[i]}_${ids[j]}`, correlation);
            }
          }
        },
      },
      random,
      stop,
    );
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
      type: 'model' as const,
      label,
      description,
      spec: { ...spec, ...own },
      ...(current && { current }),
    });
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

function tableOf({ variables = [], table = [], outcomes = [], covariates = [], group }: MultiResponseSpec) {
  if (outcomes.length < 2) throw new Refusal('A multi-response regression needs at least 2 outcomes.');
  const place = (name: string) => {
    const at = variables.indexOf(name);
    if (at < 0) throw new Refusal(`The column “${name}” is not in the data.`);
    return at;
  };
  const [yAt, xAt, groupAt] = [outcomes.map(place), covariates.map(place), group ? place(group) : -1];
  const rows = table.flatMap((cells): Row[] => {
    const [x, y] = [xAt, yAt].map((columns) => columns.map((at) => cells[at] as number));
    const own = groupAt < 0 ? '' : String(cells[groupAt] ?? '').trim();
    return [...x, ...y].every((value) => typeof value === 'number' && Number.isFinite(value)) &&
      (groupAt < 0 || own)
      ? [{ x, y, group: own }]
      : [];
  });
  if (rows.length < outcomes.length + 2)
    throw new Refusal('There are too few complete rows for so many outcomes.');
  return {
    outcomes,
    covariates,
    ids: outcomes.map(safeIdentifier),
    xIds: covariates.map(safeIdentifier),
    groups: group ? [...new Set(rows.map((row) => row.group))] : [],
    rows,
    leftOut: table.length - rows.length,
  };
}

function positiveSpread(values: number[], name: string): number {
  const spread = deviationOf(values);
  if (spread > 0) return spread;
  throw new Refusal(`“${name}” has the same value in every row: leave it out.`);
}

function pairs(size: number): [number, number][] {
  return Array.from({ length: size }, (_, j) =>
    Array.from({ length: j }, (__, i): [number, number] => [i, j]),
  ).flat();
}

/** Σ x·xᵀ, Σ x·yᵀ and Σ y·yᵀ. */
interface Products {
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
  const sum = (first: Float64Array, second: Float64Array) => first.map((each, i) => each + second[i]);
  return { xx: sum(a.xx, b.xx), xy: sum(a.xy, b.xy), yy: sum(a.yy, b.yy) };
}

function sumOf(rows: number[][]): number[] {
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
      const factor = sign * weight[a * m + b];
      squares += factor * yy[a * m + b];
      for (let i = 0; i < q; i++) {
        right[a * q + i] += factor * xy[i * m + b];
        for (let j = 0; j < q; j++) precision[(a * q + i) * m * q + b * q + j] += factor * xx[i * q + j];
      }
    }
  }
  return squares;
}

function covarianceOf(lower: Float64Array, size: number): Float64Array {
  return Float64Array.from(lower, (_, at) => {
    const [i, j] = [Math.floor(at / size), at % size];
    let sum = 0;
    for (let k = 0; k < size; k++) sum += lower[i * size + k] * lower[j * size + k];
    return sum;
  });
}

function multiplied(a: Float64Array, b: Float64Array, size: number): Float64Array {
  return Float64Array.from(a, (_, at) => {
    const [i, j] = [Math.floor(at / size), at % size];
    let sum = 0;
    for (let k = 0; k < size; k++) sum += a[i * size + k] * b[k * size + j];
    return sum;
  });
}
