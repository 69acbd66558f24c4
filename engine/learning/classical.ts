/*
 * Picks the rules of the asked kind and runs their classical estimate on what `specOf` makes of
 * the spec, passing `stop` along; a kind without that estimate is refused before its spec is read.
 */
import type { ClassicalFitRecord, ConstructRequest } from '../../common/routes/learningRouteTypes';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { kindRules, specOf } from './kinds/kindTable';

/** Maximum likelihood, to be read beside what a network has learned. */
export async function classicalFit(
  { construct, spec }: ConstructRequest,
  stop?: Stop,
): Promise<ClassicalFitRecord> {
  const { classical } = await kindRules(construct);
  if (!classical) throw new Refusal('This engine has no classical estimate for this kind of analysis.');
  return classical(specOf(spec), stop);
}
