import type { Model, Network } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type { DbnResult } from '../../common/document/resultTypes';
import type { CalcAnswer, CalcRequest } from '../../common/routes/calculationTypes';
import { completeModel } from '../document/completeModel';
import { records } from '../document/foreignRecords';
import { stepRoutes } from '../dynamic/separateParts';
import { standInsOf } from '../dynamic/standIns';
import { Refusal, unlessRefused } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { WrittenList, withMembers } from '../work/writtenList';
import { calculateDynamic } from './dynamic';

/** What `dbn/calculate` would be asked. */
type RunRequest = Parameters<typeof calculateDynamic>[0];

export type WrittenAnswer = Omit<CalcAnswer, 'dataSets'> & { dataSets: WrittenList };

/** By the end of the sentence clients know that they have to ask for one network after another. */
function notInOne(what: string) {
  return new Refusal(`${what} in one calculation by this engine yet.`);
}

/**
 * Calculates dynamic networks, and then the ordinary ones, which may read them; each by the functions that answer separate
 * requests, so that the figures are the same.
 */
export async function calculateWithRuns(
  { dbnRuns, ...body }: CalcRequest,
  context: RouteContext,
  calculate: (body: CalcRequest, context: RouteContext) => Promise<WrittenAnswer>,
): Promise<WrittenAnswer> {
  if (!body.model) throw new Refusal('The request brings no model.');
  const model = completeModel(body.model);
  const runs = dbnRuns as Record<string, RunRequest>;
  await refuseOthers(model, body, runs);
  try {
    const answers: Record<string, DbnResult> = {};
    for (const [id, run] of Object.entries(runs)) {
      const { cases, results } = (await calculateDynamic(run, context)) as {
        cases?: { results: DbnResult }[];
        results?: DbnResult;
      };
      answers[id] = results ?? cases![0].results;
    }
    const [first] = records(body.dataSets);
    const networks = model.networks.map((network) =>
      withAnswer(network, entryOf(answers, network.id), first?.id),
    );
    const { particlePriors, ...standIns } = standInsOf({ ...model, networks }, body.networkIds);
    const { dataSets, ...answer } = await calculate(
      { ...body, model: standIns.model, networkIds: standIns.networkIds, particlePrior: particlePriors },
      context,
    );
    const [text, ...others] = dataSets.texts;
    return { ...answer, dataSets: new WrittenList([withMembers(text, { dbnResults: answers }), ...others]) };
  } catch (error) {
    // One after another, all but the faulty one get their figures.
    if (error instanceof Refusal) throw notInOne('Networks of which one has an error are not calculated');
    throw error;
  }
}

/**
 * Runs of more steps times particles are better asked for by themselves: the model can then be edited meanwhile, and the
 * others are answered first.
 */
const MOST_WORK = 100_000;
/** An exact step lasts as long as one of so many particles, and to learn what is fixed for the run as long as the others. */
const [EXACT, FEWEST] = [2000, 4000];

async function refuseOthers(
  { networks }: Model,
  { networkIds, dataSets, dbnPrecision }: CalcRequest,
  runs: Record<string, RunRequest>,
) {
  const asked = networks.filter(({ id, nodes }) => nodes.length && (networkIds?.includes(id) ?? true));
  const reader = asked.find(({ id, kind }) => kind === 'dynamic' && !entryOf(runs, id));
  if (reader) throw notInOne(`“${reader.name}” and the networks that it reads are not calculated`);
  if (asked.some(({ unrolledFrom }) => unrolledFrom))
    throw notInOne('Networks that are written out over their steps are not calculated');
  // Each network climbs as far as it has to.
  if (dbnPrecision) throw notInOne('Dynamic networks that are to reach a precision are not calculated');
  let work = 0;
  for (const { step, cases = [], options, calculationMode } of Object.values(runs))
    for (const plan of step ? [step] : cases.map((each) => each.step)) {
      // What is wrong with a plan is told when it is calculated.
      const routes = await unlessRefused(() => stepRoutes(plan, calculationMode));
      const isExact = routes?.kind.exact === 'exact' && !routes.kind.sampled;
      const each = isExact ? EXACT : Math.max(options?.particles ?? 0, FEWEST);
      work += each * (plan.table.rows.length + plan.horizon);
    }
  if (work > MOST_WORK) throw notInOne('Dynamic networks that take long are not calculated');
  const isByCase =
    Object.values(runs).some(({ cases }) => cases) || networks.some((network) => network.dbnCaseResults);
  if (isByCase && records(dataSets).length > 1)
    throw notInOne('Dynamic networks with an answer for each case are not calculated');
}

/** The network as the case sees it: with its new answer, else with that of an earlier run. */
function withAnswer(network: Network, result: DbnResult | undefined, caseId: string): Network {
  if (result) return { ...network, dbnResult: { result, key: '', at: 0 } };
  const own = entryOf(network.dbnCaseResults, caseId);
  return own ? { ...network, dbnResult: own } : network;
}
