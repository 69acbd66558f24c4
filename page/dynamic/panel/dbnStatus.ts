/*
 * Turns three sources into the one status that the panel shows: the planned step with its
 * problems, the stored answer if it is still current, and what the engine said of the step.
 * `dbnStatus` settles exactness, mark and tone, and builds the short label; `howCalculated` writes
 * the longer explanation and leaves a network calculated as a series to `seriesText`. Everything
 * is computed from the arguments, without shared state.
 */
import type { DbnClassification } from '../../../common/document/dynamicRunTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { calculationModeSentence } from '../../engine/routes/calculationModes';
import { DBN_UNAVAILABLE } from '../../engine/routes/dbnRoutes';
import { howCalculatedLabel } from '../../model/dynamic/dbnResult';
import type { PlannedStep } from '../../model/dynamic/stepPlan';

/** What the engine says of the step as it is drawn. */
export interface DbnReadiness {
  /**
   * Null both while no answer has come and when asking failed; `error` tells the two apart.
   */
  kind: DbnClassification | null;
  error: string | null;
}

export interface DbnStatus {
  label: string;
  /**
   * The mark tells exact from estimated figures, and 'warning' is kept for a step that can't be
   * planned or an engine error. Warnings in the stored answer change `tone` but leave the mark
   * alone.
   */
  mark: 'warning' | 'exact' | 'about';
  tone: 'warning' | 'success' | 'neutral';
  /** How the network is or will be calculated. */
  explanation: string;
  warnings: string[];
  /** The engine can't calculate dynamic networks at all. */
  tooOld: boolean;
  /** Every figure is exact. */
  exact: boolean;
}

/** `current` is the stored answer while it belongs to the network as it is drawn. */
export function dbnStatus(
  { step, problems }: PlannedStep,
  current: DbnResult | null,
  { kind, error }: DbnReadiness,
): DbnStatus {
  const tooOld = error === DBN_UNAVAILABLE;
  // A stored answer speaks for itself if it was calculated as a series or is exact; otherwise the
  // engine's classification is used, and an empty object when there is none yet.
  const route = howCalculatedLabel(
    (current && (current.class === 'series' || current.exact) ? current : kind) ?? {},
  );
  const { writtenOut, warnings = [] } = current ?? {};
  // The check on `total` is needed because 0 of 0 nodes would otherwise count as all exact.
  const allWritten = !!writtenOut && writtenOut.total > 0 && writtenOut.exact === writtenOut.total;
  // Exact by either way: the route itself is exact, or every node of the written-out network is. A
  // missing step or an engine error rules it out.
  const exact = !!step && !error && (route?.exact || allWritten);
  const isWrong = !step || !!error;
  return {
    label: statusLabel(),
    mark: isWrong ? 'warning' : exact ? 'exact' : 'about',
    tone: isWrong || warnings.length ? 'warning' : exact ? 'success' : 'neutral',
    explanation: step
      ? howCalculated(current, { kind, error })
      : `Not ready to calculate: ${problems.join(' ')}`,
    warnings,
    tooOld,
    exact: !!exact,
  };

  // The first match wins: problems come before counts, and counts before warnings. With 3 of 8
  // nodes exact the label is "Written out · 3 of 8 exact", with 0 of 8 "Sampled · written out".
  // Before the engine has answered it is an ellipsis.
  function statusLabel() {
    if (!step) return 'Not ready';
    if (error) return tooOld ? 'Engine too old' : 'Engine?';
    if (writtenOut && route) {
      if (allWritten) return 'Exact · written out';
      const { exact: count, total } = writtenOut;
      return count ? `Written out · ${count} of ${total} exact` : 'Sampled · written out';
    }
    if (warnings.some((warning) => /few draws|particles/i.test(warning)))
      return `${route?.label ?? 'Calculated'} · parameters not settled`;
    return route?.label ?? '…';
  }
}

function howCalculated(current: DbnResult | null, { kind, error }: DbnReadiness): string {
  // A series answer is explained first, even when the engine's latest reply is an error.
  if (current?.class === 'series') return seriesText(current);
  if (error) return error;
  if (!kind) return 'Asking the engine…';
  const { method, reason, sampled, exactGiven, recognition } = kind;
  // Gives an empty string for anything but an array, and the sentence built on it then drops out
  // in the `filter(Boolean)` below.
  const list = (ids?: string[]) => (Array.isArray(ids) ? ids.join(', ') : '');
  const { writtenOut, recognition: known } = current ?? {};
  return [
    `${method}.`,
    reason ? `${reason}.` : '',
    list(sampled) &&
      `Sampled: ${list(sampled)}${list(exactGiven) && `; exact given them: ${list(exactGiven)}`}.`,
    writtenOut &&
      `Calculated: ${writtenOut.exact} of the written-out network's ${writtenOut.total} nodes exact; each node's chart says whether it is.`,
    current && calculationModeSentence(current).trim(),
    known
      ? `Calculated as a step: ${known}.`
      : recognition && `${recognition[0].toUpperCase()}${recognition.slice(1)}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

function seriesText({ recognition, method, nodes = {} }: DbnResult): string {
  // Ids of the nodes that carry the given mark; an empty list makes its sentence drop out, since a
  // length of 0 is falsy.
  const marked = (mark: 'unavailable' | 'forecastIsValueForecast') =>
    Object.keys(nodes).filter((id) => nodes[id][mark]);
  const missing = marked('unavailable');
  const ofValue = marked('forecastIsValueForecast');
  const [shows, its] = ofValue.length > 1 ? ['show', 'their'] : ['shows', 'its'];
  return [
    `Calculated as the series: ${[recognition, method].filter(Boolean).join('. ')}.`,
    missing.length &&
      `Not shown yet (the series does not give their paths; unroll to see them): ${missing.join(', ')}.`,
    ofValue.length &&
      `Over the forecast steps ${ofValue.join(', ')} ${shows} the forecast of the value, not ${its} own.`,
  ]
    .filter(Boolean)
    .join(' ');
}
