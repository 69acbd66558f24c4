/*
 * Defines the two tools with which an AI app opens a model file in the window and writes the open
 * model to a new file. Their run methods reach the window only through context.agentWindow, which
 * agentContext supplies. Refusals are sought before the user is asked and again after the answer,
 * so the checks must be repeatable and change nothing. A failure is returned as an object with an
 * error member, which runAgentCall turns into an exception.
 */
import { isAbsolutePath } from '../../model/document/relativePath';
import { textOf } from '../turn/toolArguments';
import type { AgentWindowActions, AssistantTool, ToolContext } from '../turn/toolTypes';
import { fileNameOf } from './modelFilePaths';

/*
 * The tools that only AI apps have. They work on the window and its file.
 */

const NOT_ABSOLUTE = { error: 'path must be absolute.' };

export const openTool: AssistantTool = {
  name: 'open',
  description:
    'Bring the Zorvik modeller window in front of the user, opening a model file in it when path is given: how to hand over a model you built or saved. With no modeller running, it starts one. The user is asked before a file replaces the model in a window they have open. A Hugin, GeNIe, Netica, BIF or XMLBIF file is converted to a new Zorvik model as it opens, and the answer lists what did not convert; the file itself is never written, and the model is saved as a .cmpx.',
  parameters: {
    type: 'object',
    properties: {
      path: {
        type: 'string',
        maxLength: 1000,
        description:
          'An absolute path to a model file to open: .cmpx, or a Hugin .net or .oobn, GeNIe .xdsl or .dsl, Netica .dne, BIF or XMLBIF file (also gzipped). Leave out to bring the window forward as it is.',
      },
    },
  },
  permission: 'navigate',
  purpose: 'open a file in place of your model',
  describe(args) {
    const path = textOf(args.path);
    return path ? `open ${path} in place of the model in the window` : 'bring the window forward';
  },
  precheck(args) {
    const path = textOf(args.path);
    return path && !isAbsolutePath(path) ? NOT_ABSOLUTE : undefined;
  },
  // With a path there is a reason to ask, so the user's answer can't be kept for later calls.
  // Without one, the 'navigate' class alone raises no question. For /models/roads.cmpx over
  // unsaved changes the text is "It would open roads.cmpx in place of the open model, whose
  // unsaved changes would be lost."
  mustAsk(args, context) {
    const path = textOf(args.path);
    if (!path) return undefined;
    const loss = context.unsavedChanges() ? ', whose unsaved changes would be lost' : '';
    return `It would open ${fileNameOf(path)} in place of the open model${loss}.`;
  },
  async run(args, context) {
    const window = windowOf(context);
    const path = textOf(args.path);
    // Opening has to come before showing: openFile sets hidden work aside only while the window is
    // still hidden. A failed open also returns before the window is brought forward.
    const opened = path ? await window.openFile(path) : undefined;
    if (opened && 'error' in opened) return opened;
    if (!(await window.show())) return { error: 'The modeller has no window open.' };
    if (!opened) return { ok: true, shown: true };
    const { name, converted } = opened;
    // Spreading undefined adds nothing, so converted appears only for a file that came from
    // another format.
    return { ok: true, shown: true, opened: name, file: path, ...(converted && { converted }) };
  },
};

export const saveModelTool: AssistantTool = {
  name: 'save_model',
  description:
    'Save the model in the window as a new model file (.cmpx). The path must be absolute and name a file that does not exist yet: the modeller never writes over a file. The window keeps its model; in a modeller started for you and not shown yet, the window then works on the new file.',
  parameters: {
    type: 'object',
    properties: {
      path: {
        type: 'string',
        maxLength: 1000,
        description: 'An absolute path ending in .cmpx, for a file that does not exist yet.',
      },
    },
    required: ['path'],
  },
  permission: 'read',
  purpose: 'write your model to a file',
  describe: (args) => `save a copy of the model as ${textOf(args.path)}`,
  precheck(args, context) {
    const path = textOf(args.path);
    if (!isAbsolutePath(path)) return NOT_ABSOLUTE;
    if (!/\.cmpx$/i.test(path)) return { error: 'path must end in .cmpx.' };
    return context.model() ? undefined : { error: 'No model is open.' };
  },
  // Whoever reads the file reads the results too.
  mustAsk: () => 'It would write the open model, with its findings, data and results, to a file.',
  async run(args, context) {
    const saved = await windowOf(context).saveNew(textOf(args.path));
    // Keep saved as a string under this name: answerOf reads it to list the file in the answer's
    // files.
    return 'error' in saved ? saved : { ok: true, saved: saved.path };
  },
};

/**
 * agentWindow is optional in ToolContext, so a context without it stops here, before a file is
 * opened or written.
 */
function windowOf({ agentWindow }: ToolContext): AgentWindowActions {
  if (!agentWindow) throw new Error('Only AI apps may use this tool.');
  return agentWindow;
}
