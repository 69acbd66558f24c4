// What host, page and router say to each other about AI apps that use the modeller's tools.
import type { ModelFileText } from './bridgeTypes';

/** A tool as it is offered to AI apps. */
export interface AppToolDefinition {
  /** A lower-case letter, then at most 63 letters, digits and underscores. */
  name: string;
  description: string;
  /** A JSON Schema object. */
  inputSchema: Record<string, unknown>;
  kind: 'app';
  /** Only on tools that may run long. */
  long?: true;
}

/** The program that calls, as the router identified it. */
export interface AgentCaller {
  name?: string;
  /** Only when the program is signed. */
  publisher?: string;
  /** The program's file. */
  path?: string;
  /** The full path of the script that an interpreter runs. */
  script?: string;
  /** What runs the script, such as "Node.js". */
  runtime?: string;
}

export interface AgentCall {
  /** The host's number of the call. */
  id: number;
  tool: string;
  arguments: Record<string, unknown>;
  caller: AgentCaller | null;
}

export interface AppToolAnswer {
  text: string;
  /** Paths that the call wrote. */
  files?: string[];
  /** Calculated figures: they reach the AI app only when the user lets it read results. */
  figures?: unknown;
}

/** What the page answers a call: progress while it works, then one result or error. */
export type AgentReply =
  | { id: number; progress: { message: string; asking?: boolean } }
  | { id: number; result: AppToolAnswer }
  | { id: number; error: string };

export interface AgentBridge {
  /** Whether this window was started for AI apps. What `offer` answers tells whether it is still hidden. */
  agentMode: boolean;
  offer(tools: AppToolDefinition[], instructions: string): Promise<{ offered: number; hidden: boolean }>;
  setState(state: { openFiles: string[]; title: string }): Promise<void>;
  /** Brings the window to the front. */
  show(): Promise<{ shown: boolean }>;
  /** Writes a file that must not exist yet. */
  saveNew(path: string, contents: ModelFileText): Promise<{ path: string } | { error: string }>;
  onCall(callback: (call: AgentCall) => void): () => void;
  onCancel(callback: (cancelled: { id: number }) => void): () => void;
  reply(reply: AgentReply): Promise<void>;
}

/** Which programs may use the modeller's tools. */
export interface AgentConsentState {
  enabled: boolean;
  agents: AgentConsentRecord[];
}

export interface AgentConsentRecord extends AgentCaller {
  path: string;
  /** Null while the user has not answered. */
  allowed: boolean | null;
  /** When the question that is still open was asked. */
  askedAt?: string;
  decidedAt?: string;
  /** Whether the program may read results; absent when that was never asked. */
  results?: boolean;
  resultsAskedAt?: string;
}

export type AgentConsentChange =
  | { op: 'enable'; enabled: boolean }
  | { op: 'decide' | 'results'; key: string; allowed: boolean }
  | { op: 'forget'; key: string };

/** An AI app that may have the modeller's server in its list. */
export interface AgentClient {
  id: string;
  name: string;
  /** Whether the app is on this computer. */
  found: boolean;
  state: 'connected' | 'absent' | 'other' | 'manual';
  /** With "other": the copy of the router that the app runs. */
  command?: string;
  /** With "manual": how to set it up. */
  manual?: string;
}

export interface AgentClientList {
  installed: boolean;
  clients: AgentClient[];
  /** How to set up any other app. */
  entry?: { name: string; command: string; json: string; toml: string };
}

export interface AgentClientResult {
  id: string;
  state?: AgentClient['state'];
  error?: string;
}

export interface AiAppsBridge {
  get(): Promise<AgentConsentState>;
  change(change: AgentConsentChange): Promise<AgentConsentState>;
  /** Called when another program changed the list. */
  onChanged(callback: () => void): () => void;
  clients(): Promise<AgentClientList>;
  connect(id: string, connect: boolean): Promise<AgentClientResult>;
}
