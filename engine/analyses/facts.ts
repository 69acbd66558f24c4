/*
 * Plans which cases have to be calculated to compare networks by shared facts, and turns the
 * evidence of those cases into a verdict. Both halves meet in the case ids, `mc:<network>:<name>`,
 * so the plan and the scoring must agree on the names and on the order of the held facts. Scoring
 * adds a charge for facts that a network doesn't hold, so that all networks answer for the same
 * list. Plausibilities stay logarithms until they are set against the best one, then are weighed
 * by the priors and put into words.
 */
import type { Observation, ObservationEntry } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type {
  CaseEvidence,
  ComparedNetwork,
  Fact,
  FactComparison,
  FactEvidence,
  FactMap,
  FactPlan,
  PlannedCase,
  StateShares,
} from '../../common/routes/comparisonRouteTypes';
import { record, records } from '../document/foreignRecords';
import { closeCall, favouring, strengthOf } from '../learning/compareEvidence';

const NOT_ENOUGH = 'Choose at least two networks to compare.';

/** The cases whose evidence tells how well each network explains the facts, together and one after another. */
export function factPlan(map: FactMap): FactPlan {
  const networks = records(map.networks);
  if (networks.length < 2) return { error: NOT_ENOUGH };
  if (!records(map.facts).length) return { error: 'There are no observations to compare the networks by.' };
  return { dataSets: networks.flatMap((network) => plannedCases(network, heldFacts(map, network))) };
}

/**
 * With three held facts the cases are `full`, `k1` with the first fact and `k2` with the first
 * two. The last step needs no case of its own, since it would equal `full`. A conclusion adds two
 * cases: with all the facts, and alone.
 */
function plannedCases(network: ComparedNetwork, held: Fact[]): PlannedCase[] {
  const { id } = network;
  const observations = held.map((fact) => observationOf(fact, id));
  const planned = (name: string, own: Observation[]) => ({
    id: `mc:${id}:${name}`,
    network: id,
    observations: own,
  });
  const conclusion = conclusionOf(network, held);
  return [
    planned('full', observations),
    ...held.slice(1).map((_, i) => planned(`k${i + 1}`, observations.slice(0, i + 1))),
    ...(conclusion
      ? [planned('granted', [...observations, conclusion]), planned('conclusion', [conclusion])]
      : []),
  ];
}

/**
 * Keeps the order of the map's facts, which the numbering of the partial cases relies on.
 */
function heldFacts({ facts }: FactMap, { id }: ComparedNetwork): Fact[] {
  return records(facts).filter((fact) => entryOf(record(fact.in), id));
}

function observationOf({ kind, value, min, max, in: holders }: Fact, network: string): Observation {
  const { node, state, scale } = holders[network];
  // Goes from the unit of the fact to that of the network: with a scale of 100, a value of 180
  // becomes 1.8. A scale that is missing or zero leaves the number as it is.
  const scaled = (number: number) => number / (scale || 1);
  // What is a range in one network may be a state in another.
  const entry: ObservationEntry =
    kind === 'state' || state !== undefined
      ? { value: state ?? '', weight: 1 }
      : kind === 'value'
        ? { value: scaled(Number(value)), weight: 1 }
        : {
            value: '',
            weight: 1,
            censoring: {
              ...(min !== undefined && { min: scaled(min) }),
              ...(max !== undefined && { max: scaled(max) }),
            },
          };
  return { network, node, entries: [entry] };
}

/** Nothing to grant when the conclusion was itself observed. */
function conclusionOf({ id, assertion }: ComparedNetwork, held: Fact[]): Observation | undefined {
  if (!assertion?.node || !assertion.state) return undefined;
  // Held facts have an entry for this network, so it can be read without a check.
  if (held.some((fact) => fact.in[id].node === assertion.node)) return undefined;
  return { network: id, node: assertion.node, entries: [{ value: assertion.state, weight: 1 }] };
}

