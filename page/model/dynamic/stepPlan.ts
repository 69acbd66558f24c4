/*
 * Builds the plan by which the engine runs a dynamic network, or the sentences that tell the user
 * why there is none yet. The network's nodes are first rewritten, then sorted by what feeds them:
 * another network, the time table or their own definition. Table rows, future values and the laws
 * from other networks are gathered next, each adding its own sentences to one shared set. A single
 * sentence holds the whole plan back, so the helpers may go on with incomplete values after
 * reporting, and the user sees all problems at once.
 */
import type { DataTable, Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import type {
  DbnStepPlan,
  StepForecast,
  StepNode,
  StepParticlePrior,
  StepTable,
} from '../../../common/routes/dynamicTypes';
import { networkById } from '../document/modelLookUps';
import { stateInCell } from '../document/stateNames';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { isStepLink } from '../links/stepLinks';
import type { NodeResultSource } from './dbnNodeResults';
import { errorsOfInputs } from './inputErrors';
import type { JointNodes } from './jointNodes';
import { firstStepLaws, perStepInputLaws } from './stepInputLaws';
import {
  listAggregatedParents,
  nameOfNode,
  type Planned,
  statesOf,
  substituteNodeVariables,
  tableStepNode,
} from './stepPlanNodes';
import { type LinkedNode, linkedStepNode, networkName, nodeOf, type PlanDraws } from './stepPlanSources';

/**
 * Either `step` is there and `problems` is empty, or the other way round. `columnFor` is given in
 * both cases.
 */
export interface PlannedStep {
  /** Null while there are problems. */
  step: DbnStepPlan | null;
  /** Sentences for the user, each once. */
  problems: string[];
  /** The ids of the nodes that some of the sentences are about. */
  concerns?: ReadonlyMap<string, string>;
  /** Node id → the column of the time table that feeds it. */
  columnFor: Map<string, string>;
}

/**
 * The plan by which the engine calculates a dynamic network. `resultOf` gives the results of the nodes that
 * feed it from other networks, `draws` their particle draws, and `joint` the nodes that need none of these.
 */
export function dbnStepPlan(
  model: Model,
  networkId: string,
  resultOf?: NodeResultSource,
  draws?: PlanDraws,
  joint?: JointNodes,
): PlannedStep {
  const found = networkById(model, networkId);
  if (!found?.nodes.length) {
    const problem = found ? 'The network has no nodes yet.' : 'The network is not in the model.';
    return { step: null, problems: [problem], columnFor: new Map() };
  }
  // Variables and calls over all parents are replaced before anything else, and the rewritten
  // nodes take the place of the old ones in `network`, so that the steps below read the same
  // expressions as the engine gets.
  const nodes = found.nodes.map((node) => listAggregatedParents(substituteNodeVariables(node), found.links));
  const network = { ...found, nodes };
  const timeTable = timeTableOf(model, network);
  const columnFor = timeTableColumns(network, timeTable);
  const feeds = feedsOf(model, network);
  // A set keeps the first place of a sentence and drops its repeats, for instance when two nodes
  // of the same name have the same fault.
  const problems = new Set<string>();
  const report = (texts: string[]) => {
    for (const text of texts) problems.add(text);
  };

  // A table without rows counts as not filled in yet, so a missing column is reported only once
  // there are rows.
  const columnMissing = (id: string) => !!timeTable?.rows.length && !columnFor.has(id);
  const planned = planNodes(network, feeds, columnMissing, (node, link) =>
    linkedStepNode(model, node, link, resultOf, draws, joint?.get(node.id)),
  );
  report([...planned.problems.keys()]);
  const table = stepTable(network, timeTable, columnFor, feeds);
  report(table.problems);
  const horizon = Math.max(0, Math.floor(network.dbn?.horizon ?? 0));
  // Steps count through the rows of the table and then on through the forecast: 2 rows and a
  // horizon of 2.9 give 4 steps. The per-step laws have to cover them all.
  const steps = table.value.rows.length + horizon;
  if (!steps) report(['Give the time table its rows (Data), or some forecast steps.']);
  const future = futureInputs(network, feeds, horizon);
  report(future.problems);
  const fedPerStep = network.nodes.filter(({ id }) => feeds.get(id) === 'perStep');
  const inputLaws = perStepInputLaws(model, network, fedPerStep, steps, resultOf);
  const initialLaws = firstStepLaws(model, network, resultOf);
  report([...inputLaws.problems, ...initialLaws.problems]);
  const inputErrors = errorsOfInputs(model, network, steps, resultOf, planned.draws);
  report(forecastProblems(network, planned.forecasts, horizon));
  report(seriesProblems(network, planned.nodes, planned.draws));
  if (problems.size) return { step: null, problems: [...problems], concerns: planned.problems, columnFor };

  // Parts with nothing in them are left out, not sent empty. dbnResultKey turns the plan into
  // text, so an added empty object would change the key of each stored result.
  const step: DbnStepPlan = {
    nodes: planned.nodes,
    table: table.value,
    horizon,
    ...whenAny('futureInputs', future.value),
    ...(network.fromSeries && { fromSeries: network.fromSeries }),
    ...(planned.forecasts.length && { forecastNodes: planned.forecasts }),
    ...whenAny('inputLaws', inputLaws.laws),
    ...whenAny('initialLaws', initialLaws.laws),
    ...(planned.draws.size && { particlePrior: particlePrior(planned.draws) }),
    ...whenAny('inputErrors', inputErrors),
  };
  return { step, problems: [], columnFor };
}

/** What the user should know of nodes whose source's law could only be approximated. */
export function approximationNotes(
  model: Model,
  networkId: string,
  plan: DbnStepPlan | null | undefined,
): string[] {
  if (!model.networks.some(({ id }) => id === networkId)) return [];
  return (plan?.nodes ?? []).flatMap(({ id, approximation }) => {
    if (!approximation) return [];
    // Takes the first link into the node for the name of the source; without a link the note goes
    // without one.
    const link = model.links?.find((each) => each.targetNetwork === networkId && each.targetNode === id);
    const source = link ? ` (from ${networkName(model, link.sourceNetwork)})` : '';
    return [`${nodeOf(model, networkId, id)?.name || id}${source}: ${approximation}.`];
  });
}

/** How other networks feed a node: step by step, or by one link for the whole run. */
type Feeds = Map<string, 'perStep' | NetworkLink>;

function feedsOf(model: Model, network: Network): Feeds {
  const incoming = (model.links ?? []).filter(({ targetNetwork }) => targetNetwork === network.id);
  // A link for step 0 only starts the node, which still needs its own definition for later steps,
  // so it does not count as a feed here.
  const feeds: Feeds = new Map(
    incoming.filter(({ step }) => step !== 0).map((link) => [link.targetNode, link]),
  );
  // These come after the links for the whole run, so that "perStep" replaces such a link when a
  // node has both.
  for (const link of incoming) if (isStepLink(link)) feeds.set(link.targetNode, 'perStep');
  // Holds for a node without links too. It then gets no law, and perStepInputLaws reports that
  // nothing feeds it.
  for (const { id, perStepLink } of network.nodes) if (perStepLink) feeds.set(id, 'perStep');
  return feeds;
}

interface PlannedNodes {
  nodes: StepNode[];
  forecasts: StepForecast[];
  /**
   * The particle draws by node id, for nodes whose source is passed on as draws. They become the
   * columns of the particle prior.
   */
  draws: Map<string, readonly number[]>;
  /** Each with the id of its node. */
  problems: Map<string, string>;
}

function planNodes(
  network: Network,
  feeds: Feeds,
  columnMissing: (id: string) => boolean,
  linkedNode: (node: Node, link: NetworkLink) => Planned<LinkedNode>,
): PlannedNodes {
  const planned: PlannedNodes = { nodes: [], forecasts: [], draws: new Map(), problems: new Map() };
  const nodeById = new Map(network.nodes.map((node) => [node.id, node]));
  // Fixed for the whole run: a static node, or one that a single link feeds. The text "perStep" is
  // no object, so nodes fed step by step count as changing.
  const isFixed = (id: string) =>
    nodeById.get(id)?.timeRole === 'static' || (nodeById.has(id) && typeof feeds.get(id) === 'object');
  for (const node of network.nodes) {
    const { id } = node;
    const report = (problem: string) => planned.problems.set(problem, id);
    const feed = feeds.get(id);
    // False when the node has no states, and spreading false adds nothing to the step node.
    const ownStates = isDiscreteNode(node) && !!node.configuration.states?.length && statesOf(node);
    // The engine needs the states only to read a table over them.
    const tabledBelow = network.links.some(
      ({ parent, child }) => parent === id && nodeById.get(child)?.configuration.table?.type !== 'Expression',
    );
    // The order of the branches is the order of precedence: a forecast is never fed, and a feed
    // from another network goes before the node's own role as an input.
    if (node.timeRole === 'forecast') {
      if (nodeById.has(node.forecastOf ?? ''))
        planned.forecasts.push({ id, of: node.forecastOf!, step: forecastStepOf(node) });
      else report(`${nameOfNode(node)} forecasts a value this network no longer has.`);
    } else if (feed === 'perStep') {
      // The states go along here even when no table below reads them, unlike for an input from the
      // time table.
      planned.nodes.push({ id, role: 'input', perStepLink: true, ...ownStates });
    } else if (feed) {
      const linked = linkedNode(node, feed);
      if ('problem' in linked) report(linked.problem);
      else planned.nodes.push(linked.value.node);
      if ('value' in linked && linked.value.draws) planned.draws.set(id, linked.value.draws);
    } else if (node.timeRole === 'input') {
      if (columnMissing(id))
        report(`${nameOfNode(node)} is set each step: give it a column in the time table.`);
      planned.nodes.push({ id, role: 'input', ...(tabledBelow && ownStates) });
    } else {
      // The node's own definition is all that is left; `isFixed` lets it be checked against
      // parents that change over time.
      const own = tableStepNode(network, node, isFixed);
      if ('problem' in own) report(own.problem);
      else planned.nodes.push(own.value);
    }
  }
  return planned;
}

function forecastStepOf({ forecastStep = 1 }: Node) {
  // Cuts 2.7 to 2 and lifts 0 and negative numbers to 1. A value that is not a number becomes 1
  // through the `||`, since Math.max alone would pass it on.
  return Math.max(1, Math.floor(forecastStep) || 1);
}

function stepTable(
  network: Network,
  timeTable: DataTable | undefined,
  columnFor: Map<string, string>,
  feeds: Feeds,
): { value: StepTable; problems: string[] } {
  // A node that another network feeds, or that is static or a forecast, ignores its column even if
  // the table has one.
  const read = network.nodes.filter(
    ({ id, timeRole }) =>
      columnFor.has(id) && timeRole !== 'static' && timeRole !== 'forecast' && !feeds.has(id),
  );
  const places = read.map(({ id }) => timeTable!.columns.indexOf(columnFor.get(id)!));
  const problems: string[] = [];
  const rows = (timeTable?.rows ?? []).map((row, r) =>
    read.map((node, i) => {
      // A row shorter than the header reads as empty cells, and an empty cell is null: nothing was
      // observed at that step.
      const cell = (row[places[i]] ?? '').trim();
      if (!cell) return null;
      // Text that names no state is handed on as it is, without a sentence for the user.
      if (isDiscreteNode(node)) return stateInCell(node, cell) ?? cell;
      // Only what Number reads as finite counts: "1.5" becomes 1.5, while "1,5" is reported
      // together with its row, counted from 1.
      if (Number.isFinite(Number(cell))) return Number(cell);
      problems.push(`Row ${r + 1}, ${nameOfNode(node)}: "${cell}" is not a number.`);
      return null;
    }),
  );
  const times = timesOf(network, timeTable);
  return {
    value: { columns: read.map(({ id }) => id), rows, ...(times.value && { times: times.value }) },
    problems: [...problems, ...times.problems],
  };
}

/** The time of each row; dates and names only label the steps. */
function timesOf(
  { dbn }: Network,
  timeTable: DataTable | undefined,
): { value?: number[]; problems: string[] } {
  const column = dbn?.timeColumn;
  if (!column || !timeTable) return { problems: [] };
  const place = timeTable.columns.indexOf(column);
  if (place < 0) return { problems: [`The time column "${column}" is not in the time table.`] };
  const cells = timeTable.rows.map((row) => String(row[place] ?? '').trim());
  // A blank must become NaN by hand, because Number('') is 0 and would pass for a time.
  const times = cells.map((cell) => (cell ? Number(cell) : Number.NaN));
  const blank = cells.findIndex((cell) => !cell);
  // Without its time the whole column would count as labels, and every gap between steps as 1.
  if (
    blank >= 0 &&
    times.some(Number.isFinite) &&
    times.every((time, i) => !cells[i] || Number.isFinite(time))
  )
    return { problems: [`Row ${blank + 1} has no time in the column "${column}".`] };
  // One cell that is no number makes the whole column labels, which is allowed and leaves the plan
  // without times.
  if (!times.length || !times.every(Number.isFinite)) return { problems: [] };
  return times.every((time, i) => i === 0 || time > times[i - 1])
    ? { value: times, problems: [] }
    : { problems: [`The time column "${column}" must increase from row to row.`] };
}

function futureInputs(network: Network, feeds: Feeds, horizon: number) {
  const value: NonNullable<DbnStepPlan['futureInputs']> = {};
  const problems: string[] = [];
  const inputs = network.nodes.filter(({ id, timeRole }) => timeRole === 'input' && !feeds.has(id));
  // Without forecast steps there is nothing to ask for, so the inputs are skipped.
  for (const node of horizon ? inputs : []) {
    const given = (entryOf(network.dbn?.futureInputs, node.id) ?? []).slice(0, horizon);
    // Values beyond the horizon are cut off, and unusable ones drop out here, so the count shows
    // whether each step has one: with a horizon of 2, ["wet", null] leaves one value and is
    // reported.
    const values = given.map((each) => futureValue(node, each)).filter((each) => each !== null);
    if (values.length === horizon) value[node.id] = values;
    else
      problems.push(
        `${nameOfNode(node)} is set each step: give its values for the ${horizon} forecast ${stepWord(horizon)}.`,
      );
  }
  return { value, problems };
}

/** A state goes as the text by which the time table names it. */
function futureValue(node: Node, value: number | string | null) {
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return null;
    // The number 2 for a node with states goes as "2", the form in which states are written.
    return isDiscreteNode(node) ? String(value) : value;
  }
  // Text is accepted only for a node with states, and only when it matches one of them exactly;
  // otherwise the null leads to the sentence in futureInputs.
  return value !== null && isDiscreteNode(node) && node.configuration.states?.includes(value) ? value : null;
}

