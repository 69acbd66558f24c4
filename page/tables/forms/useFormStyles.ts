import { makeStyles } from '@fluentui/react-components';

/** What the forms of a probability table have in common. */
export const useFormStyles = makeStyles({
  form: { display: 'flex', flexDirection: 'column', alignItems: 'stretch', gap: '8px', minWidth: 0 },
  /** Text and controls that read as a sentence. */
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px', minWidth: 0 },
  end: { display: 'flex', alignItems: 'center', gap: '2px', marginLeft: 'auto' },
  /** A button by itself is only as wide as its words. */
  start: { alignSelf: 'flex-start' },
  head: { display: 'flex', alignItems: 'center', gap: '6px', minHeight: '24px' },
  title: { flex: 1, minWidth: 0, fontWeight: 600 },
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    minWidth: 0,
    padding: '4px 8px 8px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  /** Choices that keep their words together where the place is narrow. */
  choices: { flexWrap: 'wrap', '& .fui-Radio__label': { whiteSpace: 'nowrap' } },
  word: { flexShrink: 0, color: 'var(--colorNeutralForeground2)' },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  problem: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorStatusDangerForeground1)' },
  field: { minWidth: 0, '& input': { minWidth: 0 } },
  invalid: {
    ...outline('var(--colorStatusDangerBorder2)'),
    ':hover': outline('var(--colorStatusDangerBorder2)'),
    ':focus-within': outline('var(--colorStatusDangerBorder2)'),
  },
});

function outline(color: string) {
  return { borderTopColor: color, borderRightColor: color, borderBottomColor: color, borderLeftColor: color };
}
