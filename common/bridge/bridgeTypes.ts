/** Everything that crosses between the desktop host and the page: plain data, and the `desktop` object. */
import type { DataFileFormat } from '../files/dataFileFormats';
import type { AgentBridge, AiAppsBridge } from './agentTypes';
import type { AssistantBridge } from './assistantTypes';
import type { RepeatedList } from './repeatedLists';

export type EngineStatus = 'starting' | 'ready' | 'restarting' | 'down';

/** A part of a value for the store. */
export interface StorePart {
  key: string;
  /** The same for all parts of one value, and for no others. */
  upload: string;
  /** The number of parts before this one. */
  position: number;
  /** In UTF-8. */
  text: Uint8Array;
  isLast: boolean;
}

/** Why the engine service could not be started; `message` is the engine service's own reason. */
export interface EngineFailure {
  kind: 'other';
  message: string | null;
}

/** The engine routes that answer with a file instead of only JSON. */
export const ENGINE_FILE_ROUTES: readonly string[] = [
  'tools/particles/generate',
  'tools/particles/export',
  'tools/particles/save',
];

/** What the page sends on `engine:request`. */
export interface EngineBridgeRequest {
  id: number;
  /** A path below `public/v1/`, without that prefix. */
  route: string;
  params: Record<string, unknown>;
  /** What stands in place of the params' long lists. */
  lists?: RepeatedList[];
}

export interface EngineBridgeError {
  /** The engine service's error code; null when the failure carries none. */
  code: number | null;
  message: string;
  cancelled: boolean;
  /** True when the engine service serves no such route. */
  missing: boolean;
}

export type EngineBridgeResult =
  | { answer: unknown; bytes?: Uint8Array; error?: undefined }
  | { error: EngineBridgeError; answer?: undefined; bytes?: undefined };

/** One progress value of the request `id`, pushed to the page that sent it. */
export interface EngineProgress {
  id: number;
  value: unknown;
}

/** Sends one request to an engine route. The promise never rejects for a failure of the engine. */
type EngineRouteCall = (
  route: string,
  params?: Record<string, unknown>,
  onProgress?: (value: unknown) => void,
) => { id: number; promise: Promise<EngineBridgeResult> };

export interface EngineBridge {
  request: EngineRouteCall;
  cancel(id: number): void;
}

export interface EngineMemoryInfo {
  totalGiB: number;
  autoGiB: number;
  maxGiB: number;
  /** The size that the user chose; null for the automatic one. */
  currentGiB: number | null;
}

export type EngineRestartResult = { ok: true } | { ok: false; status: EngineStatus };

/** A model file to write. UTF-8 bytes cross to the host in less time than a long text. */
export type ModelFileText = string | Uint8Array<ArrayBuffer>;

/** A model file as read: its text, its bytes (`base64`), or only its path when another tool wrote it. */
export type ModelFileContent =
  | { name: string; contents: string; path?: string; base64?: undefined; foreign?: undefined }
  | { name: string; base64: string; path?: string; contents?: undefined; foreign?: undefined }
  | { name: string; foreign: true; path: string; contents?: undefined; base64?: undefined };

interface DataFileFacts {
  ok: true;
  path: string;
  name: string;
  format: DataFileFormat;
  /** Length in bytes. */
  size: number;
  /** Last modification in milliseconds since 1970; may carry a fraction. */
  modified: number;
  /** SHA-256 of the bytes, as 64 lower-case hexadecimal digits. */
  hash: string;
}

/** A data file as read or written; "csv" and "tsv" hold `text`, every other format `base64`. */
export type DataFileInfo = DataFileFacts &
  ({ text: string; base64?: undefined } | { base64: string; text?: undefined });

export type DataFileFailure =
  | { ok: false; path: string; message: string; missing?: undefined }
  | { ok: false; missing: true; message: string; path?: undefined };

export type DataFilePayload = { text: string; base64?: undefined } | { base64: string; text?: undefined };

/** What an action answers that fails with a sentence for the user. */
export type DoneOrMessage = { ok: true } | { ok: false; message: string };

export interface ParticleSetFile {
  name: string;
  path: string;
  size: number;
  modified: number;
}

export interface ParticleSetList {
  dir: string;
  sets: ParticleSetFile[];
}

export type ParticleSetSaved = { ok: true; path: string; dir: string } | { ok: false; message: string };

/** One item of the user's own library. */
export interface UserLibraryEntry {
  /** The name of its folder. */
  slug: string;
  /** Its `item.json` as it stands. */
  item: Record<string, unknown>;
  /** Its `story.md`; empty when there is none. */
  story: string;
}

/** The files to write into an item's folder, by name. */
export type UserLibraryFiles = Record<string, DataFilePayload>;

/** `exists` says that a new item found its folder taken; the caller then tries another name. */
export type UserLibrarySaved = { ok: true; dir: string } | { ok: false; message: string; exists?: true };

export interface UserLibraryBridge {
  info(): Promise<{ dir: string }>;
  chooseDir(): Promise<{ dir: string } | null>;
  list(): Promise<{ dir: string; items: UserLibraryEntry[] }>;
  readFile(slug: string, file: string, binary?: boolean): Promise<string | null>;
  /** With `create`, the item's folder must not exist yet. */
  saveItem(
    slug: string,
    files: UserLibraryFiles,
    remove?: string[],
    create?: boolean,
  ): Promise<UserLibrarySaved>;
  deleteItem(slug: string): Promise<DoneOrMessage>;
}

