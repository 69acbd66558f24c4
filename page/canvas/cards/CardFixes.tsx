import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useEffect, useLayoutEffect, useState } from 'react';
import { applyFix } from '../../calculation/problems/problemFixes';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import type { ProblemFix } from '../../rules/problems/problemTypes';
import { seenArea, toolAreas } from '../controls/toolAreas';
import { type Box, boxCentre, facingSide, type Side } from '../edges/edgeGeometry';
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
  const isBelow = useStandBelow(nodeId, shown.length * ROW_HEIGHT);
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

/** Whether the place above a card is taken: by the canvas' tools, its edge, or links that the place below has none of. */
function useStandBelow(nodeId: string, height: number): boolean {
  const flow = useFlowStore();
  const [isTaken, setTaken] = useState(false);
  useLayoutEffect(() => setTaken(isTakenAbove(flow, nodeId, height)), [flow, nodeId, height]);
  useEffect(() => {
    let rest: ReturnType<typeof setTimeout>;
    const follow = () => {
      clearTimeout(rest);
      rest = setTimeout(() => setTaken(isTakenAbove(flow, nodeId, height)), REST);
    };
    const stops = [flow.viewportStore.subscribe(follow), flow.nodesStore.subscribe(follow)];
    return () => {
      clearTimeout(rest);
      for (const stop of stops) stop();
    };
  }, [flow, nodeId, height]);
  return isTaken;
}

function isTakenAbove(flow: FlowStore, nodeId: string, height: number): boolean {
  const box = nodeBoxes(flow).get(nodeId);
  if (!box) return false;
  const seen = seenArea(flow);
  const isCovered = (top: number) =>
    top < seen.y ||
    top + height > seen.y + seen.h ||
    toolAreas(flow).some(
      ({ x, y, w, h }) => x < box.maxX && x + w > box.minX && y < top + height && y + h > top,
    );
  if (isCovered(box.minY - height)) return true;
  const sides = linkedSides(flow, nodeId, box);
  if (!sides.has('top') || sides.has('bottom') || isCovered(box.maxY)) return false;
  return ![...nodeBoxes(flow).values()].some(
    ({ minX, maxX, minY, maxY }) =>
      minX < box.maxX && maxX > box.minX && minY < box.maxY + height && maxY > box.maxY,
  );
}

/** The sides of the card that its links touch. */
function linkedSides(flow: FlowStore, nodeId: string, box: Box): ReadonlySet<Side> {
  const boxes = nodeBoxes(flow);
  return new Set(
    flow.edgesStore.getState().edges.flatMap(({ source, target }) => {
      const other = source === nodeId ? target : target === nodeId ? source : undefined;
      const far = other !== undefined && other !== nodeId && boxes.get(other);
      return far ? facingSide(box, ...boxCentre(far)) : [];
    }),
  );
}
