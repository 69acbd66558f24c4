/*
 * Shows a pending permission question and passes the user's answer back to the turn that waits for
 * it. The question carries its own resolve function, made in sendMessage, which clears the pending
 * question and lets the turn go on. Clearing it also takes this card away.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { Answers } from '../../kit/blocks/Answers';
import type { AskAnswer, PendingAsk } from '../../model/views/assistantPanelStore';
import { PERMISSION_CLASSES } from '../turn/toolPermissions';
import { returnToMessage } from './messageFocus';
import { StepList } from './StepList';

const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    flexShrink: 0,
    padding: '12px',
    border: '1px solid var(--colorBrandStroke1)',
    borderRadius: '6px',
    overflowWrap: 'anywhere',
  },
  text: { margin: 0 },
  permission: {
    margin: 0,
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  buttons: { display: 'flex', flexWrap: 'wrap', gap: '6px' },
});

/** Asks whether a tool may go ahead. It takes no focus: what the user is typing must not answer it. */
export function QuestionCard({ question }: { question: PendingAsk }) {
  const styles = useStyles();
  // With steps the card lists them in place of the summary; an empty list counts as no steps. The
  // label of the permission class always shows, but its description only with canUndo. Without
  // canRemember there is no “Always allow”, and the first button reads just “Allow”.
  const { cls, summary, steps, reason, canRemember, canUndo, resolve } = question;
  const { label, description } = PERMISSION_CLASSES[cls];
  const answer = (given: AskAnswer) => {
    resolve(given);
    // The clicked button disappears together with the card, so the focus is handed on to the
    // message field.
    returnToMessage();
  };
  return (
    <div role="alertdialog" aria-label="The assistant asks to go ahead" className={styles.card}>
      {steps?.length ? (
        <>
          <p className={styles.text}>
            The assistant wants to <strong>change the model</strong>:
          </p>
          <StepList steps={steps} />
        </>
      ) : (
        <p className={styles.text}>The assistant wants to {summary}.</p>
      )}
      {reason && <p className={styles.text}>{reason}</p>}
      <p className={styles.permission}>
        {label}
        {canUndo && `: ${description}`}
      </p>
      <div className={styles.buttons}>
        <Answers question={question}>
          <Button size="small" appearance="primary" onClick={() => answer('once')}>
            {canRemember ? 'Allow once' : 'Allow'}
          </Button>
          {canRemember && (
            <Button size="small" onClick={() => answer('always')}>
              Always allow
            </Button>
          )}
          <Button size="small" onClick={() => answer('deny')}>
            Don’t allow
          </Button>
        </Answers>
      </div>
    </div>
  );
}
