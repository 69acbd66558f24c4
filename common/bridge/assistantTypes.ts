/** What the page sends for one answer of the assistant's model: the whole conversation. */
export interface ChatRequest {
  /** The system message first, the newest message last. */
  messages: ChatMessage[];
  /** The id of the model to ask. */
  model: string;
  tools?: ToolDefinition[];
  /** "auto" when absent. */
  toolChoice?: 'auto' | 'none';
  expectBrief?: boolean;
}

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant' | 'tool';
  content: string;
  /** What an assistant message asked for. */
  toolCalls?: ToolCall[];
  /** On a tool message: the call it answers. */
  toolCallId?: string;
}

export interface ToolCall {
  id: string;
  /** The tool's name. */
  name: string;
  /** JSON text, as the model wrote it. */
  arguments: string;
}

export interface ToolDefinition {
  name: string;
  description: string;
  /** A JSON Schema object. */
  parameters: Record<string, unknown>;
}

export interface ChatReply {
  /** Empty on every failure. */
  content: string;
  toolCalls?: ToolCall[];
  /** The model that answered; "stub" when there is no usable key. */
  model?: string;
  /** The requested model, when another one answered. */
  switchedFrom?: string;
  /** Why, as the rest of a sentence that begins with the requested model. */
  switchReason?: string;
  attempts?: ModelAttempt[];
  error?: string;
  /** The longest text received before it was cut off. */
  partial?: string;
  /** No usable key: nothing was asked. */
  usedStub?: boolean;
  cancelled?: boolean;
  timedOut?: boolean;
  truncated?: boolean;
}

/** One model's share of a turn. */
export interface ModelAttempt {
  model: string;
  outcome: 'answered' | 'truncated' | 'timedOut' | 'cancelled' | 'error';
  error?: string;
  /** How many requests were sent to the model. */
  requests: number;
  ms: number;
}

export interface ModelInfo {
  id: string;
  name: string;
  free: boolean;
  /** For one token. */
  promptPrice?: number;
  /** Can keep to a given form of answer. */
  structured: boolean;
  /** Can think before it answers. */
  reasoning: boolean;
  /** Can call tools. */
  tools: boolean;
  /** In tokens, as `maxCompletionTokens`. */
  contextLength?: number;
  maxCompletionTokens?: number;
  /** Writes audio. */
  audio?: boolean;
  /** Why the model does not suit the assistant. */
  unsuitable?: string;
}

/** What the assistant needs of a model. */
export interface ModelNeed {
  tools?: boolean;
}

export interface ModelList {
  models: ModelInfo[];
  /** Why the list is empty or not the one asked for. */
  error?: string;
}

export interface AssistantBridge {
  chat(request: ChatRequest): Promise<ChatReply>;
  /** Stops every running turn. */
  cancel(): Promise<void>;
  /** Short texts to show while a turn runs; the answer ends the subscription. */
  onProgress(callback: (text: string) => void): () => void;
  models(need?: ModelNeed): Promise<ModelList>;
  /** Whether a key is stored. The key itself never reaches the page. */
  keyStatus(): Promise<{ saved: boolean }>;
  /** Stores the key; an empty one removes it. */
  setKey(key: string): Promise<KeyResult>;
}

export type KeyResult = { ok: true; saved: boolean } | { ok: false; saved: boolean; message: string };
