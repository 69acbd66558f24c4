import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import type { CoefficientFigures, ExactForm, LearnedNode } from '../../../common/document/resultTypes';
import type { Variable } from '../../document/networkModel';
import { readExpression } from '../../expressions/nodeExpression';
import { randomStream } from '../../numeric/random';
import { drawGroup, sizesOf } from '../../particles/replicates';
import { isFound, type Sampling } from '../../particles/sampling';
import type { GroupAnswer, GroupTask, SolverContext } from '../../results/groupAnswer';
import { Refusal } from '../../work/refusal';
import { sharedColumn } from '../../work/sharedColumns';
import { answersOf } from '../answers';
import { glm } from '../kinds/glm';
import { networkWriter } from '../networkWriter';
import { rawScale } from './classical';
import { type Design, designOf } from './design';
import { parametersOf, suffixesOf } from './equations';
import { regressionPosterior } from './posterior';

const [SEARCH, PLACES] = [-7, -8];

/**
 * Solves the network of a regression from its rows: all coefficients together, and what else is in the network from
 * them. Nothing where the network says other than its rows, which is then sampled as any other.
 */
export function solveRegression(
  task: GroupTask,
  sampling: Sampling,
  { spec, network, roles }: LearningConstruct,
  { stop }: SolverContext,
): GroupAnswer | undefined {
  const { group } = task;
  const { variables } = group;
  const own = variables.filter(({ node }) => group.model.networks[node.network].id === network);
  const places = new Map(own.map((variable) => [variable.node.id, variable]));
  const collapsed = variables.some(isGenerated);
  const beside = variables.find(({ node, index }) => {
    const { role = '' } = roles?.[node.id] ?? {};
    const { set } = sampling.known[index];
    return (
      (isFound(sampling.known[index]) && role !== 'likelihood') || (set !== undefined && role !== 'input')
    );
  });
  if (beside) {
    if (!collapsed) return undefined;
    throw new Refusal(
      `This regression holds all its rows in one node, so it takes no other findings: remove the one on “${beside.node.name}”.`,
    );
  }
  if (!collapsed && !isAsBuilt(spec as GlmSpec, sampling, places)) return undefined;

  const design = designOf(spec as GlmSpec);
  const key = { seed: group.model.settings.particle.seed, group: task.address.place };
  const posterior = regressionPosterior(
    spec as GlmSpec,
    design,
    randomStream({ ...key, purpose: SEARCH }),
    stop,
  );
  if (!posterior) {
    if (!collapsed) return undefined;
    throw new Refusal(
      'This regression has too many coefficients for its rows. Leave out some inputs, or choose fixed effects.',
    );
  }
  const { replicates, size } = sizesOf(task.count);
  const count = replicates * size;
  const drawn = new Map<string, Float64Array>();
  const evidence: number[] = [];
  for (let replicate = 0; replicate < replicates; replicate++) {
    const found = posterior.draw(size, randomStream({ ...key, replicate, purpose: PLACES }));
    evidence.push(found.logEvidence);
    for (const [id, values] of found.columns) {
      if (!drawn.has(id)) drawn.set(id, sharedColumn(count));
      drawn.get(id)!.set(values, replicate * size);
    }
  }
  addWorkingNodes(drawn, places);

  const columns: (Float64Array | undefined)[] = [];
  for (const [id, values] of drawn) {
    const variable = places.get(id);
    if (variable) columns[variable.index] = values;
  }
  const alike = new Map<number, Float64Array>();
  for (const variable of variables) {
    const value =
      isGenerated(variable) && !columns[variable.index]
        ? design.rows.length
        : sampling.known[variable.index].value;
    if (value === undefined) continue;
    if (!alike.has(value)) alike.set(value, sharedColumn(count).fill(value));
    columns[variable.index] = alike.get(value);
  }
  const given = new Set([...columns.keys()].filter((index) => columns[index]));
  const draws = { ...drawGroup(task, count, { variables: given, columns }, stop), replicates };
  const forms = new Map(
    [...posterior.forms].flatMap(([id, form]): [number, ExactForm][] => {
      const variable = places.get(id);
      return variable ? [[variable.index, form]] : [];
    }),
  );
  const mean = evidence.reduce((sum, each) => sum + each, 0) / evidence.length;
  const spread = Math.sqrt(
    evidence.reduce((sum, each) => sum + (each - mean) ** 2, 0) / Math.max(1, evidence.length - 1),
  );
  const exact = posterior.logEvidence !== undefined;
  return {
    variables: answersOf(sampling, draws.columns, { forms, closed: new Map(), averaged: new Set() }),
    logEvidence: posterior.logEvidence ?? mean,
    exactEvidence: exact,
    draws,
    mode: 'islands',
    route: exact ? 'regression in closed form' : 'regression around the posterior mode',
    diagnostics: exact ? {} : { evidence: { se: spread / Math.sqrt(evidence.length) } },
    learning: [
      {
        ...learnedRegression(design, drawn, exact),
        node: own.find(({ node }) => roles?.[node.id]?.role === 'regression')?.node.id ?? String(network),
        construct: 'network',
      },
    ],
  };
}

/** It holds data, or reads what was learned from them. */
export function isGenerated({ node: { table } }: Variable): boolean {
  return table.kind === 'expressions' && table.expressions.some(({ kind }) => kind === 'generated');
}

