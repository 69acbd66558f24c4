/*
 * Works out how an outcome would differ under forced settings while the noise stays as drawn for
 * the observed case. With interventions the answer describes one other world; without them it
 * compares two settings of a treatment and, for an outcome with states, adds probabilities of
 * causation. Both routes take a background and a world function from realWorld, and rely on row i
 * of a recomputed column belonging to the same draw as row i of the real one.
 */
import type {
  CausalSampling,
  CounterfactualConfig,
  CounterfactualReport,
  IndividualEffect,
  NecessityReport,
} from '../../common/routes/causalRouteTypes';
import { settingsOf } from '../calculation/caseForAnalyses';
import type { JointDraws } from '../document/groupAnswer';
import type { ModelNode, Variable } from '../document/networkModel';
import { stateHolding, stateNamed } from '../document/states';
import { stateNumbers } from '../expressions/stateNumbers';
import { drawsDistribution, sortDraws } from '../results/sortedDraws';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import type { Background } from './background';
import { lawRecord } from './outcomeLaw';
import { type CausalRequest, type Question, readQuestion } from './question';
import { isSeenBelow, realWorld, worldsOf } from './worlds';

type Settings = Partial<CounterfactualConfig>;

/** What would have happened to the outcome, given what did. */
export async function counterfactualReport(
  request: CausalRequest<CounterfactualConfig>,
  context: RouteContext,
): Promise<CounterfactualReport | NecessityReport> {
  const question = await readQuestion(request, context.documents);
  const settings = settingsOf<CounterfactualConfig>(request);
  // An empty list also counts as interventions here, so it reaches otherWorld and is refused there
  // instead of being taken for a question about a treatment.
  return settings.interventions
    ? otherWorld(question, settings, context)
    : necessity(question, settings, context);
}

async function otherWorld(
  question: Question,
  { outcome, interventions }: Settings,
  context: RouteContext,
): Promise<CounterfactualReport> {
  const node = question.nodeOf(outcome, 'outcome');
  const forced = question.forced(interventions);
  if (!forced.size) throw new Refusal('Say what is forced in the other world.');
  const worlds = worldsOf(question, node, [forced], context);
  const { background, variable, world } = await realWorld(question, node, context);
  const { draws } = background;
  // Without `always`, states that stand for numbers may keep them as the unit of the effect; other
  // states become 1 for the event and 0 otherwise.
  const number = numberIn(node, variable, { event: outcome?.event });
  const before = draws.columns[variable.index];
  const after = world(forced)[variable.index];
  // The outcome laws come from worlds.law, where the empty map forces nothing. The effect needs
  // the paired draws instead, as the spread of a difference cannot be read from two separate
  // distributions.
  return {
    factualOutcome: lawRecord(await worlds.law(new Map())),
    counterfactualOutcome: lawRecord(await worlds.law(forced)),
    sampling: samplingOf(question, background),
    ite: effectOf(
      after.map((value, i) => number(value) - number(before[i])),
      draws,
      !!node.states,
    ),
  };
}

