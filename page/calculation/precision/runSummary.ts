import type { Case, Model } from '../../../common/document/documentTypes';
import { DEFAULT_PARTICLE_COUNT } from '../../../common/document/particleSettings';
import type { NetworkDiagnostics, RunRecord } from '../../../common/document/resultTypes';
import { isComputed } from '../../../common/results/isComputed';
import { countOf, grouped } from '../../../common/text/countTexts';
import { clockText } from '../../../common/text/dateTexts';
import { intervalHalfWidth } from '../../engine/figures/figureAccuracy';
import { exactWord, sampledOverTime } from '../../model/cases/figureExactness';
import { isOnParticles } from '../../model/cases/isOnParticles';
import type { AccuracyRun } from '../../model/store/storeRecords';
import { NETWORK_PRECISION_WORDS } from './precisionAnalysis';
import { percentWords, preciseDuration, UNSAMPLED_WORDS } from './precisionWords';

/** A run to describe. The page may know it from the model's run history alone. */
export interface DescribedRun extends AccuracyRun {
  fromHistory?: boolean;
  /** An ordinary calculation, without a precision to reach. */
  plain?: boolean;
}

interface RunFailure {
  at: number;
  /** "was cancelled", "failed: …". */
  reason: string;
}

const MET_TOLERANCE = 1e-12;

/** The run that the precision views tell of: the last one seen, else what the model's history says of it. */
export function lastAccuracyRun(model: Model, stored: AccuracyRun | null): DescribedRun | null {
  if (stored) return stored;
  const { runHistory = [] } = model;
  // Analyses calculate for themselves, and leave the figures shown alone.
  const record = runHistory.findLast(isCalculateRun) ?? runHistory.at(-1);
  const calculated = model.dataSets.find(({ results }) => results.length);
  if (!record || record.engine === 'dd' || !calculated) return null;
  const { at, ms, particles, precision } = record;
  const run = { at: Date.parse(at), dataSetId: calculated.id, elapsedMs: ms, fromHistory: true };
  if (precision) {
    const { target, max, reached } = precision;
    return { ...run, target, max, startCount: particles ?? reached };
  }
  const count = particles ?? model.settings?.particle?.count ?? DEFAULT_PARTICLE_COUNT;
  return { ...run, target: 0, max: count, startCount: count, plain: true };
}

const isCalculateRun = ({ action, source }: RunRecord) =>
  !!action || (source || 'Calculate').startsWith('Calculate');

/** Results of a helper network that a dynamic network's end leaves behind. */
const isDynamicEnd = (network?: string) => !!network?.endsWith('__dbnEnd');

/** Discretised figures are neither exact nor sampled. */
export function exactFigureCounts(dataSet: Case): { exact: number; total: number } {
  const shown = dataSet.results.filter(
    ({ network }) => !isDynamicEnd(network) && isOnParticles(dataSet, network),
  );
  return {
    exact: shown.filter(({ summaryStatistics }) => isComputed(summaryStatistics)).length,
    total: shown.length,
  };
}

/** Of the case's figures; "but over time": all are exact, only dynamic networks drew theirs. Nothing without figures. */
export function exactnessOfCase(
  model: Model,
  dataSet: Case,
): 'exact' | 'but over time' | 'sampled' | undefined {
  const { exact, total } = exactFigureCounts(dataSet);
  const isOverTime = sampledOverTime(model, dataSet) > 0;
  if (!total) return isOverTime ? 'sampled' : undefined;
  if (exact < total) return 'sampled';
  return isOverTime ? 'but over time' : 'exact';
}

/** What was run, on what, how long it took and how it climbed. */
export function runSummaryLine(model: Model, run: DescribedRun): string {
  const { dataSets } = model;
  const exactness = dataSets
    .map((dataSet) => ({ id: dataSet.id, ...exactFigureCounts(dataSet) }))
    .filter(({ total }) => total > 0);
  const found = dataSets.flatMap((dataSet) => exactnessOfCase(model, dataSet) ?? []);
  const allExact = found.length > 0 && found.every((each) => each === 'exact');
  const word = dataSets.some((each) => exactWord(each) === 'computed') ? 'computed' : 'exact';
  const networks = dataSets.flatMap(({ diagnostics }) => Object.values(diagnostics ?? {}));
  const particles = Math.max(0, ...networks.map((network) => network.particles ?? 0)) || run.max;
  return [
    runKindWords(run),
    countOf(dataSets.length, 'case'),
    ...(allExact ? [`every figure ${word}, no sampling error`] : [`${grouped(particles)} particles`]),
    ...(allExact ? [] : exactWords(exactness, word)),
    preciseDuration(run.elapsedMs ?? 0),
    ...(run.plain ? [] : climbWords(dataSets, run)),
  ].join(' · ');
}

