import type { AnalysisConfig } from '../../../common/routes/analysisRouteTypes';
import type { DependencyEstimate, DependencyReport } from '../../../common/routes/pairReportTypes';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { runDependency } from '../../engine/routes/analysisRoutes';
import { useModelStore } from '../../model/store/modelStore';
import { SLOW_READ_SECONDS } from '../../widgets/charts/chartNumbers';
import type { ReadingRun } from '../particles/useParticleRead';

type ReadTime = NonNullable<DependencyEstimate['estimate']>;

/**
 * Reads how strongly the nodes depend on one another. A long read is asked for first; undefined when the user
 * declined it. With `sample` in the request, pairs without an exact joint are read from draws of their laws.
 */
export async function readDependencyMatrix(
  { model, signal }: Pick<ReadingRun, 'model' | 'signal'>,
  request: AnalysisConfig,
): Promise<DependencyReport | undefined> {
  const ask = (config: AnalysisConfig) => runDependency(model, config, { signal });
  if (!request.sample) {
    const first = await ask({ ...request, estimate: true });
    throwIfCancelled(signal);
    if ('cells' in first) return first;
    const goesOn = !first.estimate || (await confirmedSlowRead(first.estimate));
    throwIfCancelled(signal);
    if (!goesOn) return undefined;
  }
  return (await ask(request)) as DependencyReport;
}

async function confirmedSlowRead({ seconds, pairs, particles }: ReadTime) {
  if (seconds <= SLOW_READ_SECONDS) return true;
  const count = (number: number) => number.toLocaleString('en-GB');
  return useModelStore.getState().askConfirm('Read a large dependency matrix?', {
    message: `It reads ${count(pairs)} pairs over ${count(particles)} particles: about ${count(Math.round(seconds))} seconds. You can cancel while it runs.`,
    confirmLabel: 'Read it',
  });
}