/** Which network explains the facts best. */
export function factComparison({ map, evidence, queries }: FactEvidence): FactComparison {
  const networks = records(map?.networks);
  if (networks.length < 2) return { error: NOT_ENOUGH };
  const found = record(evidence);
  // Only the full case is indispensable. Without the cases for the conclusion, just that part of
  // the score is left out.
  const missing = networks.filter(({ id }) => !isKnown(found[`mc:${id}:full`]));
  if (missing.length) {
    const names = missing.map(({ label }) => `“${label}”`).join(', ');
    return { error: `The probability of the observations could not be calculated in ${names}.` };
  }
  // A prior that is missing, zero or negative counts as 1, so priors of 3 and none become shares
  // of 0.75 and 0.25.
  const weights = networks.map(({ prior }) => (prior !== undefined && prior > 0 ? prior : 1));
  const allWeights = sumOf(weights);
  const scores = networks.map((network, i) => ({
    ...scoreOf(map, network, found),
    label: network.label,
    prior: weights[i] / allWeights,
  }));
  // On a tie the earlier network stays on top.
  const top = scores.reduce((a, b) => (b.log > a.log ? b : a));
  if (top.log === -Infinity)
    return { error: 'Every one of the networks says that the observations are impossible together.' };
  // Taking the best log off first keeps the exponentials from all vanishing: logs of -1000 and
  // -1002 give 1 and about 0.135, where their own exponentials would both be 0. The best network's
  // share is its prior, so the sum is above zero.
  const shares = scores.map(({ log, prior }) => prior * Math.exp(log - top.log));
  const all = sumOf(shares);
  const candidates = scores.map(({ log, label: _, ...score }, i) => {
    // Infinite for a network that finds the facts impossible. The factor made from it is capped at
    // an exponent of 700, because from about 710 on it would overflow.
    const difference = top.log - log;
    const best = scores[i] === top;
    return {
      ...score,
      logPlausibility: log,
      impossible: log === -Infinity,
      best,
      logBfBestOverThis: difference,
      bfBestOverThis: Math.exp(Math.min(700, difference)),
      ...(!best && { strengthAgainst: strengthOf(difference) }),
      posterior: shares[i] / all,
    };
  });
  // A number has a density, which depends on its unit: nobody can guess as well as that.
  const guessable = records(map.facts).every(({ kind }) => kind !== 'value');
  // Guessing picks one state per fact, of at least two: facts with 2 and 4 states give -log 8.
  const logGuess = guessable
    ? -sumOf(records(map.facts).map(({ states = 2 }) => Math.log(Math.max(2, states))))
    : undefined;
  const average = queries && averageOf(networks, candidates, queries);
  return {
    candidates,
    best: top.id,
    ...(average && { average }),
    ...wordsOf(scores, top, candidates, logGuess),
    userPriors: networks.some(({ prior }) => prior !== undefined),
    ...(logGuess !== undefined && { logGuess }),
  };
}

type Score = ReturnType<typeof scoreOf> & { label: string };

function wordsOf(
  scores: Score[],
  top: Score,
  candidates: readonly { best: boolean; posterior: number }[],
  logGuess = -Infinity,
) {
  // At least two networks get this far, so there is a next one.
  const others = scores.filter((each) => each !== top).sort((a, b) => b.log - a.log);
  const [next] = others;
  const observations = top.chain.length > 1 ? `${top.chain.length} observations` : 'observation';
  const impossible = others.filter(({ log }) => log === -Infinity);
  // The errors of both networks are combined: 0.3 and 0.4 make 0.5, so a difference below 1 is too
  // close. Without any sampling error even a small difference stands.
  const close = others.filter(({ log, se }) => {
    const error = Math.hypot(se ?? 0, top.se ?? 0);
    return error > 0 && top.log - log < 2 * error;
  });
  return {
    summary: closeCall(
      'The observations',
      top.label,
      others.map(({ label, log }) => ({ label, log: top.log - log })),
    ) ?? [
      favouring(
        `“${top.label}” explains the ${observations} best`,
        candidates.map((each, i) => ({ ...each, label: scores[i].label })),
      ),
      `Against “${next.label}”, the next best, the evidence is ${strengthOf(top.log - next.log)}.`,
    ],
    warnings: [
      ...impossible.map(({ label }) => `“${label}” says that the observations are impossible together.`),
      ...(top.log < logGuess
        ? ['Even the best network explains the observations worse than guessing would.']
        : []),
    ],
    cautions: close.map(
      ({ label }) =>
        `“${top.label}” and “${label}” are too close for the sampling error: more particles would tell which is better.`,
    ),
  };
}

/**
 * An impossible case is an answer too, although it has no finite logarithm. A missing one becomes
 * NaN and fails.
 */
function isKnown(evidence: CaseEvidence | undefined): evidence is CaseEvidence {
  return !!evidence && (!!evidence.impossible || Number.isFinite(evidence.log ?? Number.NaN));
}