/** Who is signed in. */
export interface AccountProfile {
  email: string;
  name?: string;
}

export type SignInResult =
  { ok: true; account: AccountProfile | null } | { ok: false; message?: string; cancelled?: boolean };

/** The host keeps the session; the page only learns who it belongs to. */
export interface AccountBridge {
  current(): Promise<AccountProfile | null>;
  /** Renews the stored session without asking the user. */
  silent(): Promise<AccountProfile | null>;
  /** Waits for the user to sign in in the system's browser. */
  signIn(): Promise<SignInResult>;
  cancel(): Promise<void>;
  signOut(): Promise<boolean>;
  /** Another app of the user signed in or out. */
  onChanged(callback: (account: AccountProfile | null) => void): () => void;
}

type NativeTheme = 'dark' | 'light';
export type UiZoomStep = 'in' | 'out' | 'reset';

export interface ModelSaveFailure {
  message: string;
  /** Another program or window has written the file; it is left as it is. */
  changed?: boolean;
}

/** The `desktop` object, which the host installs in the page before any page script runs. */
export interface DesktopBridge {
  isDesktop: true;
  /** The operating system: "win32", "darwin" or "linux". */
  platform: string;
  /** Tells this run of the application from others that use the same data. */
  run?: string;
  /** The maker's pages for this deployment; absent where it names none. */
  website?: string;
  cloudPortal?: string;

  engine: EngineBridge;
  getEngineStatus(): Promise<EngineStatus>;
  getEngineFailure(): Promise<EngineFailure | null>;
  /** Calls back with each new status; the answer ends the subscription, as with every `on…` member. */
  onEngineStatus(callback: (status: EngineStatus) => void): () => void;
  setEngineThreads(threads: number): Promise<boolean>;
  setEngineMemory(giB: number): Promise<boolean>;
  setEngineArgs(text: string): Promise<boolean>;
  engineMemoryInfo(): Promise<EngineMemoryInfo>;
  restartEngine(): Promise<EngineRestartResult>;

  /** Answers the saved path, or null when the user cancelled. Rejects when the file can't be written. */
  saveModel(contents: ModelFileText, defaultName: string): Promise<string | null>;
  /** `overwrite`: also over what others have written there since the file was read or saved here. */
  saveModelToPath(path: string, contents: ModelFileText, overwrite?: boolean): Promise<boolean>;
  /** Why the last `saveModelToPath` to this path answered false. */
  modelSaveFailure?(path: string): Promise<ModelSaveFailure | null>;
  openModel(): Promise<ModelFileContent | null>;
  readModel(path: string): Promise<ModelFileContent | null>;
  openLibraryModel(): Promise<ModelFileContent | null>;
  isLibraryPath(path: string): Promise<boolean>;
  /** The path of a file dropped on the window; null when the platform gives none. */
  pathForFile(file: File): Promise<string | null>;

  pickDataFile(): Promise<DataFileInfo | DataFileFailure | null>;
  /** Reads the first of the candidate paths that exists. */
  readDataFile(candidates: string[]): Promise<DataFileInfo | DataFileFailure>;
  saveDataFile(defaultName: string, payload: DataFilePayload): Promise<DataFileInfo | null>;
  saveText(contents: string, defaultName: string): Promise<string | null>;
  saveBinary(base64: string, defaultName: string): Promise<string | null>;

  saveParticleSet(base64: string, fileName: string): Promise<ParticleSetSaved>;
  listParticleSets(): Promise<ParticleSetList>;
  deleteParticleSet(path: string): Promise<DoneOrMessage>;
  /** The archive's parsed `manifest.json`. */
  readParticleSetManifest(path: string): Promise<unknown>;
  readParticleSetFile(path: string): Promise<string | null>;

  userLibrary: UserLibraryBridge;

  auth: AccountBridge;

  assistant: AssistantBridge;

  /** Which AI apps may use the modeller's tools, and which have its server in their list. */
  aiApps: AiAppsBridge;
  /** Serves the modeller's tools to AI apps. */
  agent: AgentBridge;

  storeGet(key: string): Promise<string | null>;
  storeSet(key: string, value: string): Promise<boolean>;
  /** Hands over a long value bit by bit; the last part puts it in place. */
  storeSetPart(part: StorePart): Promise<boolean>;
  storeDel(key: string): Promise<boolean>;
  storeList(prefix: string): Promise<string[]>;

  getVersion(): Promise<string>;
  quit(): Promise<void>;
  /** Called when the user tries to close the window, which stays open until `confirmClose`. */
  onRequestClose(callback: () => void): () => void;
  confirmClose(): void;
  openExternal(url: string): Promise<void>;
  setNativeTheme(mode: NativeTheme): void;
  setOverlayScale(scale: number): void;
  setZoomFactor(factor: number): void;
  onUiZoom(callback: (step: UiZoomStep) => void): () => void;
}

declare global {
  interface Window {
    /** Absent when the page runs in an ordinary browser. */
    desktop?: DesktopBridge;
  }
}
