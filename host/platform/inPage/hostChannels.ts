import type { HostChannels, KeyRule } from '../index';
import { decodeMessage, encodeMessage, type Frame, partsJoined } from '../messageFormat';
import type { HostMessage, PageMessage } from '../pageChannels';
import { answerQuestions } from './answerQuestions';

/** What the host puts before the bridge script. */
export interface PageStart {
  kind: 'window' | 'browser';
  /** Opens the channel. It never leaves this script. A page in the user's own browser brings it in its address. */
  key?: string;
  platform: string;
  settings: Record<string, unknown>;
  keyRules: KeyRule[];
}

declare const platformStart: PageStart;

interface Call {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

const INTERRUPTED = 'The connection to the modeller was interrupted. Try again.';
const RETRY_AFTER = 1000;
const KEY_ITEM = 'platform-key';

/** The bridge script's way to the host. Call it once, at the top of the script. */
export function hostChannels(): HostChannels {
  const { kind, key = keyOfAddress(), platform, settings, keyRules } = platformStart;
  const calls = new Map<number, Call>();
  const subscribers = new Map<string, Set<(payload: unknown) => void>>();
  let count = 0;

  const connection = connect(key, take, () => {
    for (const { reject } of calls.values()) reject(new Error(INTERRUPTED));
    calls.clear();
  });

  function take(message: HostMessage) {
    if (message.kind === 'push') return deliver(message.channel, message.payload);
    const call = calls.get(message.id);
    calls.delete(message.id);
    if (message.kind === 'answer') call?.resolve(message.value);
    else call?.reject(new Error(message.message));
  }

  function deliver(channel: string, payload: unknown) {
    for (const callback of [...(subscribers.get(channel) ?? [])]) callback(payload);
  }

  const channels: HostChannels = {
    platform,
    settings,
    invoke: <Answer>(channel: string, payload?: unknown) =>
      new Promise<Answer>((resolve, reject) => {
        const id = ++count;
        calls.set(id, { resolve: resolve as Call['resolve'], reject });
        connection({ kind: 'invoke', id, channel, payload });
      }),
    send: (channel, payload) => connection({ kind: 'send', channel, payload }),
    subscribe(channel, callback) {
      // One callback may be given twice, and each registration ends on its own.
      const own = (payload: unknown) => callback(payload as Parameters<typeof callback>[0]);
      subscribers.set(channel, (subscribers.get(channel) ?? new Set()).add(own));
      return () => void subscribers.get(channel)?.delete(own);
    },
    pathForFile: (file) => (kind === 'window' ? pathForFile(file, channels) : Promise.resolve(null)),
    guardKeys: (child) => guardKeys(child, keyRules, deliver),
    setZoomFactor(factor) {
      if (!(factor > 0)) return;
      if (kind === 'window') channels.send('platform:zoom', factor);
      else zoomByStyle(factor);
    },
  };

  guardKeys(window, keyRules, deliver);
  answerQuestions(channels);
  tellWindowState(channels);
  if (kind === 'browser') followBrowser(channels);
  channels.subscribe<'light' | 'dark'>('platform:theme', (theme) => {
    document.documentElement.style.colorScheme = theme;
  });
  channels.subscribe<number>('platform:zoomByStyle', zoomByStyle);
  channels.subscribe('platform:flash', markTitle);
  return channels;
}

/** Kept for a reload and for further tabs: other than a cookie, this storage is not shown to servers on other ports. */
function keyOfAddress(): string {
  const given = location.hash.slice(1);
  if (given) {
    localStorage.setItem(KEY_ITEM, given);
    history.replaceState(null, '', location.pathname);
  }
  return localStorage.getItem(KEY_ITEM) ?? '';
}

/** Sends messages over one socket that is opened again when it breaks; `lost` ends what waits for an answer. */
function connect(key: string, take: (message: HostMessage) => void, lost: () => void) {
  const Socket = WebSocket;
  const hello = encodeMessage({ kind: 'hello', key } satisfies PageMessage);
  const address = `ws://${location.host}/platform/channel`;
  let socket: WebSocket;
  let waiting: Frame[] = [];

  function open() {
    socket = new Socket(address);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      for (const frame of [hello, ...waiting]) socket.send(frame);
      waiting = [];
    };
    const joined = partsJoined();
    socket.onmessage = ({ data }) => {
      const message = typeof data === 'string' ? joined(data) : decodeMessage(new Uint8Array(data));
      if (message !== undefined) take(message as HostMessage);
    };
    socket.onclose = () => {
      waiting = [];
      lost();
      setTimeout(open, RETRY_AFTER);
    };
  }
  open();

  return (message: PageMessage) => {
    const frame = encodeMessage(message);
    if (socket.readyState === Socket.OPEN) socket.send(frame);
    else waiting.push(frame);
  };
}

/** The host asks the browser for the path, and finds the file under a name that only it is told. */
async function pathForFile(file: File, { invoke }: HostChannels) {
  const name = `file-${crypto.randomUUID()}`;
  Object.defineProperty(window, name, { value: file, configurable: true });
  try {
    return await invoke<string | null>('platform:pathForFile', name);
  } catch {
    return null;
  } finally {
    delete (window as unknown as Record<string, unknown>)[name];
  }
}

function guardKeys(target: Window, rules: KeyRule[], deliver: (channel: string, payload: unknown) => void) {
  target.addEventListener(
    'keydown',
    (event) => {
      const modifier = event.ctrlKey || event.metaKey;
      const rule = rules.find(
        (each) =>
          each.key === event.key?.toLowerCase() &&
          (each.modifier ?? modifier) === modifier &&
          (each.shift ?? event.shiftKey) === event.shiftKey,
      );
      if (!rule) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (rule.push) deliver(rule.push.channel, rule.push.payload);
    },
    true,
  );
}

function tellWindowState({ send }: HostChannels) {
  window.addEventListener('load', () => {
    send('platform:loaded');
    if (document.hasFocus()) send('platform:focus', true);
  });
  window.addEventListener('focus', () => send('platform:focus', true));
  window.addEventListener('blur', () => send('platform:focus', false));
  // In a window of our own the host answers this question, and the browser asks nothing.
  window.addEventListener('beforeunload', (event) => event.preventDefault());
}

/** A mark before the title shows in the taskbar and the browser's tabs, until the window gets the focus. */
function markTitle() {
  const mark = '\u25CF ';
  if (document.hasFocus() || document.title.startsWith(mark)) return;
  document.title = mark + document.title;
  const unmark = () => {
    if (document.title.startsWith(mark)) document.title = document.title.slice(mark.length);
  };
  window.addEventListener('focus', unmark, { once: true });
}

/** What only the page can do when it runs in the user's own browser. */
function followBrowser({ subscribe }: HostChannels) {
  const open = window.open.bind(window);
  subscribe('platform:reload', () => location.reload());
  subscribe<string>('platform:openExternal', (address) => open(address, '_blank', 'noopener'));
  subscribe<string>('platform:ended', (text) => {
    window.addEventListener('beforeunload', (event) => event.stopImmediatePropagation(), true);
    const note = document.createElement('p');
    note.textContent = text;
    note.style.cssText = 'font: 15px/22px system-ui; margin: 40px';
    document.body.replaceChildren(note);
  });
}

/** The page still fills the window, since its root shrinks by as much as it is enlarged. */
function zoomByStyle(factor: number) {
  const { style } = document.documentElement;
  const plain = Math.abs(factor - 1) < 1e-6;
  style.setProperty('zoom', plain ? '' : String(factor));
  style.width = plain ? '' : `${100 / factor}vw`;
  style.height = plain ? '' : `${100 / factor}vh`;
}
