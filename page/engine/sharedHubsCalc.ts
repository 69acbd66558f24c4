/*
 * Calculates dynamic networks jointly with the ordinary networks they share, so that the data of
 * one can bear on the others through the common source. calculateSharedGroup first gets answers
 * for networks that others of the group read, then plans a step for each network, tries the whole
 * as one regime step, and failing that runs the networks at joint draws. If neither succeeds, it
 * stores at most what the sources are by themselves. A GroupRun holds the model as it was at the
 * start, and storeTogether refuses to write once the open model has a different basis.
 */
import type { Model } from '../../common/document/documentTypes';
import { modelDefaultEngine } from '../../common/document/engineChoice';
import { entryOf } from '../../common/document/entryOf';
import { particleCountOf, particleSeedOption } from '../../common/document/particleSettings';
import type { DbnResult, NodeResult } from '../../common/document/resultTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../common/routes/dynamicTypes';
import { basisOf, hasSameBasis } from '../model/basis/basis';
import { basisOfAnswer, hasCurrentAnswer } from '../model/basis/resultBases';
import { caseById, networkById } from '../model/document/modelLookUps';
import { KEPT_PATH_NUMBERS, normaliseDbnResult, resultOfPlan } from '../model/dynamic/dbnResult';
import { dbnResultKey } from '../model/dynamic/stepKeys';
import { withoutDrawsNoted } from '../model/dynamic/valuesHeld';
import { upstreamNetworks } from '../model/networks/networkOrder';
import { type Notification, notify } from '../model/notices/notifications';
import { useModelStore } from '../model/store/modelStore';
import { activeOrFirstCaseId } from '../model/store/storeModelHelpers';
import { applyResults } from './client/applyResults';
import { regimeHubFindings, splitJointAnswer } from './commonSources/jointAnswer';
import { buildJointStep, type JointStep } from './commonSources/jointStep';
import {
  dynamicSourcesOf,
  hearsOfData,
  type SharedHubGroup,
  sharedInputsOf,
  withStepsApartNote,
} from './commonSources/sharedHubs';
import {
  chainAnswerFromShared,
  type HubFindings,
  hubFindingsFromShared,
  type SharedAnswer,
} from './commonSources/sharedHubsAnswer';
import { sharedHubsRequest } from './commonSources/sharedHubsRequest';
import { withSourcesAlone } from './commonSources/sourcesAlone';
import {
  type DbnRun,
  isCalculationRunning,
  isDynamicRunOver,
  ModelChangedError,
  tellDynamicFailure,
  throwIfRunCancelled,
  withDynamicRun,
} from './dynamicRun/activeDynamicRun';
import {
  calculateDynamicNetwork,
  calculateDynamicNetworkCases,
  type DynamicRunOptions,
  stepWithDraws,
  tellProblems,
} from './dynamicRun/dynamicNetworkRun';
import { plannedStepIn } from './dynamicRun/dynamicStepKeys';
import { calculateDbn, calculateSharedHubs, classifyDbn } from './routes/dbnRoutes';

/** A group being calculated, with what its notices and its storing need. */
interface GroupRun {
  /** As it was when the run began. */
  model: Model;
  /** The same with what the common sources are by themselves. */
  alone: Model;
  group: SharedHubGroup;
  /**
   * By network id. Empty when preparedRun returns it, and filled by calculateSharedGroup before
   * either joint route reads it.
   */
  steps: Record<string, DbnStepPlan>;
  /** The case calculated in. */
  shownCase: string;
  /** Given when the answers are those of this case alone. */
  caseId?: string;
  /**
   * With it the number of draws grows until the target is met; without it the particle count of
   * the settings is the number of draws.
   */
  precision?: DbnPrecisionRequest;
  /** One of the networks reads another step by step, which draws of the common sources don't allow. */
  isFed: boolean;
  chainNames: string;
  hubNames: string;
  /** "their common source, Weather" */
  sources: string;
}

/**
 * Calculates dynamic networks together with the ordinary networks that they all read. Where that cannot be done it
 * answers false, and each is to be calculated on its own.
 */
