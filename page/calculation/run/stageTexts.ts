import { networksOfStage, type PlanStage } from '../../engine/planning/planStages';

const MOST_NAMES = 3;

/** What a stage calculates, in a few words. */
export function stageWhat(stage: PlanStage, nameOf: (networkId: string) => string): string {
  const count = stage.caseIds?.length ?? 0;
  const cases = ` · ${count} case${count === 1 ? '' : 's'}`;
  const ids = networksOfStage(stage);
  const names = ids.map(nameOf).join(', ');
  if (stage.kind === 'cases')
    return (ids.length > MOST_NAMES ? `${ids.length} networks` : names) + (count > 1 ? cases : '');
  const what = stage.kind === 'dbn' ? `DBN ${names}` : `DBNs ${names} together`;
  return what + (stage.caseIds ? cases : '');
}
