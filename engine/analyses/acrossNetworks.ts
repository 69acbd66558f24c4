/*
 * Builds the report that compares a quantity between networks which were estimated separately.
 * Each network is read by itself, so one without results is named in the report and does not stop
 * the rest. If every node read is numeric, each becomes a parameter with a law and draws, from
 * which come the pairwise differences, the spread, the optional classical tests and a Bayes factor
 * for one shared value. Otherwise the probabilities of the states are compared. Both ways treat
 * the networks as independent.
 */
import { entryOf } from '../../common/document/entryOf';
import type { AcrossConfig } from '../../common/routes/analysisRouteTypes';
import type { AcrossReport, SharedValueFactor } from '../../common/routes/hypothesisRouteTypes';
import {
  type AnalysisRequest,
  type CalculatedCase,
  calculatedCase,
  type ReadNode,
  readNodes,
  settingsOf,
} from '../calculation/caseForAnalyses';
import { record, texts } from '../document/foreignRecords';
import { stateNumbers } from '../expressions/stateNumbers';
import { logAgreement } from '../results/compared';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { classicalTests } from './hypothesis/classicalSignificance';
import { comparisonSummary, furtherLines } from './hypothesis/comparisonSummary';
import { largestOf, pairwiseComparisons } from './hypothesis/comparisons';
import { beliefFrom, evenDraws, type Parameter, parameterFigures, parameterOf } from './hypothesis/parameter';
import { priorBeliefs } from './hypothesis/priorBeliefs';
import { isNumeric } from './nodeColumns';

/** Compares one quantity that several networks estimate apart. */
export async function acrossReport(
  request: AnalysisRequest<AcrossConfig>,
  context: RouteContext,
): Promise<AcrossReport> {
  const settings = settingsOf(request);
  const { credibleLevel = 0.95, margin, classical = true } = settings;
  const networks = texts(settings.networks);
  if (networks.length < 2) throw new Refusal('Choose at least two networks to compare.');
  const calculated = await calculatedCase(request, context);
  const { read, notCalculated } = await readEach(calculated, networks, settings, context);
  const nameOf = (id: string) => calculated.model.networks.find((network) => network.id === id)?.name ?? id;
  // One network alone has nothing to be compared with. This is an answer and not a refusal, so the
  // caller still gets the list of networks without results.
  if (read.length < 2) {
    const names = notCalculated.map((id) => `“${nameOf(id)}”`).join(', ');
    return { notCalculated, error: `There are no particles of the quantity in ${names}.` };
  }
  const common = {
    label: read[0].name,
    credibleLevel,
    ...(margin !== undefined && { margin }),
    ...(notCalculated.length && { notCalculated }),
    particles: Math.min(...read.map(({ block }) => block.count)),
  };
  // A mix of numeric nodes and nodes with states comes here too, since a single node that is not
  // numeric is enough.
  if (!read.every(isNumeric)) return { ...common, ...compareStates(read, nameOf) };

  const parameters = read.map((node, i) => {
    // Checked before each network, so that a cancelled request does not go through all of them.
    context.stop.check();
    return learnedParameter(calculated, node, { node: node.network, label: nameOf(node.network) }, i);
  });
  // The networks were estimated apart, so their draws have no joint meaning and the pairs are
  // compared as independent.
  const options = { credibleLevel, margin, independent: true };
  const pairwise = pairwiseComparisons(parameters, options);
  const largest = largestOf(parameters, pairwise, true);
  const data = record(settings.data);
  // Networks without data of their own drop out here, and the classical tests need at least two
  // that remain.
  const tested = read.flatMap(({ network }) => {
    const own = entryOf(data, network);
    return own ? [{ label: nameOf(network), data: own }] : [];
  });
  // The report is called exact only if every parameter is; one approximate law is enough to leave
  // the mark out.
  const exact = parameters.every((parameter) => parameter.exact);
  const told = parameters.map((parameter) => parameterFigures(parameter, credibleLevel));
  const tests = classical && tested.length > 1 ? classicalTests(tested, credibleLevel) : undefined;
  return {
    ...common,
    ...(exact && { exact }),
    parameters: told,
    pairwise,
    largest,
    spread: spreadOf(parameters, credibleLevel),
    bayesOverall: sharedValueFactor(parameters),
    summary: [
      ...comparisonSummary({ parameters: told, pairwise, largest, credibleLevel }),
      ...furtherLines(told, tests),
    ],
    ...(tests && { classical: tests }),
  };
}

/** Every network by itself, so that those without results can be named. */
async function readEach(
  calculated: CalculatedCase,
  networks: string[],
  { node = '', nodes }: AcrossConfig,
  context: RouteContext,
) {
  const read: ReadNode[] = [];
  const notCalculated: string[] = [];
  for (const network of networks) {
    try {
      // A node given for this network in `nodes` goes before the common `node`, for networks that
      // use another id for the quantity.
      const found = await readNodes(
        calculated,
        [{ network, node: entryOf(record(nodes), network) ?? node }],
        context,
      );
      read.push(...found.nodes);
    } catch (error) {
      // A refusal means that this network cannot be read; any other error is a real failure and
      // must not pass as a missing result.
      if (!(error instanceof Refusal)) throw error;
      notCalculated.push(network);
    }
  }
  return { read, notCalculated };
}

function learnedParameter(
  { model }: CalculatedCase,
  node: ReadNode,
  named: Pick<Parameter, 'node' | 'label'>,
  order: number,
): Parameter {
  // A prior is looked up only if a construct of the model belongs to this network. Otherwise
  // `before` stays undefined, which sharedValueFactor later takes as no prior.
  const learned = model.constructs?.some(({ network }) => network === node.network);
  const [before] = (learned && priorBeliefs(model, [node.model])) || [];
  // The place of the network is handed to evenDraws, so each network draws under a number of its
  // own; spreadOf later combines draws that have the same index.
  return parameterOf(node, named, (law) => evenDraws(law, order), before);
}

