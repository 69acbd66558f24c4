/*
 * Words the progress of a calculation: one function says what a planned stage covers, the other
 * how far a dynamic network's run has come. Both build plain strings and keep no state.
 */
import { counted, grouped } from '../../../common/text/countTexts';
import { dynamicNetworksOfStage, type PlanStage } from '../../engine/planning/planStages';
import type { DbnProgress } from '../../engine/routes/dbnRoutes';

const MOST_NAMES = 3;

/** What a stage calculates, in a few words. */
export function stageWhat(stage: PlanStage, nameOf: (networkId: string) => string): string {
  const count = stage.caseIds?.length ?? 0;
  const cases = ` · ${counted(count, 'case')}`;
  const ids = stage.kind === 'cases' ? stage.networkIds : dynamicNetworksOfStage(stage);
  const names = ids.map(nameOf).join(', ');
  // Networks that are only counted hide their names, and a lone case goes unsaid.
  if (stage.kind === 'cases')
    return (ids.length > MOST_NAMES ? `${ids.length} networks` : names) + (count > 1 ? cases : '');
  const what = stage.kind === 'dbn' ? `DBN ${names}` : `DBNs ${names} together`;
  // Unlike above, a dynamic stage mentions its cases as soon as it has a list of them, even of
  // one.
  return what + (stage.caseIds ? cases : '');
}

/** How far a dynamic network's run is: "step 3 of 40 (filtering) · case 2 of 5". */
export function dbnStageDetail(
  { step = 0, steps = 0, phase }: Pick<DbnProgress, 'step' | 'steps' | 'phase'>,
  position?: { index: number; of: number },
): string {
  const place = `${grouped(step)} of ${grouped(steps)}`;
  const isSmoothing = phase?.toLowerCase() === 'smoothing';
  const reached = isSmoothing
    ? `trajectory ${place} (${phase})`
    : `step ${place}${phase ? ` (${phase})` : ''}`;
  // With at most one step the phase stands alone; empty parts drop out, so the result may be ''.
  return [
    steps > 1 ? reached : phase,
    position && position.of > 1 && `case ${grouped(position.index)} of ${grouped(position.of)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
