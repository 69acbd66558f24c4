import { makeStyles } from '@fluentui/react-components';
import { Panel } from '@xyflow/react';
import { useModelStore } from '../../../model/store/modelStore';
import { LINK_MECHANISM_LABELS, type LinkMechanism } from '../../../rules/links/linkMechanism';
import { LINK_LINES } from './linkKinds';

const useStyles = makeStyles({
  legend: {
    '&.react-flow__panel': { margin: '12px', pointerEvents: 'none' },
    display: 'flex',
    gap: '16px',
    fontSize: '11px',
    lineHeight: '15px',
    whiteSpace: 'nowrap',
    color: 'var(--colorNeutralForeground3)',
    // Where it does not fit beside the zoom buttons it lies above them.
    '@container (width < 660px)': {
      flexDirection: 'column',
      gap: '2px',
      padding: '4px',
      borderRadius: '4px',
      background: 'color-mix(in srgb, var(--colorNeutralBackground3) 85%, transparent)',
      '&.react-flow__panel.bottom.center': { left: 0, bottom: '36px', transform: 'none' },
    },
    '@container (width < 340px)': { display: 'none' },
  },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  line: { stroke: 'var(--colorNeutralStrokeAccessible)' },
});

const SAMPLE = { width: 26, height: 8 };

/** What the lines of the map mean. */
export function LinkKindLegend() {
  const styles = useStyles();
  const particle = useModelStore((state) => state.particle);
  const kinds: LinkMechanism[] = particle ? ['join', 'feed', 'statistic'] : ['feed', 'statistic'];
  return (
    <Panel position="bottom-center" className={styles.legend}>
      {kinds.map((kind) => (
        <span key={kind} className={styles.entry}>
          <svg {...SAMPLE} aria-hidden>
            <line
              x2={SAMPLE.width}
              y1={SAMPLE.height / 2}
              y2={SAMPLE.height / 2}
              className={styles.line}
              strokeWidth={LINK_LINES[kind].width}
              strokeDasharray={LINK_LINES[kind].dash}
            />
          </svg>
          {LINK_MECHANISM_LABELS[kind]}
          {kind === 'join' && ' (one calculation)'}
        </span>
      ))}
    </Panel>
  );
}
