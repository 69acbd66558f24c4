/*
 * Draws one link of the network map as a React Flow edge: the visible line, a wider transparent
 * path that catches the pointer, and labels with a delete button where there is something to show.
 * The route is worked out from the card geometry in the context and the line settings in the
 * store, while dash and width follow from what the link does. The path and the label block set the
 * same hover state, so the button stays within reach when the pointer moves from one to the other.
 * Deleting goes straight to the store.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';
import { BaseEdge, EdgeLabelRenderer } from '@xyflow/react';
import { memo, useContext, useMemo, useState } from 'react';
import { IconButton } from '../../../kit/controls/IconButton';
import { DelayedTooltip } from '../../../kit/controls/Tooltips';
import { isBuildMode } from '../../../model/storage/appSettings';
import { useModelStore } from '../../../model/store/modelStore';
import { unlessCalculating } from '../../controls/unlessCalculating';
import { linkKindSummary } from '../groupCollapse';
import { MapGeometryContext } from '../mapGeometry';
import type { LinkEdgeData } from '../modelMapProjection';
import { LINK_LINES, linkKindIn, linkLabelText } from './linkKinds';
import { modelLinkRoute } from './modelLinkRoute';

/**
 * React Flow's label layer lets the pointer through, so the labels have to turn pointer events on
 * again or the button could not be clicked.
 */
const useStyles = makeStyles({
  labels: {
    position: 'absolute',
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    pointerEvents: 'all',
  },
  pill: {
    padding: '1px 7px',
    borderRadius: '9px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    boxShadow: 'var(--shadow2)',
    fontSize: '10.5px',
    lineHeight: '14px',
    textAlign: 'center',
    whiteSpace: 'pre-line',
  },
  kinds: { fontSize: '10px', color: 'var(--colorNeutralForeground2)', boxShadow: 'none' },
  // Beside the line: the pointer that came to open the link must not find it below itself.
  delete: {
    position: 'absolute',
    left: '50%',
    bottom: 'calc(50% + 10px)',
    transform: 'translateX(-50%)',
    minWidth: '22px',
    width: '22px',
    height: '22px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorStatusDangerForeground1)',
    boxShadow: 'var(--shadow2)',
  },
});

/**
 * Above the widest line in LINK_LINES, 2.75, so that a hot link stands out whatever it does.
 */
const HOT_WIDTH = 3;

interface ModelLinkEdgeProps {
  id: string;
  /**
   * Optional as in React Flow's own edge props; without it nothing is drawn.
   */
  data?: LinkEdgeData;
  markerEnd?: string;
}

/** A link between two networks, or several of a collapsed group as one. */
export const ModelLinkEdge = memo(function ModelLinkEdge({ id, data, markerEnd }: ModelLinkEdgeProps) {
  const styles = useStyles();
  const geometry = useContext(MapGeometryContext);
  const style = useModelStore((state) => state.edgeStyle);
  const curve = useModelStore((state) => state.edgeCurve);
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const link = data?.link;
  // The selector gives a plain string or undefined, so a change of the model redraws this edge
  // only if the kind of the link changes with it.
  const kind = useModelStore(({ model, particle }) => link && linkKindIn(model, particle, link));
  const [hovered, setHovered] = useState(false);
  // Finding a way around cards costs time, so hovering alone must not repeat it.
  const route = useMemo(
    () => link && modelLinkRoute(link, geometry, style, curve),
    [link, geometry, style, curve],
  );
  // Has to stay below the hooks, which React needs in the same order on each render. The route is
  // null while one of the two cards is not on the map.
  if (!link || !kind || !route) return null;
  const { dash, width } = LINK_LINES[kind];
  // Present only for a link that carries aggregated kinds; a mixed one shows its label even
  // without hovering.
  const kinds = link.aggKinds && linkKindSummary(link.aggKinds);
  const label = linkLabelText(link);
  const hover = { onMouseEnter: () => setHovered(true), onMouseLeave: () => setHovered(false) };
  // The place of the label's centre: the style below first shifts the block back by half its own
  // size, then to this point.
  const [x, y] = route.label;
  return (
    <>
      <BaseEdge
        id={id}
        path={route.path}
        markerEnd={markerEnd}
        interactionWidth={24}
        style={{
          stroke: data.hot ? 'var(--colorBrandStroke1)' : 'var(--colorNeutralStrokeAccessible)',
          strokeWidth: data.hot ? HOT_WIDTH : width,
          strokeDasharray: dash,
          vectorEffect: 'non-scaling-stroke',
        }}
      />
      <path d={route.path} fill="none" stroke="transparent" strokeWidth={20} cursor="pointer" {...hover} />
      {(label || hovered || kinds?.mixed) && (
        <EdgeLabelRenderer>
          <div
            className={mergeClasses('nodrag nopan', styles.labels)}
            style={{ transform: `translate(-50%, -50%) translate(${x}px, ${y}px)` }}
            {...hover}
          >
            {kinds && (
              <DelayedTooltip content={kinds.counts}>
                <span className={mergeClasses(styles.pill, styles.kinds)}>
                  {kinds.mixed ? 'mixed' : kinds.counts}
                </span>
              </DelayedTooltip>
            )}
            {label && <span className={styles.pill}>{label}</span>}
            {hovered && isBuilding && !data.aggregated && (
              <IconButton
                tip="Delete link"
                icon={<DeleteRegular />}
                className={styles.delete}
                onClick={unlessCalculating(() => useModelStore.getState().removeCrossLink(link))}
              />
            )}
          </div>
        </EdgeLabelRenderer>
      )}
    </>
  );
});
