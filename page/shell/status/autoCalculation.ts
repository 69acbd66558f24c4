import type { Model } from '../../../common/document/documentTypes';
import { planNow } from '../../engine/planNow';
import { isSmallModel } from '../../engine/planning/workEstimate';
import { useModelStore } from '../../model/store/modelStore';

/** A model that is being edited is calculated when it has not changed for so long. */
const QUIET_MS = 350;

interface AutoCalculation {
  /** Problems stand against a calculation. */
  isBlocked(): boolean;
  /** Answers "busy" when another calculation ran and nothing was done. */
  calculate(): Promise<unknown>;
}

/**
 * A finding that comes into a quiet model is calculated at once, so that its effect is seen with the click. Anything
 * else waits for a pause: a calculation locks the model, and would take the next letter from who is typing.
 */
export function calculateAfterChanges({ isBlocked, calculate }: AutoCalculation) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let editedAt = Number.NEGATIVE_INFINITY;
  /** A model that could not be calculated is not tried again before it changes. */
  let tried: Model | undefined;
  const run = () => {
    const { model } = useModelStore.getState();
    if (model === tried || !isWanted() || isBlocked() || !planNow({ auto: true }).stages.length) return;
    tried = model;
    void calculate().then((outcome) => {
      if (outcome !== 'busy') return;
      tried = undefined;
      restart();
    });
  };
  const restart = () => {
    clearTimeout(timer);
    if (isWanted()) timer = setTimeout(run, QUIET_MS);
  };
  const stopWatching = useModelStore.subscribe((state, before) => {
    const hasEnded = before.calculating && !state.calculating;
    const isOther =
      state.autoCalculate !== before.autoCalculate || state.lastFullCalcMs !== before.lastFullCalcMs;
    if (state.model === before.model && !hasEnded && !isOther) return;
    restart();
    // New results are no edit, and so make no step to undo.
    if (state.past === before.past) return;
    // An undo may bring back the very model whose calculation the edit broke off.
    tried = undefined;
    const wasQuiet = performance.now() - editedAt >= QUIET_MS;
    editedAt = performance.now();
    if (!wasQuiet || state.calculating || !onlyFindingsDiffer(before.model, state.model)) return;
    clearTimeout(timer);
    // The change is then through for every view.
    queueMicrotask(run);
  });
  restart();
  return {
    restart,
    stop() {
      clearTimeout(timer);
      stopWatching();
    },
  };
}

function isWanted() {
  const { model, autoCalculate, lastFullCalcMs, calculating } = useModelStore.getState();
  return autoCalculate && !calculating && isSmallModel(model, lastFullCalcMs);
}

function onlyFindingsDiffer(before: Model, now: Model) {
  return (
    before.id === now.id &&
    before.networks === now.networks &&
    before.links === now.links &&
    before.settings === now.settings
  );
}
