/*
 * Draws what stands beside a link: chips for lags, influence, one-way reference and label, the
 * buttons to change it, and the badge of a cut link. EdgeLabels decides whether there is anything
 * to show and keeps the states that must outlast the hover; LabelGroup shows the chips or, while
 * editing, the field in their place. Labels and badge are rendered through EdgeLabelRenderer,
 * outside the drawing of the lines, at the point the route names. They carry the caller's hover
 * handlers, so the pointer may go from the line to them without ending the hover.
 */
import { Input, makeStyles, mergeClasses, shorthands } from '@fluentui/react-components';
import { CutRegular, DataHistogramRegular, DeleteRegular, EditRegular } from '@fluentui/react-icons';
import { EdgeLabelRenderer, useInternalNode } from '@xyflow/react';
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { isEnteredAgain } from '../../kit/controls/leaveField';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { lagSetWords } from '../../model/dynamic/lagRules';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId, useIsOtherNetworkContext } from '../../widgets/NetworkContext';
import { unlessCalculating } from '../controls/unlessCalculating';
import type { FloatingEdgeData } from '../network/canvasEdges';
import { useEditGates } from '../network/useEditGates';
import { type EdgeRoute, LABEL_GAP } from './canvasEdgeRoute';
import { lagTerms } from './edgeStroke';
import { LagPopover } from './LagPopover';

/**
 * The layer of EdgeLabelRenderer lets the pointer through, so group and badge set pointerEvents
 * themselves; without it neither their hover nor the buttons would work.
 */
const useStyles = makeStyles({
  group: {
    position: 'absolute',
    zIndex: 1001,
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    pointerEvents: 'all',
    whiteSpace: 'nowrap',
  },
  chip: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '3px',
    padding: '0 6px',
    borderRadius: '9px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground2)',
    fontSize: '11px',
    lineHeight: '16px',
  },
  dashed: { ...shorthands.borderStyle('dashed') },
  brand: {
    color: 'var(--colorBrandForeground1)',
    background: 'var(--colorBrandBackground2)',
    fontWeight: 600,
  },
  muted: { color: 'var(--colorNeutralForeground3)' },
  buttons: {
    display: 'flex',
    padding: '1px',
    borderRadius: '6px',
    border: '1px solid var(--colorNeutralStroke2)',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow2)',
  },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  field: { width: '120px', minWidth: 0 },
  badge: {
    position: 'absolute',
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    boxSizing: 'border-box',
    width: '18px',
    height: '18px',
    borderRadius: '9px',
    border: '1px solid var(--colorNeutralStroke1)',
    background: 'var(--colorNeutralBackground1)',
    fontSize: '12px',
    pointerEvents: 'all',
  },
});

interface HoverHandlers {
  onMouseEnter(): void;
  onMouseLeave(): void;
}

/**
 * The caller counts a link as highlighted when it is traced or selected, which is apart from the
 * pointer being on it.
 */
interface EdgeLabelsProps {
  source: string;
  target: string;
  data: FloatingEdgeData;
  route: EdgeRoute;
  hovered: boolean;
  highlighted: boolean;
  hover: HoverHandlers;
}

/** What a link says beside its line; nothing while it has nothing to say. */
export function EdgeLabels({ hovered, ...props }: EdgeLabelsProps) {
  const { data, highlighted } = props;
  // Both states live here because LabelGroup is unmounted when the pointer leaves a link that has
  // nothing to say, and would lose them.
  const [editing, setEditing] = useState(false);
  const [choosingLags, setChoosingLags] = useState(false);
  // While the lags are being chosen the link counts as hovered. Otherwise the buttons would go as
  // soon as the pointer left for the window, and the window with them.
  const isActive = hovered || choosingLags;
  // Hovering need not be asked for here, as it brings up the group anyway. A strength of 0 is a
  // figure too, hence the comparison with undefined.
  const showsInfluence = data.arcStrength !== undefined && highlighted;
  const says = data.label || data.marginalReference || isLagged(data) || showsInfluence;
  return (
    (isActive || editing || says) && (
      <LabelGroup
        {...props}
        hovered={isActive}
        editing={editing}
        setEditing={setEditing}
        onChoosingLags={setChoosingLags}
      />
    )
  );
}

