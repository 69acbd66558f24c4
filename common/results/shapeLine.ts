import type { CurvePoint, CurveShape } from '../document/resultTypes';
import { standardNormalDensity } from '../laws/standardNormal';

/** Places of a normal law's line, in standard deviations from −3.6 to 3.6. */
const NORMAL_PLACES = Array.from({ length: 73 }, (_, i) => (i - 36) / 10);

/** The density of a recognised law. */
export function shapeLine(shape: CurveShape): CurvePoint[] {
  switch (shape.kind) {
    case 'normal':
      return NORMAL_PLACES.map((z) => [shape.mean + z * shape.sd, standardNormalDensity(z) / shape.sd]);
    case 'uniform': {
      const level = 1 / (shape.hi - shape.lo);
      return [
        [shape.lo, level],
        [shape.hi, level],
      ];
    }
    case 'triangle':
      return [
        [shape.a, 0],
        [shape.m, 2 / (shape.b - shape.a)],
        [shape.b, 0],
      ];
  }
}
