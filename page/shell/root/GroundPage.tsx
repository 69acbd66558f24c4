/*
 * Edits a model file as plain text through the desktop bridge, with no part of the modeller's own
 * kit. TextOfModel holds the text and a flag for unsaved changes. Whatever would lose the text,
 * opening another file or closing the window, passes through unlessUnsaved, which either runs at
 * once or puts up a Question first. The small hooks bring in the engine's status, the version and
 * the wish to close.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import type { DesktopBridge, EngineStatus } from '../../../common/bridge/bridgeTypes';

const STATUS_TEXTS: Record<EngineStatus, string> = {
  starting: 'The engine is starting',
  ready: 'The engine is ready',
  restarting: 'The engine is restarting',
  down: 'The engine is not running',
};

const page: CSSProperties = {
  position: 'fixed',
  inset: 0,
  background: '#fff',
  display: 'grid',
  gridTemplateRows: '34px auto 1fr',
  font: '14px system-ui',
};
const titleRow: CSSProperties = {
  background: '#3A60C4',
  color: '#fff',
  lineHeight: '34px',
  padding: '0 12px',
};
const toolRow: CSSProperties = { display: 'flex', gap: 8, alignItems: 'center', padding: 12 };
const editor: CSSProperties = { margin: '0 12px 12px', padding: 8, font: '13px monospace', resize: 'none' };

/** A question about unsaved changes, and what follows when the user agrees. */
interface Asked {
  text: string;
  action: string;
  run(): void;
}

/** Opens a model file as text, edits it and saves it. */
export function GroundPage() {
  const { desktop } = window;
  return desktop ? <TextOfModel desktop={desktop} /> : <p>Start the modeller to open this page.</p>;
}

function TextOfModel({ desktop }: { desktop: DesktopBridge }) {
  const [name, setName] = useState('model.cmpx');
  const [text, setText] = useState('');
  const [unsaved, setUnsaved] = useState(false);
  const [notice, setNotice] = useState('');
  const engine = useEngineText(desktop);
  const version = useVersion(desktop);
  const [asked, setAsked] = useState<Asked | null>(null);
  // Runs the step directly when nothing is unsaved; otherwise it is stored with its wording until
  // the question is answered.
  const unlessUnsaved = (text: string, action: string, run: () => void) =>
    unsaved ? setAsked({ text, action, run }) : run();
  useCloseGuard(desktop, (close) => unlessUnsaved('Close without saving?', 'Close without saving', close));

  const open = async () => {
    const file = await desktop.openModel();
    if (!file) return;
    // A file without text contents changes nothing but the notice, so the text being edited and
    // its name stay.
    if (file.contents === undefined) return setNotice(`${file.name} is not a text file of the modeller.`);
    setName(file.name);
    setText(file.contents);
    setUnsaved(false);
    setNotice(`Opened ${file.path}`);
  };
  const saveAs = async () => {
    const path = await desktop.saveModel(text, name);
    // Without a path nothing counts as saved, and the mark for unsaved changes stays.
    if (!path) return;
    setUnsaved(false);
    setNotice(`Saved ${path}`);
  };
  // Turns a rejected open or save into a notice.
  const tell = (error: Error) => setNotice(error.message);
  const openAfterAsking = () =>
    unlessUnsaved('Open another file without saving?', 'Open without saving', () => open().catch(tell));

  return (
    <main style={page}>
      <header style={titleRow}>
        {unsaved && '• '}
        {name}
      </header>
      <div style={toolRow}>
        <button type="button" onClick={openAfterAsking}>
          Open
        </button>
        <button type="button" onClick={() => saveAs().catch(tell)}>
          Save as
        </button>
        <output>{notice}</output>
        <span style={{ marginLeft: 'auto' }}>
          {engine} · version {version}
        </span>
      </div>
      <textarea
        aria-label="Text of the model"
        style={editor}
        value={text}
        onChange={(event) => {
          setText(event.target.value);
          setUnsaved(true);
        }}
      />
      {asked && (
        <Question
          {...asked}
          answer={(yes) => {
            // The question is taken down before the step runs. The step is still at hand, because
            // asked here is the value of this rendering.
            setAsked(null);
            if (yes) asked.run();
          }}
        />
      )}
    </main>
  );
}

function useEngineText(desktop: DesktopBridge) {
  const [text, setText] = useState(STATUS_TEXTS.starting);
  useEffect(() => {
    // The reason is fetched only when the engine is down, and its message is preferred to the
    // general text.
    const show = async (status: EngineStatus) => {
      const failure = status === 'down' ? await desktop.getEngineFailure() : null;
      setText(failure?.message ?? STATUS_TEXTS[status]);
    };
    // Asks for the present status as well as listening, since the listener alone would show
    // nothing new until the next change.
    desktop.getEngineStatus().then(show);
    return desktop.onEngineStatus(show);
  }, [desktop]);
  return text;
}

function useVersion(desktop: DesktopBridge) {
  const [version, setVersion] = useState('');
  // void keeps the promise from being returned, as React takes what an effect returns for its
  // cleanup.
  useEffect(() => void desktop.getVersion().then(setVersion), [desktop]);
  return version;
}

/** Answers the window's wish to close, which waits as long as it takes. */
function useCloseGuard(desktop: DesktopBridge, mayClose: (close: () => void) => void) {
  const latest = useRef(mayClose);
  // The listener is registered once per bridge but must see the current flag. Holding on to the
  // first callback would mean unsaved is still false there, and the window would close without a
  // question.
  latest.current = mayClose;
  useEffect(() => desktop.onRequestClose(() => latest.current(desktop.confirmClose)), [desktop]);
}

function Question({ text, action, answer }: Asked & { answer(yes: boolean): void }) {
  const box = useRef<HTMLDialogElement>(null);
  // showModal blocks the page behind the dialog. Escape closes it natively, and onClose then
  // answers no, just like Cancel.
  useEffect(() => box.current?.showModal(), []);
  return (
    <dialog ref={box} onClose={() => answer(false)}>
      <p>This text has unsaved changes.</p>
      <p>{text}</p>
      <button type="button" onClick={() => answer(true)}>
        {action}
      </button>{' '}
      <button type="button" onClick={() => answer(false)}>
        Cancel
      </button>
    </dialog>
  );
}
