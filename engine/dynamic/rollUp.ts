/*
 * Turns chosen networks that repeat the same nodes step after step into one network with lagged
 * reads, a time table and redirected links. copiesOf gives each node a base name and a step;
 * rolledUp then makes each base static, an input or dynamic, and changingNode takes the last copy
 * as the general form and the first as the start. Reads are resolved through originOf, so nodes
 * that merely receive a value vanish from expressions and links. Steps count from 0 inside and
 * from 1 in whatever is handed out. What folding loses goes into notes, what it cannot express
 * into notReady.
 */
import type {
  Case,
  DbnSettings,
  Model,
  Node,
  ParentLink,
  TimeRole,
} from '../../common/document/documentTypes';
import { findingCell } from '../../common/document/readFinding';
import type { NodeTable } from '../../common/document/tableTypes';
import type { FoldedRun } from '../../common/routes/dynamicTypes';
import { renamedReads } from '../expressions/stepText';
import { type Copies, type Copy, copiesOf } from './copies';

/** Folds networks that are written out over their steps into one dynamic network. */
export function rolledUp(model: Model, networkIds: readonly string[], data: Case | undefined): FoldedRun {
  const copies = copiesOf(model, networkIds);
  const { steps, all } = copies;
  // Sets, because parentLinks runs several times for the same copy and would otherwise repeat its
  // message.
  const notes = new Set<string>();
  const notReady = new Set<string>();
  // At least one copy is needed, as taking the first of an empty list throws. Its network lends
  // the result its id, name and remaining fields.
  const [{ network: first }] = all;
  const id = `${first.id}_dynamic`;
  const tableId = `${id}_table`;

  const outside = (model.links ?? []).filter(
    ({ sourceNetwork, targetNetwork }) =>
      networkIds.includes(targetNetwork) && !networkIds.includes(sourceNetwork),
  );
  const bases = [...new Set(all.filter((copy) => !isHandedOn(copies, copy)).map(({ base }) => base))];
  const nodes: Node[] = [];
  const links: ParentLink[] = [];
  const inputs = new Map<string, string[]>();
  // Settled before the loop, since a base may read another that comes later in the list, and a
  // fixed one is read without a lag.
  const fixed = new Set(bases.filter((base) => isFixed(copies, base)));
  for (const base of bases) {
    // The order by step matters: own[0] is used as the first step and the last entry as the
    // general form.
    const own = all.filter((copy) => copy.base === base).sort((a, b) => a.step - b.step);
    const node = { ...own[0].node, id: base, name: baseName(own) };
    const values = own.map(constantOf);
    const fedSteps = outside.filter(
      (link) => copies.named(link.targetNetwork, link.targetNode)?.base === base,
    );
    // Being fixed goes before being fed, so a static node that another network feeds stays static,
    // and its link gets no step below.
    if (fixed.has(base)) {
      nodes.push({ ...node, timeRole: 'static' });
      links.push(...parentLinks(copies, own[0], fixed, notReady).map((link) => ({ ...link, child: base })));
    } else if (fedSteps.length) {
      nodes.push({ ...node, timeRole: 'input', perStepLink: true });
      if (fedSteps.length < steps)
        notReady.add(
          `${node.name} takes its value from other networks at ${fedSteps.length} of ${steps} steps only`,
        );
    } else if (own.length === steps && values.every((value) => value !== undefined)) {
      // Constants that differ by step, such as 1, 3 and 2, become a column of the time table;
      // equal ones were already caught as fixed.
      nodes.push({ ...node, timeRole: 'input' });
      inputs.set(base, values as string[]);
    } else {
      const made = changingNode(copies, own, node, fixed, notes, notReady);
      nodes.push(made.node);
      links.push(...made.links);
    }
  }

  // Runs after the loop, because it needs the finished nodes with their roles and the collected
  // inputs.
  const { columns, rows } = timeTable(copies, nodes, inputs, data, notes);
  // The number is cut only when several networks are folded: "Year 2" becomes "Year", while a
  // single network may have a number that belongs to its name. A name made of digits alone is
  // kept.
  const written = (networkIds.length > 1 ? withoutStep(first.name) : '') || first.name;
  const name = written.replace(/(.) \(unrolled\)$/, '$1');
  const dbn: DbnSettings = { tableId, timeColumn: columns[0], horizon: 0 };
  return {
    network: { ...first, id, name, kind: 'dynamic', nodes, links, dbn, unrolledFrom: undefined },
    steps,
    links: outside.map((link) => {
      // A link into the copy at index 2 is told as step 3. Where no copy is found, the link keeps
      // its node and gets no step.
      const target = copies.named(link.targetNetwork, link.targetNode);
      const base = target?.base ?? link.targetNode;
      const step = target && !fixed.has(base) ? { step: target.step + 1 } : {};
      return { ...link, targetNetwork: id, targetNode: base, ...step };
    }),
    replaces: [...networkIds],
    read: (model.links ?? []).flatMap(({ sourceNetwork, sourceNode, targetNetwork }) => {
      // Only links that leave the chosen networks count. One that leaves a received copy is told
      // as the node and step that made the value.
      if (!networkIds.includes(sourceNetwork) || networkIds.includes(targetNetwork)) return [];
      const source = originOf(copies, sourceNetwork, sourceNode);
      return source ? [{ sourceNetwork, sourceNode, node: source.base, step: source.step + 1 }] : [];
    }),
    dataTable: { id: tableId, name: `${name} over time`, columns, rows },
    notes: [...notes],
    notReady: [...notReady],
  };
}