/**
 * A link with neither field has the lags [0], one with only lag 2 has [2].
 */
const lagsOf = ({ lags, lag = 0 }: FloatingEdgeData) => lags ?? [lag];
/**
 * One lag above 0 is enough: [0, 1] is lagged, [0] is not. An empty list gives -Infinity and so is
 * not lagged either.
 */
const isLagged = (data: FloatingEdgeData) => Math.max(...lagsOf(data)) > 0;

interface LabelGroupProps extends EdgeLabelsProps {
  editing: boolean;
  setEditing(editing: boolean): void;
  /** The lags are chosen in a window of their own, to which the pointer goes. */
  onChoosingLags(choosing: boolean): void;
}

/**
 * The pointer brings out more than the link shows at rest: the influence without highlighting and,
 * where editing is allowed, the buttons. The label may be changed wherever canEdit holds, while
 * deleting also needs a network built by hand, and choosing lags a dynamic link besides.
 */
function LabelGroup(props: LabelGroupProps) {
  const { source, target, data, route, hovered, highlighted, hover, editing, setEditing } = props;
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const { canEditStructure, isHandBuilt } = useEditGates();
  // A path through hidden nodes is no link of its own, and another network is only looked at.
  const canEdit = !useIsOtherNetworkContext() && canEditStructure && !data.passThrough;
  const { label = '', marginalReference, arcStrength, arcStrengthTip, dynamic } = data;
  const lags = lagsOf(data);
  const showsInfluence = arcStrength !== undefined && (hovered || highlighted);
  // Without a figure the tip alone is left to show, and only under the pointer, so such a link
  // does not keep the group open by it.
  const showsNoInfluence = arcStrength === undefined && !!arcStrengthTip && hovered;
  // Serves the button and the double-click alike, so that neither opens the field while a
  // calculation holds the model.
  const edit = unlessCalculating(() => setEditing(true));
  const { at, isLevel } = route.label;
  const [x, y] = at;
  // Percentages refer to the label's own size, so it need not be measured. On a level stretch the
  // label is centred with its lower edge LABEL_GAP above the point; elsewhere it ends LABEL_GAP to
  // the left of the point, at half its height.
  const place = isLevel
    ? `translate(-50%, -100%) translate(${x}px, ${y - LABEL_GAP}px)`
    : `translate(-100%, -50%) translate(${x - LABEL_GAP}px, ${y}px)`;
  return (
    <EdgeLabelRenderer>
      <div className={mergeClasses('nodrag nopan', styles.group)} style={{ transform: place }} {...hover}>
        {editing ? (
          <LabelField
            label={label}
            onStore={(text) =>
              text.trim() !== label && useModelStore.getState().setLinkLabel(source, target, text, networkId)
            }
            onClose={() => setEditing(false)}
          />
        ) : (
          <>
            {marginalReference && (
              <Chip tip="Marginal reference (one-way): this node consumes the parent’s whole distribution, not its value — the same kind of link as statistics passing between networks. An observation here does not propagate back to the parent.">
                <DataHistogramRegular /> one-way
              </Chip>
            )}
            {isLagged(data) && (
              <Chip
                className={styles.dashed}
                tip={`At each step the child reads this parent at ${lagSetWords(lags)}: ${lagTerms(source, lags)} in its expression.`}
              >
                {lagSetWords(lags)}
              </Chip>
            )}
            {showsInfluence && (
              <Chip className={styles.brand} tip={arcStrengthTip ?? influenceTip(data)}>
                {percent(arcStrength)}% influence
              </Chip>
            )}
            {showsNoInfluence && (
              <Chip className={styles.muted} tip={arcStrengthTip}>
                no influence figure
              </Chip>
            )}
            {label && (
              <Chip {...(canEdit && { tip: 'Double-click to edit', onDoubleClick: edit })}>{label}</Chip>
            )}
            {hovered && canEdit && (
              <div className={styles.buttons}>
                {dynamic && isHandBuilt && (
                  <LagPopover source={source} target={target} lags={lags} onOpen={props.onChoosingLags} />
                )}
                <IconButton tip={label ? 'Edit label' : 'Add label'} icon={<EditRegular />} onClick={edit} />
                {isHandBuilt && (
                  <IconButton
                    tip="Delete edge"
                    className={styles.danger}
                    icon={<DeleteRegular />}
                    onClick={unlessCalculating(() =>
                      useModelStore.getState().requestDeleteEdge(source, target),
                    )}
                  />
                )}
              </div>
            )}
          </>
        )}
      </div>
    </EdgeLabelRenderer>
  );
}

