import type { SurvivalPlot, SurvivalPoint } from '../../../common/routes/learningRouteTypes';
import { axisNumber } from '../../kit/charts/axisNumber';

/** So near to the edge of its band a share touches it. */
const NEAR = 0.01;

interface Departure {
  point: SurvivalPoint;
  edge: number;
  side: 'up' | 'down';
  /** Below 0 it only touches the edge from inside. */
  by: number;
}

/** Where the data lie furthest from what the network predicts; nothing while they are well inside of its band. */
export function survivalVerdict({ points }: Pick<SurvivalPlot, 'points'>): string | undefined {
  let worst: Departure | undefined;
  for (const departure of points.flatMap(departures)) {
    if (!worst || departure.by > worst.by) worst = departure;
  }
  if (!worst) return undefined;
  const { point, edge, side, by } = worst;
  const [observed, bound] = toldApart(point.observed, edge);
  const bracket = `(${observed} against a band ${side} to ${bound})`;
  const time = axisNumber(point.time);
  if (observed === bound)
    return `By ${time} the data are at the edge of the fitted network's 95% band ${bracket}.`;
  const where = by > 0 ? 'outside' : 'at the edge of';
  const how = side === 'up' ? 'more' : 'fewer';
  return `By ${time} ${how} units have survived than the fitted network predicts: ${where} its 95% band ${bracket}.`;
}

function departures(point: SurvivalPoint): Departure[] {
  const { observed, fittedLo, fittedHi } = point;
  if (![observed, fittedLo, fittedHi].every(Number.isFinite)) return [];
  const sides: Departure[] = [
    { point, side: 'up', edge: fittedHi, by: observed - fittedHi },
    { point, side: 'down', edge: fittedLo, by: fittedLo - observed },
  ];
  return sides.filter(({ edge, by }) => by > 0 || (edge > 0 && edge < 1 && -by <= NEAR));
}

/** Two shares with as many decimals as it takes to tell them apart, three to five. */
function toldApart(a: number, b: number): [string, string] {
  const enough = a === b ? 3 : [3, 4].find((decimals) => a.toFixed(decimals) !== b.toFixed(decimals));
  return [a.toFixed(enough ?? 5), b.toFixed(enough ?? 5)];
}
