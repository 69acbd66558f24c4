import type { Case, Model, Network } from '../../common/document/documentTypes';
import type { DbnResult } from '../../common/document/resultTypes';
import { normaliseDbnResult, resultOfPlan } from '../../common/results/dynamicAnswers';
import type {
  CalcAnswer,
  CalcRequest,
  CaseAnswer,
  DynamicStage,
  OrdinaryStage,
} from '../../common/routes/calculationTypes';
import { records } from '../document/foreignRecords';
import { calculateStep, type StepOptions } from '../dynamic/calculateStep';
import { standInsOf } from '../dynamic/standIns';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import type { Stop } from '../work/stop';
import { jsonBytes, WrittenList } from '../work/writtenList';

type WrittenAnswer = Omit<CalcAnswer, 'dataSets'> & { dataSets: WrittenList };
type Calculate = (body: CalcRequest, context: RouteContext) => Promise<WrittenAnswer>;

/** By the end of the sentence clients know that they have to ask for one stage after another. */
const ENDING = 'in one calculation by this engine yet.';

function refused(what: string) {
  return new Refusal(`${what} ${ENDING}`);
}

/** Longer runs are better asked for by themselves: then they tell how far they are, and the model can be edited meanwhile. */
const MOST_MS = 1000;

/**
 * Ordinary networks and those over time in one calculation, stage by stage and each by the functions of its own route, so
 * that the figures are those of separate requests. Whatever needs the client in between is refused.
 */
export async function calculateStages(
  request: CalcRequest,
  context: RouteContext,
  calculate: Calculate,
): Promise<WrittenAnswer> {
  try {
    return await calculateAll(request, context, calculate);
  } catch (error) {
    // Stage by stage the others still get their figures.
    if (!(error instanceof Refusal) || error.message.endsWith(ENDING)) throw error;
    throw refused('Networks of which one can’t be calculated are not calculated');
  }
}

async function calculateAll(
  { stages = [], model: given, dataSets, ...request }: CalcRequest,
  context: RouteContext,
  calculate: Calculate,
): Promise<WrittenAnswer> {
  if (!given) throw new Refusal('The request brings no model.');
  const runs = stages.filter((stage): stage is DynamicStage => 'network' in stage);
  const nameOf = (id: string) => given.networks.find((network) => network.id === id)?.name || id;
  const unplanned = runs.find(({ cases }) => !cases);
  if (unplanned)
    throw refused(
      `“${nameOf(unplanned.network)}” is not calculated together with the networks that it reads`,
    );
  if (!runs.length || runs.length === stages.length) throw refused('Networks of one kind are not calculated');
  const isByCase =
    runs.some((run) => run.isPerCase) || given.networks.some(({ dbnCaseResults }) => dbnCaseResults);
  if (isByCase && records(dataSets).length > 1)
    throw refused('Networks over time with an answer for each case are not calculated');

  let cases = records(dataSets);
  let model = { ...given, networks: given.networks.map((network) => shownIn(network, cases[0]?.id)) };
  const answers = new Map<string, CaseAnswer>();
  const told = new Set<string>();
  let last: WrittenAnswer | undefined;
  for (const stage of stages) {
    if ('network' in stage) {
      const found = await answersOverTime(stage, context);
      for (const [id, results] of found) {
        const own = answers.get(id) ?? { id, results: [] };
        answers.set(id, { ...own, dbnResults: { ...own.dbnResults, [stage.network]: results } });
      }
      model = withAnswer(model, stage, [...found.values()][0]);
      continue;
    }
    last = await calculateOrdinary(stage, { ...request, model, dataSets: cases }, context, calculate);
    for (const text of last.warnings ?? []) told.add(text);
    const found = last.dataSets.texts.map((text): CaseAnswer => JSON.parse(new TextDecoder().decode(text)));
    for (const answer of found) answers.set(answer.id, joined(answers.get(answer.id), answer));
    cases = cases.map((each) =>
      withResults(
        each,
        found.find(({ id }) => id === each.id),
      ),
    );
  }
  return {
    ...last!,
    dataSets: new WrittenList([...answers.values()].map(jsonBytes)),
    ...(told.size && { warnings: [...told] }),
  };
}

/** The answer in each case; throws when it takes long. */
async function answersOverTime(
  { cases = [], options = {}, calculationMode }: DynamicStage,
  context: RouteContext,
): Promise<Map<string, DbnResult>> {
  const started = performance.now();
  const stop: Stop = {
    get stopped() {
      return context.stop.stopped;
    },
    check() {
      context.stop.check();
      if (performance.now() - started > MOST_MS)
        throw refused('Networks over time that take long are not calculated');
    },
  };
  const calculation = { run: { ...context.run, stop }, workers: context };
  const answers = new Map<string, DbnResult>();
  for (const { id, step, downstream } of cases) {
    const asked = { ...options, ...(downstream && { downstream }) } as StepOptions;
    answers.set(id, await calculateStep(step, asked, calculationMode, calculation));
  }
  return answers;
}

/** The network with the answer that counts in the case as its only one. */
function shownIn({ dbnCaseResults = {}, ...network }: Network, caseId: string): Network {
  return Object.hasOwn(dbnCaseResults, caseId) ? { ...network, dbnResult: dbnCaseResults[caseId] } : network;
}

/** The model as it is once the client has stored the answer. */
function withAnswer(model: Model, { network, cases }: DynamicStage, answer: DbnResult): Model {
  const result = resultOfPlan(normaliseDbnResult(answer), cases![0].step);
  const networks = model.networks.map((each) =>
    each.id === network ? { ...each, dbnResult: { result, key: '', at: 0 } } : each,
  );
  return { ...model, networks };
}

function calculateOrdinary(
  { networkIds, caseIds }: OrdinaryStage,
  { model, dataSets, ...request }: CalcRequest,
  context: RouteContext,
  calculate: Calculate,
): Promise<WrittenAnswer> {
  const standIns = standInsOf(model!, networkIds);
  const body = {
    ...request,
    model: standIns.model,
    dataSets: dataSets.filter(({ id }) => caseIds.includes(id)),
    networkIds: standIns.networkIds,
    particlePrior: standIns.particlePriors,
  };
  return calculate(body, context);
}

/** What was calculated of other networks in the case stays. */
function joined(before: CaseAnswer | undefined, answer: CaseAnswer): CaseAnswer {
  if (!before) return answer;
  return {
    ...before,
    ...answer,
    results: [...before.results, ...answer.results],
    diagnostics: { ...before.diagnostics, ...answer.diagnostics },
    ...((before.retained || answer.retained) && { retained: { ...before.retained, ...answer.retained } }),
  };
}

function withResults(each: Case, answer: CaseAnswer | undefined): Case {
  if (!answer) return each;
  const fresh = new Set(answer.results.map(({ network }) => network));
  const kept = (each.results ?? []).filter(({ network }) => !fresh.has(network));
  return { ...each, results: [...kept, ...answer.results] };
}
