/*
 * Renders the strip at the top of a map card: name, kind and id, small status marks, and the
 * button that expands or collapses a group. Nearly everything comes from the card's `data`; the
 * store adds the engine toggle and the tint of networks calculated together. `useHeadColor` picks
 * the background, while the accent colour is inherited from the card around it. Buttons go through
 * `HeadButton`, which keeps their clicks from also acting on the card.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ArrowCollapseAllRegular, ArrowExpandAllRegular } from '@fluentui/react-icons';
import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { joinedGroupTint } from '../../calculation/architecture/calculationTargets';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { DataDot, dataBadgeText } from '../../widgets/pickers/NetworkBadges';
import { NetworkKindBadge } from '../../widgets/pickers/NetworkKindBadge';
import { nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { EngineChip } from './EngineChip';
import { collapseGroup, useMapFlow } from './mapFlow';
import { CARD_HEADER_HEIGHT } from './mapPorts';
import type { NetworkCardData } from './modelMapProjection';

/**
 * The head has a fixed height, so its contents have to limit themselves: a name is cut after two
 * lines of 15px, and `names` has a `minWidth` of 0 so that long text shrinks instead of pushing
 * the marks and buttons out. The row `under` disappears when neither badge nor id puts anything
 * into it, which leaves the name centred alone.
 */
const useStyles = makeStyles({
  head: {
    position: 'relative',
    display: 'flex',
    alignItems: 'center',
    gap: '5px',
    boxSizing: 'border-box',
    height: `${CARD_HEADER_HEIGHT}px`,
    padding: '0 7px 0 11px',
    borderRadius: '6px 6px 0 0',
    // The hairline must not cut the bar in the network's colour.
    boxShadow: 'inset 4px 0 0 var(--zmAccent), inset 0 -1px 0 var(--colorNeutralStroke2)',
  },
  square: {
    flexShrink: 0,
    width: '10px',
    height: '10px',
    borderRadius: '3px',
    background: 'var(--zmAccent)',
  },
  names: { flex: 1, minWidth: 0 },
  name: {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: 2,
    overflow: 'hidden',
    overflowWrap: 'anywhere',
    fontSize: '13px',
    lineHeight: '15px',
    fontWeight: 700,
  },
  under: { display: 'flex', alignItems: 'center', gap: '4px', ':empty': { display: 'none' } },
  id: {
    minWidth: 0,
    // Cut before the kind is.
    flexShrink: 1000,
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '10.5px',
    lineHeight: '12px',
    color: 'var(--colorNeutralForeground3)',
  },
  button: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '3px',
    justifyContent: 'center',
    flexShrink: 0,
    minWidth: '24px',
    height: '24px',
    padding: '0 1px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--zmAccent)',
    fontFamily: 'inherit',
    fontSize: '12px',
    fontWeight: 600,
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)' },
    '& svg': { fontSize: '14px' },
  },
  order: {
    flexShrink: 0,
    minWidth: '17px',
    height: '17px',
    boxSizing: 'border-box',
    padding: '0 3px',
    borderRadius: '9px',
    textAlign: 'center',
    fontSize: '10px',
    lineHeight: '17px',
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--colorNeutralBackground1)',
    background: 'var(--colorNeutralForeground3)',
  },
  active: { color: 'var(--colorNeutralForegroundOnBrand)', background: 'var(--colorBrandBackground)' },
  stale: {
    flexShrink: 0,
    width: '7px',
    height: '7px',
    borderRadius: '50%',
    background: 'var(--colorStatusDangerBackground3)',
  },
});

