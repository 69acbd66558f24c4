import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { integerSmoothCurve } from '../../../common/results/densityCurves';
import { numberBins } from '../../../common/results/marginalBins';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { asCalculatedBy } from '../../model/basis/basis';
import { basesOfResults } from '../../model/basis/resultBases';
import { pageTurn, pausesEvery } from '../../model/document/pageTurns';
import { widenErrorsByDistinctDraws } from '../dynamic/distinctDraws';
import { currentEngineBuild } from './modelToken';

/** Networks that the engine made for the end of a dynamic network's run. */
const INTERNAL_NETWORK = /__dbnEnd$/;

interface ApplyOptions {
  /** Results of networks that the answer does not hold stay. */
  merge?: boolean;
  /** The model that was calculated, when the open one may have changed since. */
  calculated?: Model;
}

/**
 * Reads the distributions of an answer, with pauses in which the page answers. Each is read only once, so it is quick
 * then to put the results into the model.
 */
export async function readDistributions(answer: readonly CaseCalcResult[]): Promise<void> {
  const pause = pausesEvery(30);
  for (const { results } of answer)
    for (const result of results) {
      numberBins(result);
      const pausing = pause();
      if (pausing) await pausing;
    }
  await pageTurn();
}

/** The model with the answer's results in its cases. */
export function applyResults(
  model: Model,
  answer: CaseCalcResult[],
  { merge = false, calculated = model }: ApplyOptions = {},
): Model {
  const byCase = new Map(answer.map((result) => [result.id, result]));
  const numeric = numericTypes(model.networks);
  const dataSets = model.dataSets.map((each) => {
    const result = byCase.get(each.id);
    return result ? calculatedCase(calculated, each, result, numeric, merge) : each;
  });
  return widenErrorsByDistinctDraws({ ...model, dataSets });
}

type NumericTypes = ReadonlyMap<string, string>;

function numericTypes(networks: Network[]): NumericTypes {
  return new Map(
    networks.flatMap(({ id, nodes }) =>
      nodes.map((node) => [`${id}|${node.id}`, node.configuration.type] as const),
    ),
  );
}

function calculatedCase(
  model: Model,
  each: Case,
  answer: CaseCalcResult,
  types: NumericTypes,
  merge: boolean,
): Case {
  const { engine, sharpen, ess, runStopReason, modelCouldBuyTotal, precisionTable, retained } = answer;
  const fresh = answer.results
    .filter(({ network = '' }) => !INTERNAL_NETWORK.test(network))
    .map((result) => tidied(result, types, answer.diagnostics));
  const keyOf = ({ network, node }: NodeResult) => `${network}|${node}`;
  const replaced = new Set(fresh.map(keyOf));
  const kept = merge ? each.results.filter((result) => !replaced.has(keyOf(result))) : [];
  const calculated = new Set(fresh.map(({ network }) => network));
  /** What an earlier run told of a network goes with that network's results. */
  const stillTrue = <Told extends { network?: string }>(told: Told | undefined) =>
    merge && told?.network && !calculated.has(told.network) ? told : undefined;
  const shown = withoutAbsent({
    ...each,
    results: [...kept, ...fresh],
    engine: engine ?? each.engine,
    ess: ess ?? each.ess,
    sharpen: sharpen ?? stillTrue(each.sharpen),
    runStopReason: runStopReason ?? stillTrue(each.runStopReason),
    modelCouldBuyTotal,
    precisionTable,
    // Without a new one, the old one would describe the calculation before this.
    precisionReport: answer.precisionReport,
    retained,
    diagnostics: merge ? mergedDiagnostics(each, answer, fresh) : answer.diagnostics,
    engineBuilds: engineBuildsAfter(each, fresh),
  });
  // What they were calculated from tells whether they still are the model's.
  const origin = asCalculatedBy(model, engine ?? modelDefaultEngine(model));
  const { observations = [], interventions } = origin.dataSets.find(({ id }) => id === each.id) ?? each;
  const ids = [...calculated].filter((id) => id !== undefined);
  const bases = basesOfResults(origin, { ...shown, observations, interventions }, ids);
  return { ...shown, bases: { ...(merge && each.bases), ...bases } };
}

function withoutAbsent(each: Case): Case {
  return Object.fromEntries(Object.entries(each).filter(([, value]) => value !== undefined)) as Case;
}

/** Notes for each network with which build of the engine it was calculated. */
function engineBuildsAfter({ engineBuilds }: Case, fresh: NodeResult[]) {
  const build = currentEngineBuild();
  if (!build) return engineBuilds;
  const networks = new Set(fresh.flatMap(({ network }) => network ?? []));
  return { ...engineBuilds, ...Object.fromEntries([...networks].map((id) => [id, build])) };
}

function mergedDiagnostics(
  { diagnostics: before }: Case,
  { diagnostics }: CaseCalcResult,
  fresh: NodeResult[],
) {
  if (!diagnostics) return before;
  const calculated = new Set(fresh.map(({ network }) => network));
  // Discretisation tells nothing of a network, and what was told of its particles is over.
  const kept = Object.entries(before ?? {}).filter(([id]) => !calculated.has(id));
  const news = Object.entries(diagnostics).filter(
    ([id]) => calculated.has(id) || INTERNAL_NETWORK.test(id) || !before?.[id],
  );
  return Object.fromEntries([...kept, ...news]);
}

/** Sampled results as charts need them. */
function tidied(
  result: NodeResult,
  types: NumericTypes,
  diagnostics: Record<string, NetworkDiagnostics> | undefined,
): NodeResult {
  const { network = '', node, resultValues, smoothCurve, summaryStatistics } = result;
  const isInteger = types.get(`${network}|${node}`) === 'IntegerInterval';
  const { exact, exactForm, picture } = summaryStatistics ?? {};
  if (!isInteger || smoothCurve || exact || exactForm || picture) return result;
  const { ess, particles } = entryOf(diagnostics, network) ?? {};
  const curve =
    ess !== undefined && particles && ess < particles
      ? integerSmoothCurve(resultValues, ess / particles)
      : undefined;
  return curve ? { ...result, smoothCurve: curve } : result;
}
