/*
 * Answers questions about the parameters of one network: where they lie, how they compare, and how
 * the data speak for its structure. A request first becomes a calculated case, from which a time
 * series goes its own way to `seriesReport`. Otherwise a set of nodes is chosen, read together
 * with the nodes of a population and of new groups, and turned into `Parameter`s with posterior
 * and prior draws for `parameterReport`. Weights, prior bounds and population figures are then
 * joined to that result by position, so the order of the nodes must be kept throughout.
 */
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { isNewGroupParameter } from '../../../common/learning/groupIds';
import type { HypothesisConfig } from '../../../common/routes/analysisRouteTypes';
import type { HypothesisReport, ParameterSetLabel } from '../../../common/routes/hypothesisRouteTypes';
import type { TimeSeriesReport } from '../../../common/routes/seriesReportTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  calculatedNetwork,
  type ReadNode,
  readNodes,
  settingsOf,
} from '../../calculation/caseForAnalyses';
import { record, texts } from '../../document/foreignRecords';
import type { ModelNetwork, ModelNode } from '../../document/networkModel';
import { kindRules } from '../../learning/kinds/kindTable';
import { isLearned, isShared } from '../../learning/kinds/rowGroups';
import { heldSearch } from '../../learning/solveFromSpec';
import { Refusal } from '../../work/refusal';
import type { RouteContext } from '../../work/routeContext';
import { numbersOf } from '../nodeColumns';
import { hasComputedLaw } from '../nodeLaw';
import { seriesReport } from '../seriesReport';
import { oddsFactor, oddsOf } from './bayesFactors';
import { coefficientFactor } from './coefficientFactor';
import { furtherLines } from './comparisonSummary';
import { shareOf } from './comparisons';
import { constructTests } from './constructSignificance';
import {
  type Belief,
  beliefFrom,
  curveOf,
  EVEN_DRAWS,
  evenDraws,
  lawFigures,
  type Parameter,
  parameterOf,
} from './parameter';
import { parameterReport } from './parameterReport';
import { inclusionChances, type ParameterSet, parameterSetsOf } from './parameterSets';
import { type Population, populationForm } from './populationForm';
import { priorBeliefs } from './priorBeliefs';
import { priorBound } from './priorBound';
import { structureFactor } from './structureFactor';

