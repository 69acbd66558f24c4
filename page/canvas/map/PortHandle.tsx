import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { Handle, Position } from '@xyflow/react';
import type { CSSProperties, MouseEvent } from 'react';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import type { Point, Side } from '../edges/edgeGeometry';
import { CARD_HEADER_HEIGHT, type Port, type PortPlacement, type PortRole, portPoint } from './mapPorts';
import { portAbbreviation, portTitle } from './portNames';

const PORT_COLORS: Record<PortRole, string> = {
  in: 'var(--zmInText)',
  out: 'var(--colorBrandStroke1)',
};

/** The name of a port at the left or right, in pixels. */
export const PORT_NAME = { inset: 11, height: 16 };

const useStyles = makeStyles({
  handle: {
    // The canvas library's own rules would win otherwise.
    '&.react-flow__handle': {
      width: '11px',
      height: '11px',
      boxSizing: 'border-box',
      border: '2px solid var(--colorNeutralBackground1)',
      borderRadius: '50%',
      background: 'var(--zmPort)',
      // Above the strip that leads to the buttons beside the card.
      zIndex: 4,
    },
    '&.react-flow__handle.connectingto': { boxShadow: '0 0 0 3px var(--colorStatusDangerBorder1)' },
    '&.react-flow__handle.connectingto.valid': { boxShadow: '0 0 0 3px var(--colorBrandStroke1)' },
  },
  jumps: { '&.react-flow__handle': { cursor: 'pointer' }, cursor: 'pointer' },
  label: {
    position: 'absolute',
    zIndex: 1,
    boxSizing: 'border-box',
    height: `${PORT_NAME.height}px`,
    padding: '0 6px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    borderRadius: '8px',
    border: '1px solid color-mix(in srgb, var(--zmPort) 40%, transparent)',
    background: 'color-mix(in srgb, var(--zmPort) 10%, var(--colorNeutralBackground1))',
    color: 'var(--zmPort)',
    fontSize: '11px',
    lineHeight: '14px',
    fontWeight: 600,
  },
  short: { fontSize: '10px' },
});

interface PortHandleProps {
  role: PortRole;
  port: Port;
  placement: PortPlacement;
  card: { w: number; h: number };
  /** How wide the name may be; without room there is only the port itself. */
  labelWidth: number;
  /** The whole name has room. */
  full: boolean;
  connectable: boolean;
  /** Opens the node. Only for a port that stands for one. */
  onJump?(): void;
  onHover?(over: boolean): void;
}

/** A port on the border of a card: links are drawn from and to it. */
export function PortHandle({
  role,
  port,
  placement,
  card,
  labelWidth,
  full,
  connectable,
  onJump,
  onHover,
}: PortHandleProps) {
  const styles = useStyles();
  const point = portPoint(card.w, card.h, placement);
  const color = { '--zmPort': PORT_COLORS[role] } as CSSProperties;
  const title = portTitle(role, port) + (onJump ? ' — double-click to open' : '');
  const events = {
    onMouseEnter: () => onHover?.(true),
    onMouseLeave: () => onHover?.(false),
    // The card would open its network at the second click, before the port could tell the node.
    onClickCapture: (event: MouseEvent) => onJump && event.detail > 1 && event.stopPropagation(),
    onDoubleClick(event: MouseEvent) {
      event.stopPropagation();
      onJump?.();
    },
  };
  const isUpright = placement.side === 'top' || placement.side === 'bottom';
  return (
    <>
      <DelayedTooltip content={title}>
        <Handle
          type={role === 'in' ? 'target' : 'source'}
          position={POSITIONS[placement.side]}
          id={port.id}
          role="img"
          aria-label={title}
          isConnectable={connectable}
          className={mergeClasses(styles.handle, onJump && styles.jumps)}
          style={{ ...color, ...(isUpright ? { left: point[0] } : { top: point[1] }) }}
          {...events}
        />
      </DelayedTooltip>
      {labelWidth > 0 && (
        <DelayedTooltip content={title}>
          <span
            className={mergeClasses('nodrag', styles.label, !full && styles.short, onJump && styles.jumps)}
            style={{ ...color, maxWidth: labelWidth, ...labelPlace(placement.side, point) }}
            {...events}
          >
            {full ? port.name : portAbbreviation(port.name)}
          </span>
        </DelayedTooltip>
      )}
    </>
  );
}

const POSITIONS: Record<Side, Position> = {
  left: Position.Left,
  right: Position.Right,
  top: Position.Top,
  bottom: Position.Bottom,
};

/** Inside the card, beside its port. */
function labelPlace(side: Side, [x, y]: Point): CSSProperties {
  if (side === 'left' || side === 'right')
    return { [side]: PORT_NAME.inset, top: y, transform: 'translateY(-50%)' };
  const across = { left: x, transform: 'translateX(-50%)' };
  return side === 'top' ? { ...across, top: CARD_HEADER_HEIGHT + 7 } : { ...across, bottom: 7 };
}