function runKindWords({ plain, sharpen, target }: DescribedRun) {
  if (plain) return 'Calculate';
  if (sharpen) return 'Run to precision, one figure';
  return target > 0 ? `Run to precision ${percentWords(target)}` : 'Run to the maximum';
}

function exactWords(exactness: { id: string; exact: number; total: number }[], word: string): string[] {
  if (!exactness.some(({ exact }) => exact > 0)) return [];
  const [only] = exactness;
  if (exactness.length === 1) return [`${only.exact} of ${only.total} figures ${word}`];
  return [
    `figures ${word}: ${exactness.map(({ id, exact, total }) => `${id} ${exact} of ${total}`).join(', ')}`,
  ];
}

/** How the counts grew, up to which end, and what would repeat the run. */
function climbWords(dataSets: readonly Case[], { target, max, seed }: DescribedRun): string[] {
  const runs = dataSets.map(({ diagnostics }) =>
    Object.values(diagnostics ?? {}).flatMap(({ attempts }) => (attempts?.length ? [attempts] : [])),
  );
  const length = Math.max(0, ...runs.flat().map((attempts) => attempts.length));
  const counts = Array.from({ length }, (_, k) =>
    Math.max(...runs.flat().map((attempts) => attempts[k]?.particles ?? 0)),
  );
  const isUnmet = runs.some((attempts) =>
    attempts.some((each) => {
      const { relCi = 0, requiredCi = 0 } = each.at(-1)!;
      return Math.max(relCi, requiredCi) > target + MET_TOLERANCE;
    }),
  );
  // A run may end before the maximum, as where more draws would not help.
  const last = counts.at(-1) ?? max;
  const isReached = target > 0 && length > 0 && !isUnmet;
  const reached = last < max ? grouped(last) : `the maximum, ${grouped(max)}`;
  const end = isReached ? `${percentWords(target)} was reached` : reached;
  const factors = counts.slice(1).map((count, k) => count / counts[k]);
  const [low, high] = [Math.min(...factors), Math.max(...factors)].map((factor) => Number(factor.toFixed(1)));
  const climb =
    length >= 2
      ? [
          `started at ${grouped(counts[0])}, raised ${low === high ? low : `${low}–${high}`}× per attempt until ${end}`,
        ]
      : length === 1
        ? [`one attempt at ${grouped(counts[0])}`]
        : [];
  return [...climb, `maximum ${grouped(max)}`, ...(seed === undefined ? [] : [`seed ${seed}`])];
}

/** Says that the precision shown is older than the latest run, which failed. */
export function precisionStaleNote(
  runAt: number | null | undefined,
  failure: RunFailure | null,
): string | undefined {
  if (!failure || (runAt && failure.at < runAt)) return undefined;
  const from = runAt ? `From the run at ${clockText(runAt)}` : 'From an earlier run';
  return `${from}; the latest run (${clockText(failure.at)}) ${failure.reason}.`;
}

/** How a network's particle count was settled, with the figures that decided it. */
export function precisionStatusWords(
  diagnostics: NetworkDiagnostics,
  word: 'exact' | 'computed' = 'exact',
): string {
  const { accuracy = '', relCi, relSe, targetSe, replicates, particles } = diagnostics;
  if (accuracy === 'exact') return UNSAMPLED_WORDS[word];
  const percent = (share: number) => `${(100 * share).toFixed(share < 0.01 ? 2 : 1)}%`;
  const reached =
    relCi ?? (relSe === undefined ? undefined : intervalHalfWidth(relSe, replicates, particles));
  const known = reached !== undefined && targetSe !== undefined;
  const details: Record<string, string | false> = {
    met: known && `${percent(reached)} within ${percent(targetSe)}`,
    ceiling: known && `${percent(reached)}; asked for ${percent(targetSe)}`,
    declined: known && `${percent(reached)}; asked for ${percent(targetSe)}`,
    fixed: 'no precision asked for',
  };
  const words = NETWORK_PRECISION_WORDS[accuracy] ?? '';
  return details[accuracy] ? `${words} (${details[accuracy]})` : words;
}