/** Nodes from which parameters are made: they follow from these as well. */
function addWorkingNodes(drawn: Map<string, Float64Array>, places: ReadonlyMap<string, Variable>) {
  const from = (
    id: string,
    values: Float64Array | undefined,
    change: (value: number, i: number) => number,
  ) => {
    if (!values || !places.has(id)) return;
    const column = sharedColumn(values.length);
    for (let i = 0; i < column.length; i++) column[i] = change(values[i], i);
    drawn.set(id, column);
  };
  from('precision_sigma', drawn.get('sigma'), (sigma) => 1 / sigma ** 2);
  for (let k = 2; drawn.has(`cut_${k}`); k++) {
    const before = drawn.get(`cut_${k - 1}`)!;
    from(`gap_${k}`, drawn.get(`cut_${k}`), (cut, i) => cut - before[i]);
  }
}

/** Whether parameters and data of the network are still those of the specification. */
function isAsBuilt(spec: GlmSpec, { known }: Sampling, places: ReadonlyMap<string, Variable>): boolean {
  const writer = networkWriter();
  glm.build(spec, writer);
  const { nodes, observations, nodeRoles } = writer.finish('');
  const same = nodes.every(({ id, configuration }) => {
    const table = places.get(id)?.node.table;
    if (!table) return false;
    const { role = '' } = nodeRoles[id];
    if (!['parameter', 'hyperparameter', 'likelihood'].includes(role)) return true;
    const [text] = configuration.table?.expressions ?? [];
    return (
      table.kind === 'expressions' &&
      JSON.stringify(table.expressions[0]) === JSON.stringify(readExpression(text, configuration.type))
    );
  });
  return (
    same &&
    observations.every(({ node, entries: [{ value }] }) => {
      const variable = places.get(node)!;
      const { states } = variable.node;
      return known[variable.index].value === (states ? states.labels.indexOf(String(value)) : Number(value));
    })
  );
}

/** The coefficients on the data's own scale and on the standardised one. */
function learnedRegression(design: Design, drawn: ReadonlyMap<string, Float64Array>, exact: boolean) {
  const { terms, standardised, standardisation, rows } = design;
  const { mean, sd } = standardisation;
  const covariates = terms.flatMap(({ kind, name }) => (kind === 'slope' ? [name] : []));
  const equations = suffixesOf(design).flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`));
  const cuts = [...drawn.keys()].filter((id) => id.startsWith('cut_'));
  const ids = [...equations, ...cuts];
  const coefficients = ids.flatMap((id, position) => {
    const term = position < equations.length ? terms[position % terms.length] : undefined;
    if (term?.kind === 'level') return [];
    const own = drawn.get(id)!;
    const turn = rawScale(design, position, ids.length);
    const other = new Float64Array(own.length);
    turn?.forEach((factor, k) => {
      const column = factor ? drawn.get(ids[k])! : undefined;
      if (column) for (let i = 0; i < other.length; i++) other[i] += factor * column[i];
    });
    const figures = figuresOf(own);
    if (turn) return [{ id, raw: figuresOf(other), standardised: figures }];
    return [
      { id, raw: figures, standardised: standardised ? figures : standardisedFigures(design, id, drawn) },
    ];
  });
  const method = exact
    ? 'conjugate regression, the residual spread summed over'
    : 'weighted draws around the posterior mode';
  return {
    model: `${design.family}, link ${design.link}`,
    rows: rows.length,
    method,
    ...(exact && { exact: 'exact: normal coefficients given the residual spread, which is summed over' }),
    summary: {
      method,
      parameters: parametersOf(design).flatMap(({ id }) => {
        const column = drawn.get(id);
        if (!column) return [];
        const { mean: average, sd: deviation, median, lo, hi } = figuresOf(column);
        return [{ id, mean: average, sd: deviation, median, q025: lo, q975: hi }];
      }),
    },
    coefficients,
    standardisation: { covariates, mean, sd },
  } satisfies Omit<LearnedNode, 'node'>;
}

/** Of a regression on the data's own scale. */
function standardisedFigures(
  design: Design,
  id: string,
  drawn: ReadonlyMap<string, Float64Array>,
): CoefficientFigures {
  const { terms, standardisation } = design;
  const [suffix = ''] = suffixesOf(design).filter((each) => each && id.endsWith(each));
  const own = drawn.get(id)!;
  const term = terms.find((each) => `${each.id}${suffix}` === id);
  if (term?.kind === 'slope')
    return figuresOf(own.map((value) => value * standardisation.sd[term.covariate!]));
  const shifted = own.slice();
  for (const { id: slope, kind, covariate } of terms) {
    const column = kind === 'slope' ? drawn.get(`${slope}${suffix}`) : undefined;
    const shift = standardisation.mean[covariate ?? 0] * (term ? 1 : -1);
    if (column) for (let i = 0; i < shifted.length; i++) shifted[i] += shift * column[i];
  }
  return figuresOf(shifted);
}

function figuresOf(values: Float64Array): CoefficientFigures {
  const sorted = values.slice().sort();
  const n = sorted.length;
  const mean = sorted.reduce((sum, each) => sum + each, 0) / n;
  const sd = Math.sqrt(sorted.reduce((sum, each) => sum + (each - mean) ** 2, 0) / n);
  const at = (share: number) => sorted[Math.min(n - 1, Math.max(0, Math.round(share * n - 0.5)))];
  return { mean, sd, median: at(0.5), lo: at(0.025), hi: at(0.975) };
}
