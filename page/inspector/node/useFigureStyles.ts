import { makeStyles } from '@fluentui/react-components';

/** The cards that list a node's figures. */
export const useFigureStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '8px', fontSize: '12px', lineHeight: '16px' },
  head: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  end: { marginLeft: 'auto', display: 'inline-flex', alignItems: 'center', gap: '6px' },
  foot: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: '6px',
  },
  cut: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});