/** How far the networks' values lie from one another. */
function spreadOf(parameters: Parameter[], level: number) {
  const count = parameters.length;
  // For each index, the sample standard deviation across the networks: draws of 10 and 4 have mean
  // 7 and give √((9 + 9) / 1) ≈ 4.24. Dividing by count - 1 needs two networks, which acrossReport
  // has made sure of.
  const spreads = parameters[0].draws.map((_, i) => {
    const mean = parameters.reduce((sum, { draws }) => sum + draws[i], 0) / count;
    return Math.sqrt(parameters.reduce((sum, { draws }) => sum + (draws[i] - mean) ** 2, 0) / (count - 1));
  });
  const { quantile } = beliefFrom(spreads).law;
  // A level of 0.95 leaves 0.025 on each side.
  const tail = (1 - level) / 2;
  return { median: quantile(0.5), lo: quantile(tail), hi: quantile(1 - tail) };
}

/**
 * A value for each network against one for all. One shared value is as probable as all laws agree on it, after the data
 * against before them: a Savage–Dickey density ratio of their differences.
 */
function sharedValueFactor(parameters: Parameter[]): SharedValueFactor {
  // Parameters without a prior vanish from this list, so a shorter list means that at least one
  // lacks it. The ratio needs a prior for all of them.
  const priors = parameters.flatMap(({ prior }) => prior ?? []);
  if (priors.length < parameters.length)
    return {
      available: false,
      why: 'Not every network has learned the quantity from data by a prior of its own.',
    };
  const after = logAgreement(parameters.map(({ law }) => law));
  const before = logAgreement(priors.map(({ law }) => law));
  // The ratio divides by the density before the data, so without a finite logarithm there it has
  // no value.
  if (!Number.isFinite(before))
    return {
      available: false,
      why: 'By its prior the quantity can be a single value, or has no bounded density.',
    };
  // Written as a negation so that NaN is caught along with -Infinity: after the data the laws
  // cannot agree at all, and no finite factor would express that.
  if (!(after > -Infinity)) return { available: true, certain: true };
  // Above 0 it speaks for a value per network, as the data made agreement less probable. With
  // before = -3 and after = -5 it is 2, a factor of about 7.4.
  const logBf = before - after;
  const approx = [...parameters, ...priors].some(({ law }) => law.source !== 'exact');
  // Math.exp overflows to Infinity a little above 709, so the exponent is held within ±700 to keep
  // `bf` finite and above 0; `logBf` keeps the full value.
  return {
    available: true,
    logBf,
    bf: Math.exp(Math.min(700, Math.max(-700, logBf))),
    ...(approx && { approx }),
  };
}

/** The states of a node in each network, and how likely two networks would agree. */
function compareStates(read: ReadNode[], nameOf: (network: string) => string): AcrossReport {
  const labels = read[0].model.states?.labels ?? [];
  // Labels match whatever their case and outer spaces, so " High" is the same state as "high".
  const named = (label: string) => label.trim().toLowerCase();
  // The probabilities follow the order of the first network's labels, so that index j means the
  // same state in every row. A label that a network lacks becomes NaN, which the check below turns
  // into an error.
  const rows = read.map(({ network, result }) => ({
    node: network,
    label: nameOf(network),
    probs: labels.map(
      (label) => result.resultValues.find((each) => named(each.label) === named(label))?.value ?? Number.NaN,
    ),
  }));
  if (!labels.length || rows.some(({ probs }) => probs.some(Number.isNaN)))
    return { error: 'The networks give the quantity different states, so it cannot be compared.' };
  const ordered = ['Ranked', 'DiscreteReal'].includes(read[0].type);
  // Numbers need not be listed in their order.
  const sizes = stateNumbers(read[0].model) ?? labels.map((_, place) => place);
  // Each pair comes once, in the order of the rows: for a, b and c that is ab, ac, bc.
  const statePairs = rows.flatMap((a, i) =>
    rows.slice(i + 1).map((b) => {
      let [pSame, pHigher, pLower, apart] = [0, 0, 0, 0];
      a.probs.forEach((p, j) => {
        // Half the sum of the differences is the total variation: 0.2 and 0.8 against 0.5 and 0.5
        // give (0.3 + 0.3) / 2 = 0.3.
        apart += Math.abs(p - b.probs[j]) / 2;
        b.probs.forEach((q, k) => {
          // The product p * q is the chance that the first network is in state j while the second
          // is in state k, which holds because they are independent.
          if (j === k) pSame += p * q;
          else if (sizes[j] > sizes[k]) pHigher += p * q;
          else pLower += p * q;
        });
      });
      const names = { a: a.node, b: b.node, labelA: a.label, labelB: b.label };
      // Higher and lower are given only for ordered states; for others the place in the list says
      // nothing about size.
      return { ...names, pSame, ...(ordered && { pHigher, pLower }), totalVariation: apart };
    }),
  );
  // Sorts a copy, so the pairs in the report keep their order. There is at least one pair, because
  // two networks or more were read.
  const [widest] = [...statePairs].sort((a, b) => b.totalVariation - a.totalVariation);
  const text = `**${widest.labelA}** and **${widest.labelB}** lie farthest apart: ${(100 * widest.totalVariation).toFixed(0)}% of the probability lies in other states.`;
  return { states: { labels, ordered, rows }, statePairs, summary: [{ level: 'finding', text }] };
}
