import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { isHeldAsNow } from '../../engine/client/heldBases';
import { tokenForModel } from '../../engine/client/modelToken';
import { reasonOf } from '../../engine/routes/routeClient';
import { apiRoot } from '../../model/bridge/engineAddress';
import { type CaseCalcStatus, caseCalcStatus } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';

/**
 * Why the engine could not read a case's particles. "scoped": the last calculation left out a network;
 * "full": it holds none of the case.
 */
export type ParticleTrouble = 'scoped' | 'full';

/** Of a failed read; nothing when a calculation would not help. */
export function particleTrouble(error: unknown): ParticleTrouble | undefined {
  const reason = reasonOf(error);
  if (reason === 'networks_not_calculated') return 'scoped';
  return reason === 'not_calculated' || reason === 'model_not_cached' ? 'full' : undefined;
}

export interface ParticleReadiness {
  caseStatus: CaseCalcStatus;
  caseReady: boolean;
  /** The results in the case come from particles, or would without any. */
  showsSampled: boolean;
  /** Discretisation leaves no particles. */
  calcedDD: boolean;
  /** The engine holds the particles of the last calculation. */
  swarmReady: boolean;
  notInLastCalc: boolean;
  /** The case has to be calculated before its particles can be read. */
  mustCalc: boolean;
}

export function particleReadiness(
  model: Model,
  caseId: string,
  failures: Record<string, string>,
  trouble?: ParticleTrouble,
): ParticleReadiness {
  const each = caseById(model, caseId);
  const caseStatus = caseCalcStatus(model, each, failures);
  // A case on discretisation may have been calculated with particles too, for an analysis.
  const isHeld = !!each && tokenForModel(apiRoot(), model) !== null && isHeldAsNow(model, each);
  const caseReady = caseStatus === 'calculated' || isHeld;
  const calcedDD = caseReady && !isHeld && each?.engine !== 'particle';
  const swarmReady = caseReady && !calcedDD && trouble !== 'full' && isHeld;
  const notInLastCalc = trouble === 'scoped';
  return {
    caseStatus,
    caseReady,
    showsSampled: (each?.engine ?? modelDefaultEngine(model)) === 'particle',
    calcedDD,
    swarmReady,
    notInLastCalc,
    mustCalc: !swarmReady || notInLastCalc,
  };
}

/**
 * The same of several cases together. With `anyEngine` the results of a case on discretisation are read as they
 * are, so it needs no particles.
 */
export function casesReadiness(cases: readonly ParticleReadiness[], anyEngine = false): ParticleReadiness {
  // Particles may be held of a case that shows none of their results, as after another engine was chosen.
  const isReady = (each: ParticleReadiness) =>
    each.caseStatus === 'calculated' || (each.caseReady && (!anyEngine || each.showsSampled));
  const caseReady = cases.length > 0 && cases.every(isReady);
  const read = anyEngine ? cases.filter(({ calcedDD }) => !calcedDD) : cases;
  const swarmReady = caseReady && read.every((each) => each.swarmReady);
  const notInLastCalc = cases.some((each) => each.notInLastCalc);
  return {
    caseStatus: cases.find((each) => !isReady(each))?.caseStatus ?? (caseReady ? 'calculated' : 'needs'),
    caseReady,
    showsSampled: cases.some((each) => each.showsSampled),
    calcedDD: caseReady && cases.every(({ calcedDD }) => calcedDD),
    swarmReady,
    notInLastCalc,
    mustCalc: !swarmReady || notInLastCalc,
  };
}

/** Why a calculation comes first. `needs` ends the sentence for a case on discretisation: "the plot needs". */
export function calculationReason(
  { caseStatus, caseReady, calcedDD }: ParticleReadiness,
  needs: string,
): string {
  if (calcedDD)
    return `this case was calculated with DD, which produces no particles — ${needs} a TRAVEX (particle) calculation, which Calculate runs for this case`;
  if (caseReady) return 'particles aren’t loaded (they aren’t saved with the model)';
  return caseStatus === 'failed' ? 'this case’s last calculation failed' : 'this case isn’t calculated';
}
