import { makeStyles } from '@fluentui/react-components';

/** The two pages of the data validation window. */
export const useValidationStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', gap: '10px', fontSize: '12px', lineHeight: '16px' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  muted: { color: 'var(--colorNeutralForeground3)' },
  divided: { paddingTop: '10px', borderTop: '1px solid var(--colorNeutralStroke2)' },
  end: { marginLeft: 'auto', display: 'inline-flex', gap: '8px' },
  grow: { flex: 1, minWidth: '160px' },
  box: { maxHeight: '46vh' },
  table: { width: '100%', whiteSpace: 'nowrap' },
  head: { position: 'sticky', top: 0, zIndex: 1 },
  id: { fontFamily: 'var(--fontFamilyMonospace)', fontSize: '11px', color: 'var(--colorNeutralForeground3)' },
  mark: { display: 'inline-flex', alignItems: 'center', gap: '6px', verticalAlign: 'middle' },
  warning: { color: 'var(--colorStatusWarningForeground1)' },
  icon: { flexShrink: 0, fontSize: '14px', color: 'var(--colorStatusWarningForeground1)' },
});
