import type { Case, Model } from '../../../common/document/documentTypes';
import { dynamicNetworksWithoutAnswer } from '../../engine/dynamicRun/dynamicStepKeys';
import { type CaseCalcStatus, caseCalcStatus } from '../../model/cases/caseCalcStatus';

/** Whether a case is calculated, its dynamic networks too; `failures`: see `caseCalcStatus`. */
export function shownCaseStatus(model: Model, each: Case, failures: Record<string, string>): CaseCalcStatus {
  const status = caseCalcStatus(model, each, failures);
  return status === 'calculated' && dynamicNetworksWithoutAnswer(model, [each]).length ? 'needs' : status;
}
