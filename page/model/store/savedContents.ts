import type { Model } from '../../../common/document/documentTypes';

/** Models that differ in nothing that has to be saved share a mark. */
const marks = new WeakMap<Model, object>();

/** A save of the model is then one of the changed model too, also when it is still under way. */
export function needsNoOtherSave(changed: Model, model: Model): void {
  marks.set(changed, markOf(model));
}

export function isSavedWith(model: Model, saved: Model): boolean {
  return markOf(model) === markOf(saved);
}

function markOf(model: Model): object {
  const mark = marks.get(model) ?? {};
  marks.set(model, mark);
  return mark;
}
