import { useEffect, useRef } from 'react';
import type { BinMass } from '../../../common/laws/lawBins';
import type { LawCurveSeries } from '../../../common/laws/lawCurve';
import { BRAND_BLUE } from '../../kit/charts/displayColours';
import { useInk } from '../../widgets/charts/useInk';
import { drawLawShape } from './drawLawShape';

export const SHAPE_HEIGHT = 150;

interface ShapePreviewCanvasProps {
  series: LawCurveSeries;
  bins?: readonly BinMass[] | null;
  /** The curve keeps each value up to the next point. */
  steps?: boolean;
}

/** Bars for a discrete law, a filled curve for a continuous one, the node's states behind it. */
export function ShapePreviewCanvas({ series, bins, steps = false }: ShapePreviewCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const color = useInk()(BRAND_BLUE);
  useEffect(() => {
    const element = canvas.current!;
    const draw = () => {
      const width = element.clientWidth || 300;
      const density = Math.min(window.devicePixelRatio || 1, 2);
      element.width = Math.round(width * density);
      element.height = SHAPE_HEIGHT * density;
      const context = element.getContext('2d');
      context?.scale(density, density);
      if (context) drawLawShape(context, { width, height: SHAPE_HEIGHT, color }, { series, bins, steps });
    };
    // It also tells the first size.
    const observer = new ResizeObserver(draw);
    observer.observe(element);
    return () => observer.disconnect();
  }, [series, bins, steps, color]);
  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label="Distribution preview"
      style={{ display: 'block', width: '100%', height: SHAPE_HEIGHT }}
    />
  );
}
