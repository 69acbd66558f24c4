/*
 * Picks the cases to show from the model's own cases and gives each its colour and whether its
 * calculation failed.
 */
import type { Model } from '../../../common/document/documentTypes';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { ownCases } from '../../model/networks/ownedNetworks';
import type { ShownCase } from './canvasProjection';

/** The cases whose figures the cards show: the chosen ones, else the active one, else the first. */
export function shownCases(
  model: Model,
  { shownCaseIds = [], activeCaseId = '', caseCalcErrors = {} }: ShownCaseChoice = {},
): ShownCase[] {
  const own = ownCases(model);
  const chosen = own.filter(({ id }) => shownCaseIds.includes(id));
  // Undefined only when the model has no own cases; the result is then empty.
  const single = own.find(({ id }) => id === activeCaseId) ?? own[0];
  // The colour goes by the place among all own cases, so the third keeps paletteColor(2) even when
  // shown alone.
  return (chosen.length || !single ? chosen : [single]).map((each) => ({
    id: each.id,
    color: paletteColor(own.indexOf(each)),
    failed: Object.hasOwn(caseCalcErrors, each.id),
  }));
}

interface ShownCaseChoice {
  shownCaseIds?: string[];
  activeCaseId?: string;
  caseCalcErrors?: Record<string, string>;
}
