/** The looks of a handle that lies over a whole card, unseen: links can be drawn from anywhere on it. */
export const WHOLE_CARD_HANDLE = {
  inset: 0,
  width: '100%',
  height: '100%',
  transform: 'none',
  background: 'none',
  border: 'none',
} as const;
