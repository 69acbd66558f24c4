import type { ToolCall } from '../../../common/bridge/assistantTypes';
import type { AskAnswer, PermissionClass } from '../../model/views/assistantPanelStore';
import { findTool } from './assistantTools';
import { parseToolArguments } from './toolArguments';
import { PERMISSION_CLASSES, permissionFor, setPermission } from './toolPermissions';
import type {
  AssistantTool,
  AssistantTurnState,
  ToolArguments,
  ToolContext,
  ToolResult,
  ToolStep,
} from './toolTypes';

/** What the user is asked before a call goes ahead. */
export interface PermissionQuestion {
  tool: AssistantTool;
  cls: PermissionClass;
  /** To follow "The assistant wants to". */
  summary: string;
  /** The operations of a call that has several. */
  steps?: ToolStep[];
  /** Why this call is asked about, whatever is allowed. */
  reason?: string;
  /** Whether "always" may be answered. */
  canRemember: boolean;
}

/** How a call went, for the user to read. */
export interface ToolReport {
  tool: string;
  summary: string;
  ok: boolean;
  error?: string;
}

export interface ToolCallOptions {
  context: ToolContext;
  ask(question: PermissionQuestion): Promise<AskAnswer>;
  onTool?(report: ToolReport): void;
}

const LONGEST_RESULT = 16_000;
const OTHER_MODEL = 'Another model was opened meanwhile. Tell the user, and do not go on.';

/**
 * Runs a call of the language model, after asking the user where that is needed. Whatever goes wrong becomes a
 * result for the model to read.
 */
export async function runToolCall(
  options: ToolCallOptions,
  call: Pick<ToolCall, 'name' | 'arguments'>,
  tools: AssistantTool[],
  turn: AssistantTurnState,
): Promise<ToolResult> {
  const report = (result: ToolResult, summary = call.name) => {
    const error = result.error ?? undoneText(result);
    options.onTool?.({
      tool: call.name,
      summary,
      ok: error === undefined,
      ...(error !== undefined && { error: String(error) }),
    });
  };

  const tool = findTool(call.name, tools);
  if (!tool) {
    report({ error: 'no such tool' });
    return { error: `There is no tool "${call.name}".` };
  }
  const { value: args, error } = parseToolArguments(call.arguments, tool.parameters);
  if (!args) {
    report({ error });
    return { error };
  }

  let summary: string | undefined;
  try {
    summary = tool.describe(args, options.context);
    const refusal = refusalOf(tool, args, options.context, turn);
    const result = refusal ?? (await runAllowed(options, tool, args, summary, turn));
    report(result === DECLINED ? { error: 'declined' } : result, summary);
    return result;
  } catch (failure) {
    const message = failure instanceof Error ? failure.message : String(failure);
    report({ error: message }, summary);
    return { error: `It failed: ${message}` };
  }
}

/** What the user would miss though the call itself went well. */
function undoneText({ shown, applied, failed }: ToolResult): string | undefined {
  if (shown === false) return 'it cannot be shown now';
  if (!failed) return undefined;
  return applied ? `only ${applied} of ${Number(applied) + Number(failed)} done` : 'nothing was done';
}

/** What the language model reads of a result. */
export function resultText(result: ToolResult): string {
  const text = JSON.stringify(result);
  return text.length > LONGEST_RESULT ? `${text.slice(0, LONGEST_RESULT)}… (cut)` : text;
}

const DECLINED: ToolResult = { error: 'The user declined this. Do not try it again this turn.' };

/** Why a call can't go ahead; asked before the user is, and again once he has answered. */
export function refusalOf(
  tool: AssistantTool,
  args: ToolArguments,
  context: ToolContext,
  turn: AssistantTurnState,
): ToolResult | undefined {
  return context.otherModelOpened() ? { error: OTHER_MODEL } : tool.precheck?.(args, context, turn);
}

async function runAllowed(
  { context, ask }: ToolCallOptions,
  tool: AssistantTool,
  args: ToolArguments,
  summary: string,
  turn: AssistantTurnState,
): Promise<ToolResult> {
  const cls = tool.permission;
  const reason = tool.mustAsk?.(args, context);
  if (reason || permissionFor(cls) === 'ask') {
    const canRemember = !reason && !PERMISSION_CLASSES[cls].alwaysAsks;
    const answer = await ask({
      tool,
      cls,
      summary,
      steps: tool.steps?.(args, context),
      reason,
      canRemember,
    });
    if (answer === 'deny') return DECLINED;
    if (answer === 'always' && canRemember) setPermission(cls, 'allow');
    // Meanwhile the user may have opened another model, or begun to calculate.
    const refusal = refusalOf(tool, args, context, turn);
    if (refusal) return refusal;
  }
  return tool.run(args, context, turn);
}
