/*
 * Answers a group from the spec of its learning construct: findings are sorted into those that the
 * kind's posterior takes and those that rule this route out, the nodes are compared with what the
 * spec builds, and the fitted draws are completed to the whole network. Fits go through heldFit,
 * the last posterior of each spec object stays in memory, and long searches are held with the
 * workers for heldSearch to read. Heavy drawing is split into runs that learnedDraws can make
 * elsewhere from the search's result. An undefined answer sends the caller on to sampling; a
 * network with generated nodes has no such way out and is refused.
 */
import { createHash } from 'node:crypto';
import { entryOf } from '../../common/document/entryOf';
import type { LearningConstruct, LearningKind, LearningSpec } from '../../common/document/learningTypes';
import type { ExactForm } from '../../common/document/resultTypes';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { formulaNames } from '../../common/expressions/formula';
import { keptFor } from '../../common/lists/keptFor';
import type { GroupAnswer, GroupTask, SolverContext } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { readExpression } from '../document/nodeExpression';
import { type RandomKey, randomStream } from '../numeric/random';
import { drawGroup, sizesOf } from '../particles/replicates';
import { isFound, type Sampling } from '../particles/sampling';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import { spread } from '../work/spread';
import { ReplaceableStop } from '../work/stop';
import type { TaskContext } from '../work/taskContext';
import { answersOf } from './answers';
import { effectiveSample } from './effectiveSample';
import { heldFit } from './heldFit';
import type { KindPosterior, KindRules, PosteriorRequest } from './kinds/kindRules';
import { kindRules } from './kinds/kindTable';
import { networkWriter } from './networkWriter';
import type { ProposalData } from './proposal';

/** Random numbers of the search for the posterior, and of the places drawn from it. */
const [SEARCH, PLACES] = [-7, -8];
/** Work from which on draws are made in more runs, and by other workers too: below it these take as long to begin. */
const [LONG, LONG_RUNS] = [1e6, 8];
/** Work from which on the search is kept for later questions. */
const WORTH_HOLDING = 1e5;

/**
 * Solves a network from the spec that it was built from: its parameters by their kind's own mathematics, and
 * what else is in the network from them. Nothing where the network says other than the spec, and can be sampled
 * as any other.
 */
