import { DISTRIBUTIONS } from '../../../common/laws/distributions';

/** How a definition reads: "~" before a law, "=" before a formula. */
export function expressionSymbol(expression: string): '~' | '=' {
  const name = /^\s*([A-Za-z_]\w*)\s*\(/.exec(expression)?.[1];
  return name && Object.hasOwn(DISTRIBUTIONS, name) ? '~' : '=';
}
