import { type ReactElement, useEffect, useState } from 'react';
import { noNumberText } from '../text/typedNumber';
import { PositionedTooltip } from './Tooltips';

const SHOWN_FOR = 6000;

/** The text that a field could not read as a number, for as long as that is told. */
export function useRefusedNumber(): readonly [
  text: string | undefined,
  refuse: (text: string | undefined) => void,
] {
  const [text, refuse] = useState<string>();
  useEffect(() => {
    if (text === undefined) return;
    const timer = setTimeout(() => refuse(undefined), SHOWN_FOR);
    return () => clearTimeout(timer);
  }, [text]);
  return [text, refuse];
}

interface RefusedNumberProps {
  text: string | undefined;
  /** The field. */
  children: ReactElement;
}

/** Says below a field that what was typed there is no number. */
export function RefusedNumber({ text, children }: RefusedNumberProps) {
  const isRefused = text !== undefined;
  const { title, body } = noNumberText(text ?? '');
  return (
    // Around the field at all times: one that came and went would take the focus from it.
    <PositionedTooltip
      visible={isRefused}
      withArrow
      relationship={isRefused ? 'description' : 'inaccessible'}
      positioning="below"
      content={{ role: 'alert', children: `${title}. ${body}`, style: { maxWidth: 260 } }}
    >
      {children}
    </PositionedTooltip>
  );
}
