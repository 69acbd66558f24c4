import type {
  DataTable,
  Model,
  Network,
  Node,
  NodeConfiguration,
} from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { keptFor } from '../../../common/lists/keptFor';
import { dataTableOfConstruct } from '../dataTables/constructTables';
import { tablesNamedBy } from '../dataTables/tableReaders';
import { splitSpecFromTable } from '../document/constructSpecs';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { specForEngine } from '../learning/specForEngine';
import { nodesOfColumns } from '../networks/unitColumns';
import { asymmetricOf, booleanOf, tableConstantRefs } from '../tables/tableConstants';
import { isDefinedByExpressions, tableSignature } from '../tables/tableSignature';
import { type Digest, digestOf, digestOfData, digestText, joinedDigest, sumOf } from './digests';

// Every piece is kept with the object that it was made of: an edit makes new objects for little of a model.

/** What the network's own definition gives to its figures; a copy of it has the same. */
export function networkDigest(model: Model, network: Network, engine: string): Digest {
  const { digest, tables, ...has } = contentOf(network);
  const construct = model.constructs?.find((each) => each.network === network.id);
  return joinedDigest(
    digest,
    digestOf(settingsText(model, network, engine, has)),
    sumOf(tables.map((name) => countedTableDigest(model, network, name))),
    ...(construct ? [constructDigest(model, construct)] : []),
    ...(isDynamicNetwork(network) ? [timeTableDigest(network, timeTableOf(model, network))] : []),
  );
}

/** The same as long as the network itself is unchanged. */
export function contentDigest(network: Network): string {
  const content = contentOf(network);
  content.text ??= digestText(content.digest);
  return content.text;
}

interface Content {
  digest: Digest;
  /** The digest as text, once it was asked for. */
  text?: string;
  /** The names of data tables that expressions read. */
  tables: string[];
  /** Nodes that are discretised or drawn, having no states of their own. */
  simulated: boolean;
  /** Some of these are discretised as finely as the settings say. */
  followsConvergence: boolean;
  expressions: boolean;
}

const contentOf = keptFor((network: Network): Content => {
  const { nodes, links } = network;
  const dynamic = isDynamicNetwork(network);
  const pieces = nodes.map((node) => nodePiece(node, dynamic));
  const simulated = pieces.filter((piece) => piece.simulated);
  const content: Content = {
    digest: joinedDigest(
      sumOf(pieces.map(({ digest }) => digest)),
      linksDigest(links),
      ...(dynamic ? [digestOf(runText(network))] : []),
    ),
    tables: [...new Set(pieces.flatMap(({ tables }) => tables))].sort(),
    simulated: simulated.length > 0,
    followsConvergence: simulated.some((piece) => !piece.ownConvergence),
    expressions: pieces.some((piece) => piece.expressions),
  };
  return content;
});

interface Piece {
  digest: Digest;
  /** The names of data tables that its expressions read. */
  tables: string[];
  simulated: boolean;
  ownConvergence: boolean;
  expressions: boolean;
}

const ofNodes = new WeakMap<Node, Piece & { dynamic: boolean }>();

function nodePiece(node: Node, dynamic: boolean): Piece {
  let piece = ofNodes.get(node);
  if (piece?.dynamic !== dynamic) {
    const own = pieceOf(node.configuration);
    const digest = joinedDigest(digestOf(nodeText(node, dynamic)), own.digest);
    ofNodes.set(node, (piece = { ...own, digest, dynamic }));
  }
  return piece;
}

const pieceOf = keptFor((configuration: NodeConfiguration): Piece => {
  const { type, states, simulated, simulationConvergence, variables, table } = configuration;
  const drawn = !!simulated && isContinuousNode({ configuration } as Node);
  const isSimulated = drawn || !states?.length;
  const text = JSON.stringify([
    type,
    drawn ? 'simulated' : states,
    variables?.map(({ name, value }) => [name, value]),
    isSimulated && simulationConvergence,
  ]);
  const expressions = !!table && isDefinedByExpressions(table);
  const piece: Piece = {
    digest: digestOf(text + tableSignature(table) + constantsText(configuration)),
    tables: expressions ? tablesNamedBy({ configuration } as Node) : [],
    simulated: isSimulated,
    ownConvergence: !!simulationConvergence,
    expressions,
  };
  return piece;
});

/** Where constants stand in a table that a form wrote: cases that set them get another grid from it. */
function constantsText(configuration: NodeConfiguration) {
  const { table, variables } = configuration;
  if (!table || !variables?.length || !tableConstantRefs({ configuration } as Node).length) return '';
  return JSON.stringify([booleanOf(table), asymmetricOf(table)]);
}

/** The nodes of a dynamic network have tables of their own for the first step. */
function nodeText({ id, configuration, ...node }: Node, dynamic: boolean) {
  if (!dynamic) return id;
  const { initialExpressions, initialProbabilities, initialParents } = configuration.table ?? {};
  const { timeRole = 'dynamic', perStepLink, forecastOf, forecastStep } = node;
  const first = [initialExpressions, initialProbabilities, initialParents];
  return JSON.stringify([id, timeRole, perStepLink, forecastOf, forecastStep, first]);
}

