/*
 * Calculates the cases of a request, estimates how large the trees of a model's networks would be,
 * and tells what more precision would cost. Models come from `context.documents`, which also gives
 * the token that most answers return. For a list of cases, the planning of them all comes before
 * the first calculation; the cases then run here one by one until it pays to hand the remainder to
 * other workers. The precision table calculates nothing itself: it reads the widths, time and
 * particle count of the run that `context.held` still has for a case.
 */
import { readFile } from 'node:fs/promises';
import type { Case, Model, ModelFile } from '../../common/document/documentTypes';
import { modelDefaultEngine } from '../../common/document/engineChoice';
import { particleCountOf } from '../../common/document/particleSettings';
import type { CalcRequest } from '../../common/routes/calculationTypes';
import { completePriors } from '../calculation/particlePriors';
import { heldRun } from '../calculation/populations';
import { type CaseRequest, planWithHeld, wholeWorkOf } from '../calculation/solvePlaces';
import { BYTES_PER_CELL, discretisedModel, treeSizes } from '../discretise/inspect';
import { completeCase } from '../document/completeModel';
import { engineModelOf } from '../document/engineModel';
import { records, texts } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import { WrittenList } from '../work/writtenList';
import { calculateOn, type WrittenCase, writtenCase } from './calculateCase';
import { calculateWithRuns, type WrittenAnswer } from './calculateWithRuns';

/** Cases that take longer than this together go to other workers. */
const ALONE_MS = 20;

/** Calculates cases, with progress. Whoever listens to it reads a failure from `message`. */
export async function calculateStream(body: CalcRequest, context: RouteContext): Promise<WrittenAnswer> {
  // The `await` has to stay inside the `try`: a promise returned without it would reject after the
  // block was left, and the `catch` would not see the refusal.
  try {
    return await (body.dbnRuns
      ? calculateWithRuns(body, context, calculateAll)
      : calculateAll(body, context));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // The message is repeated among the members because listeners read it there. The refusal's own
    // members are spread last, so one of them named `message` would win.
    throw new Refusal(error.message, { message: error.message, ...error.members });
  }
}

async function calculateAll(body: CalcRequest, context: RouteContext): Promise<WrittenAnswer> {
  const { token, model } = await context.documents.of(body);
  const flags = texts(body.flags);
  const particle = body.particle === true;
  const request: CaseRequest = {
    token,
    particle,
    networkIds: body.networkIds && texts(body.networkIds),
    ancestors: flags.includes('WITH_ANCESTORS'),
    storedOnly: texts(body.storedOnly),
    evidence: flags.includes('CALCULATE_LOGPE') || body.logPeOnly,
    logPeOnly: body.logPeOnly,
    particlePrior: completePriors(body.particlePrior),
  };
  // A missing or null `dataSets` passes this check; what is refused is a value that is there but
  // is no list.
  if (!Array.isArray(body.dataSets ?? []))
    throw new Refusal('The request names no cases: "dataSets" must be a list.');
  const cases = records(body.dataSets).map(completeCase);
  const engineModel = engineModelOf(model, particle);
  const calculated = new Set<string>();
  // This loop ends before any case is calculated, so `expect` has been told the work of the whole
  // request by the time progress can begin. It also gathers the networks named in `told`, whose
  // own warnings belong in the answer.
  for (const data of cases) {
    const asked = { model: engineModel, request, data };
    const { places, told } = await planWithHeld(asked, String(model.id ?? ''), context);
    context.run.expect(wholeWorkOf(engineModel, places, request));
    for (const network of told) calculated.add(network);
  }
  const answers = await calculateCases(model, request, cases, context);
  // Warnings come from the networks gathered above and from the answers. The set drops repeats, as
  // several cases can give the same one.
  const read = engineModel.networks.filter(({ id }) => calculated.has(id));
  const warnings = new Set([...read, ...answers].flatMap((each) => each.warnings));
  // The least favourable case speaks for the request. Without cases `Math.min()` gives Infinity,
  // and the test against Infinity below then leaves `ess` out of the answer.
  const ess = Math.min(...answers.map((answer) => answer.ess));
  return {
    type: 'result',
    dataSets: new WrittenList(answers.map(({ text }) => text)),
    engine: particle ? 'particle' : 'dd',
    ...(ess < Infinity && { ess }),
    modelToken: token,
    ...(warnings.size && { warnings: [...warnings] }),
  };
}

