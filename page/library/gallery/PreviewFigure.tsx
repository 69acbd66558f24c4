/*
 * Frames a preview picture: the caller's marks are drawn in an SVG with a legend along its bottom
 * edge and a caption below. The caption is also the picture's accessible name.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';

/**
 * A band is drawn as a pale rectangle and ignores `dashed`, which matters only for lines. Labels
 * serve as React keys, so they must differ within one legend.
 */
export interface PreviewLegendItem {
  label: string;
  color: string;
  dashed?: boolean;
  /** It stands for a shaded band. */
  band?: boolean;
}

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
});

interface PreviewFigureProps {
  caption: string;
  legend?: PreviewLegendItem[];
  /** Marks in a space of 320 × 150. */
  children: ReactNode;
}

/** The frame of every picture that shows what a kind of network gives. */
export function PreviewFigure({ caption, legend = [], children }: PreviewFigureProps) {
  const styles = useStyles();
  // Items stand 96 apart until they no longer fit in the 304 units between margins of 8. Two items
  // start at 8 and 104; four get 304 / 4 = 76 and start at 8, 84, 160 and 236. An empty legend
  // divides by 0, which gives Infinity and so 96, and nothing is drawn.
  const gap = Math.min(96, 304 / legend.length);
  return (
    <figure className={styles.figure}>
      <svg viewBox="0 0 320 150" role="img" aria-label={caption} className={styles.picture}>
        {children}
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
