/*
 * Lists the AI apps found on this computer and lets the user connect or disconnect each one. The
 * list is read through the bridge on mounting and kept in an optimistic queue, so a flipped switch
 * moves at once while the host is told of one change after another. Notes on how a change ended
 * are kept apart from the list, by app id, so a new list from the host does not wipe them. Until a
 * list has arrived, a spinner or the read error with a retry stands in its place.
 */
import { Button, makeStyles, Spinner, Switch } from '@fluentui/react-components';
import { useCallback, useEffect, useState } from 'react';
import type { AgentClient, AgentClientList, AiAppsBridge } from '../../../common/bridge/agentTypes';
import { AiAppsManualSetUp } from './AiAppsManualSetUp';
import { useOptimisticQueue } from './aiAppsQueue';
import { useAiAppsStyles } from './useAiAppsStyles';

/**
 * Each row spans the whole list and takes over its columns through subgrid, so switches, names and
 * notes line up from row to row. The columns are given by number because a `manual` app has no
 * switch, and its name must still stand in the second column.
 */
const useStyles = makeStyles({
  list: {
    display: 'grid',
    gridTemplateColumns: '32px max-content 1fr',
    columnGap: '6px',
    rowGap: '6px',
    margin: '8px 0 0',
    padding: 0,
    listStyle: 'none',
    fontSize: '12px',
    lineHeight: '16px',
  },
  row: { display: 'grid', gridColumn: '1 / -1', gridTemplateColumns: 'subgrid', alignItems: 'center' },
  switch: { gridColumn: 1, '& .fui-Switch__indicator': { margin: 0 } },
  name: { gridColumn: 2, paddingRight: '18px' },
  notes: {
    gridColumn: 3,
    minWidth: 0,
    overflowWrap: 'anywhere',
    userSelect: 'text',
    color: 'var(--colorNeutralForeground3)',
  },
  failed: { color: 'var(--colorStatusDangerForeground1)' },
});

interface Note {
  text: string;
  failed?: boolean;
}

/** The AI apps that are installed here, each with a switch that puts the modeller into its list of servers. */
export function AiAppsOnComputer({ bridge }: { bridge: AiAppsBridge }) {
  const texts = useAiAppsStyles();
  const { shown, setHostValue, change } = useOptimisticQueue<AgentClientList>();
  const [failure, setFailure] = useState('');
  const [notes, setNotes] = useState<Record<string, Note | undefined>>({});
  // Stays the same function as long as the bridge does, since the queue hands out one setHostValue
  // for the component's life; otherwise the effect below would read again after each render. A
  // rejected read leaves the list alone, and its message shows only while there is no list.
  const read = useCallback(
    () =>
      bridge.clients().then(
        (list) => {
          setFailure('');
          setHostValue(list);
        },
        (error: Error) => setFailure(error.message),
      ),
    [bridge, setHostValue],
  );
  useEffect(() => void read(), [read]);

  const connect = ({ id, name }: AgentClient, on: boolean) => {
    // Builds on the latest notes instead of those of this render: changes of several apps can be
    // under way together, and one would otherwise undo the note of another.
    const note = (given?: Note) => setNotes((others) => ({ ...others, [id]: given }));
    const apply = (list: AgentClientList) => withState(list, id, on ? 'connected' : 'absent');
    note();
    change({
      apply,
      async send() {
        const { error } = await bridge.connect(id, on);
        // The host reports a refusal inside its answer, but the queue knows a failure only by a
        // rejected promise; the throw is what leads to onFailure.
        if (error) throw new Error(error);
        note({
          text: `Restart ${name} for it to ${on ? 'see' : 'stop using'} Zorvik${on ? '’s tools' : ''}.`,
        });
        // The app is connected, whether the list can be read now or not.
        return bridge.clients().catch(() => apply(shown!));
      },
      onFailure: (message) =>
        note({
          text: `${name} could not be ${on ? 'connected to' : 'disconnected from'} Zorvik: ${message}`,
          failed: true,
        }),
    });
  };
  return (
    <div>
      <h4 className={texts.heading}>AI apps on this computer</h4>
      <p className={texts.text}>
        An AI app can use Zorvik once it is connected: Zorvik is then in its list of MCP servers. Turn an app
        on here to connect it, or off to disconnect it.
      </p>
      {shown ? (
        <FoundApps list={shown} notes={notes} connect={connect} />
      ) : failure ? (
        <p className={texts.text}>
          The AI apps on this computer could not be read: {failure}{' '}
          <Button size="small" onClick={read}>
            Try again
          </Button>
        </p>
      ) : (
        <Spinner size="extra-tiny" className={texts.waiting} label="Looking for AI apps" />
      )}
      {shown?.entry && <AiAppsManualSetUp entry={shown.entry} />}
    </div>
  );
}

/**
 * Copies instead of editing in place, because the queue may still hold the given list as the
 * host's value to fall back on. An unknown id changes nothing.
 */
function withState(list: AgentClientList, id: string, state: AgentClient['state']): AgentClientList {
  return { ...list, clients: list.clients.map((each) => (each.id === id ? { ...each, state } : each)) };
}

interface FoundAppsProps {
  list: AgentClientList;
  notes: Record<string, Note | undefined>;
  connect(app: AgentClient, on: boolean): void;
}

function FoundApps({ list: { installed, clients }, notes, connect }: FoundAppsProps) {
  const styles = useStyles();
  const texts = useAiAppsStyles();
  const found = clients.filter((each) => each.found);
  // Checked before the found apps: without the server none of them could be connected, however
  // many there are.
  if (!installed)
    return (
      <p className={texts.text}>
        Zorvik’s MCP server is not installed on this computer, so no AI app can connect to it yet.
      </p>
    );
  if (!found.length)
    return <p className={texts.text}>No AI app that Zorvik knows was found on this computer.</p>;
  return (
    <ul className={styles.list}>
      {found.map((app) => (
        <FoundApp key={app.id} app={app} note={notes[app.id]} connect={(on) => connect(app, on)} />
      ))}
    </ul>
  );
}

interface FoundAppProps {
  app: AgentClient;
  note?: Note;
  connect(on: boolean): void;
}

/**
 * The switch is on for `other` too, since the app then uses Zorvik through another copy. Turning
 * it off disconnects the app, while the button passes true and so turns `other` into `connected`.
 */
function FoundApp({ app: { name, state, command, manual }, note, connect }: FoundAppProps) {
  const styles = useStyles();
  return (
    <li className={styles.row}>
      {state !== 'manual' && (
        <Switch
          size="small"
          className={styles.switch}
          aria-label={`Zorvik in ${name}`}
          checked={state === 'connected' || state === 'other'}
          onChange={(_, { checked }) => connect(checked)}
        />
      )}
      <span className={styles.name}>{name}</span>
      <div className={styles.notes}>
        {state === 'other' && (
          <div>
            Uses another copy of Zorvik’s MCP server{command && `: ${command}`}.{' '}
            <Button size="small" onClick={() => connect(true)}>
              Use this copy
            </Button>
          </div>
        )}
        {state === 'manual' && <div>{manual || 'Connect it in its own MCP settings, as below.'}</div>}
        {note && <div className={note.failed ? styles.failed : undefined}>{note.text}</div>}
      </div>
    </li>
  );
}