/** It only hands an earlier step's value on to its network, and the first step has nothing like it. */
function isHandedOn({ all }: Copies, { fed, base }: Copy): boolean {
  // One copy without a feed is enough to keep the base as a node, since that copy has a law of its
  // own; changingNode then turns the fed copies into a read of the past.
  return !!fed && all.every((copy) => copy.base !== base || !!copy.fed);
}

/** Written once, or alike at every step without any chance or change of its own. */
function isFixed({ all, steps }: Copies, base: string): boolean {
  const own = all.filter((copy) => copy.base === base);
  // The id must equal the base, so a lone x_0 with base x is not taken as fixed.
  if (own.length === 1 && own[0].node.id === base && own[0].step === 0) return true;
  // Values are compared as text: 2 and 2.0 differ here and make an input rather than a fixed node.
  const [value] = own.map(constantOf);
  return own.length === steps && value !== undefined && own.every((copy) => constantOf(copy) === value);
}

/** The one value that a node has, as the time table writes it. */
function constantOf({ node: { configuration }, fed }: Copy): string | undefined {
  const { table, states = [] } = configuration;
  if (fed || !table) return undefined;
  if (table.type === 'Manual') {
    // Only a grid with one column, so without parents, can be certain. With states no and yes,
    // [[0], [1]] gives yes and [[0.5], [0.5]] gives nothing.
    const column = table.probabilities?.every((row) => row.length === 1)
      ? table.probabilities.map(([p]) => p)
      : [];
    return column.filter((p) => p > 0).length === 1 ? states[column.findIndex((p) => p > 0)] : undefined;
  }
  const [expression = ''] = table.expressions ?? [];
  // Takes a bare number, also in one more pair of brackets: Arithmetic((-2)) gives -2, but
  // Arithmetic(x + 1) gives nothing.
  return /^Arithmetic\(\s*\(?\s*(-?[\d.]+(?:e[+-]?\d+)?)\s*\)?\s*\)$/i.exec(expression)?.[1];
}

function baseName(own: Copy[]): string {
  const { node, base } = own[0];
  // A lone node, or one whose id has no step in it, keeps digits that are part of its name.
  if (own.length === 1 || node.id === base) return node.name || base;
  return withoutStep(node.name || base) || base;
}

/** "Sales 3", and "Sales [March]" as written-out nodes are called. */
function withoutStep(name: string): string {
  // Cuts one ending at most: "x_3" becomes "x", but "Sales 3 [March]" becomes "Sales 3". The
  // result can be empty, so callers need a fallback.
  return name.replace(/\s*\[[^\]]*\]$|[\s_-]*\d+$/, '');
}

/** The value that a name stands for, seen from a copy: the node and how many steps back. */
function readFrom(copies: Copies, { network, step }: Copy, id: string, fixed: ReadonlySet<string>) {
  // Read from step 3, a source made at step 1 has lag 2. A negative lag means a later step, and
  // undefined that no copy has that id.
  const source = originOf(copies, network.id, id);
  return source && { base: source.base, lag: fixed.has(source.base) ? 0 : step - source.step };
}

