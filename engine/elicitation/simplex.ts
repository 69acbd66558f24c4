/**
 * The lowest point that a simplex of moving corners finds (Nelder and Mead), from a start and a first step in each
 * direction. It stops when its corners agree.
 */
export function lowestPoint(
  height: (point: number[]) => number,
  start: number[],
  step: number,
  evaluations: number,
): { point: number[]; height: number } {
  const corner = (point: number[]) => ({ point, height: height(point) });
  const corners = [start, ...start.map((_, i) => start.map((x, j) => (i === j ? x + step : x)))].map(corner);
  // Counts calls of `height`, the starting corners included.
  let used = corners.length;
  const last = start.length;
  for (;;) {
    corners.sort((a, b) => a.height - b.height);
    const [best, worst] = [corners[0], corners[last]];
    // An empty start has one corner and comes straight back. The limit is looked at only here,
    // between rounds, so a round that shrinks the simplex can go beyond it.
    if (!last || used >= evaluations || worst.height - best.height <= 1e-10 * (1 + Math.abs(best.height)))
      return best;
    const centre = start.map(
      (_, i) => corners.slice(0, last).reduce((sum, { point }) => sum + point[i], 0) / last,
    );
    // The share is a place on the line from the centre (0) to the worst corner (1). With the
    // centre at 2 and the worst at 5, -1 gives -1, -2 gives -4 and 0.5 gives 3.5.
    const along = (share: number) => {
      used++;
      return corner(centre.map((x, i) => x + share * (worst.point[i] - x)));
    };
    const mirrored = along(-1);
    if (mirrored.height < best.height) {
      const further = along(-2);
      corners[last] = further.height < mirrored.height ? further : mirrored;
    } else if (mirrored.height < corners[last - 1].height) {
      corners[last] = mirrored;
    } else {
      const nearer = along(mirrored.height < worst.height ? -0.5 : 0.5);
      if (nearer.height < Math.min(worst.height, mirrored.height)) corners[last] = nearer;
      else {
        // Index 0 is left out: the best corner stays, so the lowest height found is not lost.
        for (let i = 1; i <= last; i++) {
          corners[i] = corner(corners[i].point.map((x, j) => (x + best.point[j]) / 2));
          used++;
        }
      }
    }
  }
}
