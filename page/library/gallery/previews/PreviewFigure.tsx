/*
 * Shows a preview in two sizes from the same marks: a figure with legend and caption, and a small
 * picture for a list. Both put the preview colours on the svg element as CSS variables, which the
 * marks inside inherit. Marks are drawn in a space 320 wide; the full figure is 150 high and keeps
 * its last strip for the legend, which the small one cuts off.
 */
import { makeStyles } from '@fluentui/react-components';
import type { CSSProperties } from 'react';
import { useInk } from '../../../widgets/charts/useInk';
import type { Preview } from './preview';

const useStyles = makeStyles({
  figure: { width: '100%', margin: 0 },
  picture: {
    display: 'block',
    boxSizing: 'border-box',
    width: '100%',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: 'var(--borderRadiusMedium)',
    background: 'var(--colorNeutralBackground1)',
  },
  caption: {
    marginTop: '4px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  small: {
    flexShrink: 0,
    width: '80px',
    height: '32px',
    // Lines keep their width, and nobody could read the texts.
    '& *': { vectorEffect: 'non-scaling-stroke' },
    '& text': { display: 'none' },
  },
});

/** The picture with its legend and what it shows. */
export function PreviewFigure({ preview }: { preview: Preview }) {
  const styles = useStyles();
  const colors = usePreviewColors();
  const { caption, legend = [], marks } = preview;
  // The step between legend items: 96 for two, 90 for three, and 304 / 4 = 76 for four, so the row
  // stays within the width. An empty legend divides by zero, but the minimum is still 96 and
  // nothing uses it.
  const gap = Math.min(legend.length > 2 ? 90 : 96, 304 / legend.length);
  return (
    <figure className={styles.figure}>
      <svg viewBox="0 0 320 150" role="img" aria-label={caption} className={styles.picture} style={colors}>
        {marks}
        {legend.map((item, i) => (
          <g key={item.label} transform={`translate(${8 + i * gap} 142)`}>
            {item.band ? (
              <rect y={-6} width={14} height={8} fill={item.color} opacity={0.2} />
            ) : (
              <path
                d="M0,-2H14"
                stroke={item.color}
                strokeWidth={2}
                strokeDasharray={item.dashed ? '3 2' : undefined}
              />
            )}
            <text x={18} fontSize={9} fill="var(--colorNeutralForeground2)">
              {item.label}
            </text>
          </g>
        ))}
      </svg>
      <figcaption className={styles.caption}>{caption}</figcaption>
    </figure>
  );
}

/** Its marks alone, beside the name in a list. */
export function SmallPreview({ preview }: { preview: Preview }) {
  // The cut-out of 320 by 128 has the same ratio as the 80 by 32 pixels of the style, so the marks
  // fill it without a margin. It is hidden from screen readers because the name stands beside it.
  return (
    <svg viewBox="0 4 320 128" aria-hidden className={useStyles().small} style={usePreviewColors()}>
      {preview.marks}
    </svg>
  );
}

function usePreviewColors(): CSSProperties {
  // A hook, so both components call it on every render. The cast is needed because React's style
  // type does not know custom properties.
  const ink = useInk();
  return {
    '--previewBlue': ink('#2F6FE0'),
    '--previewRed': ink('#C6402F'),
    '--previewGreen': ink('#2E9E6A'),
    '--previewAmber': ink('#B07A12'),
  } as CSSProperties;
}
