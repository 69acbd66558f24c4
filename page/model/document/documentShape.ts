/*
 * Checks a document against a tree of shapes and repairs it in place, so that it can be used as a
 * Model. asModelDocument first turns away a document without networks or with too much nesting,
 * then runs the shape `model`, which calls the shapes of its members down to single values. A
 * shape gives back nothing or the first misfit it can't settle. On the way up lists and records
 * put their index or key before its path, until a record drops or replaces the member, or the
 * misfit reaches the top and becomes the error. The shapes are constants built from one another on
 * loading, so a shape must stand below those it is built from.
 */
import type { Model } from '../../../common/document/documentTypes';

/*
 * What a document from outside must look like so that the page can work with it: lists are lists, records are
 * records, ids are texts. Plain figures and texts are not judged; who reads them takes any.
 */

/** Where a value doesn't fit, and what should stand there. */
interface Misfit {
  /**
   * From the outermost key to the innermost. A shape that judges its own value starts with an
   * empty path, and the holders around it put their keys in front.
   */
  path: (string | number)[];
  /**
   * Completes the sentence "... should be ...", so it needs its article: "a list", "a text".
   */
  wanted: string;
}

/** Looks at a value, and may put right what it holds. */
type Shape = (value: unknown) => Misfit | undefined;

/** What becomes of a member that is missing or doesn't fit. A plain shape stands for a member that is dropped then. */
interface Member {
  /**
   * Without any of the flags below, a missing member is fine and one that doesn't fit is deleted.
   */
  shape: Shape;
  /** The document is refused without it. */
  needed?: true;
  /** Stands in for a missing one. */
  empty?: () => unknown;
  /** It also stands in for one that doesn't fit. */
  replaces?: true;
}

/** Deeper documents can be read, but not be written again. */
const DEEPEST = 400;

/** Puts the document into shape, in place. Throws a sentence for the user where that can't be done. */
export function asModelDocument(document: unknown): Model {
  if (!isPlainRecord(document) || !Array.isArray(document.networks))
    throw new Error('Not a valid model: no "networks" array found.');
  // The root counts as the first level: 400 levels pass, a 401st is refused.
  if (isDeeperThan(document, DEEPEST)) throw new Error('Not a valid model: it is nested too deeply.');
  // Repairs happen during this walk, so a document that is refused in the end may already be
  // changed in part.
  const misfit = model(document);
  // A first network without an id gives: "networks[0].id" should be a text.
  if (misfit) throw new Error(`Not a valid model: "${placeText(misfit.path)}" should be ${misfit.wanted}.`);
  return document as unknown as Model;
}

const text = shape('a text', (value) => typeof value === 'string');
const number = shape('a number', (value) => typeof value === 'number');
const anyRecord = shape('a record', isPlainRecord);
const anyList = shape('a list', Array.isArray);
/** Labels and formulas: other programs write a number among them as one, and none as nothing. */
const texts: Shape = (value) => {
  // The items are converted before the list is judged, since a number left in it would be a misfit
  // and, under `kept`, refuse the document. [1, null, 'b'] becomes ['1', '', 'b']; a record in the
  // list stays and is a misfit.
  if (Array.isArray(value))
    value.forEach((item, i) => {
      if (item === null || typeof item === 'number' || typeof item === 'boolean')
        value[i] = String(item ?? '');
    });
  return listOf(text)(value);
};

/** Farther out, a canvas can no longer tell one place from the next. */
const FARTHEST = 1e6;
/**
 * The comparison also fails for NaN and the infinities. What a misfit costs depends on the holder:
 * an annotation is put at 40, 40, a node loses its graph position, and a savedLayout goes as a
 * whole for one bad place.
 */
const coordinate = shape(
  'a number of pixels',
  (value) => typeof value === 'number' && Math.abs(value) <= FARTHEST,
);
/** Its place on a canvas. */
const position = record({ x: needed(coordinate), y: needed(coordinate) });
const viewport = record({ x: needed(number), y: needed(number), zoom: needed(number) });
const annotation = record({
  id: needed(text),
  position: replaced(position, () => ({ x: 40, y: 40 })),
  text,
  image: text,
});

/** Other programs write a state or a single value that is a number as one. */
const resultValue: Shape = (value) => {
  // Must come before the check below, which takes only a text as label.
  if (isPlainRecord(value) && typeof value.label === 'number') value.label = String(value.label);
  return record({ label: needed(text) })(value);
};
/** A list with an entry for each step. One that doesn't fit makes the whole answer useless. */
const steps = (entry: Shape) => kept(listOf((value) => (value === null ? undefined : entry(value))));
/**
 * The members built with `steps` are kept ones, so a bad entry is not dropped here but passed up
 * through `nodes` and `result`. The network holds dbnResult as a plain shape, and there the whole
 * answer is deleted while the document stays valid. In dbnCaseResults one bad answer takes those
 * of the other cases with it.
 */