/** Questions about the parameters of one network. */
export async function hypothesisReport(
  request: AnalysisRequest<HypothesisConfig>,
  context: RouteContext,
): Promise<HypothesisReport | TimeSeriesReport> {
  const settings = settingsOf(request);
  const { credibleLevel = 0.95 } = settings;
  // Written as a negation so that NaN, which fails both comparisons, is refused too.
  if (!(credibleLevel > 0 && credibleLevel < 1))
    throw new Refusal('The credible level must lie between 0 and 1.');
  const calculated = await calculatedCase(request, context);
  const { model } = calculated;
  const network = calculatedNetwork(calculated, settings.networkId);
  if (settings.analysis === 'timeSeries') {
    const series = model.constructs?.find(
      (each) => each.network === network.id && each.kind === 'timeSeries',
    );
    if (!series) throw new Refusal(`“${network.name}” was not learned from a time series.`);
    const search = await heldSearch(String(model.id), series, context);
    return seriesReport(series, settings, { stop: context.stop, workers: context, search });
  }
  const learned = model.constructs?.find((each) => each.network === network.id);
  // Nodes picked by the caller need not be the construct's parameters, so it is dropped for them,
  // and with it the population, priors, weights, classical tests and structure factor below.
  const construct = settings.set ? undefined : learned;
  const { set, sets } = chosenSet(network, construct, settings);

  const population = construct && populationForm(construct, (node) => network.positions.has(node));
  // The roles come from `learned`, not `construct`, so a new group's node is still recognised
  // where the caller picked it.
  const fresh = network.nodes.filter((node) => isNewGroupParameter(node, learned?.roles));
  // The population's nodes must stay ahead of the fresh ones: `readPopulation` finds their priors
  // by counting on from the last parameter.
  const others = [
    ...(population?.nodes ?? []).map((id) => network.nodes[network.positions.get(id)!]),
    ...(construct ? fresh : []),
  ];
  const names = [...set.nodes, ...others].map(({ id }) => ({ node: id, network: network.id }));
  let nodes: Awaited<ReturnType<typeof readNodes>>;
  try {
    nodes = await readNodes(calculated, names, context);
  } catch (error) {
    // A refusal becomes an answer that names the whole set as missing; other errors are real
    // failures and go on to the caller.
    if (!(error instanceof Refusal)) throw error;
    return { error: error.message, missing: set.nodes.map(({ id }) => id) };
  }
  const byNode = new Map(nodes.nodes.map((node) => [node.node, node]));
  // This keeps the order of the set and passes over nodes that were not read, so the positions
  // below refer to `read` and not to `set.nodes`.
  const read = set.nodes.flatMap(({ id }) => byNode.get(id) ?? []);
  const missing = nodes.notCovered.filter(({ node }) => set.nodes.some(({ id }) => id === node));
  // With nothing missing this is 0, and spreading 0 into the answer adds no keys.
  const reasons = missing.length && {
    missing: missing.map(({ node }) => node),
    missingReasons: Object.fromEntries(missing.map(({ node, reason }) => [node, reason])),
  };
  // Past this point `read` has at least one node, which the minimum over the particle counts below
  // needs: of an empty list it would be Infinity.
  if (!read.length) return { error: 'None of the parameters has particles in this case.', ...reasons };

  // The beliefs are asked for in the order of `read` and then `others`, so `before[i]` belongs to
  // parameter i.
  const before = construct && priorBeliefs(model, [...read.map((node) => node.model), ...others]);
  // Groups that were learned apart, each in closed form, can be compared without any sampling.
  const independent =
    !!construct && !isShared(construct.spec) && !isLearned(construct.spec) && read.every(hasComputedLaw);
  // Independent laws get evenly spaced quantiles, shuffled by their own position so that equal
  // places in two arrays are unrelated. Otherwise the joint draws are needed, since differences
  // taken draw by draw must keep the dependence between parameters.
  const parameters = read.map((node, i) =>
    parameterOf(
      node,
      { node: node.node, label: set.labels?.get(node.node) ?? node.name },
      (law) => (independent ? evenDraws(law, i) : jointDraws(node)),
      before?.[i],
    ),
  );
  const common = population && readPopulation(population, byNode, before, read.length);
  const weights = common && construct && (await groupWeights(construct, parameters, common.after));
  const found = parameterReport(parameters, {
    ...settings,
    credibleLevel,
    chances: settings.set ? settings.set.scale === 'probability' : construct?.kind === 'betaBinomial',
    independent,
    signTest: set.signTest,
    farFactor: construct && coefficientFactor(construct, context.stop),
    inclusion: construct?.kind === 'glm' ? inclusionChances(construct.spec as GlmSpec) : undefined,
  });
  // Classical tests run unless they are switched off. An id without a position looks up place -1,
  // which is undefined, and so is told as the id itself.
  const classical =
    construct && record(settings.classical).on !== false
      ? await constructTests(
          construct,
          credibleLevel,
          (id) => network.nodes[network.positions.get(id) ?? -1]?.name ?? id,
        )
      : undefined;
  const overallFactor = construct && (await structureFactor(construct, set.nodes[0], context.stop));
  // `found.parameters` is parallel to `parameters`, so one index serves the figures, weights and
  // bounds. Later keys win, which is how the longer `summary` replaces that of `found`.
  return {
    ...found,
    parameters: found.parameters.map((figures, i) => ({
      ...figures,
      ...(common && populationFigures(parameters[i], common)),
      ...(weights && { weight: weights[i] }),
      ...(construct && { priorBound: priorBound(parameters[i], construct) }),
    })),
    ...(common && { population: populationSummary(common.after, credibleLevel) }),
    overall: overallLaws(fresh, byNode, common?.after, credibleLevel),
    ...(overallFactor && { bayesOverall: overallFactor }),
    ...(!before && {
      bayesFactorsUnavailable: construct
        ? 'The prior of these parameters cannot be drawn by itself, so there are no Bayes factors.'
        : 'Bayes factors need parameters that were learned from data.',
    }),
    ...(classical && { classical }),
    summary: [...found.summary, ...furtherLines(found.parameters, classical)],
    particles: Math.min(...read.map(({ block }) => block.count)),
    ...(before && { priorDraws: EVEN_DRAWS }),
    set: told(set),
    parameterSets: sets.map(told),
    ...reasons,
  };
}

