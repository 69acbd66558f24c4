import type { GriffelStyle } from '@fluentui/react-components';

/** The look of a button that reads as a part of its text. */
export const textButton = {
  padding: 0,
  border: 'none',
  background: 'none',
  color: 'var(--colorBrandForeground1)',
  font: 'inherit',
  cursor: 'pointer',
  ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
} satisfies GriffelStyle;
