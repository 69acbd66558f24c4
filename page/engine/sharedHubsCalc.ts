import type { Model } from '../../common/document/documentTypes';
import { particleCountOf, particleSeedOption } from '../../common/document/particleSettings';
import type { DbnResult, NodeResult } from '../../common/document/resultTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../common/routes/dynamicTypes';
import { normaliseDbnResult, resultOfPlan } from '../model/dynamic/dbnResult';
import { dbnResultKey, jsonKey } from '../model/dynamic/stepKeys';
import { type Notification, notify } from '../model/notices/notifications';
import { answerStillFits } from '../model/store/calculationContext';
import { useModelStore } from '../model/store/modelStore';
import { activeOrFirstCaseId, networkById } from '../model/store/storeModelHelpers';
import { regimeHubResults, splitJointAnswer } from './commonSources/jointAnswer';
import { buildJointStep } from './commonSources/jointStep';
import { dynamicFeedsOf, type SharedHubGroup, sharedInputsOf } from './commonSources/sharedHubs';
import {
  chainAnswerFromShared,
  hubResultsFromShared,
  type SharedAnswer,
} from './commonSources/sharedHubsAnswer';
import { sharedHubsRequest } from './commonSources/sharedHubsRequest';
import {
  type DbnRun,
  isCalculationRunning,
  lastDynamicRunOutcome,
  ModelChangedError,
  tellDynamicFailure,
  throwIfRunCancelled,
  withDynamicRun,
} from './dynamicRun/activeDynamicRun';
import { writeNodeResults } from './dynamicRun/downstreamAnswers';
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
  group: SharedHubGroup;
  steps: Record<string, DbnStepPlan>;
  /** The case calculated in. */
  shownCase: string;
  /** Given when the answers are those of this case alone. */
  caseId?: string;
  precision?: DbnPrecisionRequest;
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
  if (isCalculationRunning()) return false;
  const read = readChains(group);
  for (const id of read) await calculateUnanswered(id, { precision }, caseId);

  const { model, activeCaseId } = useModelStore.getState();
  const names = (ids: string[]) => ids.map((id) => nameOf(model, id));
  const steps: Record<string, DbnStepPlan> = {};
  for (const id of group.chains) {
    const planned = await stepWithDraws(id, caseId);
    if (!planned.step) {
      tellProblems(id, `${nameOf(model, id)} cannot be calculated yet`, planned);
      return false;
    }
    steps[id] = planned.step;
  }
  const run: GroupRun = {
    model,
    group,
    steps,
    shownCase: caseId ?? activeOrFirstCaseId(model, activeCaseId),
    caseId,
    precision,
    chainNames: names(group.chains).join(', '),
    hubNames: names(group.hubs).join(', '),
    sources: commonSourceWords(names(group.hubs)),
  };
  const readsOneWay = group.chains.some((id) => sharedInputsOf(model, id).oneWay);
  if (!readsOneWay) {
    if (await tryRegimeMixture(run)) return true;
    if (lastDynamicRunOutcome() === 'cancelled') return false;
  }
  return !read.length && calculateWithDraws(run);
}

/** "their common source, A"; "their common sources, A, B and C" */
export function commonSourceWords(names: readonly string[]): string {
  if (names.length === 1) return `their common source, ${names[0]}`;
  return `their common sources, ${names.slice(0, -1).join(', ')} and ${names.at(-1)}`;
}

function nameOf(model: Model, networkId: string) {
  return networkById(model, networkId)?.name || networkId;
}

/** The dynamic networks of the group that others of it read. */
function readChains({ chains }: SharedHubGroup) {
  const { model } = useModelStore.getState();
  const read = new Set(
    chains.flatMap((id) => Object.values(dynamicFeedsOf(model, id).inputs).map(({ source }) => source)),
  );
  return chains.filter((id) => read.has(id));
}

/** What others read step by step must have an answer before they can be planned. */
async function calculateUnanswered(id: string, options: DynamicRunOptions, caseId?: string) {
  const { model, dbnResults } = useModelStore.getState();
  if (caseId === undefined) {
    if (!dbnResults[id]) await calculateDynamicNetwork(id, options);
  } else if (!networkById(model, id)?.dbnCaseResults?.[caseId])
    await calculateDynamicNetworkCases(id, [caseId], options);
}

