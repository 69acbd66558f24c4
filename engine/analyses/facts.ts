import type { Case, Observation, ObservationEntry } from '../../common/document/documentTypes';
import { record, records } from '../document/foreignRecords';
import { strengthOf } from '../learning/compareEvidence';

/** Networks that were built apart, and the facts that each of them words in its own way. */
export interface FactMap {
  networks: ComparedNetwork[];
  facts: Fact[];
  averageLabel?: string;
}

interface ComparedNetwork {
  id: string;
  label: string;
  prior?: number;
  /** The conclusion that the network puts forward. */
  assertion?: { node: string; state: string };
}

interface Fact {
  id: string;
  label: string;
  kind: 'value' | 'state' | 'range';
  value?: number;
  /** How many states there are to choose from. */
  states?: number;
  min?: number;
  max?: number;
  /** By network. `scale`: how much greater the fact's number is than the network's. */
  in: Record<string, { node: string; state?: string; scale?: number }>;
  /** By network that doesn't hold it: how likely it is there, or in which range it could lie anywhere. */
  ignored?: Record<string, number | { lo: number; hi: number }>;
}

/** What a calculation tells of the probability of its findings. */
interface Evidence {
  log?: number | null;
  se?: number | null;
  exact?: boolean;
  impossible?: boolean;
}

interface PlannedCase extends Pick<Case, 'id' | 'observations'> {
  network: string;
}

const NOT_ENOUGH = 'Choose at least two networks to compare.';

/** The cases whose evidence tells how well each network explains the facts, together and one after another. */
export function factPlan(map: FactMap): { dataSets: PlannedCase[] } | { error: string } {
  const networks = records(map.networks);
  if (networks.length < 2) return { error: NOT_ENOUGH };
  if (!records(map.facts).length) return { error: 'There are no observations to compare the networks by.' };
  return { dataSets: networks.flatMap((network) => plannedCases(network, heldFacts(map, network))) };
}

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

function heldFacts({ facts }: FactMap, { id }: ComparedNetwork): Fact[] {
  return records(facts).filter((fact) => record(fact.in)[id]);
}

function observationOf({ kind, value, min, max, in: holders }: Fact, network: string): Observation {
  const { node, state = '', scale } = holders[network];
  const scaled = (number: number) => number / (scale || 1);
  const entry: ObservationEntry =
    kind === 'state'
      ? { value: state, weight: 1 }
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
  if (held.some((fact) => fact.in[id].node === assertion.node)) return undefined;
  return { network: id, node: assertion.node, entries: [{ value: assertion.state, weight: 1 }] };
}

export interface FactEvidence {
  map: FactMap;
  /** By case of the plan. */
  evidence: Record<string, Evidence>;
  /** What each network says of the node that is averaged. */
  queries?: Record<string, Answer>;
}

interface Answer {
  labels: string[];
  probabilities: number[];
}

/** Which network explains the facts best. */
export function factComparison({ map, evidence, queries }: FactEvidence) {
  const networks = records(map?.networks);
  if (networks.length < 2) return { error: NOT_ENOUGH };
  const found = record(evidence);
  const missing = networks.filter(({ id }) => !isKnown(found[`mc:${id}:full`]));
  if (missing.length) {
    const names = missing.map(({ label }) => `“${label}”`).join(', ');
    return { error: `The probability of the observations could not be calculated in ${names}.` };
  }
  const weights = networks.map(({ prior }) => (prior !== undefined && prior > 0 ? prior : 1));
  const allWeights = sumOf(weights);
  const scores = networks.map((network, i) => ({
    ...scoreOf(map, network, found),
    label: network.label,
    prior: weights[i] / allWeights,
  }));
  const top = scores.reduce((a, b) => (b.log > a.log ? b : a));
  if (top.log === -Infinity)
    return { error: 'Every one of the networks says that the observations are impossible together.' };
  const shares = scores.map(({ log, prior }) => prior * Math.exp(log - top.log));
  const all = sumOf(shares);
  const candidates = scores.map(({ log, label: _, ...score }, i) => {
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
  const logGuess = -sumOf(records(map.facts).map(({ states = 2 }) => Math.log(Math.max(2, states))));
  const average = queries && averageOf(networks, candidates, queries);
  return {
    candidates,
    best: top.id,
    ...(average && { average }),
    ...wordsOf(scores, top, logGuess),
    userPriors: networks.some(({ prior }) => prior !== undefined),
    logGuess,
  };
}

type Score = ReturnType<typeof scoreOf> & { label: string };

function wordsOf(scores: Score[], top: Score, logGuess: number) {
  const others = scores.filter((each) => each !== top).sort((a, b) => b.log - a.log);
  const [next] = others;
  const impossible = others.filter(({ log }) => log === -Infinity);
  const close = others.filter(({ log, se }) => {
    const error = Math.hypot(se ?? 0, top.se ?? 0);
    return error > 0 && top.log - log < 2 * error;
  });
  return {
    summary: [
      `“${top.label}” explains the observations best: against “${next.label}”, the next best, the evidence is ${strengthOf(top.log - next.log)}.`,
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

function isKnown(evidence: Evidence | undefined): evidence is Evidence {
  return !!evidence && (!!evidence.impossible || Number.isFinite(evidence.log ?? Number.NaN));
}

const logOf = (evidence: Evidence | undefined) =>
  evidence?.impossible ? -Infinity : (evidence?.log ?? Number.NaN);

function scoreOf(map: FactMap, network: ComparedNetwork, evidence: Record<string, Evidence | undefined>) {
  const { id, assertion } = network;
  const of = (name: string) => evidence[`mc:${id}:${name}`];
  const full = of('full')!;
  const held = heldFacts(map, network);
  let before = 0;
  let place = 0;
  const chain = records(map.facts).map((fact) => {
    const { id: name, label } = fact;
    const ignored = !held.includes(fact);
    let log = ignored ? ignoredLog(fact, id) : 0;
    if (!ignored) {
      const upTo = logOf(++place === held.length ? full : of(`k${place}`));
      // After something impossible nothing more can be said.
      log = before === -Infinity ? Number.NaN : upTo - before;
      before = upTo;
    }
    return { fact: name, label, log, ignored, impossible: log === -Infinity };
  });
  const left = sumOf(chain.filter(({ ignored }) => ignored).map(({ log }) => log));
  const [granted, conclusion] = [of('granted'), of('conclusion')];
  const log = logOf(full) + left;
  return {
    id,
    log,
    se: full.se ?? undefined,
    exact: !!full.exact,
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
  const chance = record(ignored)[network];
  if (typeof chance === 'number' && chance > 0) return Math.log(Math.min(1, chance));
  if (chance && typeof chance === 'object' && chance.hi > chance.lo) return -Math.log(chance.hi - chance.lo);
  return -Math.log(Math.max(2, states));
}

/** The networks' answers, each counting as much as its network is probable. */
function averageOf(
  networks: ComparedNetwork[],
  candidates: { id: string; posterior: number }[],
  queries: Record<string, Answer>,
) {
  const answers = networks.map(({ id }) => queries[id]);
  if (answers.some((answer) => !answer)) return undefined;
  const { labels } = answers[0];
  const named = (label: string) => String(label).trim().toLowerCase();
  const rows = answers.map(({ labels: own, probabilities }) =>
    labels.map((label) => probabilities[own.findIndex((each) => named(each) === named(label))]),
  );
  const same = answers.every(
    ({ labels: own }, i) => own.length === labels.length && !rows[i].includes(undefined!),
  );
  if (!same)
    return { error: 'The networks give that node different states, so its answers cannot be averaged.' };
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