const dbnNodeSeries = record({
  states: kept(texts),
  probabilities: steps(anyList),
  mean: steps(number),
  sd: steps(number),
  bands: steps(anyList),
  density: steps(anyList),
  cumulative: steps(record({ places: needed(anyList), shares: needed(anyList) })),
  values: steps(listOf(resultValue)),
  results: steps(anyRecord),
});
const dbnAnswer = record({
  result: needed(record({ nodes: kept(mapOf(dbnNodeSeries)), warnings: anyList })),
});

const outcome = record({ kind: needed(text), probs: listOf(number) });
const frameParents = listOf(record({ id: needed(text), states: needed(listOf(text)) }));
/**
 * The kept members hold what a user would miss: a row of probabilities that is no list refuses the
 * document. The plain ones go alone, so a bad cellRefs leaves the grid as it is. The members stand
 * apart from `table` because a former type holds such a table too, whose own formerTypes are not
 * looked at.
 */
const tableMembers: Record<string, Shape | Member> = {
  probabilities: kept(listOf(anyList)),
  expressions: kept(texts),
  partitions: kept(texts),
  initialExpressions: kept(texts),
  initialProbabilities: kept(listOf(anyList)),
  initialParents: kept(listOf(text)),
  authored: anyList,
  cellRefs: mapOf(text),
  typed: listOf(anyList),
  unfilled: listOf(number),
  expressionStash: text,
  partitionStash: record({ partitions: needed(texts), expressions: needed(texts) }),
  manualStash: record({
    probabilities: needed(listOf(anyList)),
    cellRefs: mapOf(text),
    typed: listOf(anyList),
    unfilled: listOf(number),
    states: listOf(text),
    parents: frameParents,
  }),
  boolean: record({ fn: needed(text), parentIds: needed(listOf(text)), probs: anyRecord }),
  asymmetric: record({
    fragments: needed(listOf(record({ id: needed(text), probs: needed(listOf(number)) }))),
    rules: needed(
      listOf(record({ conditions: needed(listOf(record({ parentId: needed(text), state: needed(text) }))) })),
    ),
  }),
  rules: record({
    rules: needed(
      listOf(record({ condition: anyRecord, conds: listOf(anyRecord), outcome: needed(outcome) })),
    ),
    otherwise: needed(outcome),
  }),
  elicitation: kept(
    record({
      model: filled(anyRecord, () => ({})),
      parents: filled(listOf(anyRecord)),
      interactions: filled(listOf(anyList)),
      constraints: filled(listOf(anyRecord)),
      answers: filled(listOf(record({ id: needed(text), config: filled(anyRecord, () => ({})) }))),
      outdated: listOf(record({ id: needed(text), config: filled(anyRecord, () => ({})) })),
      newStates: listOf(text),
      former: record({
        states: needed(listOf(text)),
        parents: needed(frameParents),
        table: needed(record({ partitions: texts, expressions: texts, probabilities: listOf(anyList) })),
      }),
    }),
  ),
};
/**
 * All is needed in here, yet nothing of it can refuse a document: `table` holds formerTypes as a
 * plain member, so one misfit drops the whole map.
 */
const formerType = record({
  frame: needed(record({ states: needed(listOf(text)), parents: needed(frameParents) })),
  parentTypes: needed(listOf(text)),
  table: needed(record(tableMembers)),
});
const table = record({ ...tableMembers, formerTypes: mapOf(formerType) });

const node = record({
  id: needed(text),
  configuration: needed(
    record({
      type: needed(text),
      states: kept(texts),
      variables: kept(listOf(record({ name: needed(text) }))),
      table: kept(table),
    }),
  ),
  graphics: record({ graph: record({ position }), appearance: record({ backgroundColor: text }) }),
  chart: record({ interval: anyList, domain: anyList, cases: listOf(text), percentiles: listOf(number) }),
  entryBounds: anyRecord,
  currentBounds: anyRecord,
});

/**
 * Missing nodes and links become empty lists, so readers can go through them without asking. If
 * they are there but don't fit, the document is refused.
 */
