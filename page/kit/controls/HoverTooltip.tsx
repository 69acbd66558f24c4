import { makeStyles, type PositioningProps, type TooltipProps } from '@fluentui/react-components';
import type { ReactElement, ReactNode } from 'react';
import { PositionedTooltip } from './Tooltips';

const useStyles = makeStyles({
  content: { maxWidth: '320px', maxHeight: '60vh', overflow: 'hidden', fontSize: '12px', lineHeight: '16px' },
});

interface HoverTooltipProps {
  content: ReactNode;
  positioning?: TooltipProps['positioning'];
  visible: boolean;
  children?: ReactElement;
}

/** A tip that its owner shows and hides, as over the points of a chart. */
export function HoverTooltip({ content, positioning, visible, children }: HoverTooltipProps) {
  const styles = useStyles();
  return (
    <PositionedTooltip
      withArrow
      relationship="description"
      visible={visible}
      positioning={positioning}
      content={{ children: content, className: styles.content } as TooltipProps['content']}
    >
      {children}
    </PositionedTooltip>
  );
}

/** An anchor at any spot of the screen, read anew each time. */
export function virtualAnchor(rectangle: () => DOMRect): NonNullable<PositioningProps['target']> {
  return { getBoundingClientRect: rectangle };
}
