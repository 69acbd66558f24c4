/*
 * Draws a node of the canvas as a card, in layers that redraw separately. `NodeCard` is the frame,
 * with its border, trace outline, connect handle and hover bar, and it ignores changes of
 * position. Inside it, `FollowedContents` subscribes to the node's contents and passes them to
 * `CardContent`, which lays them out as observed values, a compact card, a chart or data entry.
 * Until its turn to draw contents comes, the frame keeps its measured height and shows at most the
 * name. Definition tips, strips and problem badges hang off the contents.
 */
import { makeStyles, mergeClasses, shorthands } from '@fluentui/react-components';
import { ErrorCircleFilled, WarningFilled } from '@fluentui/react-icons';
import { Handle, Position } from '@xyflow/react';
import { type CSSProperties, memo, useCallback, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { inputNodeSource } from '../../inspector/table/inputNodeSource';
import { isHexColor, textColorOn, tintColor } from '../../kit/charts/displayColours';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { useIsOtherNetworkContext } from '../../widgets/NetworkContext';
import { isModelLocked } from '../../widgets/useModelLocked';
import { toolAreas } from '../controls/toolAreas';
import { WHOLE_CARD_HANDLE } from '../controls/wholeCardHandle';
import type { CanvasNodeData, NodeProblemSummary } from '../network/canvasProjection';
import { useIsFar } from '../network/drawingDetail';
import { type CardContents, type CardFlowNode, flowNodes, useFlowStore } from '../network/flowElements';
import { CardFixes } from './CardFixes';
import { ExpressionStrip, ForecastStrip, InputStrip } from './DefinitionStrips';
import { GroupChip, InterventionChip, NodeChips } from './NodeCardChips';
import { NodeDataEntry } from './NodeDataEntry';
import { definitionTipWidth, NodeDefinitionTooltip } from './NodeDefinitionTooltip';
import { NodeHoverBar } from './NodeHoverBar';
import { cardView, hoverBarSide, isObservedLayout } from './nodeCardStyle';
import { ObservedValueLines, ObservedValuesRow } from './ObservedValues';
import { ResultBody, useInputSource } from './ResultBody';
import { useCardContents } from './useCardContents';
import { useContentTurn } from './useContentTurn';

const useStyles = makeStyles({
  card: {
    position: 'relative',
    boxSizing: 'border-box',
    width: '184px',
    border: '1.75px solid var(--colorNeutralStrokeAccessible)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    boxShadow: 'var(--shadow2)',
    fontSize: '12px',
    lineHeight: '16px',
    textAlign: 'left',
  },
  warning: { ...shorthands.borderColor('var(--colorStatusWarningBorderActive)') },
  error: { ...shorthands.borderColor('var(--colorStatusDangerBorderActive)') },
  selected: { ...shorthands.borderColor('var(--colorBrandStroke1)'), boxShadow: '0 0 0 3px var(--zmRing)' },
  head: {
    display: 'flex',
    alignItems: 'flex-start',
    gap: '4px',
    minHeight: '25px',
    boxSizing: 'border-box',
    padding: '4px 7px 3px',
    borderBottom: '1.75px solid var(--colorNeutralStroke2)',
    borderRadius: '4px 4px 0 0',
  },
  headCompact: { borderBottomStyle: 'none', minHeight: '30px', padding: '5px 7px' },
  title: {
    flex: 1,
    minWidth: 0,
    height: '1.4em',
    overflow: 'hidden',
    fontSize: '12px',
    lineHeight: 1.4,
    fontWeight: 600,
    hyphens: 'auto',
    overflowWrap: 'anywhere',
    // A cut name ends in "…".
    '& > span': {
      display: '-webkit-box',
      overflow: 'hidden',
      WebkitBoxOrient: 'vertical',
      WebkitLineClamp: 1,
    },
  },
  twoLines: {
    height: '2.7em',
    lineHeight: 1.35,
    '& > span': { WebkitLineClamp: 2 },
  },
  titleCompact: { fontSize: '14px' },
  chips: { display: 'flex', flexShrink: 0, gap: '3px', alignItems: 'center', paddingTop: '1px' },
  stacked: { flexDirection: 'column', alignItems: 'flex-end' },
  body: { padding: '7px' },
  observed: { padding: '5px 7px 7px 10px', boxShadow: 'inset 3px 0 0 var(--colorStatusSuccessForeground1)' },
  observedTitle: {
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    fontSize: '12.5px',
    fontWeight: 600,
    lineHeight: '18px',
    marginBottom: '2px',
  },
  cut: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  // Lies over the whole card, unseen. The canvas lets it be pressed while the connect tool is on.
  // One handle is enough: links are drawn from border to border and may start and end at any.
  wholeHandle: {
    '&.react-flow__handle.react-flow__handle': {
      ...WHOLE_CARD_HANDLE,
      borderRadius: '6px',
      pointerEvents: 'none',
    },
  },
  problems: { position: 'absolute', top: '-10px', left: '-10px', zIndex: 3 },
  badge: {
    display: 'flex',
    width: '18px',
    height: '18px',
    borderRadius: '9px',
    fontSize: '18px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorStatusWarningForeground1)',
  },
  badgeError: { color: 'var(--colorStatusDangerForeground1)' },
});

/**
 * `data` carries a subscribable `contents` rather than the contents themselves, so this props
 * object can stay the same while they change.
 */
interface NodeCardProps {
  id: string;
  data: CardFlowNode['data'];
  selected?: boolean;
  /** Once it was measured. */
  height?: number;
}

/** A node on the canvas. It is drawn again only when its look changes, not when it moves; its contents follow by themselves. */
export const NodeCard = memo(
  function NodeCard({ id, data, selected = false, height }: NodeCardProps) {
    const styles = useStyles();
    const flow = useFlowStore();
    // Null means that the bar is hidden. The side is chosen anew each time the pointer enters,
    // from where the cards and the canvas' tools are at that moment.
    const [barSide, setBarSide] = useState<'left' | 'right' | null>(null);
    // Used for leaving the card as well as for leaving the bar; `useCallback` keeps it the same
    // function between draws.
    const hideBar = useCallback(() => setBarSide(null), []);
    const { mark, allowsBar, connects } = useCardState(id);
    const isFar = useIsFar();
    // Takes part only once a height is known. A new height alone does not draw the card again,
    // since the comparison below looks at id, data and selection.
    const showsContent = useContentTurn(!!height);
    // The measured height is pinned while the contents wait and also when the view is far, so the
    // card keeps its size with little or nothing in it. Otherwise the contents set the height.
    // While waiting, the plain name stands in, except from afar, where the frame stays empty. In
    // the class list a later entry wins, so the selection colour covers that of a warning or
    // error. `allowsBar` is tested again when drawing, so an open bar goes away if the mode
    // changes under the pointer.
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the canvas makes the card a control
      <div
        className={mergeClasses(
          'zm-card source',
          !showsContent && 'zm-waiting',
          styles.card,
          data.severity && styles[data.severity],
          selected && mark !== 'focus' && styles.selected,
        )}
        data-emphasised={selected || undefined}
        style={{ ...outlineOf(mark), height: showsContent && !isFar ? undefined : height }}
        onMouseEnter={() => allowsBar && setBarSide(hoverBarSide(flowNodes(flow), id, toolAreas(flow)))}
        onMouseLeave={hideBar}
        {...WHOLE_CARD}
      >
        {connects && (
          <Handle
            id="whole"
            type="source"
            position={Position.Right}
            className={mergeClasses('zm-whole-card', styles.wholeHandle)}
          />
        )}
        {showsContent && <FollowedContents id={id} contents={data.contents} />}
        {!showsContent && !isFar && (
          <div
            className={mergeClasses(
              styles.head,
              styles.title,
              data.contents.now.twoLineNames && styles.twoLines,
            )}
          >
            {data.name}
          </div>
        )}
        {barSide && allowsBar && (
          <NodeHoverBar nodeId={id} contents={data.contents} side={barSide} onLeave={hideBar} />
        )}
      </div>
    );
  },
  (before, now) => before.id === now.id && before.data === now.data && before.selected === now.selected,
);

