import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useEffect, useLayoutEffect, useState } from 'react';
import { applyFix } from '../../calculation/problems/problemFixes';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import type { ProblemFix } from '../../rules/problems/problemTypes';
import { seenArea, toolAreas } from '../controls/toolAreas';
import { type FlowStore, nodeBoxes, useFlowStore } from '../network/flowElements';

const useStyles = makeStyles({
  // Above the card, whose name stays readable, and no wider. The first is nearest.
  fixes: {
    position: 'absolute',
    bottom: 'calc(100% + 3px)',
    left: '12px',
    right: 0,
    zIndex: 3,
    display: 'flex',
    flexWrap: 'wrap-reverse',
    gap: '2px',
  },
  below: { top: 'calc(100% + 3px)', bottom: 'auto', flexWrap: 'wrap' },
  fix: {
    display: 'block',
    minWidth: 0,
    maxWidth: '100%',
    height: '18px',
    padding: '0 6px',
    fontSize: '10.5px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
});

/** More would cover the neighbours; the list of problems has them all. */
const MOST_FIXES = 3;
/** What a button takes with the gap to the next, when each has a row of its own. */
const ROW_HEIGHT = 21;

/** Buttons that mend what is wrong with a node. */
export function CardFixes({ nodeId, fixes }: { nodeId: string; fixes: readonly ProblemFix[] }) {
  const styles = useStyles();
  const shown = fixes.slice(0, MOST_FIXES);
  const isBelow = useIsCoveredAbove(nodeId, shown.length * ROW_HEIGHT);
  return (
    <div className={mergeClasses('nodrag nopan', styles.fixes, isBelow && styles.below)}>
      {shown.map((fix) => (
        <TruncationTooltip key={fix.label} content={fix.label}>
          <Button
            size="small"
            className={styles.fix}
            onClick={(event) => {
              event.stopPropagation();
              applyFix(fix);
            }}
          >
            {fix.label}
          </Button>
        </TruncationTooltip>
      ))}
    </div>
  );
}

/** The view and the cards count as at rest when they have not moved for so long. */
const REST = 120;

/** Whether the canvas' tools lie over the place above a card, or its edge cuts it off. */
function useIsCoveredAbove(nodeId: string, height: number): boolean {
  const flow = useFlowStore();
  const [isCovered, setCovered] = useState(false);
  useLayoutEffect(() => setCovered(isCoveredAbove(flow, nodeId, height)), [flow, nodeId, height]);
  useEffect(() => {
    let rest: ReturnType<typeof setTimeout>;
    const follow = () => {
      clearTimeout(rest);
      rest = setTimeout(() => setCovered(isCoveredAbove(flow, nodeId, height)), REST);
    };
    const stops = [flow.viewportStore.subscribe(follow), flow.nodesStore.subscribe(follow)];
    return () => {
      clearTimeout(rest);
      for (const stop of stops) stop();
    };
  }, [flow, nodeId, height]);
  return isCovered;
}

function isCoveredAbove(flow: FlowStore, nodeId: string, height: number): boolean {
  const box = nodeBoxes(flow).get(nodeId);
  if (!box) return false;
  const top = box.minY - height;
  const isOver = ({ x, y, w, h }: { x: number; y: number; w: number; h: number }) =>
    x < box.maxX && x + w > box.minX && y < box.minY && y + h > top;
  return top < seenArea(flow).y || toolAreas(flow).some(isOver);
}
