/*
 * Plans the runs that raise the particle count step by step until the figures are precise enough,
 * and words them for the user. The target and the maximum come from the particle settings unless
 * the caller gives its own. From these the code builds the engine's settings or request, offers a
 * run with a hint and a starting count, and sums up a finished run for the history. A target of 0
 * means climbing to the maximum; it is swapped for a tiny positive one only where a run is set up,
 * so the texts can still tell it apart.
 */
import type { Model, ParticleSettings, SharpenRequest } from '../../../common/document/documentTypes';
import {
  DEFAULT_PARTICLE_COUNT,
  particleCountOf,
  refineMaxOf,
  refineTargetOf,
} from '../../../common/document/particleSettings';
import type { RunRecord } from '../../../common/document/resultTypes';
import type { DbnPrecisionRequest } from '../../../common/routes/dynamicTypes';
import { counted, grouped } from '../../../common/text/countTexts';
import { replicateCount, tQuantileFor } from './figureAccuracy';

type Settings = ParticleSettings | null | undefined;
type Maybe = number | null | undefined;

/** No run reaches this precision, so it climbs to its maximum. */
const TO_THE_MAXIMUM = 1e-6;

/** The first attempt of an adaptive run is at most this large. */
const PILOT_PARTICLES = 1000;

/** "adaptive": every calculation climbs until its figures are precise enough. */
export function particleRunMode(settings: Settings): 'adaptive' | 'single' {
  // Missing settings or a target of 0 mean a single run of a fixed size.
  return (settings?.targetSe ?? 0) > 0 ? 'adaptive' : 'single';
}

/** What a run to precision asks of a dynamic network. */
export function dbnPrecisionRequest(settings: Settings, maximum?: Maybe): DbnPrecisionRequest {
  // A target of 0 is falsy and so turns into the tiny one, which keeps the request's target
  // positive.
  return {
    target: refineTargetOf(settings) || TO_THE_MAXIMUM,
    maxParticles: maximumOf(settings, maximum),
    start: particleCountOf(settings),
  };
}

function maximumOf(settings: Settings, given: Maybe) {
  // A maximum given by the caller wins over the settings if it is positive; null and 0 count as
  // not given. Rounding could bring 0.3 to 0, hence the lower limit of 1.
  return given && given > 0 ? Math.max(1, Math.round(given)) : refineMaxOf(settings);
}

/** The size of the next attempt: as the precision reached predicts, in steps of 1.5 to 4 times. */
export function nextParticleCount(current: number, reached: Maybe, target: number, maximum: number): number {
  const count = Math.max(1, Math.round(current));
  // A sampling error shrinks with the square root of the count, so the count must grow with the
  // square of the ratio: 1000 particles at 0.15 for a target of 0.1 give 2250. Without a usable
  // precision or target, the count is doubled.
  const predicted =
    reached && reached > 0 && target > 0 ? Math.ceil(count * (reached / target) ** 2) : 2 * count;
  // The floor of 1.5 times avoids steps too small to matter, and the cap of 4 times limits the
  // harm of a poor prediction. The maximum is applied last and wins over both, so the result may
  // equal the current count or lie below it.
  return clamped(Math.min(4 * count, Math.max(Math.ceil(1.5 * count), predicted)), maximum);
}

function clamped(count: number, maximum: number) {
  return Math.max(1, Math.min(count, maximum));
}

/** The settings of a run to precision. */
export function refineParticleSettings(
  settings: Settings,
  startCount: number,
  maximum?: Maybe,
  target?: Maybe,
): ParticleSettings {
  // In a climbing run `count` is the ceiling and `startCount` the first attempt. The start is held
  // within the ceiling, so 50,000 under a maximum of 16,000 starts at 16,000.
  const count = maximumOf(settings, maximum);
  return {
    ...settings,
    count,
    targetSe: (target && target > 0 ? target : refineTargetOf(settings)) || TO_THE_MAXIMUM,
    startCount: clamped(startCount, count),
  };
}

/** The settings of a run that climbs for one figure. */
export function sharpenParticleSettings(
  settings: Settings,
  figure: SharpenRequest,
  startCount: number,
  maximum?: Maybe,
): ParticleSettings {
  // The general target is taken out, so that the settings carry just the one figure as the goal of
  // the climb.
  const { targetSe: _targetSe, ...others } = settings ?? {};
  const count = maximumOf(settings, maximum);
  return { ...others, count, startCount: clamped(startCount, count), sharpen: figure };
}

