/*
 * Draws a key at the bottom centre of the canvas that pairs the id of each case with its colour,
 * and lets the pointer through to the drawing below.
 */
import { makeStyles } from '@fluentui/react-components';
import { Panel } from '@xyflow/react';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { CANVAS_AREA } from '../controls/CanvasPanel';
import type { DrawnNetwork } from './useCanvasProjection';

/**
 * The selector with the panel class added outranks React Flow's own rule for panels, which sets a
 * margin too. In a narrow canvas the 24px taken off the width are the two side margins of 12px.
 */
const useStyles = makeStyles({
  legend: {
    // Between the zoom buttons and the overview.
    '&.react-flow__panel': { margin: '12px', maxWidth: 'calc(100% - 320px)', pointerEvents: 'none' },
    // Above them, where too little room is left.
    [`@container ${CANVAS_AREA} (width < 620px)`]: {
      '&.react-flow__panel': { marginBottom: '48px', maxWidth: 'calc(100% - 24px)' },
    },
    display: 'flex',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: '2px 14px',
    padding: '2px 6px',
    borderRadius: '4px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground2)',
    background: 'color-mix(in srgb, var(--colorNeutralBackground3) 85%, transparent)',
  },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '5px', whiteSpace: 'nowrap' },
});

/** Whose results the colours on the cards are, where there are several. */
export function ShownCasesLegend({ cases }: Pick<DrawnNetwork, 'cases'>) {
  const styles = useStyles();
  // With one case or none there is nothing to tell apart; two cases give two entries.
  if (cases.length < 2) return null;
  return (
    <Panel position="bottom-center" className={styles.legend}>
      {cases.map(({ id, color }) => (
        <span key={id} className={styles.entry}>
          <ColorSwatch color={color} />
          {id}
        </span>
      ))}
    </Panel>
  );
}
