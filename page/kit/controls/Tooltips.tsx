import {
  makeStyles,
  type PositioningShorthand,
  Tooltip,
  type TooltipProps,
} from '@fluentui/react-components';
import {
  cloneElement,
  type FocusEvent,
  type PointerEvent,
  type ReactElement,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { keyNames } from '../text/keyNames';
import { desktopPositioning, isTextTruncated, positioningProps } from './tooltipPositioning';

const OPEN_AFTER = 250;

/** The kit then finds the control inside, when a menu or popover opens from it. */
type TriggerWrapper<Props> = ((props: Props) => ReactNode) & {
  displayName?: string;
  isFluentTriggerComponent?: boolean;
};

type Relationship = TooltipProps['relationship'];
// biome-ignore lint/suspicious/noExplicitAny: a tip goes around any element
type Trigger = ReactElement<any>;

interface TipProps {
  content: ReactNode;
  children: Trigger;
  relationship?: Relationship;
  positioning?: PositioningShorthand;
  maxWidth?: number;
}

const useStyles = makeStyles({
  content: { maxHeight: '60vh', overflow: 'hidden', fontSize: '12px', lineHeight: '16px' },
  cellTrigger: { display: 'block', minHeight: '1lh' },
});

function useContent(content: ReactNode, maxWidth: number) {
  const { content: className } = useStyles();
  const children = typeof content === 'string' ? keyNames(content) : content;
  return { children, className, style: { maxWidth } } as TooltipProps['content'];
}

/** The kit's tip, clear of the title row. */
export const PositionedTooltip: TriggerWrapper<TooltipProps> = ({
  positioning,
  onVisibleChange,
  ...props
}) => (
  <Tooltip
    {...props}
    positioning={desktopPositioning(positioning)}
    onVisibleChange={(event, data) => {
      if (data.documentKeyboardEvent) keepEscape(data.documentKeyboardEvent);
      onVisibleChange?.(event, data);
    }}
  />
);
PositionedTooltip.displayName = 'Tooltip';
PositionedTooltip.isFluentTriggerComponent = true;

/** The kit's tip takes Escape for itself. The menu or dialog below, which the user means, is to get it too. */
function keepEscape(event: KeyboardEvent) {
  event.preventDefault = () => {};
  queueMicrotask(() => {
    // The event's own method again, as soon as the tip has had its turn.
    delete (event as Partial<KeyboardEvent>).preventDefault;
  });
}

const isEmpty = (content: ReactNode) => content === undefined || content === null || content === '';

/** The tip of the application. Without content it is its child alone. */
export const AppTooltip: TriggerWrapper<TipProps & { whenTruncated?: boolean }> = ({
  whenTruncated,
  children,
  ...props
}) => {
  if (isEmpty(props.content) && !isField(children)) return children;
  if (whenTruncated) return <TruncationTooltip {...props}>{children}</TruncationTooltip>;
  return aroundCell(children, (trigger) => <PlainTooltip {...props}>{trigger}</PlainTooltip>);
};
AppTooltip.displayName = 'Tooltip';
AppTooltip.isFluentTriggerComponent = true;

/** A tip that comes or goes with a typed letter may not draw the field anew, which would lose the focus. */
const isField = ({ props }: Trigger) => 'onChange' in props;

function PlainTooltip({ content, children, relationship = 'label', positioning, maxWidth = 320 }: TipProps) {
  const { visible, onVisibleChange } = useShownUntilPressed();
  return (
    <PositionedTooltip
      withArrow
      visible={visible && !isEmpty(content)}
      onVisibleChange={onVisibleChange}
      content={useContent(content, maxWidth)}
      relationship={isEmpty(content) ? 'inaccessible' : relationship}
      positioning={positioning}
    >
      {children}
    </PositionedTooltip>
  );
}

/** Whoever presses a control wants to see what it does; its tip comes back with the pointer. */
function useShownUntilPressed() {
  const [visible, setVisible] = useState(false);
  useEffect(() => {
    if (!visible) return;
    const hide = () => setVisible(false);
    document.addEventListener('pointerdown', hide, true);
    return () => document.removeEventListener('pointerdown', hide, true);
  }, [visible]);
  const onVisibleChange: TooltipProps['onVisibleChange'] = (event, data) =>
    setVisible(data.visible && isAsked(event));
  return { visible, onVisibleChange };
}

let lastPress: MouseEvent | undefined;
let lastKey: KeyboardEvent | undefined;
globalThis.document?.addEventListener(
  'pointerdown',
  (event) => {
    lastPress = event;
  },
  true,
);
globalThis.document?.addEventListener(
  'keydown',
  (event) => {
    lastKey = event;
  },
  true,
);

const MOVING_KEY = /^(Tab|Arrow|Home|End|Page)/;
/** Such a key moves the focus at once. */
const FOCUS_DELAY = 200;

/** Whether the user went to the control by a key. A dialog that closes gives the focus back too, and covers nothing. */
const isMovedTo = (came: FocusEvent) =>
  !!lastKey && MOVING_KEY.test(lastKey.key) && came.timeStamp < lastKey.timeStamp + FOCUS_DELAY;

/**
 * Whether the user asks for the tip: with a key, or with a pointer that has not pressed since it came. A control that
 * was drawn anew below a resting pointer gets another such event.
 */
function isAsked(came: FocusEvent | PointerEvent | undefined): boolean {
  if (!came) return true;
  if (!('clientX' in came)) return isMovedTo(came);
  if (!lastPress) return true;
  const rests = came.clientX === lastPress.clientX && came.clientY === lastPress.clientY;
  return !rests && came.timeStamp >= lastPress.timeStamp;
}

/** A cell stays the child of its row; the tip then goes around what the cell holds. */
function aroundCell(child: Trigger, wrap: (trigger: Trigger) => ReactNode) {
  if (!isCell(child)) return wrap(child);
  return cloneElement(child, undefined, wrap(<CellTrigger>{child.props.children}</CellTrigger>));
}

const isCell = ({ type }: Trigger) => type === 'td' || type === 'th';

function CellTrigger(props: { children: ReactNode }) {
  return <span {...props} className={useStyles().cellTrigger} />;
}

/** A tip that waits a moment, for places that the pointer often crosses. */
export function DelayedTooltip({ content, children, maxWidth, inside }: Omit<OnDemandProps, 'when'>) {
  if (isEmpty(content)) return children;
  return (
    <TipOnDemand content={content} maxWidth={maxWidth} inside={inside}>
      {children}
    </TipOnDemand>
  );
}

/** A tip that shows only while the text of its child is cut off. */
export function TruncationTooltip({ content, children, positioning = 'after', maxWidth }: TipProps) {
  return (
    <TipOnDemand content={content} positioning={positioning} maxWidth={maxWidth} when={isTextTruncated}>
      {cloneElement(children, { 'data-tip-trunc': '' })}
    </TipOnDemand>
  );
}

interface OnDemandProps extends TipProps {
  when?(element: Element): boolean;
  /** The part of the page, as a selector, beyond whose sides a wide tip would cover other work. */
  inside?: string;
}

/**
 * Lists hold thousands of these tips. So nothing of the kit's tip exists before it shows, and it then
 * stands beside its child: the child is never drawn anew.
 */
export function TipOnDemand({
  content,
  children,
  positioning,
  maxWidth = 320,
  when = () => true,
  inside,
}: OnDemandProps) {
  const [target, setTarget] = useState<HTMLElement | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const area = inside && target?.closest<HTMLElement>(inside);
  const shown = useContent(content, area ? Math.min(maxWidth, area.clientWidth) : maxWidth);
  useEffect(() => () => clearTimeout(timer.current), []);
  const open = (element: HTMLElement) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => when(element) && setTarget(element), OPEN_AFTER);
  };
  const close = () => {
    clearTimeout(timer.current);
    setTarget(null);
  };
  const { onPointerEnter, onPointerLeave, onFocus, onBlur } = children.props;
  const handlers = {
    onPointerEnter(event: PointerEvent<HTMLElement>) {
      onPointerEnter?.(event);
      open(event.currentTarget);
    },
    onPointerLeave(event: PointerEvent) {
      onPointerLeave?.(event);
      close();
    },
    onFocus(event: FocusEvent<HTMLElement>) {
      onFocus?.(event);
      if (isMovedTo(event)) open(event.currentTarget);
    },
    onBlur(event: FocusEvent) {
      onBlur?.(event);
      close();
    },
  };
  const tip = target && (
    <PositionedTooltip
      withArrow
      visible
      onVisibleChange={(_, { documentKeyboardEvent }) => documentKeyboardEvent && close()}
      relationship="inaccessible"
      content={shown}
      positioning={{ ...positioningProps(positioning), target, ...(area && { overflowBoundary: area }) }}
    />
  );
  // A row holds nothing but cells.
  if (isCell(children)) return cloneElement(children, handlers, children.props.children, tip);
  return (
    <>
      {cloneElement(children, handlers)}
      {tip}
    </>
  );
}
