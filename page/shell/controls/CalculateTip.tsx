import { useCalcButtonState } from '../../calculation/run/calcButtonState';
import { MultilineText } from '../../kit/text/MultilineText';

/** Why one would calculate now, or cannot. */
export function CalculateTip() {
  return <MultilineText text={useCalcButtonState((state) => state.title)} />;
}
