/*
 * Shows the consent settings for AI apps: one switch for all of them, the apps that have asked,
 * and below these the apps installed on the computer. The consent state comes from the host, is
 * read again whenever the host reports a change, and passes through an optimistic queue. A change
 * made in any row goes through the one `send` of the list, which applies it to the shown state,
 * tells the host and words the failure.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { useCallback, useEffect, useState } from 'react';
import { applyAiAppsChange } from '../../../common/bridge/agentConsent';
import type { AgentConsentChange, AgentConsentState, AiAppsBridge } from '../../../common/bridge/agentTypes';
import { Banner } from '../../kit/blocks/Banner';
import { AiAppRecord } from './AiAppRecord';
import { AiAppsOnComputer } from './AiAppsOnComputer';
import { ConsentToggleRow } from './AiAppsToggleRow';
import { useOptimisticQueue } from './aiAppsQueue';
import { consentChangeFailureText } from './aiAppsTexts';
import { useAiAppsStyles } from './useAiAppsStyles';

const useStyles = makeStyles({
  records: { margin: 0, padding: 0, listStyle: 'none' },
});

/** Which AI apps may use the modeller, and which have it in their list. */
export function AiAppsSettingsSection() {
  // Outside the desktop app there is no bridge and the section is empty. The hooks live in the
  // components below, so this early return does not alter their order.
  const bridge = window.desktop?.aiApps;
  if (!bridge) return null;
  return (
    <>
      <ConsentList bridge={bridge} />
      <AiAppsOnComputer bridge={bridge} />
    </>
  );
}

function ConsentList({ bridge }: { bridge: AiAppsBridge }) {
  const texts = useAiAppsStyles();
  const { shown, setHostValue, change } = useOptimisticQueue<AgentConsentState>();
  // Reading and changing fail independently, so each has its own message: a successful read clears
  // only the first, and a new change clears only the second.
  const [readFailure, setReadFailure] = useState('');
  const [changeFailure, setChangeFailure] = useState('');
  const read = useCallback(
    () =>
      bridge.get().then(
        (state) => {
          setReadFailure('');
          setHostValue(state);
        },
        (error: Error) => setReadFailure(error.message),
      ),
    [bridge, setHostValue],
  );
  useEffect(() => {
    void read();
    // What onChanged returns becomes the effect's cleanup, so listening ends when the component
    // goes or the bridge is replaced.
    return bridge.onChanged(read);
  }, [bridge, read]);

  const failureText = readFailure && `The list of AI apps could not be read: ${readFailure}`;
  if (!shown)
    return failureText ? (
      <p className={texts.text}>
        {failureText}{' '}
        <Button size="small" onClick={read}>
          Try again
        </Button>
      </p>
    ) : (
      <Spinner size="extra-tiny" className={texts.waiting} label="Reading the list of AI apps" />
    );
  // The same change is used twice: applied here to what is shown, and sent to the host, whose
  // answer replaces the guess once no change is waiting. The heading is worded from the list as it
  // stood at the click, so an app that is being forgotten can still be named.
  const send = (wanted: AgentConsentChange) => {
    setChangeFailure('');
    const heading = consentChangeFailureText(shown, wanted);
    change({
      apply: (state) => applyAiAppsChange(state, wanted),
      send: () => bridge.change(wanted),
      onFailure: (message) => setChangeFailure(`${heading}: ${message}`),
    });
  };
  // A failed change comes first, as it answers what the user just did. A failed read shows here
  // only when an older state is still on display.
  const failure = changeFailure || failureText;
  return (
    <>
      <ConsentToggleRow
        strong
        label="Let AI apps use Zorvik"
        checked={shown.enabled}
        onChange={(enabled) => send({ op: 'enable', enabled })}
      >
        <p className={texts.text}>
          AI apps on this computer, such as Claude or Cursor, can open the models they name, change and
          calculate them through Zorvik’s MCP server. You’re asked about each app the first time it connects.
          When this is off, every app is refused.
        </p>
      </ConsentToggleRow>
      {failure && <Banner intent="error">{failure}</Banner>}
      <AppsThatAsked state={shown} send={send} />
    </>
  );
}

interface AppsThatAskedProps {
  state: AgentConsentState;
  send(change: AgentConsentChange): void;
}

function AppsThatAsked({ state: { enabled, agents }, send }: AppsThatAskedProps) {
  const styles = useStyles();
  const texts = useAiAppsStyles();
  return (
    <div>
      <h4 className={texts.heading}>Apps that asked</h4>
      <p className={texts.text}>
        Turn an app off to refuse it. An app sees the figures its calculations produce only if it can read
        results: they then go to the app and to the AI service it uses.
      </p>
      {agents.length ? (
        <ul className={styles.records}>
          {agents.map((agent, i) => (
            <AiAppRecord key={i} agent={agent} enabled={enabled} send={send} />
          ))}
        </ul>
      ) : (
        <p className={texts.text}>No AI app has asked to use Zorvik yet.</p>
      )}
    </div>
  );
}
