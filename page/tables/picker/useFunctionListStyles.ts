import { makeStyles } from '@fluentui/react-components';

/** The look of the lists that offer functions. */
export const useFunctionListStyles = makeStyles({
  surface: { padding: '8px', borderRadius: '6px', boxSizing: 'border-box' },
  search: { width: '100%', marginBottom: '6px' },
  list: { overflowY: 'auto', overscrollBehavior: 'contain' },
  heading: {
    margin: 0,
    padding: '8px 8px 2px',
    fontSize: '10.5px',
    lineHeight: '14px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
    color: 'var(--colorNeutralForeground3)',
  },
  row: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'stretch',
    gap: '1px',
    width: '100%',
    boxSizing: 'border-box',
    padding: '4px 8px',
    border: '1px solid transparent',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground1)',
    fontFamily: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    textAlign: 'left',
    cursor: 'pointer',
    // Formulas out of sight are not laid out.
    contentVisibility: 'auto',
    containIntrinsicSize: 'auto 50px',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  mono: { fontFamily: 'var(--fontFamilyMonospace)' },
  help: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  nothing: { padding: '8px', fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
});