export async function calculateSharedGroup(
  group: SharedHubGroup,
  { precision }: DynamicRunOptions = {},
  caseId?: string,
): Promise<boolean> {
  // A run in progress is left alone, and nothing is stored or told.
  if (isCalculationRunning()) return false;
  const read = readChains(group);
  // A network that another one reads needs an answer before the reader can be planned, and that
  // answer rests in turn on the sources, so these are stored first.
  if (read.length) {
    const before = await preparedRun(group, precision, caseId);
    if (!before || !isStillSo(before)) return false;
    // They read what the sources are by themselves.
    if (before.alone !== before.model) storeTogether(before, ownFindings(before), {});
  }
  // One at a time in the order of readChains, as each may read the one before. A run that is over
  // ends the whole group.
  for (const id of read) {
    await calculateUnanswered(id, { precision }, caseId);
    if (isDynamicRunOver()) return false;
  }

  // Prepared anew, because the calculations above have changed the open model. Keeping the earlier
  // snapshot would make the later comparison with the store rest on old answers.
  const run = await preparedRun(group, precision, caseId);
  if (!run) return false;
  const { model, alone, shownCase, steps } = run;
  for (const id of group.chains) {
    // Planned from `alone`, where the sources don't yet reflect the networks' data. Planned from
    // the case's combined results, that data would be counted twice.
    const planned = await stepWithDraws(id, shownCase, alone);
    tellProblems(id, `${nameOf(model, id)} cannot be calculated yet`, planned);
    // One network without a step stops the group, since both joint routes need a step for each.
    if (!planned.step) return false;
    steps[id] = planned.step;
  }
  if (isDynamicRunOver()) return false;
  // A single network with a one-way input rules out the one-step route for the whole group; the
  // joint draws are then tried directly.
  const readsOneWay = group.chains.some((id) => sharedInputsOf(model, id).oneWay);
  if (!readsOneWay) {
    if (await tryRegimeMixture(run)) return true;
    // tryRegimeMixture gives false for a declined step as well as for a run that is over, and only
    // the first may go on to the draws.
    if (isDynamicRunOver()) return false;
  }
  if (!run.isFed && (await calculateWithDraws(run))) return true;
  // Each network then reads what the sources are by themselves.
  if (!isDynamicRunOver() && isStillSo(run)) storeTogether(run, ownFindings(run), {});
  return false;
}

/** The run before its networks are planned; null when that is not to be. */
async function preparedRun(
  group: SharedHubGroup,
  precision: DbnPrecisionRequest | undefined,
  caseId: string | undefined,
): Promise<GroupRun | null> {
  const { model, activeCaseId } = useModelStore.getState();
  // One may have been removed meanwhile.
  if (![...group.hubs, ...group.chains].every((id) => networkById(model, id))) return null;
  // A given case wins over the one that is open; without either the first case is taken.
  const shownCase = caseId ?? activeOrFirstCaseId(model, activeCaseId);
  // Where the sources hear nothing of the networks' data, the model itself serves as `alone`.
  // ownFindings and calculateSharedGroup recognise that by identity, so a copy must not be put
  // here.
  const alone = hearsOfData(model, group) ? await sourcesAlone(model, group, shownCase) : model;
  // Nothing came back because the run of the sources failed or was cancelled, which has been told
  // already.
  if (!alone) return null;
  const names = (ids: string[]) => ids.map((id) => nameOf(model, id));
  return {
    model,
    alone,
    group,
    steps: {},
    shownCase,
    caseId,
    precision,
    isFed: group.chains.some((id) => dynamicSourcesOf(model, id).length),
    chainNames: names(group.chains).join(', '),
    hubNames: names(group.hubs).join(', '),
    sources: commonSourceWords(names(group.hubs)),
  };
}

