/*
 * Puts one waiting call of an AI app before the user and passes the choice to the question's
 * `answer`: 'once', 'model' or 'deny'. It keeps no state of its own, as the wording, the choices
 * on offer and the callback all come with the question.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { Answers } from '../../kit/blocks/Answers';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { keyNames } from '../../kit/text/keyNames';
import { StepList } from '../panel/StepList';
import type { OpenAgentQuestion } from './serveAgentCalls';

/**
 * A long list of steps scrolls within 40% of the window's height, so it does not push the other
 * text and the buttons away.
 */
const useStyles = makeStyles({
  text: { margin: 0 },
  steps: { maxHeight: '40vh', overflowY: 'auto' },
  small: { margin: 0, fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

/** Asks whether the call of an AI app may go ahead. */
export function AgentQuestionDialog({ question }: { question: OpenAgentQuestion }) {
  const styles = useStyles();
  // `purpose` reads on after "wants to" and `summary` after "It would", so both begin with a bare
  // verb and `summary` has no full stop: "clear the evidence" gives "It would clear the evidence."
  // The summary is used only when there are no steps.
  const { who, purpose, summary, steps, reason, canKeep, canUndo, answer } = question;
  return (
    <ModalFrame
      name="An AI app asks"
      title={`${who} wants to ${purpose}`}
      unasked
      width={520}
      actions={
        <Answers question={question}>
          <Button appearance="primary" onClick={() => answer('once')}>
            Allow
          </Button>
          {canKeep && <Button onClick={() => answer('model')}>Allow while this model is open</Button>}
          <Button onClick={() => answer('deny')}>Don’t allow</Button>
        </Answers>
      }
    >
      {steps?.length ? (
        <>
          <p className={styles.text}>It would:</p>
          <div className={styles.steps}>
            <StepList steps={steps} />
          </div>
        </>
      ) : (
        <p className={styles.text}>It would {summary}.</p>
      )}
      {reason && <p className={styles.text}>{reason}</p>}
      <p className={styles.small}>
        {canUndo && keyNames('One Undo (Ctrl+Z) takes the change back. ')}
        AI apps that may use Zorvik are listed in Application settings, under AI apps.
      </p>
    </ModalFrame>
  );
}