export async function solveFromSpec(
  task: GroupTask,
  sampling: Sampling,
  construct: LearningConstruct,
  rules: KindRules,
  context: SolverContext,
): Promise<GroupAnswer | undefined> {
  const { spec, network, roles } = construct;
  const { stop } = context;
  const { group } = task;
  const { variables } = group;
  const { known } = sampling;
  const own = variables.filter(({ node }) => group.model.networks[node.network].id === network);
  const places = new Map(own.map((variable) => [variable.node.id, variable]));
  const generated = variables.some(isGenerated);
  // Exact findings and single ranges that the kind's posterior takes into account itself, by node
  // id.
  const found = new Map<string, number>();
  const within = new Map<string, [min: number, max: number]>();
  // Looks for the first finding that the posterior cannot take, and fills both maps on the way. If
  // it stops early the maps are incomplete, which does no harm because the function then returns
  // or throws.
  const beside = variables.find((variable) => {
    const { node, index } = variable;
    // Nodes of networks that are calculated along may have the same ids.
    const { role = '' } = (places.get(node.id) === variable && entryOf(roles, node.id)) || {};
    const { value, ranges } = known[index];
    if (places.get(node.id) === variable && rules.takesFindings?.(node.id, spec)) {
      // A value goes before ranges. A node with two ranges enters neither map and is judged by the
      // test below.
      if (value !== undefined) found.set(node.id, value);
      else if (ranges?.length === 1 && rules.takesRanges)
        within.set(node.id, [ranges[0].lower, ranges[0].upper]);
      if (found.has(node.id) || within.has(node.id)) return false;
    }
    const { set } = known[index];
    // Findings may otherwise stand only on the data, and values set by hand only on inputs.
    return (isFound(known[index]) && role !== 'likelihood') || (set !== undefined && role !== 'input');
  });
  if (beside) {
    if (!generated) return undefined;
    throw new Refusal(
      `This network holds its data in one node, so it takes no other findings: remove the one on “${beside.node.name}”.`,
    );
  }
  // A generated network skips this comparison, since it could not be sampled instead if the
  // comparison failed.
  if (!generated && !isAsBuilt(rules, spec, sampling, places)) return undefined;

  const asked = { task, construct, rules, found, within, inputs: inputsOf(own, roles, known) };
  // The fit depends on the spec, the kind, the findings and the inputs; whatever else changes it
  // must be added here, or heldFit could not tell two questions apart.
  const basis = { network, of: `${textKey(spec)} ${construct.kind}`, known: textOf(asked) };
  const fit = await heldFit(task, basis, context, () => newFit(asked, context));
  if (!fit) {
    if (!generated) return undefined;
    const name = group.model.networks.find(({ id }) => id === network)?.name;
    throw new Refusal(
      `The data of “${name}” say too little of so many parameters to learn them all. Choose a simpler form.`,
    );
  }
  const { drawn, evidence, effective, learned, replicates, logEvidence } = fit;
  // The size comes from the fit and not from sizesOf, because long work is split differently: 1001
  // draws asked for become 8 runs of 125, so 1000.
  const count = replicates * fit.size;

  const columns: (Float64Array | undefined)[] = [];
  for (const [id, values] of drawn) {
    const variable = places.get(id);
    // The posterior may name nodes that this network doesn't hold, and their draws are left out.
    if (variable) columns[variable.index] = values;
  }
  const alike = new Map<number, Float64Array>();
  for (const variable of variables) {
    // A generated node without draws gets the number of rows as its value. Other nodes take what
    // is known of them, and those with neither are left to drawGroup.
    const holdsData = isGenerated(variable) && !columns[variable.index];
    const value = holdsData ? fit.rows : known[variable.index].value;
    if (value === undefined) continue;
    // One column serves all variables of the same value, so it must not be changed in place.
    if (!alike.has(value)) alike.set(value, sharedColumn(count).fill(value));
    columns[variable.index] = alike.get(value);
  }
  // Holes in the array count as keys too and have to be filtered out.
  const given = new Set([...columns.keys()].filter((index) => columns[index]));
  const draws = { ...drawGroup(task, count, { variables: given, columns }, stop), replicates };
  const forms = new Map(
    [...fit.forms].flatMap(([id, form]): [number, ExactForm][] => {
      const variable = places.get(id);
      return variable ? [[variable.index, form]] : [];
    }),
  );
  // The plain mean of the runs' log evidence, used only where the posterior gives none in closed
  // form.
  const mean = evidence.reduce((sum, each) => sum + each, 0) / evidence.length;
  const squares = evidence.reduce((sum, each) => sum + (each - mean) ** 2, 0);
  // Compared with undefined because a log evidence of 0 is a valid exact result.
  const exact = logEvidence !== undefined;
  // Drawn together: each is worth as much as all.
  const sizes = new Map(
    [...drawn.keys()].flatMap((id): [string, number][] =>
      places.has(id) && !fit.forms.has(id) && !entryOf(roles, id)?.working ? [[id, effective]] : [],
    ),
  );
  // The result is filed under the node with the regression role, or under the network where there
  // is none.
  const holder = own.find(({ node }) => entryOf(roles, node.id)?.role === 'regression');
  return {
    variables: answersOf(sampling, draws, {
      forms,
      closed: new Map(),
      averaged: new Set(),
      learned: new Set([...drawn.keys()].flatMap((id) => places.get(id)?.index ?? [])),
    }),
    logEvidence: logEvidence ?? mean,
    exactEvidence: exact,
    draws,
    mode: 'islands',
    route: exact ? 'learning in closed form' : 'learning around the posterior mode',
    diagnostics: exact
      ? {}
      : { evidence: { se: Math.sqrt(squares / Math.max(1, evidence.length - 1) / evidence.length) } },
    learning: [
      {
        ...learned,
        summary: { ...learned.summary, ...(!exact && effectiveSample(sizes, count)) },
        node: holder?.node.id ?? String(network),
        construct: 'network',
      },
    ],
  };
}

