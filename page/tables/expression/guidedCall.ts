import { isNumericList } from '../../../common/expressions/expressionCall';
import {
  defaultArguments,
  type ExpressionPlace,
  lockedParameters,
  presentCall,
} from './expressionEditorRules';
import type { TruncationWindow } from './truncationBounds';

/** A call of one function, a text for each of its parameters. */
export interface GuidedCall {
  token: string;
  names: readonly string[];
  args: string[];
  /** The bounds at which a law is cut off. */
  window?: TruncationWindow;
  truncatable: boolean;
}

/** The expression as a call of the function; what it doesn't say is as in a new call. */
export function guidedCall(place: ExpressionPlace, key: string, expression: string): GuidedCall {
  const { token, parameters: names, truncatable = false } = place.catalogue[key];
  const call = presentCall(place, expression);
  const written = call?.key ? call.args : defaultArguments(place, key);
  const locked = lockedParameters(place, key);
  const isCut = truncatable && !!call?.key && written.length === names.length + 2;
  return {
    token,
    names,
    args: names.map((name, i) => String(locked[name] ?? written[i] ?? '')),
    ...(isCut && { window: [written[names.length], written[names.length + 1]] }),
    truncatable,
  };
}

/** The numbers that the texts are, when all of them are. */
export function numbersOf(texts: readonly string[]): number[] | undefined {
  return isNumericList([...texts]) ? texts.map(Number) : undefined;
}