/** Calculates the common sources by themselves, from which the dynamic networks are planned. */
async function sourcesAlone(model: Model, { hubs, chains }: SharedHubGroup, caseId: string) {
  // Set from within the run, whose own result only says whether it is to be noted. It stays
  // undefined when the calculation throws.
  let alone: Model | undefined;
  const calculate = async ({ controller }: DbnRun) => {
    alone = await withSourcesAlone(model, hubs, caseId, controller.signal);
    // It is only a part of the run, which is noted as a whole.
    return false;
  };
  // Run under the first network's id, like both joint routes, but a failure is told with the names
  // of the sources.
  await withDynamicRun(chains[0], undefined, calculate, (error, outcome) =>
    tellDynamicFailure(chains[0], hubs.map((id) => nameOf(model, id)).join(', '), error, outcome),
  );
  return alone;
}

/** Of sources that hear nothing of the dynamic networks' data the case has the results already. */
function ownFindings({ model, alone, group, shownCase }: GroupRun): HubFindings {
  // Nothing was calculated apart, so there is nothing to write back.
  if (alone === model) return { results: [] };
  const { results, diagnostics = {} } = caseById(alone, shownCase)!;
  // The case holds results of other networks too, and only those of the sources may be written. A
  // source without diagnostics gets no entry.
  return {
    results: results.filter(({ network }) => group.hubs.includes(network!)),
    diagnostics: Object.fromEntries(
      group.hubs.flatMap((id) => (entryOf(diagnostics, id) ? [[id, diagnostics[id]]] : [])),
    ),
  };
}

/** "their common source, A"; "their common sources, A, B and C" */
function commonSourceWords(names: readonly string[]): string {
  if (names.length === 1) return `their common source, ${names[0]}`;
  return `their common sources, ${names.slice(0, -1).join(', ')} and ${names.at(-1)}`;
}

/**
 * The id stands in when the network is gone or its name is empty.
 */
function nameOf(model: Model, networkId: string) {
  return networkById(model, networkId)?.name || networkId;
}

/** The dynamic networks of the group that others of it read, each after those that it reads itself. */
function readChains({ chains }: SharedHubGroup) {
  const { model } = useModelStore.getState();
  const isRead = (id: string) =>
    chains.some((other) => other !== id && upstreamNetworks(model, other).includes(id));
  // The count of upstream networks gives the order. Where B reads A and C reads B, the answer is
  // A, then B; C is left out as nobody reads it. The filter has made a new array, so sorting
  // leaves the group's own order alone.
  const depth = (id: string) => upstreamNetworks(model, id).length;
  return chains.filter(isRead).sort((a, b) => depth(a) - depth(b));
}

/** What others read step by step must have an answer before they can be planned. */
async function calculateUnanswered(id: string, options: DynamicRunOptions, caseId?: string) {
  // Read from the store at each call, since the network calculated just before has changed it.
  const { model, activeCaseId } = useModelStore.getState();
  const shown = caseById(model, caseId ?? activeOrFirstCaseId(model, activeCaseId));
  const network = networkById(model, id);
  // A network that was removed, or whose answer is still current for the case, needs no run.
  if (!network || (shown && hasCurrentAnswer(model, network, shown))) return;
  if (caseId === undefined) await calculateDynamicNetwork(id, options);
  else await calculateDynamicNetworkCases(id, [caseId], options);
}

