/*
 * Chooses the picture for a gallery entry and keeps it for later calls. previewOf asks the cache,
 * and on a miss draw follows the entry's action: a network or a dynamic starter becomes a sketch,
 * and other actions go through LEARNED by construct and preset. Undefined means that there is no
 * picture, and it travels unchanged from the drawing functions to the caller.
 */
import { FIT_FAMILY_PROFILES } from '../../../../common/learning/fitFamilyProfiles';
import type { NetworkKindEntry } from '../networkKinds';
import { factorPicture, multiResponsePicture, multivariatePicture } from './correlationPictures';
import { eventRatePicture, failureOnDemandPicture, sharesPicture, successPicture } from './densityPictures';
import { distributionShapes } from './distributionShapes';
import { experimentPicture } from './experimentPictures';
import { groupMeansPicture, unitRatesPicture } from './intervalPictures';
import { growthPicture, lifetimePicture } from './lifetimePictures';
import { networkSketch } from './networkSketch';
import type { Preview } from './preview';
import { regressionPicture } from './regressionPictures';
import { seriesForecast } from './seriesForecast';

/** By kind of learning; a preset that is shown in another way decides for itself. */
const LEARNED: Record<string, (preset?: string) => Preview | undefined> = {
  timeSeries: (preset = '') => seriesForecast(preset),
  // Experiments are tried first; a preset that is no experiment gives undefined and falls through
  // to the regression picture.
  glm: (preset) => experimentPicture(preset ?? '') ?? regressionPicture(preset),
  distributionFit: (preset = '') => (isFitFamily(preset) ? distributionShapes(preset) : undefined),
  lifetime: (preset = '') => lifetimePicture(preset),
  multivariateNormal: multivariatePicture,
  factorModel: factorPicture,
  multiResponse: multiResponsePicture,
  // Any preset other than the named one, or none, gets the general picture.
  betaBinomial: (preset) => (preset === 'failureOnDemand' ? failureOnDemandPicture() : successPicture()),
  eventRate: (preset) => (preset === 'unitRates' ? unitRatesPicture() : eventRatePicture()),
  normal: groupMeansPicture,
  multinomial: sharesPicture,
  reliabilityGrowth: growthPicture,
};

/**
 * Narrows the preset's type, so that distributionShapes is called with known families.
 */
const isFitFamily = (preset: string): preset is keyof typeof FIT_FAMILY_PROFILES =>
  Object.hasOwn(FIT_FAMILY_PROFILES, preset);

/**
 * Keyed by entry id, so ids must be unique; entries stay as long as the module is loaded.
 */
const drawn = new Map<string, Preview | undefined>();

/** What a network of the kind looks like; nothing for a kind without a picture. Drawn once, when first shown. */
export function previewOf(entry: NetworkKindEntry): Preview | undefined {
  // Uses has rather than testing the value, so that a stored undefined counts as drawn and is not
  // worked out again.
  if (!drawn.has(entry.id)) drawn.set(entry.id, draw(entry));
  return drawn.get(entry.id);
}

function draw({ action }: NetworkKindEntry): Preview | undefined {
  if (action.kind === 'network') return networkSketch(action.networkKind);
  if (action.kind === 'dbnStarter') return networkSketch('dynamic');
  return LEARNED[action.construct]?.(action.preset);
}