/**
 * The canvas library looks for the place where links may end. It is the whole card, so the card itself says so, and
 * has a handle over it only while links are drawn.
 */
const WHOLE_CARD = { 'data-handleid': 'whole', 'data-handlepos': Position.Right };

/**
 * The node the trace starts from is 'focus'; the others in it are 'red' or 'traced'. Undefined
 * means not part of a trace.
 */
type Mark = 'focus' | 'red' | 'traced' | undefined;

function useCardState(id: string) {
  // What is traced belongs to the active network.
  const isOther = useIsOtherNetworkContext();
  // The selector builds a new object each time. `useShallow` compares its fields, so a card is
  // redrawn only when one of the three differs, not on every change in the store.
  return useModelStore(
    useShallow((state) => {
      const { highlight, usageMode, showHoverActions, shell, graphTool, graphInteractive } = state;
      // Dropping the highlight here keeps a node of another network from being marked because it
      // has the same id.
      const traced = isOther ? null : highlight;
      const isMarked = traced?.nodes.includes(id);
      // With nodes a and b in a trace that is not red and the focus on a, a gets 'focus', b gets
      // 'traced' and any other card gets nothing.
      const mark: Mark = isMarked ? (traced!.red ? 'red' : 'traced') : undefined;
      // The focus is tested by itself, so it holds even if the node is not in the list, and it
      // wins over the other marks. The setting for hover actions counts only in the ribbon shell;
      // in other shells the bar is allowed whatever it says, but never in 'use' mode. Links can be
      // drawn only with the connect tool on, an interactive graph and an unlocked model.
      return {
        mark: traced?.focus === id ? ('focus' as const) : mark,
        allowsBar: usageMode !== 'use' && (showHoverActions || shell !== 'ribbon'),
        connects: graphTool === 'connect' && graphInteractive && !isModelLocked(state),
      };
    }),
  );
}