/**
 * Picks the nodes to test: those the caller listed, or one of the construct's own sets. A listed
 * choice returns no `sets`, so the answer then offers no others.
 */
function chosenSet(
  network: ModelNetwork,
  construct: LearningConstruct | undefined,
  { set, parameterSet, interceptTest }: HypothesisConfig,
): { set: ParameterSet; sets: ParameterSet[] } {
  if (set) {
    const ids = texts(set.nodes);
    // Unknown ids are dropped here, before counting, so two listed ids of which one is unknown are
    // refused.
    const nodes = ids.flatMap((id) => network.nodes[network.positions.get(id) ?? -1] ?? []);
    if (nodes.length < 2) throw new Refusal('Choose at least two nodes to compare.');
    // Labels are matched to the ids as listed, so a dropped node does not shift the labels of the
    // rest.
    const labels = new Map(ids.map((id, i) => [id, set.labels?.[i] ?? id]));
    return { set: { id: 'nodes', label: 'Nodes', nodes, labels }, sets: [] };
  }
  if (!construct)
    throw new Refusal(`“${network.name}” was not learned from data: choose the nodes to compare.`);
  const sets = parameterSetsOf(construct, network);
  // An absent or unknown `parameterSet` falls back to the first set.
  const chosen = sets.find(({ id }) => id === parameterSet) ?? sets[0];
  if (!chosen) throw new Refusal(`“${network.name}” has no parameters to test.`);
  // Intercepts stand first in a set. Two intercepts followed by two slopes leave the slopes after
  // `slice(2)`; a set with nothing but intercepts is kept whole, so that something remains to
  // test.
  const slopes = chosen.nodes.slice(interceptTest ? 0 : (chosen.intercepts ?? 0));
  return { set: { ...chosen, nodes: slopes.length ? slopes : chosen.nodes }, sets };
}

function told({ id, label, signTest, intercepts }: ParameterSet): ParameterSetLabel {
  return { id, label, ...(signTest && { signTest }), ...(intercepts && { interceptZero: true }) };
}

/** Draws that weigh alike, each the same joint one for all nodes. */
function jointDraws(node: ReadNode): Float64Array {
  const numbers = numbersOf(node);
  if (!numbers) throw new Refusal(`“${node.name}” has named states, so it cannot be compared as a number.`);
  const { index } = node.block;
  // The index repeats particles in place of weights: numbers [1.5, 2, 7] with index [0, 0, 2]
  // become [1.5, 1.5, 7]. Without an index the numbers are used as they are.
  return index ? Float64Array.from(index, (place) => numbers[place]) : numbers;
}

/**
 * The population's draws after the data and, where priors can be drawn, before them.
 */
interface Common {
  after: Population;
  before?: Population;
}

function readPopulation(
  form: NonNullable<ReturnType<typeof populationForm>>,
  byNode: ReadonlyMap<string, ReadNode>,
  before: Belief[] | undefined,
  first: number,
): Common | undefined {
  // The form reads its nodes by position, so with one of them unread there is no population at all
  // rather than a shifted one.
  const nodes = form.nodes.flatMap((id) => byNode.get(id) ?? []);
  if (nodes.length < form.nodes.length) return undefined;
  // `first` is the number of parameters, whose priors come ahead of the population's: with 3
  // parameters and 2 population nodes the slice takes places 3 and 4.
  return {
    after: form.read(nodes.map(jointDraws)),
    ...(before && {
      before: form.read(before.slice(first, first + nodes.length).map(({ draws }) => draws)),
    }),
  };
}

