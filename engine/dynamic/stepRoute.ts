import type { CalculationMode } from '../../common/document/documentTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { classifyStep, type StepClass } from './classify';
import { plansOfCore } from './followers';
import { type Parameters, parametersOf } from './parameters';
import { type StepModel, stepModel } from './stepModel';

/** A step with the way in which it is calculated. */
export interface StepRoute {
  model: StepModel;
  parameters: Parameters;
  kind: StepClass;
  /** The part that an exact route takes, where the other nodes only follow from it. */
  core?: Omit<StepRoute, 'core'>;
}

export function stepRoute(plan: DbnStepPlan, mode?: CalculationMode): StepRoute {
  const whole = routeOf(plan, mode);
  if (whole.kind.class !== 'E' || mode === 'sampled') return whole;
  const isFound = whole.model.changing.some(({ observed }) => !observed.every(Number.isNaN));
  for (const { plan: own, followers } of plansOfCore(whole.model)) {
    const core = routeOf(own, mode);
    if (core.kind.class === 'E') continue;
    // Its few points serve to learn what is fixed. Where nothing is found, each particle has a value of its own.
    if (core.kind.exactGiven && !isFound) continue;
    const { method, sampled = [] } = core.kind;
    const kind = {
      ...core.kind,
      method: `${method}; nodes that only follow from it are drawn`,
      reason: whole.kind.reason,
      sampled: [...sampled, ...followers],
    };
    return { ...whole, kind, core };
  }
  return whole;
}

function routeOf(plan: DbnStepPlan, mode?: CalculationMode): Omit<StepRoute, 'core'> {
  const model = stepModel(plan);
  const parameters = parametersOf(model);
  return { model, parameters, kind: classifyStep(model, parameters, mode) };
}
