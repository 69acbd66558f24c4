/**
 * The desktop platform as the rest of the host sees it: one window, request channels between host and page,
 * dialogs, folders, an encrypted store. Nothing outside this folder knows the browser below it.
 *
 * The page's side: `host/bridge.ts` imports `hostChannels` from `./platform/inPage/hostChannels`, is bundled into one
 * classic script (format "iife") and given to `startPlatform` as text. It runs before any script of the page.
 */
export { type AppPaths, appPaths } from './appPaths';
export { isDiskSilent, isFolderInReach } from './folderView';
export { type SecureStore, secureStore } from './secureStore';
export { startPlatform } from './startPlatform';

export interface PlatformOptions {
  /** The application's name, for titles and for what the platform itself says. */
  name: string;
  /** The folder of the built page (with its index.html), or the address of a development server. */
  page: { folder: string } | { address: string };
  /** The bundled bridge script. */
  bridgeScript: string;
  /** Plain data that the bridge script finds as `hostChannels().settings`. */
  settings?: Record<string, unknown>;
  /** Key presses taken from the page before it sees them; the first rule that fits counts. */
  keyRules?: KeyRule[];
  /** Writes a line to the host's log; the console when absent. */
  log?: (line: string) => void;
}

/** A member that is absent fits both ways: `{key: 'r', modifier: true}` is Ctrl or Cmd with R, with or without Shift. */
export interface KeyRule {
  /** The key's name, lower-cased ("f5", "r", "+"). */
  key: string;
  /** Ctrl or Cmd is held. */
  modifier?: boolean;
  shift?: boolean;
  /** Pushed to the page in place of the press. */
  push?: { channel: string; payload?: unknown };
}

export interface Platform {
  /** "window": a window of its own. "browser": no display, the page is opened in a browser by its printed address. */
  readonly kind: 'window' | 'browser';
  /** The window now open. */
  readonly window: PlatformWindow | undefined;
  /** Opens the main window and loads the page; fails with a sentence for the user. There is one at a time. */
  openWindow(options?: WindowOptions): Promise<PlatformWindow>;

  /** Answers `invoke(channel, payload)` of the page; what the handler throws rejects the page's promise with its message. */
  onRequest<Payload = unknown>(channel: string, handler: (payload: Payload, page: PageLoad) => unknown): void;
  /** Takes `send(channel, payload)` of the page. */
  onMessage<Payload = unknown>(channel: string, handler: (payload: Payload, page: PageLoad) => void): void;
  /** Pushes to every loaded page, or to one. */
  push(channel: string, payload?: unknown, page?: PageLoad): void;

  /** The path of one chosen file that exists, or null when cancelled. `page`: where to ask; the page last used when absent. */
  showOpenDialog(options?: OpenDialogOptions, page?: PageLoad): Promise<string | null>;
  /** A path to write to, or null. Asks before an existing file is chosen; adds the filter's extension to a bare name. */
  showSaveDialog(options?: SaveDialogOptions, page?: PageLoad): Promise<string | null>;
  /** The path of an existing folder (a new one can be made in the dialog), or null. */
  showFolderDialog(options?: FolderDialogOptions, page?: PageLoad): Promise<string | null>;
  /** The position of the button pressed. Escape, a reload and a closed window count as `cancelButton`. */
  showMessageBox(options: MessageBoxOptions, page?: PageLoad): Promise<number>;

  /** Opens an http or https address in the user's own browser; anything else does nothing. */
  openExternal(address: string): Promise<void>;
  /** The look of what is not the page's own: dialogs, scroll bars, native fields and their menus. */
  setTheme(theme: 'light' | 'dark'): void;

  /** Asks the window to close (through its guard) and ends the platform once it has; at once when no window is open. */
  quit(): void;
  /** Ends the platform without asking the page. */
  end(): void;
  /** Settles when the last window has closed or its process has ended: the host then exits. */
  readonly ended: Promise<void>;
}