const network = record({
  id: needed(text),
  nodes: filled(listOf(node)),
  links: filled(listOf(record({ parent: needed(text), child: needed(text), label: text }))),
  dbn: kept(
    record({
      tableId: text,
      timeColumn: text,
      columns: mapOf(text),
      futureInputs: mapOf(anyList),
      overTimeNodes: listOf(text),
      overlayNodes: listOf(text),
    }),
  ),
  settings: record({ particle: anyRecord }),
  mapPosition: position,
  annotations: kept(listOf(annotation)),
  confounders: kept(listOf(record({ a: needed(text), b: needed(text) }))),
  entryValidation: anyRecord,
  savedLayout: mapOf(position),
  savedViewport: viewport,
  elicitationPlan: record({ include: listOf(text), exclude: listOf(text), experts: mapOf(text) }),
  derivedFrom: record({ homeOf: mapOf(anyRecord) }),
  seriesViewOf: record({ network: needed(text) }),
  unrolledFrom: record({ network: needed(text), aliases: anyRecord }),
  fittedFrom: anyRecord,
  dbnResult: dbnAnswer,
  dbnCaseResults: mapOf(dbnAnswer),
  graphics: anyRecord,
});

const finding = record({ node: needed(text), network: text, entries: filled(listOf(anyRecord)) });
/**
 * Results can be computed again, so one entry without its node empties the list. Observations
 * cannot: a finding without its node refuses the document.
 */
const oneCase = record({
  id: needed(text),
  uid: text,
  observations: filled(listOf(finding)),
  interventions: kept(listOf(record({ node: needed(text), network: text }))),
  results: replaced(
    listOf(
      record({
        node: needed(text),
        network: text,
        resultValues: filled(listOf(resultValue)),
        numbers: listOf(resultValue),
        summaryStatistics: record({
          percentiles: anyRecord,
          percentileSamplingErrors: anyRecord,
          stateSamplingErrors: anyList,
          impossibleStates: anyList,
          densityCurve: record({ x: needed(anyList), f: needed(anyList) }),
          picture: record({ points: needed(listOf(anyList)), curve: needed(listOf(anyList)) }),
          exactForm: anyRecord,
        }),
        smoothCurve: listOf(anyList),
        curveShape: anyRecord,
      }),
    ),
  ),
  bases: kept(mapOf(text)),
  diagnostics: mapOf(anyRecord),
  precisionReport: record({ summary: needed(anyRecord), rows: anyList, offers: anyList }),
  retained: record({ nets: needed(mapOf(anyRecord)) }),
  engineResults: anyRecord,
  derivedFor: record({ network: needed(text) }),
  engineBuilds: mapOf(text),
});

const construct = record({
  id: needed(text),
  kind: needed(text),
  network: text,
  spec: filled(anyRecord, () => ({})),
  next: anyRecord,
  specFromTable: kept(listOf(text)),
  roles: mapOf(anyRecord),
  buildNotes: listOf(text),
  data: kept(listOf(finding)),
  dataTable: kept(
    record({
      id: needed(text),
      map: mapOf(text),
      rows: record({ column: needed(text) }),
      codes: mapOf(text),
    }),
  ),
});

/**
 * `read` is a kept member, but provenance itself is a plain one, so a misfit in `read` costs the
 * provenance and not the document.
 */
const analysis = record({
  id: needed(text),
  kind: needed(text),
  scope: filled(
    record({ networkId: text, dataSetId: text, dataSetUid: text, scopeNetworkIds: listOf(text) }),
    () => ({}),
  ),
  settings: filled(
    record({ networkId: text, dataSetId: text, caseId: text, outcomeNode: text, utilityNode: text }),
    () => ({}),
  ),
  provenance: record({
    fp: needed(anyRecord),
    obs: needed(anyRecord),
    read: kept(record({ bases: mapOf(mapOf(text)), before: listOf(mapOf(mapOf(text))) })),
  }),
});

/**
 * Rows that are missing become an empty list, also for a table with a link; isUnread takes a
 * linked table with no rows for one not read yet. Columns are `texts`, so a heading such as 2024
 * written as a number becomes "2024".
 */
const model = record({
  id: text,
  networks: needed(listOf(network)),
  links: kept(
    listOf(
      record({
        sourceNetwork: needed(text),
        sourceNode: needed(text),
        targetNetwork: needed(text),
        targetNode: needed(text),
      }),
    ),
  ),
  dataSets: kept(listOf(oneCase)),
  settings: record({ particle: anyRecord }),
  view: anyRecord,
  dataTables: kept(
    listOf(
      record({
        id: needed(text),
        columns: needed(texts),
        rows: filled(listOf(anyList)),
        types: mapOf(text),
        levels: mapOf(anyList),
        link: kept(record({ absPath: needed(text), path: text, fingerprint: anyRecord })),
        stated: record({ outcomes: needed(texts) }),
        chosenTypes: listOf(text),
        unclear: listOf(text),
      }),
    ),
  ),
  constructs: kept(listOf(construct)),
  analyses: kept(listOf(analysis)),
  analysesView: anyRecord,
  groups: kept(listOf(record({ members: replaced(listOf(text)) }))),
  nodeGroups: kept(listOf(record({ members: replaced(listOf(text)) }))),
  elicitationArchive: kept(listOf(record({ network: needed(text), node: needed(text) }))),
  annotations: kept(listOf(annotation)),
  images: kept(mapOf(text)),
  about: text,
  structures: anyRecord,
  runHistory: listOf(anyRecord),
  mapSavedLayout: mapOf(position),
  mapSavedViewport: viewport,
  graphics: record({ canvasData: listOf(text) }),
  name: text,
});

