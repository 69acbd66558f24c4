/*
 * Draws one entry of the conversation according to its kind. The user's words stay plain text, the
 * answer goes through the Markdown view, and a tool call becomes a small line with a mark. The
 * remaining kinds are notices and errors, shown as a banner, or as a quieter box once the change
 * they report was undone.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ArrowUndoRegular, CheckmarkRegular, DismissRegular } from '@fluentui/react-icons';
import { Banner } from '../../kit/blocks/Banner';
import { MarkdownView } from '../../kit/text/MarkdownView';
import type { AssistantEntry } from '../../model/views/assistantPanelStore';

const useStyles = makeStyles({
  user: {
    alignSelf: 'flex-end',
    maxWidth: '86%',
    boxSizing: 'border-box',
    padding: '7px 12px',
    borderRadius: '6px',
    background: 'var(--colorBrandBackground2)',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
  },
  // The last paragraph has no neighbour to keep away from.
  answer: { '& > div > :last-child': { marginBottom: '0 !important' } },
  tool: {
    display: 'flex',
    gap: '8px',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
    overflowWrap: 'anywhere',
  },
  mark: { flexShrink: 0, fontSize: '14px', color: 'var(--colorStatusSuccessForeground1)' },
  undone: {
    display: 'flex',
    gap: '8px',
    padding: '8px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground2)',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground3)',
    overflowWrap: 'anywhere',
    '& svg': { flexShrink: 0, fontSize: '14px' },
    '& strong': {
      flexShrink: 0,
      marginLeft: 'auto',
      fontWeight: 600,
      color: 'var(--colorNeutralForeground1)',
    },
  },
  failed: { color: 'var(--colorStatusDangerForeground1)' },
});

export function ConversationEntry({ entry: { kind, text, ok, undone } }: { entry: AssistantEntry }) {
  const styles = useStyles();
  switch (kind) {
    // The text is not read as Markdown; the pre-wrap style keeps the line breaks the user typed.
    case 'user':
      return <div className={styles.user}>{text}</div>;
    case 'assistant':
      return (
        <div className={styles.answer}>
          <MarkdownView text={text} variant="note" size={13} noPictures />
        </div>
      );
    case 'tool': {
      // A missing ok counts as failed. The failed class is merged last so that its colour wins
      // over the success colour of the mark.
      const Mark = ok ? CheckmarkRegular : DismissRegular;
      return (
        <div className={styles.tool}>
          <Mark
            aria-label={ok ? 'Done' : 'Failed'}
            className={mergeClasses(styles.mark, !ok && styles.failed)}
          />
          <span>{text}</span>
        </div>
      );
    }
    // Here kind doubles as the intent of the banner, so a new kind of entry needs either its own
    // case above or a name that Banner accepts as an intent. followUndo sets and clears undone, so
    // the same notice changes between the two forms as the user undoes and redoes.
    default:
      if (undone)
        return (
          <div className={styles.undone}>
            <ArrowUndoRegular />
            <span>{text}</span>
            <strong>Undone</strong>
          </div>
        );
      return <Banner intent={kind}>{text}</Banner>;
  }
}