/** The frame of a traced node. */
function outlineOf(mark: Mark): CSSProperties | undefined {
  // 'focus' and 'red' share the danger colour. An outline takes no room in the layout, so marking
  // a card does not change its size.
  const color = mark === 'traced' ? 'var(--colorBrandStroke1)' : 'var(--colorStatusDangerBorderActive)';
  return mark && { outline: `3.5px solid ${color}`, outlineOffset: '2px' };
}

/**
 * The subscription sits here and not in `NodeCard`, so new contents redraw the inside without the
 * frame and its handlers.
 */
function FollowedContents({ id, contents }: { id: string; contents: CardContents }) {
  const data = useCardContents(contents);
  return (
    <>
      <CardContent id={id} data={data} />
      {data.problems && <ProblemBadge nodeId={id} problems={data.problems} />}
    </>
  );
}

/**
 * Drawn again when the data object is another one, or when a display switch or the ink changes.
 */
const CardContent = memo(function CardContent({ id, data }: { id: string; data: CanvasNodeData }) {
  const styles = useStyles();
  const ink = useInk();
  const show = useModelStore(
    useShallow((state) => ({
      charts: state.showNodeCharts,
      types: state.showNodeTypes,
      exact: state.showExactMarkers,
      expressions: state.showExpressions,
    })),
  );
  // Everything below follows from this one choice. It depends on the data as well as on the switch
  // for charts.
  const view = cardView(data, show.charts);
  // Made once, since both the observed layout and the ordinary head place the same chips.
  const chips = <NodeChips nodeId={id} data={data} showTypes={show.types} showExact={show.exact} />;
  const intervention = data.intervened && <InterventionChip name={data.name} value={data.intervened.value} />;
  // The chosen colour itself, in both themes: names are read on it.
  const fill = data.bgColor && isHexColor(data.bgColor) ? data.bgColor : undefined;
  const compact = view === 'compact';
  // A text colour that can be read on the fill. It stays undefined without a fill, and the group
  // chip then falls back to its own colour.
  const onFill = fill && textColorOn(fill);
  // The full colour goes to the head, or to the whole card when it is compact. Behind the other
  // layouts lies this weaker mix with the card's background.
  const tint = fill
    ? { background: tintColor(ink(fill), 'var(--colorNeutralBackground1)'), borderRadius: 4 }
    : undefined;

  // An early return is possible here because all hooks of the component were called above; a hook
  // added further down would break their order.
  if (isObservedLayout(data, view))
    return (
      <div className={styles.observed} style={{ borderRadius: 4, ...tint }}>
        <div className={styles.observedTitle}>
          <NodeTitle id={id} data={data} className={styles.cut} />
          {chips}
        </div>
        {intervention}
        <ObservedValueLines {...data} />
      </div>
    );
  // The class for two lines raises the clamp on the name along with the height, so both must go
  // together. Chips are stacked in that case, which leaves the name more width.
  const titleClass = mergeClasses(
    styles.title,
    data.twoLineNames && styles.twoLines,
    compact && styles.titleCompact,
  );
  // The compact card gets its lower row only when there is an intervention or at least one
  // observed case, so that no empty padding is left. The chart view shows the row of observed
  // values only for fewer than two cases. The definition strip belongs to the chart view and needs
  // its own switch.
  return (
    <div style={compact && fill ? { background: fill, color: onFill, borderRadius: 4 } : tint}>
      <div
        className={mergeClasses(styles.head, compact && styles.headCompact)}
        style={fill && !compact ? { background: fill, color: onFill, borderBottomColor: fill } : undefined}
      >
        {data.groupColor && <GroupChip label={data.groupLabel} color={onFill ?? ink(data.groupColor)} />}
        <NodeTitle id={id} data={data} className={titleClass} />
        <div className={mergeClasses(styles.chips, data.twoLineNames && styles.stacked)}>{chips}</div>
      </div>
      {compact ? (
        (intervention || data.cases.some(({ observed }) => observed !== null)) && (
          <div style={{ padding: '0 7px 5px' }}>
            {intervention}
            <ObservedValuesRow cases={data.cases} compact color={onFill} />
          </div>
        )
      ) : (
        <div className={styles.body}>
          {/* The entry boxes have a badge of their own for it, which takes it away. */}
          {view === 'chart' && intervention}
          {view === 'chart' && data.cases.length < 2 && (
            <ObservedValuesRow cases={data.cases} compact={false} />
          )}
          {view === 'data' ? <DataBody id={id} data={data} /> : <ResultBody nodeId={id} data={data} />}
          {view === 'chart' && show.expressions && <DefinitionStrip id={id} data={data} />}
        </div>
      )}
    </div>
  );
});