/** Draws from which on other workers take part in a single case. */
const SHARED_DRAWS = 1_000_000;

/**
 * Quick cases one after the other, without a way to other workers. Once they have taken a while the rest goes side by
 * side, unless there are few and each keeps all workers busy by itself.
 */
async function calculateCases(model: Model, request: CaseRequest, cases: Case[], context: RouteContext) {
  const { threads } = context;
  const nodes = model.networks.reduce((sum, network) => sum + network.nodes.length, 0);
  // Stays 0 unless particles were asked for, so an exact request is not taken to keep all workers
  // busy by itself. With particles, 50 nodes at 20,000 each make exactly 1,000,000, which is not
  // yet above the limit.
  const draws = request.particle ? nodes * particleCountOf(model.settings?.particle) : 0;
  const spreadsItself = draws > SHARED_DRAWS;
  const answers: WrittenCase[] = [];
  const started = performance.now();
  for (const [i, data] of cases.entries()) {
    // Includes the case at hand, which is not calculated yet. From the second case on, the time
    // still to come is the average so far times this count: 2 cases in 6 ms with 8 left give 3 * 8
    // = 24 ms, above the 20 allowed.
    const rest = cases.slice(i);
    // What the first case learns from the data serves the others.
    const long =
      i === 0
        ? spreadsItself && !model.constructs?.length
        : ((performance.now() - started) / i) * rest.length > ALONE_MS;
    // Cases that already occupy the workers go side by side only if more than half as many remain
    // as there are threads: with 8 threads, at least 5. Other cases need at least 2, since a
    // single one gains nothing from being handed over.
    if (long && threads > 1 && rest.length > (spreadsItself ? threads / 2 : 1)) {
      const inputs = rest.map((each) => ({ ...request, data: each }));
      // Finished answers come first and the handed-over ones after them, which keeps the order of
      // the cases.
      return [...answers, ...(await spread(context, 'calculateCase', inputs))];
    }
    answers.push(
      writtenCase(await calculateOn(model, { ...request, data }, { ...context, workers: context })),
    );
  }
  return answers;
}

/**
 * A `modelPath` takes precedence: when it is given, `model` and `modelToken` are not looked at.
 */
interface PlainRequest {
  model?: Model;
  modelToken?: string;
  modelPath?: string;
  dataSet?: Case;
}

/** Calculates one case without progress. */
export async function calculate({ modelPath, ...body }: PlainRequest, context: RouteContext) {
  const { token, model } = await context.documents.of(
    modelPath ? { model: await modelOfFile(modelPath) } : body,
  );
  // The caller has no say in the engine here; the model's default decides.
  const request = { token, particle: modelDefaultEngine(model) === 'particle' };
  const data = completeCase(body.dataSet ?? { id: 'Case 1', observations: [], results: [] });
  const { results } = await calculateOn(model, { ...request, data }, { ...context, workers: context });
  return { results, modelToken: token };
}

/**
 * A file that cannot be read, text that is not JSON and a document without networks all end in the
 * same refusal: the empty `catch` falls through to the `throw`. An empty list of networks is
 * accepted.
 */
async function modelOfFile(path: string): Promise<Model> {
  try {
    const content = JSON.parse(await readFile(path, 'utf8')) as Partial<ModelFile>;
    if (content.model?.networks) return content.model;
  } catch {}
  throw new Refusal(`The model file “${path}” cannot be read.`, { reason: 'unreadable_model_file' });
}

const SIMULATED_STATES = 20;
const MB = 2 ** 20;

interface InspectRequest {
  model?: Model;
  modelToken?: string;
  /** States that a node without any of its own is taken to get. */
  simNodeStates?: number;
}

