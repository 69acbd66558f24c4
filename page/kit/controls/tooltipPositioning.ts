import type { PositioningProps, PositioningShorthand } from '@fluentui/react-components';

/** The height of the title row, over which the system draws its window buttons. */
const TITLE_ROW = 34;

let boundary: HTMLElement | undefined;

/** The same positioning, kept clear of the title row in the desktop application. */
export function desktopPositioning(positioning?: PositioningShorthand): PositioningShorthand | undefined {
  if (typeof window === 'undefined' || window.desktop?.isDesktop !== true) return positioning;
  if (positioning && typeof positioning === 'object' && 'current' in positioning) return positioning;
  const clear: PositioningProps = { overflowBoundaryPadding: { top: TITLE_ROW } };
  const flipBoundary = tooltipFlipBoundary();
  if (flipBoundary) clear.flipBoundary = flipBoundary;
  return { ...positioningProps(positioning), ...clear };
}

/** "above-start" in its two parts. */
export function positioningProps(positioning?: PositioningShorthand): PositioningProps {
  if (typeof positioning !== 'string') return { ...(positioning as PositioningProps) };
  const [position, align] = positioning.split('-') as [
    PositioningProps['position'],
    PositioningProps['align'],
  ];
  return { position, align };
}

/** An unseen element below the title row. Tips that would leave it turn to the other side. */
function tooltipFlipBoundary(): HTMLElement | undefined {
  if (typeof document === 'undefined') return undefined;
  if (!boundary?.isConnected) {
    boundary = document.createElement('div');
    boundary.setAttribute('data-tip-flip-boundary', '');
    boundary.setAttribute('aria-hidden', 'true');
    boundary.style.cssText = `position:fixed;inset:${TITLE_ROW}px 0 0 0;visibility:hidden;pointer-events:none`;
    document.body.append(boundary);
  }
  return boundary;
}

const CUT = ['hidden', 'clip', 'auto', 'scroll'];

/** Whether the element, or one inside it, shows less than its whole text. */
export function isTextTruncated(element: Element | null | undefined): boolean {
  if (!element) return false;
  return [element, ...element.querySelectorAll('*')].some((each) => {
    const styles = getComputedStyle(each);
    if (!CUT.includes(styles.overflowX)) return false;
    if (each.scrollWidth > each.clientWidth) return true;
    // Whole lines are missing, not just the ends of letters.
    if (each.scrollHeight > 1.5 * each.clientHeight) return true;
    // The scroll width is in whole pixels; a text can be cut by less.
    const range = document.createRange();
    range.selectNodeContents(each);
    const edges = [
      styles.paddingLeft,
      styles.paddingRight,
      styles.borderLeftWidth,
      styles.borderRightWidth,
    ].reduce((sum, edge) => sum + (Number.parseFloat(edge) || 0), 0);
    return range.getBoundingClientRect().width > each.getBoundingClientRect().width - edges + 0.01;
  });
}