/**
 * A component of its own because `useInputSource` is a hook: it may run only for the data view,
 * and a conditional call inside `CardContent` would break the order of hooks.
 */
function DataBody({ id, data }: { id: string; data: CanvasNodeData }) {
  return <NodeDataEntry nodeId={id} {...data} inputSource={useInputSource(id, data.isInput)} />;
}

/** The name, with the node's definition as its tip. */
function NodeTitle({ id, data, className }: { id: string; data: CanvasNodeData; className: string }) {
  return (
    <DelayedTooltip
      content={<DefinitionTip id={id} data={data} />}
      maxWidth={definitionTipWidth(data.definition, data.isInput)}
      inside=".react-flow"
    >
      <div className={className}>
        <span>{data.name}</span>
      </div>
    </DelayedTooltip>
  );
}

/** Looks the sources up only while the tip shows. */
function DefinitionTip({ id, data }: { id: string; data: CanvasNodeData }) {
  const source = useInputSource(id, data.isInput);
  // Read without subscribing, so a tip that is open does not redraw because the model changed.
  const { model, particle } = useModelStore.getState();
  return (
    <NodeDefinitionTooltip
      def={data.definition}
      name={data.name}
      nodeId={id}
      isInput={data.isInput}
      source={source}
      inputDef={data.isInput ? inputNodeSource(model, particle, data.networkId, id) : null}
    />
  );
}

function DefinitionStrip({ id, data }: { id: string; data: CanvasNodeData }) {
  // Yields null for a node that is not an input, so edits of the model do not redraw its strip.
  // The test of `model` below therefore also tells the two kinds of node apart.
  const model = useModelStore((state) => (data.isInput ? state.model : null));
  const particle = useModelStore((state) => state.particle);
  // A forecast goes first, whether or not the node is an input.
  if (data.forecast) return <ForecastStrip source={data.forecast} nodeId={id} />;
  if (!model) return <ExpressionStrip def={data.definition} name={data.name} nodeId={id} />;
  const source = inputNodeSource(model, particle, data.networkId, id);
  // An input whose source is not found gets no strip at all.
  return source && <InputStrip source={source} nodeId={id} />;
}

/**
 * The messages are joined twice: by line breaks for the tip, where `pre-line` keeps them, and by
 * full stops for screen readers, so "A" and "B" are read as "A. B". The buttons for fixes are
 * drawn beside the badge and not in it, as they have a position of their own on the card.
 */
function ProblemBadge({ nodeId, problems }: { nodeId: string; problems: NodeProblemSummary }) {
  const { severity, messages, fixes = [] } = problems;
  const styles = useStyles();
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const Icon = severity === 'error' ? ErrorCircleFilled : WarningFilled;
  return (
    <>
      <div className={mergeClasses('nodrag nopan', styles.problems)}>
        <DelayedTooltip content={<span style={{ whiteSpace: 'pre-line' }}>{messages.join('\n')}</span>}>
          <span
            role="img"
            aria-label={messages.join('. ')}
            className={mergeClasses(styles.badge, severity === 'error' && styles.badgeError)}
          >
            <Icon />
          </span>
        </DelayedTooltip>
      </div>
      {fixes.length > 0 && <CardFixes nodeId={nodeId} fixes={fixes} />}
    </>
  );
}
