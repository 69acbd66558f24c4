import { MultilineText } from '../notices/MultilineText';
import { useCalcButtonState } from './calcButtonState';

/** Why one would calculate now, or cannot. */
export function CalculateTip() {
  return <MultilineText text={useCalcButtonState((state) => state.title)} />;
}