const logOf = (evidence: CaseEvidence | undefined) =>
  evidence?.impossible ? -Infinity : (evidence?.log ?? Number.NaN);

function scoreOf(map: FactMap, network: ComparedNetwork, evidence: Record<string, CaseEvidence | undefined>) {
  const { id, assertion } = network;
  const of = (name: string) => evidence[`mc:${id}:${name}`];
  const full = of('full')!;
  const held = heldFacts(map, network);
  let before = 0;
  let place = 0;
  // Each held fact gets what it adds to the log evidence of those before it. With 0.45 after the
  // first and 0.18 after both, the second counts log 0.4. Ignored facts get their charge and don't
  // move the running total on.
  const chain = records(map.facts).map((fact) => {
    const { id: name, label } = fact;
    const ignored = !held.includes(fact);
    let log = ignored ? ignoredLog(fact, id) : 0;
    if (!ignored) {
      // The count goes up before the comparison, so the last held fact reads the full case and
      // earlier ones read `k1`, `k2` and so on.
      const upTo = logOf(++place === held.length ? full : of(`k${place}`));
      // After something impossible nothing more can be said.
      log = before === -Infinity ? Number.NaN : upTo - before;
      before = upTo;
    }
    return { fact: name, label, log, ignored, impossible: log === -Infinity };
  });
  // Only the ignored facts are added, as the held ones are already in the full evidence.
  const left = sumOf(chain.filter(({ ignored }) => ignored).map(({ log }) => log));
  const [granted, conclusion] = [of('granted'), of('conclusion')];
  const log = logOf(full) + left;
  return {
    id,
    log,
    se: full.se ?? undefined,
    // A range in closed form is exact as well, and has no error.
    exact: !!full.exact || full.se === 0,
    chain,
    ...(assertion &&
      isKnown(granted) &&
      isKnown(conclusion) && {
        granted: {
          ...assertion,
          priorConclusion: Math.exp(logOf(conclusion)),
          posteriorConclusion: Math.min(1, Math.exp(logOf(granted) - logOf(full))),
          logPlausibility: logOf(granted) - logOf(conclusion) + left,
          se: Math.hypot(granted.se ?? 0, conclusion.se ?? 0),
          impossible: logOf(granted) === -Infinity,
        },
      }),
  };
}

/** What a fact counts in a network that doesn't hold it. */
function ignoredLog({ ignored, states = 2 }: Fact, network: string): number {
  // A chance given for the network comes first, at most 1. A range counts as an even density, so 0
  // to 50 gives -log 50. Anything else, a chance of zero included, falls back to one in the number
  // of states, at least two.
  const chance = entryOf(record(ignored), network);
  if (typeof chance === 'number' && chance > 0) return Math.log(Math.min(1, chance));
  if (chance && typeof chance === 'object' && chance.hi > chance.lo) return -Math.log(chance.hi - chance.lo);
  return -Math.log(Math.max(2, states));
}

/** The networks' answers, each counting as much as its network is probable. */
function averageOf(
  networks: ComparedNetwork[],
  candidates: { id: string; posterior: number }[],
  queries: Record<string, StateShares>,
) {
  const answers = networks.map(({ id }) => queries[id]);
  if (answers.some((answer) => !answer)) return undefined;
  // The first network's labels set the order. Others are matched regardless of case and outer
  // spaces, so “No” finds “no”, and a label without a match leaves `undefined` in the row.
  const { labels } = answers[0];
  const named = (label: string) => String(label).trim().toLowerCase();
  const rows = answers.map(({ labels: own, probabilities }) =>
    labels.map((label) => probabilities[own.findIndex((each) => named(each) === named(label))]),
  );
  // Equal length matters as well: a network with an extra state would otherwise lose that state's
  // share unnoticed.
  const same = answers.every(
    ({ labels: own }, i) => own.length === labels.length && !rows[i].includes(undefined!),
  );
  if (!same)
    return { error: 'The networks give that node different states, so its answers cannot be averaged.' };
  // Candidates come in the order of the networks, so the row at the same index belongs to them.
  const byNetwork = candidates.map(({ id, posterior: weight }, i) => ({
    id,
    weight,
    probabilities: rows[i],
    contributions: rows[i].map((share) => weight * share),
  }));
  return {
    labels,
    probabilities: labels.map((_, state) =>
      sumOf(byNetwork.map(({ contributions }) => contributions[state])),
    ),
    byNetwork,
  };
}

function sumOf(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}