function populationFigures({ draws, prior, effective }: Parameter, { after, before }: Common) {
  // Values are compared with the average draw by draw, which needs arrays of the same length.
  if (draws.length !== after.average.length) return {};
  // The average differs from draw to draw, so it is subtracted within each one. A value equal to
  // the average does not count as above.
  const above = (own: Float64Array, { average }: Population) =>
    shareOf(
      own.map((value, i) => value - average[i]),
      (value) => value > 0,
    );
  const share = above(draws, after);
  // A share of 0 is a valid result here, which is why the test below is for undefined and not for
  // falsehood.
  const earlier = before && prior && above(prior.draws, before);
  // An exact parameter has infinite `effective`, but this share is still counted from draws, so
  // their number is the limit.
  const count = Math.min(effective, draws.length);
  return {
    pAbovePopulation: share,
    ...oddsFactor(
      'bfAbovePopulation',
      oddsOf(share),
      earlier === undefined ? undefined : oddsOf(earlier),
      count,
    ),
  };
}

/** How much each group counts for the population's average. */
async function groupWeights(construct: LearningConstruct, parameters: Parameter[], { spread }: Population) {
  const { classical } = await kindRules(construct.kind);
  // The median spread, squared to a variance so that it can be added to the squared standard
  // errors.
  const between = beliefFrom(spread).law.quantile(0.5) ** 2;
  try {
    // The estimates of the groups, as if each stood alone.
    const { terms } = classical!({ ...construct.spec, priorTreatment: 'fixed' });
    const weights = parameters.map(({ node }) => {
      const { se } = terms.find((term) => (term.node ?? term.id) === node) ?? {};
      // With a spread of 0.1, standard errors of 0.046 and 0.11 give 82.5 and 45.2, shares of 65%
      // and 35%. Without spread they would be 85% and 15%: the more the groups differ, the more
      // evenly they count. A missing standard error gives NaN.
      return 1 / ((se ?? Number.NaN) ** 2 + between);
    });
    const all = weights.reduce((sum, weight) => sum + weight, 0);
    // One NaN or infinite weight spoils the sum, and then no group gets a weight, since shares of
    // an incomplete total would mislead.
    return Number.isFinite(all) ? weights.map((weight) => weight / all) : undefined;
  } catch (error) {
    // The weights are an extra, so a refusal by the classical estimate leaves them out while the
    // report goes on.
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

function populationSummary(population: Population, level: number) {
  // Mean and quartiles are dropped; the summary keeps the median and the interval with equal
  // tails.
  const figures = (draws: Float64Array) => {
    const { median, lo, hi } = lawFigures(beliefFrom(draws).law, level);
    return { median, lo, hi };
  };
  const { average, spread, strength } = population;
  return {
    average: figures(average),
    spread: figures(spread),
    ...(strength && { strength: figures(strength) }),
  };
}

/** What the groups say together: their population, and a group that is not in the data. */
function overallLaws(
  fresh: ModelNode[],
  byNode: ReadonlyMap<string, ReadNode>,
  population: Population | undefined,
  level: number,
) {
  const law = (id: string, label: string, draws: Float64Array) => {
    // A belief made from draws has no picture, so `curveOf` draws the density from the draws
    // themselves.
    const belief = beliefFrom(draws);
    return { id, label, ...lawFigures(belief.law, level), density: curveOf(belief) };
  };
  return [
    ...(population ? [law('population', 'Population average', population.average)] : []),
    ...fresh.flatMap(({ id }) => {
      // A new group that could not be read is passed over. The population, where there is one,
      // stays first in the list.
      const found = byNode.get(id);
      return found ? law(id, 'A new group', jointDraws(found)) : [];
    }),
  ];
}