function runText({ dbn: { timeColumn, horizon, futureInputs } = {}, fromSeries }: Network) {
  return JSON.stringify([timeColumn, horizon || 0, futureInputs, fromSeries]);
}

/** The order of a node's parents is that of its table's columns; the order of the nodes says nothing. */
const linksDigest = keptFor((links: Network['links']): Digest => {
  const count = new Map<string, number>();
  return sumOf(
    links.map(({ parent, child, lag = 0 }) => {
      const place = count.get(child) ?? 0;
      count.set(child, place + 1);
      return digestOf(`${parent}\0${child}\0${lag}\0${place}`);
    }),
  );
});

/** Only the settings that the network's calculation reads, with what stands for absent ones. */
function settingsText(
  { settings = {} }: Model,
  network: Network,
  engine: string,
  { simulated, followsConvergence, expressions }: Omit<Content, 'digest' | 'text' | 'tables'>,
) {
  const { calculationMode = 'auto' } = settings.particle ?? {};
  const { tolerance, iterations, splitMetric, convergence } = { ...settings, ...network.settings };
  const sampled = engine === 'particle';
  if (isDynamicNetwork(network)) return JSON.stringify([engine, calculationMode]);
  return JSON.stringify([
    engine,
    sampled && calculationMode,
    simulated && (tolerance ?? 1),
    simulated && !sampled && [iterations ?? 50, splitMetric ?? 'entropy'],
    followsConvergence && !sampled && (convergence ?? 0.01),
    expressions && (settings.sampleSizeRanked ?? 5),
  ]);
}

/** The table, and which node reads which column: their names may decide it. */
function timeTableDigest(network: Network, table: DataTable | undefined): Digest {
  const columns = [...timeTableColumns(network, table)].sort();
  return joinedDigest(tableDigest(table), digestOf(JSON.stringify(columns)));
}

/** The names of nodes decide which of its columns tell what a node is. */
function countedTableDigest(model: Model, network: Network, name: string): Digest {
  const table = tableNamed(model, name);
  const nodes = table ? nodesOfColumns(model, network, table).map((each) => each.map(({ id }) => id)) : [];
  const digest = joinedDigest(digestOf(name), tableDigest(table));
  return nodes.some(({ length }) => length) ? joinedDigest(digest, digestOf(JSON.stringify(nodes))) : digest;
}

const tableDigests = new WeakMap<DataTable, Digest>();

/** A linked file is known by what was read of it last: its rows come some time after the model. */
function tableDigest(table: DataTable | undefined): Digest {
  if (!table) return digestOf('');
  let digest = tableDigests.get(table);
  if (!digest) {
    const { link, columns, rows } = table;
    digest = digestOf(link ? `linked ${link.fingerprint?.hash}` : JSON.stringify([columns, rows]));
    tableDigests.set(table, digest);
  }
  return digest;
}

function tableNamed({ dataTables }: Model, name: string) {
  return dataTables?.find((table) => table.name === name);
}

/** By the spec: a construct changes with its name and its nodes, and large data are read once. */
const specDigests = new WeakMap<object, Digest>();

/** What is learned from a linked file may wait for it: then the file stands for its data. */
function constructDigest(model: Model, construct: LearningConstruct): Digest {
  const table = dataTableOfConstruct(model, construct);
  // Figures of a network that does not follow its data yet are none of these data.
  const { next = construct.spec } = construct;
  if (table?.link) {
    const { kind, spec } = splitSpecFromTable(model, { ...construct, spec: next });
    return joinedDigest(digestOfData([kind, learnedFrom(spec)]), tableDigest(table));
  }
  return specDigestOf({ kind: construct.kind, spec: next });
}

/** The ids of labels stand in the nodes. */
function learnedFrom(spec: LearningSpec): LearningSpec {
  const { labelIds: _, ...own } = specForEngine(spec);
  return own;
}

/** Kept with the spec: for large data, who can wait asks before the edit that puts them into the model. */
export function specDigestOf(construct: Pick<LearningConstruct, 'kind' | 'spec'>): Digest {
  let digest = specDigests.get(construct.spec);
  if (!digest) {
    digest = specDigest(construct);
    specDigests.set(construct.spec, digest);
  }
  return digest;
}

const LONG = 2000;
const longLists = new WeakMap<unknown[], Digest>();

function specDigest({ kind, spec }: Pick<LearningConstruct, 'kind' | 'spec'>): Digest {
  const others: Record<string, unknown> = {};
  const long: Digest[] = [];
  for (const [key, value] of Object.entries(learnedFrom(spec))) {
    if (Array.isArray(value) && value.length >= LONG)
      long.push(joinedDigest(digestOf(key), listDigest(value)));
    else others[key] = value;
  }
  // A file that leaves to the data table what that gives brings the members in another order.
  const digest = digestOfData([kind, others]);
  return long.length ? joinedDigest(digest, sumOf(long)) : digest;
}

function listDigest(list: unknown[]): Digest {
  let digest = longLists.get(list);
  if (!digest) longLists.set(list, (digest = digestOfData(list)));
  return digest;
}