async function necessity(
  question: Question,
  { outcome, treatment }: Settings,
  context: RouteContext,
): Promise<NecessityReport> {
  const node = question.nodeOf(outcome, 'outcome');
  const cause = question.nodeOf(treatment, 'treatment');
  const { treated, control } = treatment!;
  if (treated === undefined || control === undefined)
    throw new Refusal('Say at which two settings the cause is compared.');
  // The value is read back from what question.forced made of the level, a state index or a number,
  // so that it can be compared with the drawn column of the cause below.
  const at = (level: string | number) => {
    const reference = { node: treatment!.node, network: treatment!.network };
    const forced = question.forced([{ ...reference, state: String(level) }]);
    const [set] = forced.values();
    return { forced, value: set.kind === 'state' ? set.state : set.value };
  };
  const [withCause, without] = [at(treated), at(control)];

  const { background, variable, levelsOf, world } = await realWorld(question, node, context, [cause]);
  const { draws } = background;
  const causes = levelsOf(cause);
  if (!causes)
    throw new Refusal(`“${cause.name}” and “${node.name}” are calculated apart, so they share no noise.`);
  // `always` gives 1 and 0 even where the states stand for numbers, because the shares below test
  // for exactly those two values.
  const happens = numberIn(node, variable, { event: outcome?.event, always: true });
  const real = draws.columns[variable.index].map(happens);
  const yes = world(withCause.forced)[variable.index].map(happens);
  const no = world(without.forced)[variable.index].map(happens);
  const individual = {
    sampling: samplingOf(question, background),
    ite: effectOf(
      yes.map((value, i) => value - no[i]),
      draws,
      !!node.states,
    ),
  };
  // A number is no event, so it has no probabilities of causation.
  if (!node.states) return individual;

  // Weighted share of the draws for which a condition holds; without weights a draw counts 1. With
  // weights 1 and 3 and a condition met by the second draw alone, the result is 3 / 4.
  const share = (holds: (i: number) => boolean) => {
    let [sum, all] = [0, 0];
    for (let i = 0; i < draws.count; i++) {
      const weight = draws.weights ? draws.weights[i] : 1;
      all += weight;
      if (holds(i)) sum += weight;
    }
    return sum / all;
  };
  const isTreated = (i: number) => causes[i] === withCause.value;
  const isControl = (i: number) => causes[i] === without.value;
  // The first two are shares over all draws with the cause forced, whatever it really was; the
  // third is the share in the real world.
  const [pTreatedEvent, pControlEvent, event] = [yes, no, real].map((column) =>
    share((i) => column[i] === 1),
  );
  const treatedEvent = share((i) => isTreated(i) && real[i] === 1);
  const treatedNone = share((i) => isTreated(i) && real[i] === 0);
  const controlEvent = share((i) => isControl(i) && real[i] === 1);
  const controlNone = share((i) => isControl(i) && real[i] === 0);
  // A cause at neither setting leaves open what it would have done at both.
  const neither = share((i) => !isTreated(i) && !isControl(i));
  const twoSettings = neither < 1e-12;
  // pn asks how many treated draws with the event lose it under control, ps how many control draws
  // without it gain it under treatment. For the bounds, take two settings with pTreatedEvent 0.7,
  // pControlEvent 0.3, treatedEvent 0.45, treatedNone 0.05, controlEvent 0.1 and controlNone 0.4,
  // so event is 0.55: lower is max(0, 0.4, 0.25, 0.15) = 0.4 and upper is min(0.7, 0.7, 0.85,
  // 0.55) = 0.55.
  return {
    pn: { value: share((i) => isTreated(i) && real[i] === 1 && no[i] === 0) / treatedEvent },
    ps: { value: share((i) => isControl(i) && real[i] === 0 && yes[i] === 1) / controlNone },
    pns: { value: share((i) => yes[i] === 1 && no[i] === 0) },
    // What was seen below the cause already tells of both answers, so that nothing would be left open.
    ...(!isSeenBelow(question, node, withCause.forced) && {
      tianPearlBounds: {
        lower: Math.max(
          0,
          pTreatedEvent - pControlEvent,
          ...(twoSettings ? [event - pControlEvent, pTreatedEvent - event] : []),
        ),
        upper: Math.min(
          pTreatedEvent,
          1 - pControlEvent,
          treatedEvent + controlNone + neither,
          ...(twoSettings ? [pTreatedEvent - pControlEvent + treatedNone + controlEvent] : []),
        ),
      },
    }),
    interventionalOutcomes: { pTreatedEvent, pControlEvent },
    ...individual,
  };
}

/**
 * A value of a node as a number: of named states, or `always`, 1 for the event and 0 for others. `drawn`: the variable as its
 * draws are, which may be numbers where the node has states.
 */
function numberIn(
  { name, type, states }: ModelNode,
  { node: drawn }: Variable,
  { event, always }: { event?: string; always?: boolean },
) {
  if (!states) return (value: number) => value;
  const numbers = type === 'Ranked' || always ? undefined : stateNumbers({ type, states });
  // A draw is either a state index, which is looked up, or already a number, which is kept.
  if (numbers) return drawn.states ? (state: number) => numbers[state] : (value: number) => value;
  // With no event named, the true state is taken if there is one, otherwise the last: index 2 of
  // three labels.
  const wanted =
    event === undefined
      ? (states.trueState ?? states.labels.length - 1)
      : stateNamed({ type, states }, event);
  if (wanted < 0) throw new Refusal(`“${name}” has no state “${event}”.`);
  // Numeric draws are first placed in the state that holds them, so that both forms are compared
  // by state index.
  return drawn.states
    ? (state: number) => Number(state === wanted)
    : (value: number) => Number(stateHolding(states, value) === wanted);
}

const QUANTILES = [5, 25, 50, 75, 95];

/** `single`: there is nothing between the values that were drawn. */
function effectOf(column: Float64Array, { weights }: JointDraws, single: boolean): IndividualEffect {
  const { mean, variance, quantile } = drawsDistribution(sortDraws(column, weights), single);
  return {
    mean,
    sd: Math.sqrt(variance),
    quantiles: Object.fromEntries(QUANTILES.map((percent) => [percent, quantile(percent / 100)])),
  };
}

function samplingOf({ model }: Question, { draws, exact }: Background): CausalSampling {
  const { count, replicates } = draws;
  const { seed } = model.settings.particle;
  // An exact background reports 0 replicates; otherwise the `exact` key is left out altogether.
  return { particleCount: count, replicates: exact ? 0 : replicates, seed, ...(exact && { exact }) };
}