/** The copy whose value a node has: itself, or the one that is handed on to it. */
function originOf(copies: Copies, network: string, node: string): Copy | undefined {
  let source = copies.named(network, node);
  // Stops at a base that has an unfed copy somewhere, because that base stays a node of its own
  // and readers must name it.
  while (source?.fed && isHandedOn(copies, source))
    source = copies.named(source.fed.sourceNetwork, source.fed.sourceNode);
  return source;
}

function parentLinks(
  copies: Copies,
  copy: Copy,
  fixed: ReadonlySet<string>,
  notReady: Set<string>,
): Omit<ParentLink, 'child'>[] {
  return copy.network.links
    .filter(({ child }) => child === copy.node.id)
    .flatMap(({ parent }) => {
      // Parents without a copy are dropped. A lag of 0 is left out of the link, and a negative one
      // too, but that also makes the result not ready.
      const read = readFrom(copies, copy, parent, fixed);
      if (!read) return [];
      if (read.lag < 0) notReady.add(`${copy.node.name || copy.node.id} reads a later step`);
      return [{ parent: read.base, ...(read.lag > 0 && { lag: read.lag }) }];
    });
}

/** A copy's table in the names of the step. */
function tableOf(copies: Copies, copy: Copy, fixed: ReadonlySet<string>): NodeTable {
  const { type, expressions, partitions, probabilities } = copy.node.configuration.table ?? {};
  // At step 3, x_2 becomes Previous(x), x_1 becomes Previous(x, 2) and a fixed a stays as it is.
  // Ids that match no copy are left alone.
  const rename = (text: string) =>
    renamedReads(text, (id) => {
      const read = readFrom(copies, copy, id, fixed);
      if (!read) return id;
      return read.lag > 0 ? `Previous(${read.base}${read.lag > 1 ? `, ${read.lag}` : ''})` : read.base;
    });
  // A grid holds no names, so it stays unchanged; its parents are told by the links.
  if (type === 'Manual' || !type) return { type: 'Manual', probabilities };
  return {
    type,
    expressions: expressions?.map(rename),
    ...(type === 'Partitioned' && {
      partitions: partitions?.map((id) => readFrom(copies, copy, id, fixed)?.base ?? id),
    }),
  };
}

function changingNode(
  copies: Copies,
  own: Copy[],
  node: Node,
  fixed: ReadonlySet<string>,
  notes: Set<string>,
  notReady: Set<string>,
): { node: Node; links: ParentLink[] } {
  const role: { timeRole: TimeRole } = { timeRole: 'dynamic' };
  const last = own[own.length - 1];
  const [first] = own;
  if (own.length < copies.steps)
    notes.add(
      `${node.name} stands at ${own.length} of ${copies.steps} steps; the dynamic network has it at all.`,
    );
  // Some copy is unfed, or the base would have been left out as handed on.
  if (last.fed) {
    // The value of an earlier step under a name of its own, which the first step gives a law.
    const source = copies.named(last.fed.sourceNetwork, last.fed.sourceNode)!;
    const lag = last.step - source.step;
    const earlier = `Previous(${source.base}${lag > 1 ? `, ${lag}` : ''})`;
    if (last.fed.type && !last.fed.type.startsWith('Marginal'))
      notReady.add(`${node.name} takes one figure of the step before, not its value`);
    const form = tableOf(copies, first, fixed);
    const named = !!node.configuration.states?.length && !node.configuration.simulated;
    if (named && form.probabilities && !form.expressions) {
      // Ones on the diagonal pass each state on unchanged: two states give [[1, 0], [0, 1]]. The
      // first step's grid becomes the start.
      const count = form.probabilities.length;
      const same = Array.from({ length: count }, (_, a) =>
        Array.from({ length: count }, (__, b) => Number(a === b)),
      );
      const table: NodeTable = {
        type: 'Manual',
        probabilities: same,
        initialProbabilities: form.probabilities,
      };
      return {
        node: { ...node, ...role, configuration: { ...node.configuration, input: false, table } },
        links: [{ parent: source.base, child: node.id, lag }],
      };
    }
    const table: NodeTable = {
      type: 'Expression',
      expressions: [`${named ? 'Comparative' : 'Arithmetic'}(${earlier})`],
      initialExpressions: form.expressions,
    };
    return {
      node: { ...node, ...role, configuration: { ...node.configuration, input: false, table } },
      links: [{ parent: source.base, child: node.id, lag }],
    };
  }

  const table = tableOf(copies, last, fixed);
  const links = parentLinks(copies, last, fixed, notReady);
  const furthest = Math.max(0, ...links.map(({ lag = 0 }) => lag));
  // Renaming makes copies comparable: x_2 reading x_1 and x_3 reading x_2 both turn into
  // Previous(x).
  const text = (copy: Copy) =>
    JSON.stringify([tableOf(copies, copy, fixed), parentLinks(copies, copy, fixed, notReady)]);
  // Steps that cannot reach back far enough are not compared. With a furthest lag of 2 the
  // comparison starts at index 2, and index 0 is skipped in any case.
  const other = own.find((copy) => copy.step >= Math.max(1, furthest) && text(copy) !== text(last));
  if (other)
    notes.add(
      `${node.name} at step ${other.step + 1} differs from the last step, whose form is taken for all.`,
    );
  if (furthest > 1)
    notes.add(
      `${node.name} looks ${furthest} steps back; steps 1 to ${furthest} have the form of the first.`,
    );
  // A first step of the same form needs no start of its own.
  const start = text(first) === text(last) ? {} : firstForm(copies, first, fixed, table, node, notReady);
  return {
    node: { ...node, ...role, configuration: { ...last.node.configuration, table: { ...table, ...start } } },
    links: links.map((link) => ({ ...link, child: node.id })),
  };
}

