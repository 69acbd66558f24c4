/*
 * Calculates one case and returns its results under the case's id, so that answers can be matched
 * to requests.
 */
import type { CalculationMode } from '../../common/document/documentTypes';
import type { DbnResult } from '../../common/document/resultTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { Refusal } from '../work/refusal';
import type { TaskContext } from '../work/taskContext';
import { calculateStep, type StepOptions } from './calculateStep';

export interface CaseRequest {
  id: string;
  step: DbnStepPlan;
  downstream?: StepOptions['downstream'];
  options: StepOptions;
  calculationMode?: CalculationMode;
}

export interface CaseAnswer {
  id: string;
  results: DbnResult;
}

/** A dynamic network in one of several cases. */
export async function dynamicCase(
  { id, step, downstream, options, calculationMode }: CaseRequest,
  { run }: TaskContext,
): Promise<CaseAnswer> {
  try {
    // The await keeps a rejected calculation inside this try. The case's downstream replaces one
    // in the options, even when it is undefined.
    return { id, results: await calculateStep(step, { ...options, downstream }, calculationMode, { run }) };
  } catch (error) {
    // The id tells which case was refused; other errors pass on unchanged.
    if (error instanceof Refusal) throw new Refusal(`${id}: ${error.message}`, error.members);
    throw error;
  }
}
