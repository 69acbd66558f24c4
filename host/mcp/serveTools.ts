/*
 * Connects an AI app on standard input and output with the modeller's windows. Tool lists come
 * from manifest files that are read anew for each request, while calls pass through the shared
 * consent, the caller's identity and the link to the service. During a call, progress is reported
 * back under the token that the client sent. A closed stream, a signal or a lost connection leads
 * to the same farewell, which ends unused modellers and withdraws open questions before the
 * process exits.
 */
import { mkdirSync, watch } from 'node:fs';
import { join } from 'node:path';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { AGENTS_SLOT, createAgentConsent } from '../agents/consentList';
import { identifyCaller } from './caller/callerProgram';
import { askUser } from './calls/askUser';
import { createModellerWindows } from './calls/modellerWindows';
import { ServiceLink } from './calls/serviceLink';
import { createToolCalls, LIST_WINDOWS } from './calls/toolCalls';
import { createUserConsent } from './calls/userConsent';
import { ownFolder, routerBuild } from './routerPlace';
import { readManifests } from './toolManifests';

/** A client that hears nothing for long takes the call for lost. */
const SIGN_OF_LIFE_MS = 10_000;
/**
 * The longest the farewell may take; after that the process exits even if a question could not be
 * withdrawn.
 */
const FAREWELL_MS = 1500;
/** A file that is being replaced changes several times at once. */
const SETTLE_MS = 200;

/** Speaks the protocol of AI apps over standard input and output, until the app closes them. */
export async function serveTools(): Promise<void> {
  const folder = ownFolder();
  const version = routerBuild(folder)?.version ?? '0.0.0';
  const manifestFolder = join(process.env.ZORVIK_MCP_HOME || folder, 'manifests');
  const manifests = () => readManifests(manifestFolder);
  const link = new ServiceLink(process.env.ZORVIK_SIDECAR_HOME || join(folder, '..', 'sidecar'), version);
  const windows = createModellerWindows(link);
  const consent = createUserConsent({
    list: createAgentConsent((method, params) => link.call(method, params)),
    ask: askUser,
    onDeclined: windows.endUnused,
  });
  const caller = identifyCaller();
  // Told with the first call.
  caller.catch(() => {});
  const callTool = createToolCalls({
    manifests,
    caller,
    link,
    consent,
    windows,
    storedAnswers: createAgentConsent(() => link.stored(AGENTS_SLOT)).read,
  });

  // Read once at the start, so later changes of the manifests reach the tools but not these
  // instructions.
  const instructions = manifests().flatMap(({ instructions = [] }) => instructions);
  const server = new Server(
    { name: 'zorvik', version },
    {
      capabilities: { tools: { listChanged: true } },
      instructions: instructions.join('\n\n') || undefined,
    },
  );
  // Without any tool the list stays empty, since list_windows alone would be of no use. Only the
  // three named fields go out; others, such as kind, stay here.
  const listTools = () => {
    const tools = manifests().flatMap(({ tools }) => tools);
    return tools.length === 0
      ? []
      : [...tools, LIST_WINDOWS].map(({ name, description, inputSchema }) => ({
          name,
          description,
          inputSchema,
        }));
  };
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: listTools() }));

  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal, sendNotification }) => {
    const token = params._meta?.progressToken;
    let progress = 0;
    let message = '';
    // The count rises with each notice, also when the text stays the same: a message after 3
    // seconds is number 1, the sign of life at 10 seconds repeats it as number 2.
    const tell = () => {
      if (token === undefined || signal.aborted) return;
      progress += 1;
      const told = { progressToken: token, progress, ...(message && { message }) };
      sendNotification({ method: 'notifications/progress', params: told }).catch(() => {});
    };
    const signs = setInterval(tell, SIGN_OF_LIFE_MS);
    const onProgress = (text: string) => {
      message = text;
      tell();
    };
    try {
      const texts = await callTool({
        tool: params.name,
        arguments: params.arguments ?? {},
        signal,
        onProgress,
      });
      return { content: texts.map(asContent) };
    } catch (error) {
      // A failure goes back as the text of a tool result, so that the AI app can read the reason
      // and the connection goes on.
      return { content: [asContent((error as Error).message)], isError: true };
    } finally {
      clearInterval(signs);
    }
  });

  // Several events can lead here for one ending, such as "end" and then "close" of the input. The
  // timer comes first, so that it also limits the waiting below.
  const end = async () => {
    setTimeout(() => process.exit(0), FAREWELL_MS).unref();
    windows.endUnused();
    await consent.end();
    process.exit(0);
  };
  process.stdin.on('end', end).on('close', end);
  process.stdout.on('error', end);
  process.on('SIGTERM', end).on('SIGINT', end);
  server.onerror = (error) => console.error(error.message);
  // After a message of more than ten megabytes nothing more is read: the app shall see that, and start the server anew.
  server.onclose = end;
  // Connected before the watching starts, so that a change of the tools has a connection to be
  // reported on.
  await server.connect(new StdioServerTransport());
  watchTools(manifestFolder, listTools, () => void server.sendToolListChanged().catch(() => {}));
}

const asContent = (text: string) => ({ type: 'text' as const, text });

function watchTools(folder: string, listTools: () => unknown, changed: () => void) {
  const state = () => JSON.stringify(listTools());
  let told = state();
  let timer: NodeJS.Timeout | undefined;
  // Compares the whole list, so a file event that leaves the tools as they were tells the app
  // nothing.
  const look = () => {
    const now = state();
    if (now !== told) changed();
    told = now;
  };
  try {
    mkdirSync(folder, { recursive: true });
    const watcher = watch(folder, () => {
      // Each event starts the wait again: with events at 0, 50 and 120 ms, the look comes at about
      // 320 ms.
      clearTimeout(timer);
      timer = setTimeout(look, SETTLE_MS);
    });
    watcher.on('error', (error) => console.error(`Changes of the tools are not followed: ${error.message}`));
  } catch (error) {
    // Without the watcher only the notice is lost; a client that asks still gets the current
    // tools.
    console.error(`Changes of the tools are not followed: ${(error as Error).message}`);
  }
}
