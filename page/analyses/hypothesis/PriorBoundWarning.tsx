import type { ParameterPosterior } from '../../../common/routes/hypothesisRouteTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { figureText } from '../../widgets/charts/figureFormats';

/** Stands behind the label of a parameter that its prior cuts short. */
export function PriorBoundWarning({ priorBound }: Pick<ParameterPosterior, 'priorBound'>) {
  if (!priorBound) return null;
  return (
    <AppTooltip content={priorBound.text} relationship="description">
      <span
        style={{ marginLeft: 6, whiteSpace: 'normal', color: 'var(--colorStatusWarningForeground1)' }}
      >{`⚠ posterior piled against the prior's bound at ${figureText(priorBound.bound)}; widen the prior`}</span>
    </AppTooltip>
  );
}

/** A parameter's label with its warning. */
export function ParameterLabel({ label, priorBound }: Pick<ParameterPosterior, 'label' | 'priorBound'>) {
  return (
    <>
      {label}
      <PriorBoundWarning priorBound={priorBound} />
    </>
  );
}