/**
 * Takes a share from 0 to 1 and gives whole percent: 0.256 becomes 26, and 0.004 becomes 0.
 */
function percent(share: number) {
  return Math.round(100 * share);
}

/**
 * Used only when the data brings no tip of its own. The mutual information is left out when
 * unknown, but a 0 is shown as 0.00 bits.
 */
function influenceTip({ arcStrength = 0, arcStrengthMi }: FloatingEdgeData) {
  const bits = arcStrengthMi === undefined ? '' : ` · mutual information ${arcStrengthMi.toFixed(2)} bits`;
  return `Influence: this parent explains ${percent(arcStrength)}% of the child’s uncertainty in this case${bits}`;
}

/**
 * A label that may not be edited comes without tip and onDoubleClick and is mere text.
 */
interface ChipProps {
  tip?: string;
  className?: string;
  onDoubleClick?(): void;
  children: ReactNode;
}

function Chip({ tip, className, onDoubleClick, children }: ChipProps) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={tip}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the edit button does the same by key */}
      <span className={mergeClasses(styles.chip, className)} onDoubleClick={onDoubleClick}>
        {children}
      </span>
    </DelayedTooltip>
  );
}

interface LabelFieldProps {
  label: string;
  /**
   * Gets the text as typed. LabelGroup compares it trimmed with the label, so adding only spaces
   * around it stores nothing.
   */
  onStore(text: string): void;
  onClose(): void;
}

/** Hands its text over when it is left, but for Escape. */
function LabelField({ label, onStore, onClose }: LabelFieldProps) {
  const styles = useStyles();
  // The label is only the starting value; if it changes while the field is open, what the user has
  // typed stays.
  const [text, setText] = useState(label);
  /** The field that closes may also lose the focus. */
  const isDone = useRef(false);
  // Runs once at most. Without the guard, a blur on closing would store the text a second time
  // after Enter, and store after Escape what the user has given up. A blur for which
  // isEnteredAgain() holds does not come here: it stores the text but leaves the field open, to be
  // finished later.
  const finish = (isKept: boolean) => {
    if (isDone.current) return;
    isDone.current = true;
    onClose();
    if (isKept) onStore(text);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Other keys go on to the input; of these two only Enter keeps the text.
    if (event.key === 'Enter' || event.key === 'Escape') finish(event.key === 'Enter');
  };
  return (
    <Input
      autoFocus
      size="small"
      aria-label="Label"
      className={styles.field}
      value={text}
      onChange={(_, data) => setText(data.value)}
      onKeyDown={onKeyDown}
      onBlur={() => (isEnteredAgain() ? onStore(text) : finish(true))}
    />
  );
}

/** The mark of a link that a do() of its child has cut. */
export function CutBadge({
  target,
  route,
  hover,
}: {
  target: string;
  route: EdgeRoute;
  hover: HoverHandlers;
}) {
  const styles = useStyles();
  // The id stands in when the canvas does not know the node or its name is empty.
  const name = useInternalNode(target)?.data.name || target;
  // The badge is centred on the point itself, not set off from it like the labels.
  const [x, y] = route.label.at;
  return (
    <EdgeLabelRenderer>
      <DelayedTooltip
        content={`Cut by do( ${name} ): the intervention replaces this node’s parents, so this incoming link no longer carries any influence.`}
      >
        <span
          className={mergeClasses('nodrag nopan', styles.badge)}
          style={{ transform: `translate(-50%, -50%) translate(${x}px, ${y}px)` }}
          {...hover}
        >
          <CutRegular />
        </span>
      </DelayedTooltip>
    </EdgeLabelRenderer>
  );
}