/** Draws the common sources jointly and runs every dynamic network at each draw. */
async function calculateWithDraws(run: GroupRun): Promise<boolean> {
  const { model, group, steps, shownCase, precision, chainNames, hubNames, sources } = run;
  const { chains } = group;
  const outer = particleCountOf(model.settings?.particle);
  const say = (notice: Omit<Notification, 'id'>) => notify({ id: `shared-hubs-${chains[0]}`, ...notice });
  // A target of 0.01 reads ±1.0%. It is undefined without a precision, which also drops the
  // closing sentence on precision.
  const within = precision && `±${(100 * precision.target).toFixed(1)}%`;
  const draws = precision
    ? `Joint draws of ${hubNames} from ${precision.start}, doubled until the figures are within ${within} or ${precision.maxParticles} draws`
    : `${outer} joint draws of ${hubNames}`;
  say({
    intent: 'info',
    timeout: 0,
    logOnly: true,
    title: `Calculating ${chains.length} dynamic networks with ${sources}`,
    body: `${draws}, each of ${chainNames} calculated at every draw, the draws weighted by every network's findings. This can take a few minutes.`,
  });
  const calculate = async (active: DbnRun) => {
    // Gives the active run this group's own test for a changed model, covering the sources and all
    // the networks rather than the first one.
    active.isStillSo = () => isStillSo(run);
    // The request is built from the model with its data, unlike the steps, which were planned from
    // the sources alone.
    const request = sharedHubsRequest(model, group, steps, {
      dataSetId: shownCase,
      outer,
      precision,
      ...particleSeedOption(model.settings?.particle),
    });
    const answer = await calculateSharedHubs<SharedAnswer>(request, active.controller.signal);
    // Checked after the wait and before any notice or write, so that a cancelled run leaves the
    // store as it was.
    throwIfRunCancelled(active);
    // A refusal of the group is an ordinary answer, not an error. False sends calculateSharedGroup
    // on to store the sources' own findings.
    if (answer.refused) {
      say({
        intent: 'warning',
        timeout: 0,
        title: `Not calculated with ${sources}`,
        body: `${answer.refused} Each dynamic network is calculated on its own instead, reading ${hubNames} step by step.`,
      });
      return false;
    }
    // One network that doesn't read one way is enough for the sources to take findings from the
    // draws. If all read one way, the sources' stored results are left as they are.
    const isCombined = chains.some((id) => !sharedInputsOf(model, id).oneWay);
    const answers = Object.fromEntries(
      chains.flatMap((id) => {
        // A refusal of one network doesn't spoil the rest: it is told under that network's name
        // and left out of what is stored, and the run still counts as done.
        const own = entryOf(answer.chains, id);
        if (own?.refused) tellDynamicFailure(id, nameOf(model, id), new Error(own.refused), 'failed');
        if (!own || own.refused) return [];
        return [[id, withStepsApartNote(chainAnswerFromShared(steps[id], own, answer), model, id)]];
      }),
    );
    storeTogether(run, isCombined ? hubFindingsFromShared(model, answer) : { results: [] }, answers);
    // Three cases: met, not reached, or no word of it. Only a missed target turns the notice into
    // a warning that stays and quotes the engine's warnings.
    const reached = answer.diagnostics?.precision;
    const isShort = reached === 'not reached';
    say({
      intent: isShort ? 'warning' : 'success',
      timeout: isShort ? 0 : 12_000,
      logOnly: true,
      title: `${chains.length} dynamic networks calculated with ${sources}`,
      body: [
        answer.method,
        reached === 'met' && within && `Precision met: the figures within ${within}.`,
        ...(isShort ? (answer.warnings ?? []) : []),
      ]
        .filter(Boolean)
        .join(' '),
    });
    return true;
  };
  return withDynamicRun(chains[0], undefined, calculate, (error, outcome) => {
    // Only a real failure gets the notice that each network is calculated on its own; the other
    // outcomes, such as a cancelled run, are told in the common way.
    if (outcome !== 'failed') tellDynamicFailure(chains[0], chainNames, error, outcome);
    else
      say({
        intent: 'error',
        timeout: 0,
        title: `Not calculated with ${sources}`,
        body: `${error.message} Each dynamic network is calculated on its own instead.`,
      });
  });
}

