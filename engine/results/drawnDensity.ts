import { standardNormalDensity } from '../../common/laws/standardNormal';
import type { Distribution } from './distribution';

const KERNELS = 400;

/** A smooth density through draws: a bell over each of some even shares of them, as wide as so many draws need. */
export function drawnDensity({ quantile, variance }: Distribution, effective: number) {
  const places = Array.from({ length: KERNELS }, (_, i) => quantile((i + 0.5) / KERNELS));
  const middle = quantile(0.75) - quantile(0.25);
  const spread = Math.min(Math.sqrt(variance), middle > 0 ? middle / 1.349 : Infinity);
  const width = 0.9 * spread * Math.max(16, effective) ** -0.2;
  return (x: number) =>
    width > 0
      ? places.reduce((sum, place) => sum + standardNormalDensity((x - place) / width), 0) / KERNELS / width
      : 0;
}