/** The name of a card, and in short how its network stands. */
export function NetworkCardHeader({ data }: { data: NetworkCardData }) {
  const styles = useStyles();
  // `dataCount` defaults to 0 so that a card without a count simply shows no dot. `memberCount`
  // has no default and may be undefined on a plain network.
  const { name, netId, isGroup, compact, memberGroupId, dataCount = 0, memberCount } = data;
  const flow = useMapFlow();
  const showsEngine = useModelStore((state) => state.showEngineToggle);
  // Taken from the store without subscribing, as an action is all that is needed. Expanding calls
  // it directly and relies on `groupId` being set on every group card; collapsing goes through
  // `collapseGroup`, which also needs the flow.
  const { setGroupCollapsed } = useModelStore.getState();
  const background = useHeadColor(data);
  // The inline radius overrides the 3px of the class, so a group's square has slightly sharper
  // corners than a network's.
  const square: CSSProperties | undefined = isGroup ? { borderRadius: 2 } : undefined;
  return (
    <div className={styles.head} style={{ background }}>
      <DelayedTooltip content={memberGroupId && 'In a group'}>
        <span className={styles.square} style={square} />
      </DelayedTooltip>
      <div className={styles.names}>
        <DelayedTooltip content={isGroup ? name : nameWithId({ name, id: netId })}>
          <span className={styles.name}>{name}</span>
        </DelayedTooltip>
        {!isGroup && (
          <div className={styles.under}>
            <NetworkKindBadge networkId={netId} size={12} showLabel={!compact} />
            {!compact && netId !== name && <span className={styles.id}>{netId}</span>}
          </div>
        )}
      </div>
      {dataCount > 0 && <DataDot label={dataBadgeText(dataCount, undefined, memberCount)} />}
      {data.needsCalc && (
        <DelayedTooltip content="Needs calculation">
          <span role="img" aria-label="Needs calculation" className={styles.stale} />
        </DelayedTooltip>
      )}
      {isGroup && (
        <HeadButton
          name="Expand group"
          tip={`Expand group — show its ${memberCount} networks on the canvas`}
          onClick={() => setGroupCollapsed(data.groupId!, false)}
        >
          <ArrowExpandAllRegular /> {memberCount}
        </HeadButton>
      )}
      {!isGroup && !compact && (
        <>
          {showsEngine && <EngineChip networkId={netId} />}
          {memberGroupId && (
            <HeadButton
              name="Collapse group"
              tip={`Collapse group — hide ${data.memberGroupCount ? `all ${data.memberGroupCount} of its networks` : 'this group'} back into the group card`}
              onClick={() => collapseGroup(flow, memberGroupId)}
            >
              <ArrowCollapseAllRegular />
            </HeadButton>
          )}
          <DelayedTooltip content={`Calculation order ${data.order}`}>
            <span className={mergeClasses(styles.order, data.active && styles.active)}>{data.order}</span>
          </DelayedTooltip>
        </>
      )}
    </div>
  );
}

/** Tells to which group a network belongs, or else with which others it is calculated as one. */
function useHeadColor({ isGroup, groupColor, color, netId }: NetworkCardData) {
  // The colour is chosen in a fixed order: a collapsed group's own colour, the colour of the group
  // a network is in, the tint of networks calculated as one, then the neutral background. Both
  // hooks run before the first return, since React needs the same hooks on each render.
  const ink = useInk();
  // Looked up only for a plain network while `particle` is set. The result goes unused when the
  // network has a group colour, because that return comes first.
  const joined = useModelStore(({ model, particle }) =>
    particle && !isGroup ? joinedGroupTint(model, particle, netId) : undefined,
  );
  // Two hex digits are appended as the alpha channel, so `ink` has to give a colour in the form
  // #rrggbb; a named colour or a `var()` would make the background invalid. 1f is 31 of 255, about
  // 12% opaque, and the 12 used for group members is 18 of 255, about 7%, so a group stands out
  // more than its members.
  if (isGroup) return `${ink(color)}1f`;
  if (groupColor) return `${ink(groupColor)}12`;
  // The tint lets through what lies below, and that is the thumbnail's card.
  return joined ?? 'var(--colorNeutralBackground1)';
}

interface HeadButtonProps {
  /**
   * Becomes the `aria-label`, which is needed because the content may be an icon alone. It also
   * replaces visible content such as the member count for screen readers.
   */
  name: string;
  tip: string;
  onClick(): void;
  children: ReactNode;
}

/**
 * The class `nodrag` tells React Flow not to start dragging the card when the button is pressed.
 */
function HeadButton({ name, tip, onClick, children }: HeadButtonProps) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={tip}>
      <button
        type="button"
        aria-label={name}
        className={mergeClasses('nodrag', styles.button)}
        onClick={(event: MouseEvent) => {
          // Clicks and double clicks are both stopped here. Two quick clicks also raise a double
          // click, and if that reached the card, its handler would open the network or expand the
          // group on top of what the button did.
          event.stopPropagation();
          onClick();
        }}
        onDoubleClick={(event) => event.stopPropagation()}
      >
        {children}
      </button>
    </DelayedTooltip>
  );
}
