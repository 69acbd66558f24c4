/** A place in the unit cube around 0: both drivers on the floor, the mean upwards. */
export type Place = readonly [x: number, y: number, z: number];

/** From where the cube is seen. */
export interface Camera {
  /** Angles around the cube and above its floor. */
  around: number;
  above: number;
  zoom: number;
}

const EYE = [1.7, 1.7, 0.9];
const DISTANCE = Math.hypot(...EYE);
export const START_CAMERA: Camera = {
  around: Math.atan2(EYE[1], EYE[0]),
  above: Math.asin(EYE[2] / DISTANCE),
  zoom: 1,
};

export function turned(
  { around, above, zoom }: Camera,
  by: { around?: number; above?: number; zoom?: number },
): Camera {
  const limit = Math.PI / 2 - 0.01;
  return {
    around: around + (by.around ?? 0),
    above: Math.min(limit, Math.max(-limit, above + (by.above ?? 0))),
    zoom: Math.min(6, Math.max(0.3, zoom * (by.zoom ?? 1))),
  };
}

/** A place on the picture, and how near it is. */
export interface Seen {
  x: number;
  y: number;
  near: number;
}

export interface Scene {
  project(place: Place): Seen;
  /** How much a flat piece faces the eye, from 0 to 1. */
  facing(corners: readonly Place[]): number;
  /** The sides of the cube that face the eye, as ±0.5. */
  front: readonly [x: number, y: number];
}

/** How a camera sees the cube on a picture of this size. */
export function sceneOf({ around, above, zoom }: Camera, width: number, height: number): Scene {
  const [cosAround, sinAround] = [Math.cos(around), Math.sin(around)];
  const [cosAbove, sinAbove] = [Math.cos(above), Math.sin(above)];
  const scale = 0.52 * Math.min(height, width) * zoom;
  return {
    project([x, y, z]) {
      const near = cosAbove * (cosAround * x + sinAround * y) + sinAbove * z;
      const across = cosAround * y - sinAround * x;
      const up = cosAbove * z - sinAbove * (cosAround * x + sinAround * y);
      const size = (scale * DISTANCE) / (DISTANCE - near);
      return { x: width / 2 + across * size, y: height / 2 - up * size, near };
    },
    facing([a, b, , d]) {
      const [u, v] = [b, d].map((corner) => corner.map((each, k) => each - a[k]));
      const normal = [u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]];
      const along = cosAbove * (cosAround * normal[0] + sinAround * normal[1]) + sinAbove * normal[2];
      return Math.abs(along) / (Math.hypot(...normal) || 1);
    },
    front: [cosAround < 0 ? -0.5 : 0.5, sinAround < 0 ? -0.5 : 0.5],
  };
}

/** A small flat piece of the surface. */
export interface Facet {
  corners: Place[];
  /** From the lowest point of the surface to its highest, 0 to 1. */
  level: number;
}

/** About so many pieces along an axis. */
const SMOOTHNESS = 48;

/**
 * The surface between the given heights (0 to 1; by column, then by row) as small pieces. Around a missing height it
 * has a hole.
 */
export function surfaceFacets(heights: readonly (readonly (number | undefined)[])[]): Facet[] {
  const [columns, rows] = [heights.length, heights[0]?.length ?? 0];
  const parts = Math.max(1, Math.round(SMOOTHNESS / Math.max(columns, rows)));
  const facets: Facet[] = [];
  for (let i = 0; i + 1 < columns; i++)
    for (let j = 0; j + 1 < rows; j++) {
      const corners = [heights[i][j], heights[i + 1][j], heights[i][j + 1], heights[i + 1][j + 1]];
      if (corners.includes(undefined)) continue;
      const [h00, h10, h01, h11] = corners as number[];
      const heightAt = (u: number, v: number) =>
        (1 - u) * ((1 - v) * h00 + v * h01) + u * ((1 - v) * h10 + v * h11);
      const placeAt = (u: number, v: number): Place => [
        axisPlace(i + u, columns),
        axisPlace(j + v, rows),
        heightAt(u, v) - 0.5,
      ];
      for (let a = 0; a < parts; a++)
        for (let b = 0; b < parts; b++) {
          const [u, v, w, t] = [a / parts, b / parts, (a + 1) / parts, (b + 1) / parts];
          facets.push({
            corners: [placeAt(u, v), placeAt(w, v), placeAt(w, t), placeAt(u, t)],
            level: heightAt((u + w) / 2, (v + t) / 2),
          });
        }
    }
  return facets;
}

/** Where a category stands on its axis. */
export function axisPlace(position: number, count: number): number {
  return count > 1 ? position / (count - 1) - 0.5 : 0;
}
