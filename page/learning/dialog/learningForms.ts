import type { ComponentType } from 'react';
import type { LearningKind } from '../../../common/document/learningTypes';
import type { LearningBuilderProps } from '../builders/learningBuilder';
import { MultiResponseBuilder } from '../multivariate/MultiResponseBuilder';
import { MultivariateBuilder } from '../multivariate/MultivariateBuilder';
import { RegressionBuilder } from '../regression/RegressionBuilder';
import { SeriesBuilder } from '../series/SeriesBuilder';
import { isDialogKind } from './dialogForm';

/** The kinds with a form of their own. All others share the dialog's. */
export const LEARNING_BUILDERS: Partial<Record<LearningKind, ComponentType<LearningBuilderProps>>> = {
  glm: RegressionBuilder,
  timeSeries: SeriesBuilder,
  multivariateNormal: MultivariateBuilder,
  factorModel: MultivariateBuilder,
  multiResponse: MultiResponseBuilder,
};

/** Whether the workbench can learn such a network, and change what it was learned from. */
export function hasLearningForm(kind: string | undefined): boolean {
  return isDialogKind(kind) || Object.hasOwn(LEARNING_BUILDERS, kind ?? '');
}
