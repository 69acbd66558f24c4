/*
 * Finds the picture of a result's law: the one its statistics carry, else one worked out from its
 * ranges and curve. The latter goes through one of two keptFor wrappers, for whole numbers or for
 * the number line, into readPicture. That bins the values, checks the display curve against them
 * and hands lawPicture single points, a line or both.
 */
import type { CurvePoint, LawPicture, NodeResult } from '../document/resultTypes';
import { keptFor } from '../lists/keptFor';
import { binsOutline } from './binsOutline';
import { validatedDensityCurve } from './densityCurves';
import { lawPicture, lineHeight } from './lawPicture';
import { type MarginalBin, marginalBins } from './marginalBins';
import { displayCurve } from './resultCurves';
import { lacksSamplingError } from './resultTexts';
import { shapeLine } from './shapeLine';
import { withNumbersBetween } from './valuesPicture';

type Result = Pick<NodeResult, 'resultValues'> &
  Partial<Pick<NodeResult, 'numbers' | 'summaryStatistics' | 'smoothCurve' | 'curveShape'>>;

/** What a result says of its law's looks; older files and other engines leave that to be read from their ranges and curves. */
export function resultPicture(result: Result | null | undefined, integer: boolean): LawPicture | null {
  const told = result?.summaryStatistics?.picture;
  if (told || !result) return told ?? null;
  return (integer ? countsRead : numbersRead)(result);
}

/**
 * The integer flag changes the picture, so each setting has its own wrapped function that takes
 * the result alone.
 */
const countsRead = keptFor((result: Result) => readPicture(result, true));
const numbersRead = keptFor((result: Result) => readPicture(result, false));

function readPicture(result: Result, integer: boolean): LawPicture | null {
  const values = result.numbers ?? result.resultValues;
  const bins = marginalBins(values, integer)?.bins;
  if (!bins) return null;
  const total = bins.reduce((sum, { mass }) => sum + mass, 0);
  const curve = validatedDensityCurve(displayCurve(result as NodeResult, integer), values, integer);
  const exact = lacksSamplingError(result.summaryStatistics);
  if (integer) return lawPicture([], chancesOf(bins, curve, exact), { step: 1, total });
  const points = bins.filter(({ point, mass }) => point && mass > 0);
  // A recognised shape goes before the checked curve; the outline of the bins serves only when
  // neither is there.
  const line = result.curveShape ? shapeLine(result.curveShape) : (curve ?? binsOutline(bins, exact));
  return lawPicture(
    points.map(({ x, mass }) => [x, mass]),
    line,
    { total },
  );
}

/** The chance of each whole number: as told one by one, else of the line over the ranges. */
function chancesOf(
  bins: readonly MarginalBin[],
  curve: readonly CurvePoint[] | undefined,
  exact: boolean,
): CurvePoint[] {
  const held = bins.filter(({ mass }) => mass > 0).sort((one, other) => one.x - other.x);
  const areSingle = held.every(({ lo, hi }) => hi - lo <= 1);
  // Bins at 2 and 4 give 2, 3 and 4, with 3 at zero, so that no line passes over it.
  if (!curve && areSingle)
    return withNumbersBetween(
      held.map(({ x, mass }) => [x, mass]),
      1,
    );
  const line = curve ?? binsOutline(bins, exact);
  const [first, last] = [Math.ceil(line[0][0]), Math.floor(line.at(-1)![0])];
  // Between these the line is straight.
  const beside = line.flatMap(([x]) => [Math.floor(x), Math.ceil(x)]);
  // Corners at 0.4 and 2.6 give 0, 1, 2 and 3; first is 1 and last is 2, so 0 and 3 drop out as
  // beyond the line.
  const numbers = [...new Set(beside)]
    .filter((x) => x >= first && x <= last)
    .sort((one, other) => one - other);
  return numbers.map((x) => [x, lineHeight(line, x)]);
}
