/** The colours that groups take in turn. */
export const GROUP_PALETTE = [
  '#2e54c8',
  '#0f766e',
  '#b7791f',
  '#6b46c1',
  '#b91c5c',
  '#0e7490',
  '#4d7c0f',
  '#9a3412',
];
