import { joinCall } from '../../../common/expressions/expressionCall';
import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { distributionSupport } from '../../../common/laws/lawCdf';
import type { EngineFunctionInfo, FunctionsMeta } from '../../../common/routes/functionTypes';
import { parseLawCall } from '../../kit/text/lawText';
import type { DrawnLaw } from './LawShapePreview';

/** A law as its editor holds it. */
export interface EditedLaw {
  token: string;
  /** One text for each parameter of the law. */
  params: string[];
  /** The lower and the upper bound that cut the law off, or none. */
  bounds: string[];
}

/** Reads a law's text; nothing when it is no law. Parameters that are missing are "0". */
export function readLaw(text: string, meta: FunctionsMeta): EditedLaw | undefined {
  const { token, params } = parseLawCall(text);
  if (!token) return undefined;
  const law = engineFunction(meta, token);
  if (!law) return { token, params, bounds: [] };
  return { token, ...placed(law, params, params.slice(law.parameters.length)) };
}

/** The same numbers for another law. */
export function withFamily(law: EditedLaw | undefined, token: string, meta: FunctionsMeta): EditedLaw {
  return { token, ...placed(engineFunction(meta, token)!, law?.params ?? [], law?.bounds ?? []) };
}

export function lawText({ token, params, bounds }: EditedLaw): string {
  return joinCall(token, [...params, ...bounds]);
}

function placed({ parameters, truncatable }: EngineFunctionInfo, params: string[], bounds: string[]) {
  return {
    params: parameters.map((_, i) => params[i] ?? '0'),
    bounds: truncatable && bounds.length === 2 ? bounds : [],
  };
}

export function engineFunction({ functions }: FunctionsMeta, token: string): EngineFunctionInfo | undefined {
  return Object.values(functions).find((each) => each.token === token);
}

/** The law to draw; nothing while a parameter is no number. */
export function drawnLawOf(law: EditedLaw | undefined): DrawnLaw | undefined {
  if (!law || !Object.hasOwn(DISTRIBUTIONS, law.token) || !law.params.length) return undefined;
  const params = law.params.map(Number);
  const truncation = law.bounds.map(Number);
  if (!params.every(Number.isFinite)) return undefined;
  const isCut = truncation.length === 2 && truncation.every(Number.isFinite);
  return {
    law: { family: law.token, params, ...(isCut && { truncation: [truncation[0], truncation[1]] }) },
  };
}

/** Whether the law gives values below 0. */
export function reachesBelowZero(law: EditedLaw | undefined): boolean {
  const drawn = drawnLawOf(law)?.law;
  if (!drawn) return false;
  const lowerBound = Number(law!.bounds[0]);
  const [support] = distributionSupport(drawn.family, drawn.params);
  return (Number.isFinite(lowerBound) ? Math.max(support, lowerBound) : support) < 0;
}