/** The first step's own form beside that of the later ones. */
function firstForm(
  copies: Copies,
  first: Copy,
  fixed: ReadonlySet<string>,
  later: NodeTable,
  node: Node,
  notReady: Set<string>,
): Partial<NodeTable> {
  const form = tableOf(copies, first, fixed);
  const grid = (table: NodeTable) => table.type === 'Manual';
  // A start is stored in the same kind as the later form, so a grid beside expressions blocks the
  // fold instead of being converted.
  if (grid(form) !== grid(later)) {
    notReady.add(`${node.name} has a table at the first step and expressions later, or the other way round`);
    return {};
  }
  if (!grid(form)) return { initialExpressions: form.expressions };
  const parents = parentLinks(copies, first, fixed, notReady).map(({ parent }) => parent);
  // The columns of the first grid follow its own parents, which may differ from the later ones, so
  // they are listed with it.
  return { initialProbabilities: form.probabilities, initialParents: parents };
}

/** A row for each step: its number, the inputs, and what the case found. */
function timeTable(
  copies: Copies,
  nodes: Node[],
  inputs: ReadonlyMap<string, string[]>,
  data: Case | undefined,
  notes: Set<string>,
) {
  // The columns are copied, so a finding written into a cell below leaves the collected inputs as
  // they were.
  const cells = new Map([...inputs].map(([base, values]) => [base, [...values]]));
  for (const observation of data?.observations ?? []) {
    const { network, node, constantName } = observation;
    // Without a network, the first copy with that id is taken.
    const copy = copies.all.find(
      (each) => each.node.id === node && (!network || each.network.id === network),
    );
    const base = copy && nodes.find(({ id }) => id === copy.base);
    if (!copy || !base) continue;
    const place = `${base.name} at step ${copy.step + 1}`;
    const cell = findingCell(base, observation);
    if (constantName) notes.add(`${place}: the case sets a constant, which the time table cannot hold.`);
    else if (cell === undefined) notes.add(`${place}: its finding is not a single value and is left out.`);
    else if (base.timeRole === 'static')
      notes.add(`${base.name} is fixed for the run: its finding is left out.`);
    else {
      // A first finding opens a column that is empty at the other steps. For an input the column
      // exists already, and the finding replaces the constant of that step.
      const column = cells.get(base.id) ?? Array<string>(copies.steps).fill('');
      column[copy.step] = cell;
      cells.set(base.id, column);
    }
  }
  // Avoids a clash with a node's id or name; one of the three words has to be free.
  const step = ['step', 'time', 'row'].find(
    (name) => !nodes.some((node) => [node.id, node.name].includes(name)),
  )!;
  const columns = [step, ...cells.keys()];
  const rows = Array.from({ length: copies.steps }, (_, row) => [
    String(row + 1),
    ...[...cells.values()].map((column) => column[row]),
  ]);
  return { columns, rows };
}