/** Tries the whole group as one step whose regimes are the common sources' steps, without any sampling. */
async function tryRegimeMixture(run: GroupRun): Promise<boolean> {
  const { model, group, steps, shownCase, chainNames, hubNames } = run;
  const { hubs, chains } = group;
  // The networks' steps and the sources are merged into one step with prefixed node ids. Where
  // that can't be done, the problems become the reason given for going on without it.
  const { joint, problems } = buildJointStep(model, group, steps, shownCase);
  if (!joint) return declined(run, problems.join('; '));
  // An engine that fails to classify counts as one that can't take the step. No notice is given,
  // and the draws are tried next.
  const kind = await classifyDbn(joint.step).catch(() => null);
  if (!kind || isDynamicRunOver()) return false;
  const { regimeMixture } = kind;
  // Anything but true declines: a string is the engine's own reason, and other values get a
  // general one.
  if (regimeMixture !== true)
    return declined(
      run,
      typeof regimeMixture === 'string' ? regimeMixture : 'the engine does not take it as a regime mixture',
    );

  const say = (notice: Omit<Notification, 'id'>) => notify({ id: `shared-hubs-${chains[0]}`, ...notice });
  // A group may have no sources at all, only networks that read each other, and then no regimes
  // are named.
  const regimes = hubs.length ? `, the years of ${hubNames} as regimes` : '';
  say({
    intent: 'info',
    timeout: 0,
    logOnly: true,
    title: `Calculating ${chains.length} dynamic networks together`,
    body: `${chainNames} as one step${regimes}: a deterministic regime mixture, nothing sampled.`,
  });
  const calculate = async (active: DbnRun) => {
    active.isStillSo = () => isStillSo(run);
    const particle = model.settings?.particle;
    // The paths are draws kept for networks that read this answer later. They come from an exact
    // result, so the seed and count affect them and not the figures.
    const options = {
      paths: joint.paths,
      pathDraws: drawsOfPaths(joint, particleCountOf(particle)),
      ...particleSeedOption(particle),
    };
    const answer = normaliseDbnResult(await calculateDbn(joint.step, options, active.controller.signal));
    throwIfRunCancelled(active);
    // Turns the regimes' figures for each step back into results of the source nodes, such as step
    // 2 into rain_2.
    const found = regimeHubFindings(model, joint.regimes, answer);
    // Must come before the storing: a source with only some nodes answered would leave old and new
    // figures side by side in the case. The throw is told below as a failure, and nothing has been
    // written.
    if (!answersEveryNode(model, hubs, found.results))
      throw new Error(`It gave no answer for some nodes of ${hubNames}.`);
    // The precision was not used here, so it is left out of the run that is stored; otherwise the
    // key would claim it.
    storeTogether({ ...run, precision: undefined }, found, splitJointAnswer(answer, chains, joint));
    const { exact, method, warnings = [] } = answer;
    // With warnings the notice is shown and stays; without them it goes only to the log.
    say({
      intent: warnings.length ? 'warning' : 'success',
      timeout: warnings.length ? 0 : 12_000,
      logOnly: !warnings.length,
      title: `${chains.length} dynamic networks calculated together`,
      body: [exact || method, ...warnings].filter(Boolean).join(' '),
    });
    return true;
  };
  // Nothing is stored on a failure, so the group can still go on to the draws.
  return withDynamicRun(chains[0], undefined, calculate, (error, outcome) => {
    if (outcome !== 'failed') tellDynamicFailure(chains[0], chainNames, error, outcome);
    else
      say({
        intent: 'warning',
        timeout: 0,
        title: `${chainNames}: not calculated as one step`,
        body: `${error.message} ${hubs.length ? 'The shared route is used instead.' : 'Each is calculated on its own instead.'}`,
      });
  });
}

/** The fewest and the most joint draws that other networks get of the run. */
const PATH_DRAWS = [1000, 16_000];

function drawsOfPaths({ paths, step }: JointStep, particles: number) {
  const [fewest, most] = PATH_DRAWS;
  // The numbers kept for one draw: 2 paths over 10 rows and a horizon of 5 make 2 × 15 = 30.
  const numbers = paths.length * (step.table.rows.length + (step.horizon ?? 0));
  // The lower bound is applied last and so wins over the others: 40 particles still give 1000
  // draws, and so does a long step whose share of the kept numbers is less. At the other end
  // 50,000 particles give 16,000 at most. Without paths the divisor is 1.
  return Math.max(fewest, Math.floor(Math.min(particles, most, KEPT_PATH_NUMBERS / Math.max(1, numbers))));
}

/**
 * Gives false in each case, so that tryRegimeMixture can return it directly. The wording follows
 * `isFed`, because calculateSharedGroup skips the draws for such a group.
 */
