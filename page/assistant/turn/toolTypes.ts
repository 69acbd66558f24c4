import type { ToolDefinition } from '../../../common/bridge/assistantTypes';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import type { Step } from '../../model/store/steps';
import type { PermissionClass } from '../../model/views/assistantPanelStore';

/** What a tool answers the language model; `error` is a sentence that tells it what to do next. */
export type ToolResult = { error?: string } & Record<string, unknown>;

export type ToolArguments = Record<string, unknown>;

/** A tool of the assistant, which AI apps may be offered too. */
export interface AssistantTool extends ToolDefinition {
  parameters: ToolSchema & { type: 'object' };
  permission: PermissionClass;
  /** What it is for, to follow "… wants to"; without it the class of the permission says that. */
  purpose?: string;
  /** What this call would do, to follow "The assistant wants to". */
  describe(args: ToolArguments, context: ToolContext): string;
  /** For a call of several operations: each of them, for the question to list one under the other. */
  steps?(args: ToolArguments, context: ToolContext): ToolStep[];
  /** Why the call can't be done now; asked before the user is. */
  precheck?(args: ToolArguments, context: ToolContext, turn: AssistantTurnState): ToolResult | undefined;
  /** Why the user must confirm this call, whatever he allowed. */
  mustAsk?(args: ToolArguments, context: ToolContext): string | undefined;
  run(args: ToolArguments, context: ToolContext, turn: AssistantTurnState): ToolResult | Promise<ToolResult>;
}

export interface ToolStep {
  /** The operation's name, such as "add_node". */
  op: string;
  text: string;
}

/** The forms of JSON Schema that the tools use. */
export type ToolSchema = { description?: string } & (
  | { type: 'object'; properties: Record<string, ToolSchema>; required?: string[] }
  | { type: 'string'; maxLength?: number; enum?: readonly string[] }
  | { type: 'number' | 'integer'; minimum?: number; maximum?: number; enum?: readonly number[] }
  | { type: 'boolean' }
  | { type: 'array'; items?: ToolSchema; maxItems?: number }
);

/** What the calls of one turn share. */
export interface AssistantTurnState {
  /** What was changed in the model, a short text each. */
  changes: string[];
  /** The one chance to mend problems that an edit made was used. */
  repairUsed: boolean;
  editBlocked: boolean;
  /** Networks that got new nodes. */
  layoutNetworks: Set<string>;
}

/** The model before the turn, and the undo history up to there. `fresh`: the turn began a new model. */
interface TurnStart {
  model: Model;
  past: Step[];
  fresh: boolean;
}

/** What the owner of a turn holds. A tool that begins or opens a model puts a new start into it. */
export interface TurnHolder {
  start: TurnStart;
  /** Which opening of a model the turn belongs to. */
  opening: object;
  /** The undo history after the last step of the tools. */
  past: Step[];
  /** The user changed the model meanwhile too, so the steps are not the tools' alone. */
  isShared: boolean;
}

/** A command of the catalogue, with the way to it. */
export interface LocatedCommand {
  id: string;
  label: string;
  group: string;
  section?: string;
  where: string;
  enabled: boolean;
  /** The command whose button leads to this one. */
  viaId?: string;
  keywords: string[];
}

export type CalculationAnswer = { ok: true } | { ok: false; error: string };

/** What the tools do in the page. Every operation reads the model as it is when it is called. */
export interface ToolContext {
  commands(): LocatedCommand[];
  /** Whether the user opened another model since the turn began: its tools leave that one alone. */
  otherModelOpened(): boolean;
  /** Nothing while the start screen shows. */
  model(): Model | undefined;
  activeNetworkId(): string | undefined;
  selectedNodeId(): string | undefined;
  /** The engine's functions, once they have been read. */
  meta(): FunctionsMeta | undefined;
  /** The active case, else the first. */
  activeCaseId(): string | undefined;
  usageMode(): string;
  /** Whether the user types into a field of the page. Then nothing else is shown, and the tools leave his selection alone. */
  userTypes(): boolean;
  /** These three answer false when he does, and when the working mode does not show that place. */
  goToNode(networkId: string, nodeId: string): boolean;
  goToNetwork(networkId: string): boolean;
  goToWorkspace(view: string): boolean;
  /** Shows where a command is; answers what was done, or that it can't be shown now. */
  pointAt(command: LocatedCommand): Promise<{ shown: boolean; text: string }>;
  runCommand(id: string): boolean;
  /** These two answer false when the store refused. */
  setEvidence(networkId: string, nodeId: string, value: string | number): boolean;
  clearEvidence(networkId: string, nodeId: string): boolean;
  lastFullCalcMs(): number | undefined;
  /** Whether a calculation of the user runs; one that began by itself gives way. */
  calculating(): boolean;
  calculate(): Promise<CalculationAnswer>;
  runSensitivity(networkId: string, nodeId: string): Promise<ToolResult>;
  applyEdits(operations: ToolArguments[], networkId: string): EditBatchResult;
  unsavedChanges(): boolean;
  newModel(name: string): Promise<{ id: string; name: string } | { error: string }>;
  /** Only for calls of AI apps: what they may do with the window and its file. */
  agentWindow?: AgentWindowActions;
}

export interface EditBatchResult {
  network: string;
  outcomes: EditOutcome[];
  /** Problems that were not there before, the first ten. */
  problems: { severity: string; node?: string; message: string }[];
}

export type EditOutcome = { op: string; ok: boolean; error?: string } & Record<string, unknown>;

export interface AgentWindowActions {
  /** Whether this is a window for AI apps that the user has not seen yet. */
  hidden(): boolean;
  show(): Promise<boolean>;
  /** Puts the file's model in place of the open one; `converted` when it came from another tool's file. */
  openFile(
    path: string,
  ): Promise<{ name: string; converted?: { from: string; warnings: string[] } } | { error: string }>;
  /** Writes the model to a new file. */
  saveNew(path: string): Promise<{ path: string } | { error: string }>;
}

export interface FoundNode {
  network: Network;
  node: Node;
}

export function newTurnState(): AssistantTurnState {
  return { changes: [], repairUsed: false, editBlocked: false, layoutNetworks: new Set() };
}
