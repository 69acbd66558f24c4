import type { Case, Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { particleCountOf } from '../../../common/document/particleSettings';
import { counted } from '../../../common/text/countTexts';
import { dynamicNetworksToCalculate } from '../../engine/dynamicRun/dynamicStepKeys';
import { type PrecisionOffer, precisionLadderOffer } from '../../engine/figures/precisionLadder';
import { isSmallModel } from '../../engine/planning/workEstimate';
import { caseCalcStatus, caseNeedsCalc } from '../../model/cases/caseCalcStatus';
import { exactWord, isExactThroughout, sampledResultCounts } from '../../model/cases/figureExactness';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import type { StoreState } from '../../model/store/storeState';
import { useModelErrorCount } from '../problems/useModelProblems';
import { isCalculationBusy } from './useCalculationBusy';

/** What every button that calculates shows. */
interface CalcButtonState {
  /** Calculate may not start. */
  disabled: boolean;
  /** The user has to start calculations: the button stands out. */
  prominent: boolean;
  /** The last calculation of a case failed. */
  anyFailed: boolean;
  /** Something has no results yet. */
  needs: boolean;
  /** The model is quick enough to be calculated after each change. */
  isSmall: boolean;
  /** The tip. */
  title: string;
}

type Facts = Pick<
  StoreState,
  | 'model'
  | 'dbnResults'
  | 'autoCalculate'
  | 'calculating'
  | 'caseCalcErrors'
  | 'engineStatus'
  | 'lastFullCalcMs'
> & {
  /** How many problems block a calculation. */
  errors: number;
};

/** A part of it, for a view; it is drawn again only when that part changes. */
export function useCalcButtonState<T>(pick: (state: CalcButtonState) => T): T {
  const errors = useModelErrorCount();
  return useModelStore((state) => pick(sharedState(state, errors)));
}

let shared: { facts: Facts; state: CalcButtonState } | undefined;

/** All buttons ask at every change of the store, and most changes are none for them. */
function sharedState(state: StoreState, errors: number): CalcButtonState {
  const { model, dbnResults, autoCalculate, caseCalcErrors, engineStatus, lastFullCalcMs } = state;
  const facts: Facts = {
    model,
    dbnResults,
    autoCalculate,
    // One that started by itself is over before a button could tell of it.
    calculating: isCalculationBusy(state),
    caseCalcErrors,
    engineStatus,
    lastFullCalcMs,
    errors,
  };
  const isSame =
    shared && Object.entries(facts).every(([key, value]) => shared!.facts[key as keyof Facts] === value);
  if (!isSame) shared = { facts, state: calcButtonState(facts) };
  return shared!.state;
}

export function calcButtonState(facts: Facts): CalcButtonState {
  const { model, autoCalculate, calculating, caseCalcErrors, engineStatus, lastFullCalcMs, errors } = facts;
  const statuses = model.dataSets.map((each) => caseCalcStatus(model, each, caseCalcErrors));
  const failed = model.dataSets.filter((_, i) => statuses[i] === 'failed').map(({ id }) => id);
  const count = (status: string) => statuses.filter((each) => each === status).length;
  const outdated = dynamicNetworksToCalculate().length;
  const needs =
    count('needs') > 0 || outdated > 0 || model.dataSets.some((each) => caseNeedsCalc(model, each));
  const isSmall = isSmallModel(model, lastFullCalcMs);
  const isAutomatic = autoCalculate && isSmall;

  const summary = [
    counted(statuses.length, 'case'),
    `${count('calculated')} calculated`,
    failed.length && `${failed.length} failed (${failed.join(', ')})`,
    count('needs') && `${count('needs')} need calc`,
    outdated && `${counted(outdated, 'dynamic network')} to calculate`,
  ];
  const headline = () => {
    if (engineStatus === 'down')
      return 'The calculation engine is not running — calculations and legacy-file conversion are unavailable. Restart the application; if it persists, reinstall.';
    if (errors) return `Fix ${counted(errors, 'problem')} before calculating — see the Problems tab`;
    if (isAutomatic) return 'Auto-calculate is on — recalculates automatically after each change';
    if (failed.length) {
      const why = failed.map((id) => firstLine(entryOf(caseCalcErrors, id))).find(Boolean);
      return `Some cases failed to calculate — ${why ? `${why} — ` : ''}fix the cause and recalculate`;
    }
    return needs
      ? 'Click to calculate'
      : 'Model is up to date — to calculate it all the same, use Recalculate (force) on the menu beside it';
  };
  return {
    disabled: calculating || errors > 0 || engineStatus === 'down',
    prominent: !isAutomatic,
    anyFailed: failed.length > 0,
    needs,
    isSmall,
    title: calculating ? 'Calculating…' : `${headline()}\n${summary.filter(Boolean).join(' · ')}`,
  };
}

function firstLine(text = '') {
  return text.split('\n', 1)[0].trim().slice(0, 160);
}

function shownCase(model: Model, caseId: string): Case | undefined {
  return caseById(model, caseId) ?? model.dataSets[0];
}

/** What all figures of the case (the first one when there is none of the id) are; false where some were sampled. */
export function caseAllExact(model: Model, caseId: string): false | 'exact' | 'computed' {
  const each = shownCase(model, caseId);
  return isExactThroughout(model, each) && exactWord(each);
}

/** What a run to precision would do from the results of the case. */
export function runToPrecisionOffer(
  model: Model,
  caseId: string,
  calculating: boolean,
  maxEditableHere = false,
): PrecisionOffer {
  const each = shownCase(model, caseId);
  const settings = model.settings?.particle;
  const networks = Object.values(each?.diagnostics ?? {}).filter(
    ({ particles, ess }) => particles !== undefined || ess !== undefined,
  );
  const largest = (values: (number | undefined)[]) => Math.max(0, ...values.map((value) => value ?? 0));
  const calculated = each?.engine === 'particle' && sampledResultCounts(model, each).results > 0;
  const exact = calculated && caseAllExact(model, caseId);
  return precisionLadderOffer(
    settings,
    largest(networks.map(({ particles }) => particles)) || particleCountOf(settings),
    largest(networks.map(({ relCi }) => relCi)) || undefined,
    { calculated, exact, calculating, maxEditableHere },
  );
}
