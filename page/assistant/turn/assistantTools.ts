/*
 * Keeps the tools in one ordered list and gives two ways to use it: a lookup by name, and the
 * reduced form that goes into a chat request. Both take another list in its place; a turn has to
 * pass the same one to both, or the language model is told of tools that its calls can't reach.
 */
import type { ToolDefinition } from '../../../common/bridge/assistantTypes';
import { calculateTool, runAnalysisTool } from '../tools/calculationTools';
import { editModelTool, newModelTool } from '../tools/editTools';
import { clearEvidenceTool, setEvidenceTool } from '../tools/evidenceTools';
import { findCommandTool } from '../tools/findCommandTool';
import { listFunctionsTool, lookupFunctionTool } from '../tools/functionTools';
import { navigateTool } from '../tools/navigateTool';
import { readHelpTool } from '../tools/readHelpTool';
import { modelSummaryTool, readNodeTool } from '../tools/readModelTools';
import { readResultsTool } from '../tools/resultsTool';
import { runCommandTool } from '../tools/runCommandTool';
import { showCommandTool } from '../tools/showCommandTool';
import type { AssistantTool } from './toolTypes';

/** Every tool of the assistant, in the order in which the language model is told of them. */
export const assistantTools: AssistantTool[] = [
  findCommandTool,
  showCommandTool,
  navigateTool,
  modelSummaryTool,
  readNodeTool,
  listFunctionsTool,
  lookupFunctionTool,
  readHelpTool,
  setEvidenceTool,
  clearEvidenceTool,
  calculateTool,
  runAnalysisTool,
  runCommandTool,
  readResultsTool,
  newModelTool,
  editModelTool,
];

/**
 * Compares names exactly, case included. An unknown name gives undefined, which runToolCall turns
 * into an error for the language model.
 */
export function findTool(name: string, tools: AssistantTool[] = assistantTools): AssistantTool | undefined {
  return tools.find((tool) => tool.name === name);
}

/** What the language model is shown of the tools. */
export function toolDefinitions(tools: AssistantTool[] = assistantTools): ToolDefinition[] {
  // Picks the fields one by one, so that permissions and functions stay out of the request.
  return tools.map(({ name, description, parameters }) => ({ name, description, parameters }));
}
