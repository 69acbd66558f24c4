import { makeStyles } from '@fluentui/react-components';

/** The card of an inspector's section: a head in capitals over its content. */
export const useSectionStyles = makeStyles({
  card: {
    background: 'var(--colorNeutralBackground1)',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '4px',
    minHeight: '32px',
    boxSizing: 'border-box',
    padding: '0 4px 0 2px',
    color: 'var(--colorNeutralForeground2)',
  },
  icon: { display: 'inline-flex', flexShrink: 0, fontSize: '16px' },
  title: {
    flex: 1,
    minWidth: 0,
    marginLeft: '2px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontSize: '11px',
    lineHeight: '16px',
    fontWeight: 600,
    letterSpacing: '0.06em',
    textTransform: 'uppercase',
  },
  open: { color: 'var(--colorNeutralForeground1)' },
  body: { padding: '10px' },
  divided: { borderTop: '1px solid var(--colorNeutralStroke2)' },
  elsewhere: {
    padding: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    fontSize: '12px',
    lineHeight: '17px',
    fontStyle: 'italic',
    color: 'var(--colorNeutralForeground3)',
  },
});
