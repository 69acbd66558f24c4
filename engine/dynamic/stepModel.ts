import type { Model, Node, ParentLink } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type { NodeTable } from '../../common/document/tableTypes';
import type { DbnStepPlan, StepLaw, StepNode } from '../../common/routes/dynamicTypes';
import { calculationGroup } from '../document/calculationGroup';
import { records } from '../document/foreignRecords';
import type { CaseSetting, Finding, NodeStates, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { readModel } from '../document/readModel';
import { stateNamed, statesOf } from '../document/states';
import { readsOf } from '../expressions/stepText';
import { stepsAhead } from '../learning/series/stepsAhead';
import { type Sampling, samplingOf } from '../particles/sampling';
import { Refusal } from '../work/refusal';
import { checkLaws } from './checkLaws';
import { withKnownWrittenOut } from './knownNodes';
import { firstSteps, lawText, nodeWith, ordinaryNodes, readTexts } from './ordinaryNodes';

/**
 * A dynamic network ready to be calculated. One step is an ordinary group of variables, its slice: the step's nodes,
 * copies of what they read from earlier steps, and what is known of the step.
 */
export interface StepModel {
  plan: DbnStepPlan;
  /** Table rows and forecast steps together. */
  steps: number;
  /** Steps of the table. */
  rows: number;
  /** Nodes that change from step to step, inputs with a law of their own among them. */
  changing: ChangingNode[];
  /** The slice of a step: the first steps have their own. */
  sliceAt(step: number): Slice;
  slices: Slice[];
}

export interface ChangingNode {
  id: string;
  states?: NodeStates;
  /** It has no states, and takes only whole numbers. */
  whole: boolean;
  /** How many steps back others read it. */
  lag: number;
  /** By step: a position for a node with states; NaN where nothing was observed. */
  observed: Float64Array;
  /** An input with states, fed by another network: the probabilities of each step. */
  shares?: Float64Array[];
}

export interface Slice {
  sampling: Sampling;
  variables: readonly Variable[];
  /** Parents first. */
  changing: { variable: Variable; node: number }[];
  earlier: { variable: Variable; node: number; lag: number }[];
  /** The same for the whole run, parents first. */
  fixed: Variable[];
  /** Known at every step; a position for one with states. */
  given: GivenSeries[];
}

interface GivenSeries {
  variable: Variable;
  values: Float64Array;
  /** The values differ from point to point: the name of each step's among those of the points. */
  names?: string[];
}

/** A per-step input whose values come with the points, as those of fixed nodes do. */
function comesWithPoints({ perStepLink, fromPrior }: StepNode): boolean {
  return perStepLink === true && fromPrior === true;
}

/** What the value of such an input at a step is called. */
export function stepValueName(id: string, step: number): string {
  return `${id} ${step}`;
}

export function stepModel(given: DbnStepPlan): StepModel {
  const plan = completePlan(given);
  checkLaws(plan.nodes);
  const rows = plan.table.rows.length;
  const steps = rows + plan.horizon;
  if (!steps)
    throw new Refusal('The dynamic network has no steps: give the time table rows, or some forecast steps.');
  const parts = partsOf(plan, steps);
  // The first step always stands apart: it alone brings in the nodes that are fixed for the run.
  const last = Math.max(...parts.dynamic.map((node) => parts.firstSteps(node)), ...parts.lags.values(), 1);
  const count = Math.min(last + 1, steps);
  const slices: Slice[] = [];
  const changing = changingNodes(plan, parts, steps);
  for (let step = 0; step < count; step++) slices.push(sliceOf(parts, changing, step));
  return {
    plan,
    steps,
    rows,
    changing,
    slices,
    sliceAt: (step) => slices[Math.min(step, count - 1)],
  };
}

/**
 * What a step and those after it read of earlier ones, always in the same order: `shift` 1 as a step finds it, 0 as the
 * step before leaves it.
 */
export function earlierValues(slice: Slice, changing: ChangingNode[], shift: 0 | 1): number[] {
  return changing.flatMap(({ lag: furthest }, node) => {
    const copies = slice.earlier.filter((copy) => copy.node === node);
    const own = slice.changing.find((each) => each.node === node)!.variable.index;
    const at = (lag: number) => (lag ? copies.find((copy) => copy.lag === lag)?.variable.index : own);
    return Array.from({ length: furthest }, (_, i) => at(i + shift)).filter((each) => each !== undefined);
  });
}

/** Every list that the plan may lack. */
export function completePlan(plan: DbnStepPlan): DbnStepPlan {
  const nodes = records(plan?.nodes).map((node) => ({ ...node, role: node.role ?? 'dynamic' }));
  if (!nodes.length) throw new Refusal('The dynamic network has no nodes.');
  const { columns = [], rows = [], times } = plan.table ?? {};
  if (!Array.isArray(columns) || !Array.isArray(rows) || !rows.every(Array.isArray))
    throw new Refusal('The time table must have a list of columns and a list for each row.');
  const laws = plan.initialLaws ?? {};
  return {
    ...plan,
    nodes: nodes.map((node) => {
      const law = Object.hasOwn(laws, node.id) ? laws[node.id] : undefined;
      return law ? { ...node, initial: lawText(law), initialExpressions: undefined } : node;
    }),
    table: { columns, rows, ...(times?.length === rows.length && times.length && { times }) },
    horizon: stepsAhead(plan.horizon),
  };
}

/** The time of each step and the gap before it; steps past the table go on by the last gap. */
export function clock({ table: { times, rows }, horizon }: DbnStepPlan): {
  t: Float64Array;
  dt: Float64Array;
} {
  const steps = rows.length + horizon;
  const gap = (step: number) => (times && times.length > 1 ? times[step] - times[step - 1] : 1);
  const dt = Float64Array.from({ length: steps }, (_, step) =>
    gap(Math.min(Math.max(step, 1), Math.max(1, (times?.length ?? 2) - 1))),
  );
  const t = new Float64Array(steps);
  for (let step = 0; step < steps; step++) {
    t[step] = times && step < times.length ? times[step] : step ? t[step - 1] + dt[step] : 1;
  }
  return { t, dt };
}

/** The text or number of an input at each step; null where it has none. */
export function inputCells(
  { table, horizon, futureInputs }: DbnStepPlan,
  id: string,
): (number | string | null)[] {
  const column = table.columns.indexOf(id);
  const future = entryOf(futureInputs, id) ?? [];
  return [
    ...table.rows.map((row) => (column < 0 ? null : (row[column] ?? null))),
    ...Array.from({ length: horizon }, (_, i) => future[i] ?? null),
  ];
}

/** The inputs' states where the plan leaves them out: what the table names, in that order. */
export function withInputStates(plan: DbnStepPlan, node: StepNode): StepNode {
  if (node.role !== 'input' || node.perStepLink || node.states) return node;
  const cells = inputCells(plan, node.id);
  const named = [...new Set(cells.filter((cell) => typeof cell === 'string'))];
  if (named.length && named.every((cell) => TRUTHS.includes(cell)))
    return { ...node, states: TRUTHS, nodeType: 'Boolean' };
  return named.length ? { ...node, states: named, nodeType: 'Labelled' } : node;
}

const TRUTHS = ['False', 'True'];

interface Parts {
  plan: DbnStepPlan;
  nodes: StepNode[];
  /** Nodes with a law at each step. */
  dynamic: StepNode[];
  /** Known series by name. */
  series: Map<string, { states?: StepNode; values: Float64Array; withPoints?: boolean }>;
  /** How many steps back each node is read. */
  lags: Map<string, number>;
  /** Where the slices' own names cannot be mistaken for those of nodes. */
  mark: string;
  /** At how many steps the node has its first form. */
  firstSteps(node: StepNode): number;
}

function partsOf(plan: DbnStepPlan, steps: number): Parts {
  const nodes = withKnownWrittenOut(plan).map((node) => withInputStates(plan, node));
  let mark = '__';
  while (nodes.some(({ id }) => id.includes(mark))) mark += '_';
  const lags = new Map<string, number>();
  const roles = new Map(nodes.map(({ id, role }) => [id, role]));
  const changes = (id: string) =>
    roles.get(id) === 'dynamic' || roles.get(id) === 'input' || id === 't' || id === 'dt';
  const dynamic = nodes.filter(
    (node) => node.role === 'dynamic' || (node.perStepLink && !comesWithPoints(node)),
  );
  for (const node of dynamic) {
    for (const { id, lag } of readsOf(readTexts(node))) {
      if (changes(id)) lags.set(id, Math.max(lags.get(id) ?? 0, lag));
    }
  }
  checkInputStates(plan, dynamic);
  const read = new Set(
    dynamic.flatMap((node) => {
      const { initial, initialExpressions = [], initialParents = [] } = node;
      const first = [
        ...initialExpressions,
        ...initialParents,
        ...(typeof initial === 'string' ? [initial] : []),
      ];
      return readsOf([...readTexts(node), ...first]).map(({ id }) => id);
    }),
  );
  const series: Parts['series'] = new Map();
  const { t, dt } = clock(plan);
  if (!roles.has('t')) series.set('t', { values: t });
  if (!roles.has('dt')) series.set('dt', { values: dt });
  for (const node of nodes) {
    if (node.role !== 'input') continue;
    if (comesWithPoints(node)) {
      series.set(node.id, { states: node.states && node, values: new Float64Array(steps), withPoints: true });
    } else if (node.perStepLink) {
      for (const [i, values] of lawSeries(plan, node, steps).entries())
        series.set(`${node.id}${mark}p${i}`, { values });
    } else if (read.has(node.id))
      series.set(node.id, { states: node.states && node, values: inputSeries(plan, node) });
  }
  return {
    plan,
    nodes,
    dynamic,
    series,
    lags,
    mark,
    firstSteps: (node) => firstSteps(node, changes),
  };
}

/** A table counts its parents' states in their order, which only the request can tell. */
function checkInputStates(plan: DbnStepPlan, dynamic: StepNode[]) {
  const unnamed = plan.nodes.flatMap((node) => {
    const known = withInputStates(plan, node);
    return known === node || known.states === TRUTHS ? [] : [node.id];
  });
  for (const { id, parents = [], partitions = [], initialParents = [] } of dynamic) {
    const read = readsOf([...parents, ...partitions, ...initialParents]).find((each) =>
      unnamed.includes(each.id),
    );
    if (read)
      throw new Refusal(
        `The table of “${id}” cannot be read: the request does not say which states “${read.id}” has.`,
      );
  }
}

function inputSeries(plan: DbnStepPlan, node: StepNode): Float64Array {
  const values = inputCells(plan, node.id).map((cell) => cellValue(node, cell));
  const missing = values.findIndex(Number.isNaN);
  if (missing >= 0)
    throw new Refusal(
      `“${node.id}” is set each step, but has no value that can be read at step ${missing + 1}.`,
    );
  return Float64Array.from(values);
}

/** A number, or the position of a state; NaN for neither. */
function cellValue(node: Pick<StepNode, 'states' | 'nodeType'>, cell: number | string | null): number {
  if (cell === null || cell === '') return Number.NaN;
  if (!node.states?.length) return Number(cell);
  const type = node.nodeType ?? 'Labelled';
  const state = stateNamed({ type, states: statesOfNode(node) }, String(cell));
  return state < 0 ? Number.NaN : state;
}

function statesOfNode(node: Pick<StepNode, 'states' | 'nodeType'>): NodeStates | undefined {
  const states = statesOf(nodeWith(node, '', {}));
  if (typeof states === 'string') throw new Refusal(`The states of a node cannot be read: ${states}.`);
  return states;
}

function lawsOf({ inputLaws }: DbnStepPlan, { id }: StepNode, steps: number): StepLaw[] {
  const laws = entryOf(inputLaws, id) ?? [];
  if (laws.length >= steps) return laws;
  throw new Refusal(
    `“${id}” takes its value from another network, whose result is missing at step ${laws.length + 1}.`,
  );
}

/** The numbers of the laws of an input, each as a series. */
function lawSeries(plan: DbnStepPlan, node: StepNode, steps: number): Float64Array[] {
  const laws = lawsOf(plan, node, steps);
  const numbers = laws.map((law) => {
    if ('probabilities' in law) return [];
    if ('bins' in law) return [...law.bins.edges, ...law.bins.probs];
    const [mean, variance, ...rest] = law.params;
    // A known value is a normal law without any width to speak of.
    const least = 1e-18 * Math.max(1, mean ** 2);
    return law.family === 'Normal'
      ? [mean, Math.max(variance, least)]
      : [mean, variance, ...rest].filter((x) => x !== undefined);
  });
  if (numbers.some(({ length }) => length !== numbers[0].length))
    throw new Refusal(
      `The laws that “${node.id}” takes from another network differ in kind from step to step.`,
    );
  return numbers[0].map((_, i) => Float64Array.from(numbers, (row) => row[i]));
}

/** The expression of an input whose law differs by step, its numbers read by name. */
function lawByName({ plan, mark }: Parts, { id }: StepNode): string {
  const [law] = plan.inputLaws![id];
  if ('probabilities' in law) return '';
  const count = 'bins' in law ? law.bins.edges.length + law.bins.probs.length : law.params.length;
  const names = Array.from({ length: count }, (_, i) => `${id}${mark}p${i}`);
  return `${'bins' in law ? 'Histogram' : law.family}(${names.join(', ')})`;
}

function changingNodes(plan: DbnStepPlan, { dynamic, lags }: Parts, steps: number): ChangingNode[] {
  return dynamic.map((node) => {
    const { id } = node;
    const column = plan.table.columns.indexOf(id);
    const observed = new Float64Array(steps).fill(Number.NaN);
    plan.table.rows.forEach((row, step) => {
      const cell = column < 0 ? null : (row[column] ?? null);
      if (cell === null || cell === '') return;
      observed[step] = cellValue(node, cell);
      if (Number.isNaN(observed[step])) {
        const wanted = node.states?.length ? 'one of its states' : 'a number';
        throw new Refusal(`Row ${step + 1} of the time table: “${id}” takes ${wanted}, not “${cell}”.`);
      }
    });
    const fed = node.perStepLink && node.states?.length;
    const shares = fed
      ? lawsOf(plan, node, steps).map((law) =>
          Float64Array.from('probabilities' in law ? law.probabilities : []),
        )
      : undefined;
    const states = statesOfNode(node);
    const whole = !states && node.nodeType === 'IntegerInterval';
    return { id, states, whole, lag: lags.get(id) ?? 0, observed, ...(shares && { shares }) };
  });
}

/** The nodes of one of the first steps, or of all later ones. */
function sliceOf(parts: Parts, changing: ChangingNode[], step: number): Slice {
  const { nodes, dynamic, series, lags, mark } = parts;
  const written: Node[] = [];
  const links: ParentLink[] = [];
  const places = new Map(changing.map(({ id }, place) => [id, place]));
  const copyName = (id: string, lag: number) => (lag ? `${id}${mark}${lag}` : id);
  const earlier = new Map<string, { node: number; lag: number }>();
  const given = new Map<string, Omit<GivenSeries, 'variable'>>();

  for (const [id, { values, states, withPoints }] of series) {
    for (let lag = 0; lag <= (lags.get(id) ?? 0); lag++) {
      const name = copyName(id, lag);
      const earlier = Array.from(values, (_, at) => Math.max(0, at - lag));
      written.push(nodeWith(states ?? {}, name, uniformTable(states ?? {})));
      given.set(name, {
        values: Float64Array.from(earlier, (at) => values[at]),
        ...(withPoints && { names: earlier.map((at) => stepValueName(id, at)) }),
      });
    }
  }
  for (const [place, { id, lag: furthest }] of changing.entries()) {
    const node = dynamic[place];
    for (let lag = 1; lag <= Math.min(furthest, step); lag++) {
      written.push(nodeWith(node, copyName(id, lag), uniformTable(node)));
      earlier.set(copyName(id, lag), { node: place, lag });
    }
  }
  const fixedNames = new Set<string>();
  for (const node of nodes) {
    const { id, role, perStepLink, fromPrior } = node;
    if ((role === 'input' && !perStepLink) || comesWithPoints(node)) continue;
    if (perStepLink) {
      const expression = lawByName(parts, node);
      const law = ordinaryNodes(
        expression ? { ...node, expression } : { ...node, probabilities: evenGrid(node) },
        {
          id,
          read: (name) => name,
          first: false,
        },
      );
      written.push(...law.nodes);
      links.push(...law.links);
      continue;
    }
    if (fromPrior) {
      written.push(nodeWith(node, id, uniformTable(node)));
      fixedNames.add(id);
      continue;
    }
    const first = role === 'dynamic' && step < parts.firstSteps(node);
    const part = ordinaryNodes(node, {
      id,
      first,
      read(name, lag) {
        const place = places.get(name);
        if (!lag || (place === undefined && !series.has(name))) return name;
        if (place === undefined || lag <= step) return copyName(name, lag);
        if (dynamic[place].perStepLink) return copyName(name, step);
        throw new Refusal(
          `“${id}” reads an earlier step: give it a form for the first step that reads none.`,
        );
      },
    });
    written.push(...part.nodes);
    links.push(...part.links);
    if (role !== 'dynamic') for (const each of part.nodes) fixedNames.add(each.id);
  }

  const { group, variables, setting } = readSlice(
    written,
    links,
    (id) => fixedNames.has(id) || given.has(id),
  );
  const named = (id: string) => variables.find(({ node }) => node.id === id)!;
  return {
    sampling: samplingOf({ group, setting, feeds: new Map() }),
    variables,
    changing: variables.flatMap((variable) => {
      const node = places.get(variable.node.id);
      return node === undefined ? [] : [{ variable, node }];
    }),
    earlier: [...earlier].map(([id, copy]) => ({ variable: named(id), ...copy })),
    fixed: variables.filter(({ node }) => fixedNames.has(node.id)),
    given: [...given].map(([id, known]) => ({ variable: named(id), ...known })),
  };
}

/** A table for nodes whose values come from elsewhere. */
function uniformTable(node: Partial<StepNode>): NodeTable {
  return node.states?.length
    ? { type: 'Manual', probabilities: evenGrid(node) }
    : { type: 'Expression', expressions: ['Arithmetic(0)'] };
}

function evenGrid({ states = [] }: Partial<StepNode>) {
  return states.map(() => [1 / states.length]);
}

/** `isKnown`: nodes with one value throughout a calculation, which ties no others together. */
function readSlice(nodes: Node[], links: ParentLink[], isKnown: (id: string) => boolean = () => false) {
  const document = { id: 'step', networks: [{ id: 'step', name: 'step', nodes, links }] } as unknown as Model;
  const model = readModel(document, true);
  const group = calculationGroup(model, model.groups[0]);
  const findings = new Map<string, Finding>(
    model.networks[0].nodes
      .filter(({ id }) => isKnown(id))
      .map((node) => [
        nodeKey(node),
        node.states ? { kind: 'state', state: 0 } : { kind: 'value', value: 0 },
      ]),
  );
  const setting: CaseSetting = { id: '', findings, interventions: new Map(), constants: new Map() };
  return { group, variables: group.variables, setting };
}