export interface WindowOptions {
  width?: number;
  height?: number;
  /** Opens as large as it was last left, in place of `width` and `height`. */
  remembersSize?: boolean;
  minWidth?: number;
  minHeight?: number;
  /** Shown where the page has not drawn yet, and the frame's colour where the system allows it. */
  background?: string;
  /** Not shown until `show()`; the page's timers and frames run on meanwhile. */
  hidden?: boolean;
  /** Opens the developer tools too. */
  devtools?: boolean;
}

/** The main window, or a child window that the page opened. */
export interface PlatformWindow {
  readonly id: number;
  readonly closed: boolean;
  readonly visible: boolean;
  readonly focused: boolean;
  /** Asked when the user or `close()` wants to close the window; it stays unless the answer is true. */
  onCloseRequested(mayClose: () => boolean | Promise<boolean>): void;
  /** Asked before the page leaves its address (a reload is no leaving); without a handler every such step is prevented. */
  onNavigate(mayNavigate: (address: string) => boolean): void;
  /** Asked when the page opens a window; without a handler all are denied. */
  onOpenWindow(decide: (request: OpenWindowRequest) => OpenWindowDecision): void;
  /** A child window was admitted and stands. */
  onChildWindow(handler: (child: PlatformWindow) => void): void;
  /** After every finished load of the page. `page.gone` tells when that load ends. */
  onLoad(handler: (page: PageLoad) => void): void;
  onFocus(handler: (focused: boolean) => void): void;
  /** The page's process ended by a fault; as a rule the page is loaded again. */
  onStopped(handler: () => void): void;
  onClosed(handler: () => void): void;
  /** Shows a hidden window, restores a minimised one and brings it to the front. */
  show(): Promise<void>;
  /** Draws the user's attention without taking the focus, until the window gets it. */
  flash(): void;
  reload(): Promise<void>;
  /** Closes through `onCloseRequested`. */
  close(): void;
}

export interface OpenWindowRequest {
  /** The frame name given to `window.open`. */
  name: string;
  address: string;
}

export type OpenWindowDecision =
  | { action: 'deny' }
  | {
      action: 'allow';
      width?: number;
      height?: number;
      minWidth?: number;
      minHeight?: number;
      title?: string;
    };

/** One load of the page in one window. A reload, also of the same window, is another. */
export interface PageLoad {
  readonly id: number;
  /** Aborted when the page has been reloaded, closed or lost: stop what runs for it. */
  readonly gone: AbortSignal;
}

/** Extensions without their dot; "*" stands for every file. */
export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenDialogOptions {
  title?: string;
  /** The folder or file to start at; the folder last used when absent. */
  defaultPath?: string;
  filters?: FileFilter[];
  /** The text of the confirming button. */
  buttonLabel?: string;
}

type SaveDialogOptions = OpenDialogOptions;
type FolderDialogOptions = Omit<OpenDialogOptions, 'filters'>;

export interface MessageBoxOptions {
  type?: 'info' | 'warning' | 'error' | 'question';
  title?: string;
  message: string;
  detail?: string;
  /** From left to right; ["OK"] when absent. */
  buttons?: string[];
  /** The button that Enter presses; the last when absent. */
  defaultButton?: number;
  /** What Escape and a lost page count as; the first when absent. */
  cancelButton?: number;
}

/** What the bridge script gets from `hostChannels()`. */
export interface HostChannels {
  /** Settles as the host's handler does. */
  invoke<Answer = unknown>(channel: string, payload?: unknown): Promise<Answer>;
  send(channel: string, payload?: unknown): void;
  /** Calls back for every push on the channel; the function returned ends that. */
  subscribe<Payload = unknown>(channel: string, callback: (payload: Payload) => void): () => void;
  /** The path of a file dropped on the window or chosen in a field, or null. */
  pathForFile(file: File): Promise<string | null>;
  /** Takes the guarded key presses in a window that the page opened, as in the page itself. */
  guardKeys(child: Window): void;
  /** Zooms the whole page. */
  setZoomFactor(factor: number): void;
  /** The host's operating system: "win32", "darwin" or "linux". */
  platform: string;
  settings: Record<string, unknown>;
}
