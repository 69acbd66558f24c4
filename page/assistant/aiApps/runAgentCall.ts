import type { AgentCall, AgentCaller, AppToolAnswer } from '../../../common/bridge/agentTypes';
import { counted } from '../../../common/text/countTexts';
import type { PermissionClass } from '../../model/views/assistantPanelStore';
import { refusalOf, resultText } from '../turn/runToolCall';
import { checkToolArguments, textOf } from '../turn/toolArguments';
import { PERMISSION_CLASSES } from '../turn/toolPermissions';
import type {
  AssistantTool,
  AssistantTurnState,
  ToolArguments,
  ToolContext,
  ToolResult,
  ToolStep,
} from '../turn/toolTypes';
import { allowanceKey, callerDisplayName, isKnownCaller } from './agentCaller';
import { agentToolFor, withOfferedNames, withSelectors } from './agentToolCatalogue';
import { sameModelFile } from './modelFilePaths';

/** What the user is asked before the call of an AI app goes ahead. */
export interface AgentQuestion {
  who: string;
  /** To follow "… wants to". */
  purpose: string;
  /** To follow "It would". */
  summary: string;
  /** The operations of a call that has several. */
  steps?: ToolStep[];
  reason?: string;
  /** Whether the answer may hold as long as the model is open. */
  canKeep: boolean;
  /** Whether Undo takes back what the call does. */
  canUndo: boolean;
}

export type AgentAnswer = 'once' | 'model' | 'deny';

interface AgentCallOptions {
  /** With the window's actions. */
  context: ToolContext & Required<Pick<ToolContext, 'agentWindow'>>;
  ask(question: AgentQuestion): Promise<AgentAnswer>;
  /** What the user has allowed as long as the model is open. */
  kept: Set<string>;
  modelId(): string;
  openFile(): string | undefined;
  openName(): string | undefined;
  assistantBusy(): boolean;
  /** Paths are the same in small and capital letters. */
  windows: boolean;
}

const DECLINED = 'The user declined this in the modeller. Do not try it again unless the user asks.';
const ASSISTANT_BUSY =
  'The assistant inside the modeller is working on this model now. Call again when it has finished.';
/** These change nothing that the assistant may be working on. */
const BESIDE_ASSISTANT: PermissionClass[] = ['read', 'results'];

/** Runs a call of an AI app, after asking the user where that is needed. It fails with a sentence for the AI app. */
export async function runAgentCall(
  options: AgentCallOptions,
  { tool: name, arguments: given, caller }: Pick<AgentCall, 'tool' | 'arguments' | 'caller'>,
  turn: AssistantTurnState,
): Promise<AppToolAnswer> {
  const tool = agentToolFor(name);
  if (!tool) throw new Error(`The modeller has no tool ${name}.`);
  const { model_file, window, ...args } = given;
  const misfit =
    checkToolArguments(given, withSelectors(tool.parameters), 'arguments') ??
    otherFileOpen(options, textOf(model_file));
  if (misfit) throw new Error(misfit);

  const { context, kept, modelId } = options;
  const check = () => {
    if (options.assistantBusy() && !BESIDE_ASSISTANT.includes(tool.permission))
      throw new Error(ASSISTANT_BUSY);
    failOn(refusalOf(tool, args, context, turn));
  };
  check();
  const question = questionFor(options, tool, args, caller);
  const answer = question ? await options.ask(question) : 'once';
  if (answer === 'deny') throw new Error(DECLINED);
  // Meanwhile the user may have opened another model, or begun to calculate.
  if (question) check();

  const result = await tool.run(args, context, turn);
  // For the model that is open now: the call may have begun it.
  if (answer === 'model' && question?.canKeep && caller && !context.otherModelOpened())
    kept.add(allowanceKey(caller, modelId()));
  failOn(result);
  return answerOf(tool, result);
}

function otherFileOpen({ openFile, openName, windows }: AgentCallOptions, wanted: string) {
  const open = openFile();
  if (!wanted || (open && sameModelFile(open, wanted, windows))) return undefined;
  const name = openName();
  const what = open ?? (name ? `${name} (not saved to a file)` : 'a model not saved to a file');
  return `This modeller window has ${what} open, not ${wanted}. Ask the user to open ${wanted} in the modeller.`;
}

/** Nothing where the call may go ahead. Nobody sees the questions of a hidden window. */
function questionFor(
  { context, kept, modelId }: AgentCallOptions,
  tool: AssistantTool,
  args: ToolArguments,
  caller: AgentCaller | null,
): AgentQuestion | undefined {
  const cls = tool.permission;
  // The list of AI apps says who may read results.
  if (context.agentWindow.hidden() || cls === 'results') return undefined;
  const reason = tool.mustAsk?.(args, context);
  const isKept = isKnownCaller(caller) && kept.has(allowanceKey(caller, modelId()));
  if (!reason && (cls !== 'edit' || isKept)) return undefined;
  return {
    who: callerDisplayName(caller),
    purpose: tool.purpose ?? PERMISSION_CLASSES[cls].label.toLowerCase(),
    summary: tool.describe(args, context),
    steps: tool.steps?.(args, context),
    reason,
    canKeep: !reason && isKnownCaller(caller),
    canUndo: cls === 'edit' && tool.name !== 'new_model',
  };
}

/** Further members of a refusal say what would be right, such as a node's states. */
function failOn(result: ToolResult | undefined) {
  if (typeof result?.error !== 'string') return;
  const { error, ok, ...more } = result;
  const reason = withOfferedNames(error);
  throw new Error(Object.keys(more).length ? `${reason} ${resultText(more)}` : reason);
}

function answerOf({ name }: AssistantTool, result: ToolResult): AppToolAnswer {
  if (name === 'read_results') return resultsAnswer(result);
  const { saved, note } = result;
  const told = typeof note === 'string' ? { ...result, note: withOfferedNames(note) } : result;
  return { text: resultText(told), ...(typeof saved === 'string' && { files: [saved] }) };
}

/** The figures go apart: the AI app gets them only when the user lets it read results. */
function resultsAnswer({ case: caseId, results, not_calculated }: ToolResult): AppToolAnswer {
  const missing = (not_calculated as string[] | undefined) ?? [];
  const summary = `A summary of the results of ${counted((results as unknown[]).length, 'node')} in case ${caseId}.`;
  return {
    text: missing.length ? `${summary} Not calculated yet: ${missing.join(', ')}.` : summary,
    figures: { case: caseId, results },
  };
}