/**
 * All three must be present, if only as empty maps, because the texts that identify a question
 * spread them.
 */
interface FitRequest extends Required<Pick<PosteriorRequest, 'found' | 'inputs' | 'within'>> {
  task: GroupTask;
  construct: LearningConstruct;
  rules: KindRules;
}

/** What was learned from the data and the findings, and nothing else of the case. */
interface Fit extends Pick<KindPosterior, 'rows' | 'forms' | 'logEvidence'> {
  /**
   * By node id, with the runs one after another: replicates times size values each.
   */
  drawn: Map<string, Float64Array>;
  /** Of each run, which has so many draws. */
  evidence: number[];
  replicates: number;
  size: number;
  /** How many independent draws these are worth. */
  effective: number;
  learned: ReturnType<KindPosterior['learned']>;
}

/**
 * A digest keeps the basis short however much data the spec holds.
 */
const textKey = keptFor((spec: LearningSpec) =>
  createHash('sha256').update(JSON.stringify(spec)).digest('hex'),
);

/**
 * Ranges can have open ends, which finiteText keeps apart from each other and from null.
 */
function textOf({ found, inputs, within }: Pick<FitRequest, 'found' | 'inputs' | 'within'>): string {
  return JSON.stringify([...found, ...inputs, ...within], finiteText);
}

/**
 * Finds the posterior, or takes up the one last found for the same question, then draws from it in
 * runs and joins them. Undefined where the kind finds no posterior.
 */
async function newFit(
  { task, construct: { kind, spec, network }, rules, found, inputs, within }: FitRequest,
  { stop, run, workers }: SolverContext,
): Promise<Fit | undefined> {
  const { group } = task;
  const key = { seed: group.model.settings.particle.seed, group: task.address.place };
  // Seed and place belong to the question because the random search starts from them.
  const asked = JSON.stringify([key, ...found, ...inputs, ...within], finiteText);
  let last = lastPosterior.get(spec);
  if (last?.asked === asked) {
    // The kept posterior still holds the stop that it was made with. Pointing that at the present
    // caller lets this calculation be stopped and frees it from the earlier one.
    last.stop.now = stop;
    // The search is not repeated, so only the drawing is announced as work.
    run.expect((last.posterior?.work ?? 0) * task.count);
  } else {
    const current = new ReplaceableStop(stop);
    // A purpose of its own keeps the numbers of the search apart from those of the draws.
    const random = randomStream({ ...key, purpose: SEARCH });
    const request = { random, stop: current, found, inputs, within, run, draws: task.count };
    last = { asked, stop: current, posterior: rules.posterior!(spec, request) };
    // Kept even when no posterior was found, so the same question does not repeat a search that
    // fails.
    lastPosterior.set(spec, last);
  }
  const { posterior } = last;
  if (!posterior) return undefined;
  // A kind that states no work counts as 0 and is thus neither split as long nor held.
  const work = (posterior.work ?? 0) * task.count;
  const { search } = posterior;
  // Long runs need a search result, since that is what lets another worker skip the search. At 200
  // units of work a draw, 10000 draws make 2e6, above the limit, and become 8 runs of 1250.
  const isLong = !!search && work > LONG;
  const { replicates, size } = isLong
    ? { replicates: LONG_RUNS, size: Math.max(1, Math.floor(task.count / LONG_RUNS)) }
    : sizesOf(task.count);
  const count = replicates * size;
  const streams = Array.from({ length: replicates }, (_, replicate) => {
    return { ...key, replicate, purpose: PLACES };
  });
  // Both ways use the same streams, one for each replicate. Spreading pays only with more than one
  // thread; otherwise the posterior at hand makes the runs in turn.
  const runs =
    isLong && search && workers && workers.threads > 1
      ? await spread(
          workers,
          'learnedDraws',
          streams.map((stream) => ({ kind, spec, found, inputs, within, search, size, stream })),
        )
      : streams.map((stream) => drawnBy(posterior, size, stream, run));
  // Findings move the posterior, and the held entry says nothing of them. Only a search without
  // any is stored, so that heldSearch cannot return one that was bent by a finding.
  if (search && work > WORTH_HOLDING && workers && !found.size && !within.size)
    await workers.held.put(group.model.id, searchKey(network), { of: JSON.stringify(spec), search });
  const drawn = new Map<string, Float64Array>();
  for (const [replicate, { columns }] of runs.entries())
    for (const [id, values] of columns) {
      if (!drawn.has(id)) drawn.set(id, sharedColumn(count));
      // Run 3 of size 1250 fills rows 3750 to 4999, the same order in which the evidence is
      // listed.
      drawn.get(id)!.set(values, replicate * size);
    }
  const { rows, forms, logEvidence } = posterior;
  return {
    ...{ rows, forms, logEvidence, drawn, replicates, size },
    evidence: runs.map((each) => each.logEvidence),
    effective: runs.reduce((sum, each) => sum + (each.effective ?? size), 0),
    learned: posterior.learned(drawn),
  };
}

