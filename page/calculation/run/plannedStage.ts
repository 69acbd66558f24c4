import type { Model } from '../../../common/document/documentTypes';
import type { StageOutcome } from '../../engine/calcRunner';
import { networksOfStage, type PlanStage } from '../../engine/planning/planStages';
import { hasSameBasis } from '../../model/basis/basis';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';

/**
 * Runs a stage or a part of it, as long as that can be done as it was planned: the model can be edited while a dynamic
 * network is calculated, and what the next one reads may then have no results any more.
 */
export async function runAsPlanned(
  planned: Model,
  stage: PlanStage,
  run: () => Promise<StageOutcome>,
): Promise<StageOutcome> {
  const { model, calcIsAuto } = useModelStore.getState();
  const networkIds = networksOfStage(stage);
  const left = networkIds.filter((id) => networkById(model, id));
  if (model.id === planned.id && !left.length) return 'ok';
  // Ordinary networks are calculated anew with all that they read.
  if (stage.kind === 'cases' || (left.length === networkIds.length && hasSameSources(planned, model, stage)))
    return run();
  // The next one begins by itself.
  if (!calcIsAuto) {
    const names = networkIds.map((id) => networkById(planned, id)?.name || id).join(', ');
    notify({
      id: 'calc-waiting',
      intent: 'warning',
      timeout: 0,
      title: 'Not calculated',
      body: `${names}: the model changed meanwhile. Calculate again.`,
    });
  }
  return 'discarded';
}

function hasSameSources(planned: Model, model: Model, stage: PlanStage) {
  const own = networksOfStage(stage);
  const networkIds = (model.links ?? [])
    .filter(({ sourceNetwork, targetNetwork }) => own.includes(targetNetwork) && !own.includes(sourceNetwork))
    .map(({ sourceNetwork }) => sourceNetwork);
  // A case that was removed takes nothing from the others.
  const caseIds = stage.caseIds ?? planned.dataSets.map(({ id }) => id).filter((id) => caseById(model, id));
  return hasSameBasis(planned, model, { networkIds, caseIds });
}