function needed(shape: Shape): Member {
  return { shape, needed: true };
}

/** It may be missing, but its content is too dear to drop. */
function kept(shape: Shape): Member {
  // An `empty` that gives undefined does two things in `record`: a null is deleted instead of
  // judged, and a misfit is passed up, because `empty` is there at all.
  return { shape, empty: () => undefined };
}

/**
 * A function and not a value, so that each record gets a list of its own; with a shared one, a
 * change to one record would show in the others. It stands in for a missing member or null, while
 * a misfit is passed up.
 */
function filled(shape: Shape, empty: () => unknown = () => []): Member {
  return { shape, empty };
}

/** It can be made again. */
function replaced(shape: Shape, empty: () => unknown = () => []): Member {
  return { shape, empty, replaces: true };
}

/**
 * The path is empty because a shape doesn't know where its value stands.
 */
function shape(wanted: string, fits: (value: unknown) => boolean): Shape {
  return (value) => (fits(value) ? undefined : { path: [], wanted });
}

/**
 * Stops at the first misfit. Items before it may already be repaired, and those after it are not
 * looked at.
 */
function listOf(item: Shape): Shape {
  return (value) => {
    if (!Array.isArray(value)) return { path: [], wanted: 'a list' };
    for (let i = 0; i < value.length; i++) {
      const misfit = item(value[i]);
      if (misfit) return { ...misfit, path: [i, ...misfit.path] };
    }
  };
}

function mapOf(item: Shape): Shape {
  return (value) => {
    if (!isPlainRecord(value)) return { path: [], wanted: 'a record' };
    for (const key of Object.keys(value)) {
      const misfit = item(value[key]);
      if (misfit) return { ...misfit, path: [key, ...misfit.path] };
    }
  };
}

/**
 * Looks only at the members named here; others stay in the value untouched and unjudged. So a new
 * member of the document that readers rely on must be added to its shape.
 */
function record(members: Record<string, Shape | Member>): Shape {
  // A bare function is a plain shape, anything else a Member with its flags. This is done once for
  // each shape, not for each value.
  const rows = Object.entries(members).map(([key, member]) =>
    typeof member === 'function' ? { key, shape: member } : { key, ...member },
  );
  return (value) => {
    if (!isPlainRecord(value)) return { path: [], wanted: 'a record' };
    for (const { key, shape, needed, empty, replaces } of rows as ({ key: string } & Member)[]) {
      const member = value[key];
      if (member === undefined && !needed && !empty) continue;
      // Comes before the shape is asked, which would find null a misfit. A needed member has no
      // `empty` and goes on to be judged.
      if ((member === undefined || member === null) && empty) {
        const instead = empty();
        // Only `kept` gives undefined here: a missing member stays missing, and null is deleted,
        // so that readers meet one kind of absence.
        if (instead !== undefined) value[key] = instead;
        else if (member === null) delete value[key];
        continue;
      }
      const misfit = shape(member);
      if (!misfit) continue;
      // Asked first, because a replaced member has an `empty` too and would be passed up by the
      // next branch.
      if (replaces) value[key] = empty!();
      else if (needed || empty) return { ...misfit, path: [key, ...misfit.path] };
      else delete value[key];
    }
  };
}

function isPlainRecord(value: unknown): value is Record<string, unknown> {
  // typeof calls null and lists objects as well, so both are ruled out by name.
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/**
 * `depth` is how many levels may still be entered, and the search ends at the first branch that is
 * too deep. The limit also ends the recursion for a value that contains itself.
 */
function isDeeperThan(value: unknown, depth: number): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (!depth) return true;
  if (Array.isArray(value)) {
    // Numbers and texts are passed over without a call, which counts in large grids.
    for (let i = 0; i < value.length; i++)
      if (typeof value[i] === 'object' && isDeeperThan(value[i], depth - 1)) return true;
    return false;
  }
  for (const key in value) {
    const member = (value as Record<string, unknown>)[key];
    if (typeof member === 'object' && isDeeperThan(member, depth - 1)) return true;
  }
  return false;
}

/** "networks[2].nodes[0].id" */
function placeText(path: Misfit['path']) {
  // A number becomes an index in brackets and a text follows a dot, except at the start, where
  // nothing stands before it.
  return path.reduce<string>(
    (place, key) => (typeof key === 'number' ? `${place}[${key}]` : place ? `${place}.${key}` : key),
    '',
  );
}