interface HeldSearch {
  /** The text of its spec. */
  of: string;
  search: ProposalData;
}

/**
 * newFit writes under this key and heldSearch reads under it, so both must go through here.
 */
const searchKey = (network: unknown) => `search ${network}`;

/** Where the last calculation found the parameters of a learned network, if that took long. */
export async function heldSearch(
  modelId: string,
  { network, spec }: LearningConstruct,
  { held }: Pick<TaskContext, 'held'>,
): Promise<ProposalData | undefined> {
  const found = await held.get<HeldSearch>(modelId, searchKey(network));
  // The key names only the network. Comparing the spec's text keeps a search from being used after
  // the data or the settings in the spec have changed.
  return found?.of === JSON.stringify(spec) ? found.search : undefined;
}

/**
 * All that a worker needs to draw, without the rules or the posterior themselves, which contain
 * functions; the kind is enough to load the rules again.
 */
interface DrawsInput extends Pick<PosteriorRequest, 'found' | 'inputs' | 'within' | 'search'> {
  kind: LearningKind;
  spec: LearningSpec;
  size: number;
  stream: RandomKey;
}

/** Draws on any worker, from where another one's search has found the posterior. */
export async function learnedDraws(
  { kind, spec, size, stream, ...request }: DrawsInput,
  { stop, run }: TaskContext,
): Promise<Drawn> {
  const rules = await kindRules(kind);
  // The search travels in the request. What this step uses up of the stream doesn't shift the
  // draws, because drawnBy opens the stream anew.
  const posterior = rules.posterior!(spec, { ...request, random: randomStream(stream), stop })!;
  return drawnBy(posterior, size, stream, run);
}

type Drawn = ReturnType<KindPosterior['draw']>;

/**
 * Draws one run and reports its share of the work, in the same units that newFit announces for a
 * kept posterior.
 */
function drawnBy(posterior: KindPosterior, size: number, stream: RandomKey, run: TaskContext['run']): Drawn {
  const drawn = posterior.draw(size, randomStream(stream));
  run.done((posterior.work ?? 0) * size);
  return drawn;
}

/** Open ends are no JSON. */
export const finiteText = (_key: string, value: unknown) =>
  typeof value === 'number' && !Number.isFinite(value) ? String(value) : value;

