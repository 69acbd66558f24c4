import { makeStyles } from '@fluentui/react-components';

/** The texts of the section on AI apps. */
export const useAiAppsStyles = makeStyles({
  heading: { margin: '0 0 4px', fontSize: '13px', lineHeight: '18px', fontWeight: 600 },
  text: {
    margin: '2px 0 0',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground3)',
    overflowWrap: 'anywhere',
  },
  waiting: {
    justifyContent: 'flex-start',
    marginTop: '6px',
    '& .fui-Label': { fontSize: '12px', lineHeight: '16px' },
  },
});
