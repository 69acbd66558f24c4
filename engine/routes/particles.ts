import { exportParticles, generateParticles } from '../files/particleFiles';
import { caseSignatures, loadParticleSet, saveParticleSet } from '../files/particleSets';
import { answeredFile } from '../files/writtenFile';
import type { RouteContext } from '../work/routeContext';

/** Draws from a model as it is, in a file. */
export function generate(request: Parameters<typeof generateParticles>[0], context: RouteContext) {
  return answeredFile(() => generateParticles(request, context));
}

/** The draws of a calculated case, in a file. */
export function exportDraws(request: Parameters<typeof exportParticles>[0], context: RouteContext) {
  return answeredFile(() => exportParticles(request, context));
}

/** A calculated case in a file that can be loaded in place of calculating it again. */
export function save(request: Parameters<typeof saveParticleSet>[0], context: RouteContext) {
  return answeredFile(() => saveParticleSet(request, context));
}

export const load = loadParticleSet;

/** By what saved sets of a model's cases are found. */
export async function signature(request: Parameters<typeof caseSignatures>[0], context: RouteContext) {
  return { results: { cases: await caseSignatures(request, context) } };
}
