/*
 * Sketches the shapes of a distribution family from its entry in SHAPE_NOTES. Discrete families go
 * to CountShapes, which draws bars and dots at whole numbers, and the others to Densities, which
 * draws smooth curves. Both colour a shape by its place in the note's list, as the legend does, so
 * reordering shapes recolours both together.
 */
import type { FitFamilyValue } from '../../../../common/learning/fitFamilies';
import type { Point } from '../../../dynamic/charts/seriesChartFrame';
import { Axis, Curve, Dots, Label } from './PreviewMarks';
import { evenValues, type Preview, previewColor, scaleTo } from './preview';
import { SHAPE_NOTES, type ShapeNote } from './shapeNotes';

const LEFT = 12;
const RIGHT = 308;
const TOP = 12;
const BOTTOM = 118;

/** The forms that a family of distributions can take. */
export function distributionShapes(family: FitFamilyValue): Preview {
  const note = SHAPE_NOTES[family];
  return {
    caption: `The shapes it can take, at a few illustrative values. ${note.note}`,
    legend: note.shapes.map(({ label, dashed }, i) => ({ label, dashed, color: previewColor(i) })),
    marks: note.discrete ? <CountShapes {...note} /> : <Densities {...note} />,
  };
}

function Densities({ range, shapes }: ShapeNote) {
  const x = scaleTo(range, [LEFT, RIGHT]);
  const values = evenValues(range, 241);
  const curves = shapes.map(({ f }) => values.map(f));
  // Infinite and NaN values are left out of the peaks, so a density that diverges at an end still
  // gets a usable scale.
  const [first, ...others] = curves.map((curve) => Math.max(...curve.filter(Number.isFinite)));
  // A much taller shape than the first would press that flat.
  const top = 1.05 * Math.min(Math.max(first, ...others), 3 * first);
  // With peaks 1 and 5 the top is 3.15, and the taller curve is cut off there; with peaks 1 and 2
  // it is 2.1. The first shape always fits. Infinite points are drawn at the top too.
  const y = scaleTo([0, top], [BOTTOM, TOP]);
  const drawn = curves.map((curve, i) => (
    <Curve
      key={shapes[i].label}
      points={curve.map(
        (value, k): Point => [x(values[k]), y(Number.isFinite(value) ? Math.min(value, top) : top)],
      )}
      color={previewColor(i)}
      width={i ? 1.4 : 2.2}
      opacity={i ? 0.85 : 1}
      dash={shapes[i].dashed ? '4 3' : undefined}
    />
  ));
  // SVG paints later elements over earlier ones, so the reversed order puts the first, thickest
  // curve on top. Colours and widths were fixed before the reversal.
  return (
    <>
      <Axis from={[LEFT, BOTTOM]} to={[RIGHT, BOTTOM]} />
      {drawn.reverse()}
      <Label at={[LEFT, BOTTOM + 10]}>{range[0]}</Label>
      <Label at={[RIGHT, BOTTOM + 10]} anchor="end">
        {range[1]}
      </Label>
    </>
  );
}

function CountShapes({ range, shapes }: ShapeNote) {
  const [low, high] = range;
  const x = scaleTo(range, [LEFT, RIGHT]);
  // Both ends are included, so a range of 0 to 10 gives 11 counts; the ends must be whole numbers.
  const counts = Array.from({ length: high - low + 1 }, (_, i) => low + i);
  const y = scaleTo([0, Math.max(...shapes.flatMap(({ f }) => counts.map(f)))], [BOTTOM, TOP]);
  const solid = shapes.filter(({ dashed }) => !dashed);
  // Bars share the space between two counts, with half a slot left as a gap: two solid shapes make
  // each slot 1/2.5 of the spacing. Dashed shapes are dots and take no slot.
  const slot = (x(low + 1) - x(low)) / (solid.length + 0.5);
  return (
    <>
      <Axis from={[LEFT - 4, BOTTOM]} to={[RIGHT + 4, BOTTOM]} />
      {shapes.map((shape, i) => {
        const { label, f, dashed } = shape;
        if (dashed)
          return (
            <Dots key={label} points={counts.map((k) => [x(k), y(f(k))])} r={2.4} color={previewColor(i)} />
          );
        // Centres the cluster on its count: two solid shapes start at −1 and 0 slots.
        const left = (solid.indexOf(shape) - solid.length / 2) * slot;
        return (
          <g key={label} fill={previewColor(i)} opacity={0.85}>
            {counts.map((k) => (
              <rect
                key={k}
                x={x(k) + left}
                y={y(f(k))}
                width={slot - 1}
                height={Math.max(0, BOTTOM - y(f(k)))}
                rx={1.5}
              />
            ))}
          </g>
        );
      })}
      {counts
        .filter((k) => k === low || k === high || k % 5 === 0)
        .map((k) => (
          <Label key={k} at={[x(k), BOTTOM + 10]} anchor="middle">
            {k}
          </Label>
        ))}
    </>
  );
}