function forecastProblems({ nodes }: Network, forecasts: StepForecast[], horizon: number) {
  // A forecast at the horizon itself still fits: step 3 needs a horizon of at least 3.
  return forecasts
    .filter(({ step }) => step > horizon)
    .map(({ id, step }) => {
      const name = nameOfNode(nodes.find((node) => node.id === id)!);
      const steps = stepWord(step);
      return `${name} is the forecast ${step} ${steps} past the data: give the network at least ${step} forecast ${steps}.`;
    });
}

function seriesProblems({ nodes }: Network, planned: StepNode[], draws: PlannedNodes['draws']) {
  const name = (id: string) => nodes.find((node) => node.id === id)?.name || id;
  return planned.flatMap(({ id, series }) =>
    (series?.parameters ?? [])
      .filter((parameter) => !draws.has(parameter))
      .map(
        (parameter) =>
          `${name(id)} continues a series whose parameter ${name(parameter)} has no draws: calculate its network on particles first.`,
      ),
  );
}

/** One row of values per draw; as many draws as every node has. */
function particlePrior(draws: PlannedNodes['draws']): StepParticlePrior {
  const columns = [...draws.values()];
  // The shortest list sets the number of rows, so that none has a hole: [5, 6, 7] and [1, 2] give
  // [[5, 1], [6, 2]]. There must be at least one list, as Math.min of nothing is Infinity; the
  // caller checks the size first.
  const count = Math.min(...columns.map(({ length }) => length));
  return {
    names: [...draws.keys()],
    draws: Array.from({ length: count }, (_, i) => columns.map((column) => column[i])),
  };
}

function stepWord(count: number) {
  return count > 1 ? 'steps' : 'step';
}

function whenAny<K extends string, V extends object>(name: K, values: V): { [key in K]?: V } {
  return Object.keys(values).length ? ({ [name]: values } as { [key in K]?: V }) : {};
}
