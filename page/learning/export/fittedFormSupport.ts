import type { LearningConstruct } from '../../../common/document/learningTypes';
import { requestConstructDescription, usePromisedValue } from '../results/constructAnswers';

/** Whether ordinary nodes can take over what the network has learned; the engine tells. */
export function useFittedFormSupport(construct: LearningConstruct): boolean {
  return !!usePromisedValue(construct, requestConstructDescription)?.answer?.fittedForm;
}