/** How large the trees of a model's networks would be, without calculating anything. */
export async function inspectTrees(body: InspectRequest, context: RouteContext) {
  const { token, model } = await context.documents.of(body);
  // Keeps the number between 2 and 200. Anything that is no number, and 0 too, becomes 20; 1
  // becomes 2, 7.6 becomes 8 and 500 becomes 200.
  const simNodeStates = Math.min(
    200,
    Math.max(2, Math.round(Number(body.simNodeStates) || SIMULATED_STATES)),
  );
  const discretised = discretisedModel(model);
  const networks = discretised.networks.map((network) => {
    const found = treeSizes(discretised, network.index, simNodeStates, context.stop);
    // `maxCliqueCells` below reads the first clique alone, so it relies on `treeSizes` listing the
    // largest one first. `members` are positions in `names` and `sizes`.
    const { cliques, sizes, names, sharing, sharedParents, error } = found;
    // Counts the cells of all cliques together, not just the largest. A network that needs exactly
    // the memory limit is not marked infeasible.
    const bytes = BYTES_PER_CELL * cliques.reduce((sum, { cells }) => sum + cells, 0);
    return {
      id: network.id,
      name: network.name,
      maxCliqueCells: cliques[0]?.cells ?? 0,
      estimatedBytes: bytes,
      estimatedMB: bytes / MB,
      ...(bytes > context.memoryLimit && { infeasible: true }),
      ...(error && { error }),
      cliques: cliques.map(({ members, cells }, id) => ({
        id,
        cells,
        members: members.map((member) => names[member]),
        memberStates: members.map((member) => sizes[member]),
      })),
      maxCliqueMembers: Math.max(0, ...cliques.map(({ members }) => members.length)),
      soloMaxCliqueMembers: 3,
      aggregationSharedParents: sharedParents,
      aggregationRootsSharingParents: sharing.length,
      // Examples for a sentence.
      aggregationRootNames: sharing.slice(0, 5),
    };
  });
  // The leading 0 in `modelMaxCliqueCells` serves a model without networks, where `Math.max()`
  // would give -Infinity.
  return {
    modelToken: token,
    results: {
      networks,
      modelMaxCliqueCells: Math.max(0, ...networks.map(({ maxCliqueCells }) => maxCliqueCells)),
      heapMaxBytes: context.memoryLimit,
      heapMaxMB: context.memoryLimit / MB,
      simNodeStates,
    },
  };
}

/** Relative half-widths, in per cent, for which a report says what they would take. */
const BANDS = [1, 2, 5, 10];
/** A draw of a node takes a column's cell and as much again while it is worked on. */
const BYTES_PER_DRAW = 16;

/** What precision a case reached in its last calculation, and what more would cost. */
export async function precisionTable(body: { case?: string; modelToken?: string }, context: RouteContext) {
  const { model } = await context.documents.of(body);
  const run = await heldRun(context.held, String(model.id ?? ''), String(body.case ?? ''));
  if (!run?.widths.length)
    return {
      available: false,
      reason: 'This case was not calculated with particles, or its results are no longer held.',
    };
  const { ms, widths } = run;
  // The widest relative interval decides for the whole case; among equals the first stays.
  const widest = widths.reduce((a, b) => (b.relCi > a.relCi ? b : a));
  const { relCi: precision, relSe, particles } = widest;
  const halfWidth = Math.max(...widths.map(({ worstCi }) => worstCi));
  const sampledNodes = widths.reduce((sum, { sampled }) => sum + sampled, 0);
  const nodes = model.networks.reduce((sum, network) => sum + network.nodes.length, 0);
  // The part of the width that more particles do not take away, at its largest.
  const lasting = Math.max(...widths.map(({ lastingCi }) => lastingCi));
  // Width shrinks with the root of the particle count. If 10,000 particles took 500 ms and reached
  // 4%, then 2% needs 10,000 * (0.04 / 0.02)² = 40,000 and 2,000 ms, the time of a whole new run.
  // A band already reached costs 0, and one below the lasting part gets a row without particles or
  // time.
  const rows = BANDS.map((band) => {
    const share = band / 100;
    const reached = precision <= share;
    if (!reached && lasting > share) return { band, reached, lasting };
    const needed = reached ? particles : Math.ceil(particles * (precision / share) ** 2);
    const cost = reached ? 0 : (ms * needed) / particles;
    return { band, reached, particles: needed, ms: cost, exactMs: 0, climbMs: cost, samplingAloneMs: cost };
  });
  // The feasible count divides the memory by 16 bytes for each node: 2^30 bytes and 64 nodes allow
  // 2^20 particles. A model without nodes counts as having one, to avoid a division by 0.
  const reached = {
    precision,
    halfWidth,
    relSe,
    worstNodeHalfWidth: halfWidth,
    sampledNodes,
    memory: { maxFeasibleParticles: Math.floor(context.memoryLimit / (BYTES_PER_DRAW * Math.max(1, nodes))) },
  };
  return {
    precisionReport: {
      reached: [reached],
      rows,
      offers: [],
      taken: [],
      summary: { cases: [{ precision, halfWidth, relSe }], total: { ms: 0 } },
      footing: `${context.threads} ${context.threads === 1 ? 'thread' : 'threads'}`,
    },
  };
}
