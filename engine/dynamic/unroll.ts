/*
 * Turns a dynamic plan into one static network in which time survives only as a suffix of node
 * ids. The plan is completed and its ids are checked first, then fixed nodes are written once,
 * changing ones step by step, and forecast nodes last, as they copy nodes of those steps. Table
 * cells take two paths: those of inputs are built into the copies as certain values, while those
 * of dynamic nodes leave their laws alone and are returned beside the network as observations.
 */
import type { Node, ParentLink } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type { DbnStepPlan, StepNode } from '../../common/routes/dynamicTypes';
import { Refusal } from '../work/refusal';
import { drawnFigures } from './drawnFigures';
import { firstSteps, nodeOfLaw, nodeWith, ordinaryNodes } from './ordinaryNodes';
import { clock, completePlan, inputCells, withInputStates } from './stepModel';

interface WrittenOut {
  subgraph: { nodes: Node[]; links: ParentLink[] };
  /** What the time table says of the copies. */
  observations: { node: string; entries: { value: number | string }[] }[];
}

/** The network written out over its steps: "x_0", "x_1" … for what changes, its own id for what is fixed. */
export function writtenOut(given: DbnStepPlan): WrittenOut {
  const plan = completePlan(given);
  // Inputs get their states before anything is written, because a text cell can only become a
  // certain state if the node has states; cells Low, High, Low give the states Low and High.
  const nodes = plan.nodes.map((node) => withInputStates(plan, node));
  const roles = new Map(nodes.map((node) => [node.id, node]));
  const changes = (id: string) => ['input', 'dynamic'].includes(roles.get(id)?.role ?? '');
  const steps = plan.table.rows.length + plan.horizon;
  const { t, dt } = clock(plan);
  checkNames(plan, nodes, steps);

  const written: Node[] = [];
  const links: ParentLink[] = [];
  const observations: WrittenOut['observations'] = [];
  for (const node of nodes) {
    if (changes(node.id)) continue;
    // A node known by its draws becomes a histogram of plain numbers, so it has no parents to
    // link.
    const part = node.fromPrior
      ? { nodes: [nodeFromDraws(plan, node)], links: [] }
      : ordinaryNodes(node, { id: node.id, read: (id) => id, first: false });
    written.push(...part.nodes);
    links.push(...part.links);
  }
  for (let step = 0; step < steps; step++) {
    for (const node of nodes.filter(({ id }) => changes(id))) {
      const id = `${node.id}_${step}`;
      if (node.role === 'input') {
        written.push(inputCopy(plan, node, id, step));
        continue;
      }
      // The names t and dt count as changing only where no node bears them; they are then replaced
      // by numbers, so no node is written for them.
      const part = ordinaryNodes(node, {
        id,
        first:
          step <
          firstSteps(node, (name) => changes(name) || (!roles.has(name) && (name === 't' || name === 'dt'))),
        read(name, lag) {
          if (name === 't' && !roles.has(name)) return t[Math.max(0, step - lag)];
          if (name === 'dt' && !roles.has(name)) return dt[Math.max(0, step - lag)];
          if (!changes(name)) return name;
          // Time, gap and inputs have a value at every step, so a read from before the start
          // settles on step 0: at step 1, a lag of 3 gives copy 0. A dynamic node has no such
          // value to fall back on.
          if (lag > step && roles.get(name)!.role === 'dynamic')
            throw new Refusal(
              `“${node.id}” reads an earlier step: give it a form for the first step that reads none.`,
            );
          return `${name}_${Math.max(0, step - lag)}`;
        },
      });
      written.push(...part.nodes);
      links.push(...part.links);
      // Forecast steps have no row, and a node without a column is looked up at -1; both give
      // undefined and add no observation.
      const cell = plan.table.rows[step]?.[plan.table.columns.indexOf(node.id)];
      if (cell !== null && cell !== undefined && cell !== '')
        observations.push({ node: id, entries: [{ value: cell }] });
    }
  }
  for (const { id, of, step } of plan.forecastNodes ?? []) {
    const source = roles.get(of);
    // Forecast steps count from 1 and copies from 0: after 3 rows, forecast step 1 of x is x_3.
    const copy = `${of}_${plan.table.rows.length + step - 1}`;
    const call = source?.states ? 'Comparative' : 'Arithmetic';
    written.push(nodeWith(source ?? {}, id, { type: 'Expression', expressions: [`${call}(${copy})`] }));
    links.push({ parent: copy, child: id });
  }
  const ids = new Set(written.map(({ id }) => id));
  return { subgraph: { nodes: written, links: links.filter(({ parent }) => ids.has(parent)) }, observations };
}