interface KeptPosterior {
  asked: string;
  /**
   * Undefined where the search came to nothing.
   */
  posterior?: KindPosterior;
  /** Heeded by its draws. */
  stop: ReplaceableStop;
}

/**
 * Keyed by the spec object and not its content: an equal copy starts afresh, and an entry can go
 * once its spec is no longer used. Each spec keeps one question, the latest.
 */
const lastPosterior = new WeakMap<LearningSpec, KeptPosterior>();

/** What the input nodes say, where it is a number. */
function inputsOf(
  own: Variable[],
  roles: LearningConstruct['roles'],
  known: Sampling['known'],
): Map<string, number> {
  return new Map(
    own.flatMap(({ node, index }): [string, number][] => {
      if (entryOf(roles, node.id)?.role !== 'input') return [];
      // A finding goes before a value set by hand. Only undefined falls through, so a 0 is kept.
      const { set, value = set } = known[index];
      const [expression] = node.table.kind === 'expressions' ? node.table.expressions : [];
      if (value !== undefined) return [[node.id, value]];
      if (expression?.kind !== 'value') return [];
      // A formula that names anything has no fixed number here, and its input is left out. One
      // such as 2*3 names nothing and gives 6.
      if (formulaNames(expression.formula).length) return [];
      return [[node.id, Number(evaluateFormula(expression.formula))]];
    }),
  );
}

/** It holds data, or reads what was learned from them. */
export function isGenerated({ node: { table } }: Variable): boolean {
  // One generated expression among several is enough.
  return table.kind === 'expressions' && table.expressions.some(({ kind }) => kind === 'generated');
}

/** Whether parameters and data of the network are still those of the spec, in whichever of its layouts. */
function isAsBuilt(
  rules: KindRules,
  spec: LearningSpec,
  sampling: Sampling,
  places: ReadonlyMap<string, Variable>,
): boolean {
  // Older files hold one node for each row where the rows are summed up today.
  const layouts = spec.compact === false ? [spec] : [spec, { ...spec, compact: false }];
  // A match with either layout will do.
  return layouts.some((layout) => isBuiltFrom(rules, layout, sampling, places));
}

/** Each case asks for it. */
const writtenFrom = new WeakMap<LearningSpec, ReturnType<ReturnType<typeof networkWriter>['finish']>>();

/**
 * Builds the network that the spec describes and compares it with the present one: first the laws,
 * then the data.
 */
function isBuiltFrom(
  { build }: KindRules,
  spec: LearningSpec,
  { known }: Sampling,
  places: ReadonlyMap<string, Variable>,
): boolean {
  let written = writtenFrom.get(spec);
  if (!written) {
    const writer = networkWriter();
    build(spec, writer);
    writtenFrom.set(spec, (written = writer.finish('')));
  }
  const { nodes, observations, nodeRoles } = written;
  const same = nodes.every(({ id, configuration }) => {
    const table = places.get(id)?.node.table;
    // A missing node of whatever role means that the network was changed.
    if (!table) return false;
    const { role = '' } = nodeRoles[id];
    // Nodes in other roles need only exist; their tables may differ from the spec.
    if (!['parameter', 'hyperparameter', 'likelihood'].includes(role)) return true;
    const [text] = configuration.table?.expressions ?? [];
    // The written text is read into an expression first, since the network holds expressions in
    // that form. Only the first of each table is compared.
    return (
      table.kind === 'expressions' &&
      JSON.stringify(table.expressions[0]) === JSON.stringify(readExpression(text, configuration.type))
    );
  });
  // The order matters: the nodes must have been found present before the observations look them up
  // without a check.
  return (
    same &&
    observations.every(({ node, entries: [{ value }] }) => {
      const variable = places.get(node)!;
      const { states } = variable.node;
      // Nodes with states are known by position: with the labels no and yes, an observed yes must
      // be known as 1. A label that is gone gives -1, which is no position.
      return known[variable.index].value === (states ? states.labels.indexOf(String(value)) : Number(value));
    })
  );
}
