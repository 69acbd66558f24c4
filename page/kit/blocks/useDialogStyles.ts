import { makeStyles } from '@fluentui/react-components';

/** How every dialog that stops the user looks: a title, what it says, its buttons at the right. */
export const useDialogStyles = makeStyles({
  surface: { maxWidth: '460px', padding: '16px', borderRadius: '8px', boxShadow: 'var(--shadow28)' },
  body: { rowGap: '6px' },
  title: { fontSize: '15px', lineHeight: '20px', fontWeight: 600 },
  content: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    fontSize: '13px',
    lineHeight: '18px',
    color: 'var(--colorNeutralForeground2)',
    overflowWrap: 'anywhere',
  },
  actions: {
    // Under the content, also where there is no title.
    gridArea: '3 / 1 / auto / -1',
    display: 'flex',
    justifyContent: 'flex-end',
    gap: '8px',
    paddingTop: '8px',
  },
});