/** The target that a precision run records; a run for one figure has none. */
export function sharpenTarget(
  sharpening: SharpenRequest | boolean | null | undefined,
  target: Maybe,
  settings: Settings,
): number {
  // Zero stands for "no target" here, as the target belongs to the figure and not to the whole
  // model.
  if (sharpening) return 0;
  return target && target > 0 ? target : refineTargetOf(settings);
}

/**
 * The state of the case for which a run is offered.
 */
interface PrecisionFlags {
  calculated: boolean;
  calculating: boolean;
  /** What every figure of the case is; false where some were sampled. */
  exact: false | 'exact' | 'computed';
  /** The maximum can be changed where the hint is read. */
  maxEditableHere?: boolean;
}

/**
 * The answer for the button and its hint. The numbers are filled in even when the run is not
 * enabled.
 */
export interface PrecisionOffer {
  enabled: boolean;
  hint: string;
  startCount: number;
  target: number;
  max: number;
  toMax: boolean;
}

const SAME_LADDER =
  'Run to precision climbs the same ladder; the same seed reproduces this result exactly, so change the seed (Model settings) for a fresh draw.';

/** Whether a run to precision can start, and the words that say what it would do. */
export function precisionLadderOffer(
  settings: Settings,
  currentCount: number,
  reached: Maybe,
  { calculated, calculating, exact, maxEditableHere }: PrecisionFlags,
): PrecisionOffer {
  const target = refineTargetOf(settings);
  const max = refineMaxOf(settings);
  const toMax = target <= 0;
  const current = Math.max(1, Math.round(currentCount));
  // Before the first result there is no error to predict from, so the climb begins at the current
  // count. Afterwards the first attempt is already a step up.
  const next = calculated ? nextParticleCount(current, reached, target, max) : clamped(current, max);
  // Shared by the branches below, which differ in whether a run may start, in the words and
  // sometimes in the starting count.
  const offer = (enabled: boolean, hint: string, startCount = next): PrecisionOffer => ({
    enabled,
    hint,
    startCount,
    target,
    max,
    toMax,
  });

  const most = `${grouped(max)} particles`;
  const raise = maxEditableHere ? 'Raise the maximum above.' : 'Raise the maximum in Run to precision.';
  const nothingToClimb = (count: number) =>
    `Nothing to climb: the maximum (${most}) is not above the particle count (${grouped(count)}). ${raise}`;
  const goal = toMax
    ? `to the maximum of ${most}`
    : `to a precision of ±${percentText(target)}% on the mean of 90% of each network's nodes`;
  const end = toMax ? 'the maximum is reached' : `the precision is reached or ${most} are`;

  // The order of the cases matters: a calculation in progress comes before all else, and the
  // checks on exactness and precision make sense only once there is a result.
  if (calculating) return offer(false, 'A calculation is running.');
  if (!calculated) {
    // Without a result, a maximum no higher than the current count leaves no room for a second
    // attempt.
    if (max <= current) return offer(false, nothingToClimb(current));
    return offer(
      true,
      `Runs the whole model ${goal}: start at ${grouped(next)} particles (no result yet to predict from), raise the count by 1.5 to 4 times each attempt (sized from the error so far), stop when ${end}. Calculate alone never does this.`,
    );
  }
  if (exact)
    return offer(
      false,
      `Every figure in this case is ${exact}: there is no sampling error to tighten, so there is nothing to run.`,
    );
  const start = Math.min(next, max);
  const count = particleCountOf(settings);
  // This compares with the count in the settings, not with that of the last run. A last run that
  // has climbed to 16,000 from a setting of 1000 thus passes here and is told below that it
  // reached the maximum.
  if (max <= count) return offer(false, nothingToClimb(count), start);
  // The small allowance lets a precision equal to the target pass despite rounding in floating
  // point. A climb to the maximum has no target to be within, so it skips this case.
  if (!toMax && typeof reached === 'number' && reached <= target + 1e-12)
    return offer(
      true,
      `The last run is already within ±${percentText(target)}%: its widest network reads ±${percentText(reached)}%. ${SAME_LADDER}`,
      start,
    );
  // The run stays enabled at the maximum, because a changed seed gives a fresh draw; the hint says
  // so.
  if (max <= current)
    return offer(true, `The last run reached the maximum (${most}). ${SAME_LADDER} ${raise}`, start);
  return offer(
    true,
    `Runs the whole model from this result ${goal}: start at ${grouped(next)} particles (predicted from the current precision; at most 4x the current ${grouped(current)}), raise the count by 1.5 to 4 times each attempt, stop when ${end}. Calculate alone never does this.`,
  );
}

