import type { Analysis, AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { Contrast, ResultValue } from '../../../common/document/resultTypes';
import type { CausalReference } from '../../../common/routes/analysisRouteTypes';
import type { CausalConfig } from '../../../common/routes/causalRouteTypes';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { causalEffects, causalGenerate } from '../../engine/routes/causalRoutes';
import { NEEDS_CURRENT_ENGINE } from '../../engine/routes/routeClient';
import { isSameData } from '../../model/basis/digests';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { analysisCases, caseFacts, caseInterventions } from './causalCases';
import { type EffectsQuestion, effectsQuestion } from './causalEffectsQuery';
import {
  interventionRefs,
  policyEffectsRequest,
  questionInCase,
  withCaseInterventions,
  worldContrastRequest,
} from './causalRequests';
import { type CausalSetting, networksThatCount } from './causalScope';
import { calculateGenerated } from './counterfactualRun';
import { type Policy, policySettings } from './effectPolicies';
import { withEngineProgress } from './engineProgress';
import { putGeneratedCausalNetwork } from './generatedCausalNetworks';
import { storeCaseResult } from './storeCaseData';
import type { CaseRun } from './useCaseRuns';

/** The figures of one case: for each policy how the outcome differs from the reference, or how likely its states are. */
export interface CaseEffects {
  contrasts?: (Contrast[] | null)[];
  outcomeLaws?: (ResultValue[] | null)[];
  /** They are known from draws. */
  drawn?: boolean;
  /** Observed nodes that policies set. */
  overridden: CausalReference[];
  /** The generated network from which the figures are. */
  networkId?: string;
}

/** What was asked, with the answers by case id. */
interface AnswersByCase<Row> {
  outcome?: string;
  referenceIndex: number;
  policies: Policy[];
  caseIds: string[];
  byCase: Record<string, (Row | null)[]>;
  overriddenByCase: Record<string, CausalReference[]>;
  drawnByCase?: Record<string, boolean>;
}

export interface CausalEffectsData {
  contrasts?: AnswersByCase<Contrast[]>;
  outcomeLaws?: AnswersByCase<ResultValue[]>;
  generated?: GeneratedEffects;
}

interface GeneratedEffects extends Partial<Omit<AnswersByCase<never>, 'byCase'>> {
  networkId: string;
  /** By case. Where it is missing, one network has the answers of all cases, and the question stands here. */
  networkIds?: Record<string, string>;
}

/** Answers the analysis's question in one case, and keeps the answer in the analysis. */
export async function calculateEffects(run: CaseRun, analysis: AnalysisOf<'causalEffects'>): Promise<void> {
  const question = effectsQuestion(run.model, analysis.scope.networkId, analysis.settings);
  const effects = await runEffects(run, question, analysis);
  await storeCaseResult(run, analysis.id, (data: CausalEffectsData = {}) =>
    [run.caseId, ...(run.alike ?? [])].reduce(
      (known, caseId) => withEffects(known, question, caseId, effects),
      storedEffects(run.model, data),
    ),
  );
}

/** Answers the question in a case, from a network that is put into the model where the engine can write one. */
async function runEffects(
  run: CaseRun,
  question: EffectsQuestion,
  analysis: Pick<Analysis, 'id' | 'title'>,
): Promise<CaseEffects> {
  const { model, signal, caseId } = run;
  if (!question.isNumeric) return askEffects(run, question);
  const { config, policies } = requestsIn(model, question, caseId);
  const { referenceIndex, scope } = question;
  const outcome = scope.refOf(question.outcome!);
  const generated = await causalGenerate(
    model,
    { ...policyEffectsRequest(config, policies, referenceIndex), kind: 'effects' },
    { signal },
  );
  throwIfCancelled(signal);
  if (!generated?.effects) return askEffects(run, question);
  const networkId = await putGeneratedCausalNetwork(generated.effects, {
    ...{ analysis, caseId, signal },
    part: 'effects',
    source: networkById(model, outcome.network)!,
    outcome: outcome.node,
    ...(isSameInAllCases(model, outcome.network) && { sharedBy: run.asked ?? analysisCases(model) }),
  });
  await calculateGenerated(run, networkId);
  const figures = contrastsIn(useModelStore.getState().model, caseId, networkId, question);
  // Such a network says nothing that the engine could not tell without it.
  if (!figures) return askEffects(run, question);
  return { ...figures, overridden: generated.effects.overridden ?? [], networkId };
}

/** What a generated network's calculation told of a case; nothing unless it is told of every policy. */
function contrastsIn(
  model: Model,
  caseId: string,
  networkId: string,
  { policies, referenceIndex }: Pick<EffectsQuestion, 'policies' | 'referenceIndex'>,
): { contrasts: (Contrast[] | null)[]; drawn: boolean } | undefined {
  const told = entryOf(caseById(model, caseId)?.diagnostics, networkId)?.contrasts ?? [];
  const contrasts = policies.map(
    (_, i) => told.find(({ policyIndex }) => policyIndex === i)?.contrasts ?? null,
  );
  if (contrasts.some((each, i) => !each && i !== referenceIndex)) return undefined;
  return { contrasts, drawn: told.some((each) => each.drawn) };
}

/** What the analysis holds. In some files its figures are in the diagnostics of the generated network alone. */
export function storedEffects(model: Model, data: unknown): CausalEffectsData {
  const stored = (data ?? {}) as CausalEffectsData;
  if (stored.contrasts || !stored.generated?.policies) return stored;
  const { networkId, outcome, policies, referenceIndex = 0 } = stored.generated;
  const { caseIds = [], overriddenByCase = {} } = stored.generated;
  const found = caseIds.flatMap((id) => {
    const figures = contrastsIn(model, id, networkId, { policies, referenceIndex });
    return figures ? [{ id, ...figures }] : [];
  });
  const byCase = <T>(read: (each: (typeof found)[0]) => T) =>
    Object.fromEntries(found.map((each) => [each.id, read(each)]));
  return {
    contrasts: {
      ...{ outcome, policies, referenceIndex, overriddenByCase },
      caseIds: found.map(({ id }) => id),
      byCase: byCase(({ contrasts }) => contrasts),
      drawnByCase: byCase(({ drawn }) => drawn),
    },
    generated: { networkId, networkIds: byCase(() => networkId) },
  };
}

/** The same from the engine alone: the model gets no network. */
async function askEffects(run: CaseRun, question: EffectsQuestion): Promise<CaseEffects> {
  const { model, signal, calcId, caseId } = run;
  const { config, policies } = requestsIn(model, question, caseId);
  const { referenceIndex, isNumeric } = question;
  const options = { signal, calcId };
  if (isNumeric) {
    const answers = await withEngineProgress(
      run,
      Promise.all(
        policies.map((policy, i) =>
          i === referenceIndex
            ? null
            : causalEffects(model, worldContrastRequest(config, policies[referenceIndex], policy), options),
        ),
      ),
    );
    throwIfCancelled(signal);
    return {
      contrasts: answers.map((answer) => answer?.contrasts ?? null),
      drawn: answers.some((answer) => answer?.drawn),
      overridden: answers.find(Boolean)?.overridden ?? [],
    };
  }
  const request = { ...policyEffectsRequest(config, policies, referenceIndex), outcomeLaws: true as const };
  const {
    outcomeLaws,
    drawn,
    overridden = [],
  } = await withEngineProgress(run, causalEffects(model, request, options));
  throwIfCancelled(signal);
  if (!outcomeLaws) throw new Error(NEEDS_CURRENT_ENGINE);
  return {
    outcomeLaws: policies.map(
      (_, i) => outcomeLaws.find(({ policyIndex }) => policyIndex === i)?.result.resultValues ?? null,
    ),
    drawn,
    overridden,
  };
}

function requestsIn(
  model: Model,
  { scope, networkId, levers, policies, outcome }: EffectsQuestion,
  caseId: string,
): { config: CausalConfig; policies: CausalSetting[][] } {
  const ofCase = caseInterventions(model, caseId, networkId);
  return {
    config: questionInCase(scope.refOf(outcome!), caseFacts(model, caseId, networkId)),
    policies: policies.map((policy) =>
      withCaseInterventions(interventionRefs(policySettings(policy, levers), scope), ofCase),
    ),
  };
}

/** Whether the cases differ only in what is observed of the same networks, so that one network serves them all. */
function isSameInAllCases(model: Model, outcomeNetwork: string): boolean {
  const counting = networksThatCount(model, outcomeNetwork);
  const isBeside = (id = outcomeNetwork) => id !== outcomeNetwork && counting.has(id);
  const forms = analysisCases(model).map((id) => {
    const { observations = [], interventions = [] } = caseById(model, id) ?? {};
    const constants = observations.filter(({ constantName }) => constantName);
    const beside = new Set(observations.flatMap(({ network }) => (isBeside(network) ? network! : [])));
    const forced = interventions.filter((each) => !isGenerated(model, each.network));
    return JSON.stringify([constants, forced, [...beside].sort()]);
  });
  return new Set(forms).size <= 1;
}

function isGenerated(model: Model, networkId: string | undefined) {
  return !!networkById(model, networkId)?.derivedFrom;
}

/** The analysis's data with the answer of one case. Those of other cases stay when they answer the same question. */
function withEffects(
  data: CausalEffectsData,
  question: EffectsQuestion,
  caseId: string,
  { contrasts, outcomeLaws, drawn = false, overridden, networkId }: CaseEffects,
): CausalEffectsData {
  const beside = <Row>(before: AnswersByCase<Row> | undefined, rows: (Row | null)[]): AnswersByCase<Row> => {
    const kept = before && isSameQuestion(before, question) ? before : undefined;
    const byCase = { ...kept?.byCase, [caseId]: rows };
    return {
      outcome: question.outcome,
      referenceIndex: question.referenceIndex,
      policies: question.policies,
      caseIds: Object.keys(byCase),
      byCase,
      overriddenByCase: { ...kept?.overriddenByCase, [caseId]: overridden },
      drawnByCase: { ...kept?.drawnByCase, [caseId]: drawn },
    };
  };
  if (outcomeLaws) return { outcomeLaws: beside(data.outcomeLaws, outcomeLaws) };
  const answers = beside(data.contrasts, contrasts ?? []);
  const networkIds = Object.fromEntries(
    Object.entries({ ...data.generated?.networkIds, [caseId]: networkId }).filter(
      (each): each is [string, string] => !!each[1] && answers.caseIds.includes(each[0]),
    ),
  );
  const [first] = Object.values(networkIds);
  return { contrasts: answers, ...(first && { generated: { networkId: first, networkIds } }) };
}

/** What is known of a case; nothing when it answers another question. */
export function effectsIn(
  { contrasts, outcomeLaws, generated }: CausalEffectsData,
  question: EffectsQuestion,
  caseId: string,
): CaseEffects | undefined {
  const answers: AnswersByCase<unknown> | undefined = question.isNumeric ? contrasts : outcomeLaws;
  if (!answers || !entryOf(answers.byCase, caseId) || !isSameQuestion(answers, question)) return undefined;
  return {
    ...(question.isNumeric
      ? { contrasts: entryOf(contrasts!.byCase, caseId) }
      : { outcomeLaws: entryOf(outcomeLaws!.byCase, caseId) }),
    drawn: entryOf(answers.drawnByCase, caseId),
    overridden: entryOf(answers.overriddenByCase, caseId) ?? [],
    networkId: entryOf(generated?.networkIds, caseId),
  };
}

/** Whether the case has an answer, to whatever question. */
export function hasEffectsIn({ contrasts, outcomeLaws }: CausalEffectsData, caseId: string): boolean {
  return !!entryOf<unknown>((contrasts ?? outcomeLaws)?.byCase, caseId);
}

function isSameQuestion(
  { outcome, referenceIndex, policies }: AnswersByCase<unknown>,
  question: EffectsQuestion,
): boolean {
  return (
    outcome === question.outcome &&
    referenceIndex === question.referenceIndex &&
    isSameData(policies, question.policies)
  );
}
