import { Refusal } from '../work/refusal';
import type { ConstructRequest } from './build';
import type { ClassicalFit } from './kinds/kindRules';
import { kindRules, specOf } from './kinds/kindTable';

/** Maximum likelihood, to be read beside what a network has learned. */
export async function classicalFit({ construct, spec }: ConstructRequest): Promise<ClassicalFit> {
  const { classical } = await kindRules(construct);
  if (!classical) throw new Refusal('This engine has no classical estimate for this kind of analysis.');
  return classical(specOf(spec));
}