function inputCopy(plan: DbnStepPlan, node: StepNode, id: string, step: number): Node {
  const law = entryOf(plan.inputLaws, node.id)?.[step];
  if (node.perStepLink) {
    if (!law)
      throw new Refusal(
        `“${node.id}” takes its value from another network, whose result is missing at step ${step + 1}.`,
      );
    return nodeOfLaw(node, id, law);
  }
  const cell = inputCells(plan, node.id)[step];
  if (cell === null || cell === '')
    throw new Refusal(`“${node.id}” is set each step, but has no value at step ${step + 1}.`);
  if (!node.states?.length)
    return nodeWith(node, id, { type: 'Expression', expressions: [`Arithmetic(${Number(cell)})`] });
  // One row for each state, with all the weight on the one named by the cell: states Low and High
  // with the cell High give [[0], [1]].
  const probabilities = node.states.map((state) => [Number(state === String(cell))]);
  return nodeWith(node, id, { type: 'Manual', probabilities });
}

/** The law of draws, as even pieces between their percentiles. */
function nodeFromDraws({ particlePrior }: DbnStepPlan, node: StepNode): Node {
  const place = particlePrior?.names.indexOf(node.id) ?? -1;
  // A typed array sorts by number, not as text, which the percentiles below rely on.
  const values = Float64Array.from(particlePrior?.draws ?? [], (row) => row[place]).sort();
  const { mean, sd } = drawnFigures(values);
  if (!(sd > 0)) return nodeWith(node, node.id, { type: 'Expression', expressions: [`Arithmetic(${mean})`] });
  // With 101 draws there are 20 pieces, whose edges are every fifth sorted draw and whose shares
  // are 0.05 each; with 6 draws there are 5 pieces and every draw is an edge.
  const pieces = Math.min(20, values.length - 1);
  const edges = Array.from(
    { length: pieces + 1 },
    (_, i) => values[Math.round((i / pieces) * (values.length - 1))],
  );
  const shares = Array.from({ length: pieces }, () => 1 / pieces);
  return nodeWith(node, node.id, {
    type: 'Expression',
    expressions: [`Histogram(${[...edges, ...shares].join(', ')})`],
  });
}

/** Refuses names that could stand for two nodes. */
function checkNames(plan: DbnStepPlan, nodes: StepNode[], steps: number) {
  // Maps each id to be written to the id of its owner, starting with those that get no step
  // suffix.
  const taken = new Map<string, string>(
    [
      ...nodes.filter(({ role }) => role !== 'input' && role !== 'dynamic'),
      ...(plan.forecastNodes ?? []),
    ].map(({ id }) => [id, id]),
  );
  for (const { id, role } of nodes) {
    if (role !== 'input' && role !== 'dynamic') continue;
    for (let step = 0; step < steps; step++) {
      const other = taken.get(`${id}_${step}`);
      if (other !== undefined)
        throw new Refusal(
          `The network cannot be written out: “${other}” and step ${step + 1} of “${id}” would both be called ${id}_${step}. Give one of them another identifier.`,
        );
      // Recording the copies as well means that a changing id listed twice is refused at its first
      // step.
      taken.set(`${id}_${step}`, id);
    }
  }
}
