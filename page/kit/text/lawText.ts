import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { distributionSupport } from '../../../common/laws/lawCdf';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';

/** A law as it is written, with its parameters as typed; no token where the text is no such call. */
interface LawCall {
  token: string | null;
  params: string[];
}

export function parseLawCall(text: string): LawCall {
  const [, token, inside] = /^([A-Za-z_]\w*)\s*\((.*)\)$/s.exec(text.trim()) ?? [];
  return token ? { token, params: splitLawParameters(inside) } : { token: null, params: [] };
}

/** Split at the commas outside parentheses; a last piece without text doesn't count. */
function splitLawParameters(text: string): string[] {
  const params: string[] = [];
  let depth = 0;
  let from = 0;
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '(') depth++;
    else if (text[at] === ')') depth--;
    else if (text[at] === ',' && depth === 0) {
      params.push(text.slice(from, at).trim());
      from = at + 1;
    }
  }
  const last = text.slice(from).trim();
  return last ? [...params, last] : params;
}

/** The expression, when it is a law with numbers for its parameters. */
export function plainLawExpression(expression: string): string | undefined {
  const { token, params } = parseLawCall(expression);
  const numbers = params.length > 0 && params.every((text) => text && Number.isFinite(Number(text)));
  return token && Object.hasOwn(DISTRIBUTIONS, token) && numbers ? expression : undefined;
}

/** The laws that a continuous node may take. */
export function continuousLawTokens(meta: FunctionsMeta, finiteLowerBoundOnly = false): string[] {
  const tokens = (meta.nodeTypes.ContinuousInterval?.functions ?? [])
    .map((key) => meta.functions[key])
    .filter((entry) => entry?.category === 'continuous')
    .map(({ token }) => token);
  return tokens.filter((token) => {
    const law = Object.hasOwn(DISTRIBUTIONS, token) ? DISTRIBUTIONS[token] : undefined;
    if (law?.kind !== 'continuous') return false;
    return !finiteLowerBoundOnly || Number.isFinite(distributionSupport(token, law.defaults)[0]);
  });
}
