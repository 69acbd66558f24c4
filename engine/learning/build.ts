import { learningKindTitle, learningPreset } from '../../common/learning/learningKinds';
import type { ConstructRequest } from '../../common/routes/learningRouteTypes';
import { kindRules, specOf } from './kinds/kindTable';
import { type BuiltNetwork, networkWriter } from './networkWriter';

/** The nodes that a spec stands for. It learns nothing yet: that is what calculating them does. */
export async function buildNetwork(
  { construct, spec }: ConstructRequest,
  ...layout: Parameters<typeof networkWriter>
): Promise<BuiltNetwork> {
  const rules = await kindRules(construct);
  const own = specOf(spec);
  const network = networkWriter(...layout);
  rules.build(own, network);
  const kind = construct === 'dirichletMultinomial' ? 'multinomial' : construct!;
  return network.finish(learningKindTitle(kind, learningPreset({ kind, spec: own })));
}