function declined(
  { group: { hubs, chains }, isFed, chainNames, hubNames, sources }: GroupRun,
  reason: string,
) {
  // An id of its own keeps this notice apart from those on the progress of the draws.
  notify({
    id: `combined-${chains[0]}`,
    intent: 'info',
    timeout: 12_000,
    logOnly: true,
    ...(!isFed
      ? {
          title: `${chainNames}: sampled with ${sources}`,
          body: `Not calculated as one step, ${reason}: ${hubNames} ${hubs.length > 1 ? 'are' : 'is'} drawn and every dynamic network run at each draw instead.`,
        }
      : {
          title: `${chainNames}: calculated one by one`,
          body: `Not calculated as one step, ${reason}: each network reads the one it is linked from step by step, its answer at each step.`,
        }),
  });
  return false;
}

function answersEveryNode({ networks }: Model, hubs: readonly string[], results: NodeResult[]) {
  // The null character keeps the two ids apart: without a separator, network a with node bc and
  // network ab with node c would give the same key.
  const answered = new Set(results.map(({ network, node }) => `${network}\0${node}`));
  // With no sources there is nothing to answer, and the result is true.
  return networks
    .filter(({ id }) => hubs.includes(id))
    .every(({ id, nodes }) => nodes.every((node) => answered.has(`${id}\0${node.id}`)));
}

/**
 * Writes what was found of the common sources and the dynamic networks' answers in one change, as each rests on the
 * other: into the case that was calculated, or into all where they give the networks the same to read.
 */
function storeTogether(run: GroupRun, found: HubFindings, answers: Record<string, DbnResult>) {
  // The calculation took time, and an answer for a model that has since changed must not be
  // written.
  if (!isStillSo(run)) throw new ModelChangedError();
  const { model, alone, steps, shownCase, caseId, precision } = run;
  // The answers go into the model as it is now, not into the snapshot, so that edits outside the
  // group made during the run are kept.
  const { model: open, setModel } = useModelStore.getState();
  const engine = modelDefaultEngine(open);
  // Each served case gets the same findings of the sources.
  const calculated = servedCases(run).map(({ id }) => ({ id, engine, ...found }));
  const { dataSets } = applyResults(open, calculated, { merge: true, calculated: model });
  const networks = open.networks.map((network) => {
    const answer = entryOf(answers, network.id);
    if (!answer) return network;
    // The key is made from what was really calculated: the step planned from `alone`, the
    // snapshot's settings and the precision. Taken from the open model, it could describe another
    // run.
    const key = dbnResultKey(
      plannedStepIn(alone, network.id, shownCase).step,
      model.settings?.particle,
      precision,
    );
    // The basis also comes from the snapshot, so later edits make the answer out of date.
    const basis = basisOfAnswer(answer, basisOf(model, shownCase, network.id)!);
    const result = withoutDrawsNoted(resultOfPlan(answer, steps[network.id]), model, network.id);
    const entry = { result, key, basis, at: Date.now() };
    // Taken out so that an answer which serves all cases replaces those kept by case; with a case
    // id they are put back beside the new entry.
    const { dbnCaseResults, ...rest } = network;
    // For a single case the network's general answer is filled only if it had none, and an
    // existing one stays.
    return caseId
      ? {
          ...rest,
          dbnResult: rest.dbnResult ?? entry,
          dbnCaseResults: { ...dbnCaseResults, [caseId]: entry },
        }
      : { ...rest, dbnResult: entry };
  });
  // A model that the store doesn't accept is treated like one that changed, so the caller never
  // takes the answers as stored.
  if (!setModel({ ...open, networks, dataSets })) throw new ModelChangedError();
}

/** The open model still is what was calculated. */
function isStillSo(run: GroupRun) {
  const { hubs, chains } = run.group;
  const caseIds = servedCases(run).map(({ id }) => id);
  // Only the group's networks and the served cases are compared, so work elsewhere in the model
  // doesn't end the run.
  return hasSameBasis(run.model, useModelStore.getState().model, {
    networkIds: [...hubs, ...chains],
    caseIds,
  });
}

function servedCases({ caseId }: GroupRun) {
  const { dataSets } = useModelStore.getState().model;
  // With a case id only that case is served; without one, all that are not derived for something
  // else. Read from the open model, so cases added during the run count too.
  return dataSets.filter((each) => (caseId ? each.id === caseId : !each.derivedFor));
}