/** Draws the common sources jointly and runs every dynamic network at each draw. */
async function calculateWithDraws(run: GroupRun): Promise<boolean> {
  const { model, group, steps, shownCase, precision, chainNames, hubNames, sources } = run;
  const { chains } = group;
  const outer = particleCountOf(model.settings?.particle);
  const say = (notice: Omit<Notification, 'id'>) => notify({ id: `shared-hubs-${chains[0]}`, ...notice });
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
    const request = sharedHubsRequest(model, group, steps, {
      dataSetId: shownCase,
      outer,
      precision,
      ...particleSeedOption(model.settings?.particle),
    });
    const answer = await calculateSharedHubs<SharedAnswer>(request, active.controller.signal);
    throwIfRunCancelled(active);
    if (answer.refused) {
      say({
        intent: 'warning',
        timeout: 0,
        title: `Not calculated with ${sources}`,
        body: `${answer.refused} Each dynamic network is calculated on its own instead, reading ${hubNames} step by step.`,
      });
      return false;
    }
    const isCombined = chains.some((id) => !sharedInputsOf(model, id).oneWay);
    const answers = Object.fromEntries(
      chains.flatMap((id) => {
        const own = answer.chains?.[id];
        if (own?.refused) tellDynamicFailure(id, nameOf(model, id), new Error(own.refused), 'failed');
        return own && !own.refused ? [[id, chainAnswerFromShared(steps[id], own, answer)]] : [];
      }),
    );
    storeAnswers(run, isCombined ? hubResultsFromShared(model, answer) : [], answers);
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
    if (outcome === 'cancelled') tellDynamicFailure(chains[0], chainNames, error, outcome);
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
  const { joint, problems } = buildJointStep(model, group, steps, shownCase);
  if (!joint) return declined(run, problems.join('; '));
  const kind = await classifyDbn(joint.step).catch(() => null);
  if (!kind) return false;
  const { regimeMixture } = kind;
  if (regimeMixture !== true)
    return declined(
      run,
      typeof regimeMixture === 'string' ? regimeMixture : 'the engine does not take it as a regime mixture',
    );

  const say = (notice: Omit<Notification, 'id'>) => notify({ id: `shared-hubs-${chains[0]}`, ...notice });
  const regimes = hubs.length ? `, the years of ${hubNames} as regimes` : '';
  say({
    intent: 'info',
    timeout: 0,
    logOnly: true,
    title: `Calculating ${chains.length} dynamic networks together`,
    body: `${chainNames} as one step${regimes}: a deterministic regime mixture, nothing sampled.`,
  });
  const calculate = async (active: DbnRun) => {
    const options = { paths: joint.paths, ...particleSeedOption(model.settings?.particle) };
    const answer = normaliseDbnResult(await calculateDbn(joint.step, options, active.controller.signal));
    throwIfRunCancelled(active);
    const results = regimeHubResults(model, joint.regimes, answer);
    storeAnswers({ ...run, precision: undefined }, results, splitJointAnswer(answer, chains, joint));
    const { exact, method, warnings = [] } = answer;
    say({
      intent: warnings.length ? 'warning' : 'success',
      timeout: warnings.length ? 0 : 12_000,
      logOnly: !warnings.length,
      title: `${chains.length} dynamic networks calculated together`,
      body: [exact || method, ...warnings].filter(Boolean).join(' '),
    });
    return true;
  };
  return withDynamicRun(chains[0], undefined, calculate, (error, outcome) => {
    if (outcome === 'cancelled') tellDynamicFailure(chains[0], chainNames, error, outcome);
    else
      say({
        intent: 'warning',
        timeout: 0,
        title: `${chainNames}: not calculated as one step`,
        body: `${error.message} ${hubs.length ? 'The shared route is used instead.' : 'Each is calculated on its own instead.'}`,
      });
  });
}

function declined({ group: { hubs, chains }, chainNames, hubNames, sources }: GroupRun, reason: string) {
  notify({
    id: `combined-${chains[0]}`,
    intent: 'info',
    timeout: 12_000,
    logOnly: true,
    ...(hubs.length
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

/** Writes what was found of the common sources, then the dynamic networks' answers, whose keys rest on it. */
function storeAnswers(
  { model, group, steps, shownCase, caseId, precision }: GroupRun,
  hubResults: NodeResult[],
  answers: Record<string, DbnResult>,
) {
  const { model: open } = useModelStore.getState();
  const planIn = (shown: Model, id: string) => jsonKey(plannedStepIn(shown, id, shownCase).step);
  const fits =
    answerStillFits(model, open, { networkIds: group.hubs, caseIds: [shownCase] }) &&
    group.chains.every((id) => planIn(model, id) === planIn(open, id));
  if (!fits) throw new ModelChangedError();
  if (hubResults.length) writeNodeResults(shownCase, hubResults);
  for (const [id, answer] of Object.entries(answers)) {
    const result = resultOfPlan(answer, steps[id]);
    const { model: now, setDbnResult, setDbnCaseResults } = useModelStore.getState();
    const key = dbnResultKey(plannedStepIn(now, id, shownCase).step, now.settings?.particle, precision);
    const isStored = caseId
      ? setDbnCaseResults(id, { [caseId]: { result, key } })
      : setDbnResult(id, result, key);
    if (!isStored) throw new ModelChangedError();
  }
}
