/*
 * Explains the lines of the map at its foot, with a sample for each kind drawn in the width and
 * dashes of LINK_LINES. The kinds listed depend on whether networks can be calculated together.
 * The legend hides itself while a card lies beneath it, which useCoversCards finds out by
 * comparing its place on the screen with that of the cards.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { getNodesBounds, Panel, useNodesStore, useViewportStore } from '@xyflow/react';
import { type RefObject, useRef } from 'react';
import { networksOnParticles } from '../../../../common/document/crossNetworkPlan';
import { useModelStore } from '../../../model/store/modelStore';
import { LINK_MECHANISM_LABELS, type LinkMechanism } from '../../../rules/links/linkMechanism';
import { LINK_LINES } from './linkKinds';

/**
 * Hiding by visibility keeps the legend's box in the layout. With display none it would measure as
 * empty, and the test for covered cards could no longer tell when to show it again.
 */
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
  covering: { visibility: 'hidden' },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  line: { stroke: 'var(--colorNeutralStrokeAccessible)' },
});

const SAMPLE = { width: 26, height: 8 };

/** What the lines of the map mean. */
export function LinkKindLegend() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  // A single network on particles has no partner, so join is listed only from two on, or whenever
  // particle is set.
  const canCombine = particle || networksOnParticles(model, particle).size > 1;
  const legend = useRef<HTMLDivElement>(null);
  const coversCards = useCoversCards(legend);
  const kinds: LinkMechanism[] = canCombine ? ['join', 'feed', 'statistic'] : ['feed', 'statistic'];
  return (
    <Panel
      ref={legend}
      position="bottom-center"
      className={mergeClasses(styles.legend, coversCards && styles.covering)}
    >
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

/** Whether cards lie below an element of the map's foot. */
function useCoversCards(element: RefObject<HTMLElement | null>): boolean {
  // Subscribing to the nodes makes the test run again when a card moves, not just when the view
  // does.
  const nodes = useNodesStore((store) => store.nodes);
  return useViewportStore(({ transform: [x, y, zoom] }) => {
    // On the first render there is no element to measure yet, so the legend starts out visible.
    if (!element.current) return false;
    const frame = element.current.offsetParent?.getBoundingClientRect();
    const box = element.current.getBoundingClientRect();
    // Measured from the element's offset parent, to match the viewport's shift, which is not
    // counted from the window's corner.
    const [left, top] = [box.left - (frame?.left ?? 0), box.top - (frame?.top ?? 0)];
    return nodes.some((node) => {
      const card = getNodesBounds([node]);
      // Map coordinates become pixels by zoom and shift. A card at 100 with width 200, zoom 0.5
      // and shift 20 spans 70 to 170, and so lies beside a legend that begins at 200.
      const isBeside = card.x * zoom + x > left + box.width || (card.x + card.width) * zoom + x < left;
      const isAbove = (card.y + card.height) * zoom + y < top;
      return !isBeside && !isAbove && card.y * zoom + y < top + box.height;
    });
  });
}