/** A share in per cent: one decimal below 1 %, else none. */
function percentText(share: number) {
  // The decimal keeps small targets readable: 0.005 reads 0.5 and 0.1 reads 10.
  return (100 * share).toFixed(share < 0.01 ? 1 : 0);
}

export function precisionRequestWords({
  toMax,
  target,
  max,
}: Pick<PrecisionOffer, 'toMax' | 'target' | 'max'>): string {
  return toMax ? `to the maximum · ${grouped(max)}` : `±${percentText(target)}% · up to ${grouped(max)}`;
}

/** What a calculation with these settings does. */
export function particleSettingsDescription(settings: Settings): string {
  // The same setting has two meanings: the ceiling of an adaptive run, but the exact size of a
  // single one.
  const count = settings?.count ?? DEFAULT_PARTICLE_COUNT;
  if (particleRunMode(settings) === 'adaptive') {
    // The pilot is smaller than usual when the ceiling is: a count of 600 starts at 600, as 4 ×
    // 150.
    const first = Math.max(1, Math.min(count, PILOT_PARTICLES));
    return (
      `Starts at ${grouped(first)} particles (4 × ${grouped(Math.floor(first / 4))}); each attempt raises the count by 1.5 to 4 times, ` +
      `sized from the error so far, until, for 90% of a network's nodes, the 90% interval on the mean is within ` +
      `±${percentText(settings!.targetSe!)}% of the node's spread, or the maximum of ${grouped(count)} is reached. ` +
      'Every attempt runs as four replicates; the pilot always runs whole, and a later attempt stops after two ' +
      'replicates when those two already meet the target on the stricter two-replicate test. Networks solved ' +
      'exactly ignore this. A network feeding another through a one-way link is given at least as many particles ' +
      'as the network it feeds.'
    );
  }
  // The text follows the replicates that the count implies: 1000 particles run as 4 of 250 with 3
  // degrees of freedom, 64,000 as 8 of 8000 with 7.
  const replicates = replicateCount(count);
  const freedom = replicates - 1;
  return (
    `Runs exactly ${grouped(count)} particles, as ${replicates} independent replicates of ${grouped(Math.floor(count / replicates))}. ` +
    `Every statistic shows a 90% interval of ±${tQuantileFor(replicates).toFixed(2)} × its standard error ` +
    `(t on ${counted(freedom, 'degree')} of freedom). Run to precision (Calculation card) then climbs from the ` +
    `result towards ±${percentText(refineTargetOf(settings))}% on 90% of a network's nodes, starting at the count the measured ` +
    `error predicts (at most 4× the current count per step) and stopping at ${grouped(refineMaxOf(settings))}.`
  );
}

/**
 * The request that started the run. `refine` may be just true, which leaves the target to the
 * settings.
 */
interface PrecisionRun {
  refine?: { target?: number } | boolean | null;
  sharpen?: SharpenRequest | null;
  maxParticles?: number | null;
}

/** What the run history says of a run to precision that succeeded. */
export function precisionRunSummary(
  model: Model,
  { refine, sharpen, maxParticles }: PrecisionRun,
  succeeded: boolean,
): RunRecord['precision'] {
  // Plain calculations and failed runs leave no precision record.
  if (!succeeded || (!refine && !sharpen)) return undefined;
  const networks = model.dataSets.flatMap(({ diagnostics }) => Object.values(diagnostics ?? {}));
  // The leading 0 gives Math.max a value when there are no diagnostics, where it would otherwise
  // return minus infinity. A result of 0 then means that there is nothing to record.
  const reached = Math.max(0, ...networks.map(({ particles = 0 }) => particles));
  if (!reached) return undefined;
  const settings = model.settings?.particle;
  // The type of null is also "object", so the optional access is needed for a run that has
  // `sharpen` and a null `refine`.
  const asked = typeof refine === 'object' ? refine?.target : undefined;
  // A run for one figure records that figure's tolerance, or 0 without one. A maximum of 0 or null
  // falls back to the settings, and a network that reports no accuracy does not stop the run from
  // counting as met.
  return {
    target: sharpen ? (sharpen.tolerance ?? 0) : sharpenTarget(false, asked, settings),
    max: maxParticles || refineMaxOf(settings),
    reached,
    met: networks.every(({ accuracy }) => accuracy !== 'ceiling'),
  };
}
