import type { AgentReply, AppToolDefinition } from '../../common/bridge/agentTypes';
import type { ModelFileText } from '../../common/bridge/bridgeTypes';
import type { EngineNeighbours } from '../engine/hostEngine';
import type { PageLoad, Platform, PlatformWindow } from '../platform/index';
import { writeAppManifest } from './appManifest';
import { AppToolHost, type AppToolOffer, type ToolCall, type ToolLink } from './appToolHost';
import { createPageCalls } from './pageCalls';
import { saveNewModel } from './saveNewModel';

/** A copy for AI apps that nobody has seen ends after this time without a call. */
const AGENT_IDLE_MS = 600_000;
/** Then the page has so long to keep its work. One that hangs cannot hold up what nobody sees. */
const FAREWELL_MS = 60_000;
/** When a page goes away, its window tells within this time whether it closed or stopped. */
const REASON_MS = 200;
const MOST_TITLE = 200;

interface AgentToolsOptions {
  platform: Pick<Platform, 'onRequest' | 'push' | 'window' | 'quit' | 'end'>;
  log(line: string): void;
  /** Started for AI apps: the window is hidden until a tool shows it. */
  agentMode: boolean;
  /** Whether a path is one that the modeller never writes. */
  refusedPath(path: string): Promise<boolean>;
  refusal(caller: ToolCall['caller']): Promise<string | undefined>;
  /** Names this modeller to AI apps while it does not run; absent where it shall not be started by them. */
  owner?: Parameters<typeof writeAppManifest>[0]['owner'];
}

export interface AgentTools extends Required<Pick<EngineNeighbours, 'tools'>> {
  attach(window: PlatformWindow): void;
  /** The user's list of AI apps has changed. */
  consentChanged(): void;
}

/** Offers the page's tools to AI apps, and brings it their calls, which the engine service passes on. */
export function createAgentTools(options: AgentToolsOptions): AgentTools {
  const { platform, log, agentMode, refusedPath, refusal } = options;
  const host = new AppToolHost(log);
  let hidden = agentMode;
  let current: { link: ToolLink; protocol: string } | undefined;
  let { owner } = options;
  let openFiles: string[] = [];
  let title = '';
  let idle: NodeJS.Timeout | undefined;

  const calls = createPageCalls({ platform, log, refusal, onChange: awaitCalls });
  const send = () => void (current && host.send(current.link, current.protocol));

  /** Ends a hidden copy that has nothing to do. */
  function awaitCalls() {
    clearTimeout(idle);
    if (!hidden || calls.count > 0) return;
    idle = setTimeout(() => {
      log(`[agents] no call for ${AGENT_IDLE_MS / 1000} s in the copy for agents: quitting`);
      platform.quit();
      idle = setTimeout(() => platform.end(), FAREWELL_MS);
    }, AGENT_IDLE_MS);
  }

  async function writeManifest(tools: AppToolDefinition[], instructions: unknown) {
    if (!owner || tools.length === 0) return;
    const manifest = { owner, tools, instructions: instructions ? String(instructions) : undefined };
    owner = undefined;
    try {
      log(`[agents] tool manifest for agents written: ${await writeAppManifest(manifest)}`);
    } catch (error) {
      log(`[agents] could not write the tool manifest for agents: ${(error as Error).message}`);
    }
  }

  platform.onRequest<{ tools: AppToolDefinition[]; instructions: string }>(
    'agent:offer',
    async ({ tools: given, instructions }, page) => {
      const tools = Array.isArray(given) ? given : [];
      const focused = !hidden && platform.window?.focused === true;
      const handler: AppToolOffer['handler'] = (call) => calls.run(call, page);
      host.set({ app: 'vedodive', tools, handler, openFiles, title, hidden, focused });
      followPage(page);
      send();
      await writeManifest(tools, instructions);
      return { offered: tools.length, hidden };
    },
  );

  function followPage(page: PageLoad) {
    const reloaded = "The modeller's window reloaded.";
    // Calls that came while the page was loading reached nobody.
    calls.failAll(reloaded, (other) => other !== page);
    const leave = () => setTimeout(() => calls.failAll(reloaded, (other) => other === page), REASON_MS);
    page.gone.addEventListener('abort', leave, { once: true });
  }

  platform.onRequest<{ openFiles: unknown; title: unknown }>('agent:state', (state) => {
    const files = Array.isArray(state.openFiles) ? state.openFiles : [];
    const before = [title, ...openFiles].join('\n');
    openFiles = files.filter((file) => typeof file === 'string' && file !== '');
    title = typeof state.title === 'string' ? state.title.slice(0, MOST_TITLE) : '';
    host.update({ openFiles, title });
    if ([title, ...openFiles].join('\n') !== before) send();
  });

  platform.onRequest('agent:show', async () => {
    const { window } = platform;
    if (!window) return { shown: false };
    await window.show();
    if (hidden) {
      hidden = false;
      clearTimeout(idle);
      log("[agents] the copy for agents is shown: it is the user's window now");
    }
    host.update({ hidden, focused: true });
    // The app that showed it may ask at once which windows there are.
    if (current) await host.send(current.link, current.protocol);
    return { shown: true };
  });

  platform.onRequest<{ path: string; contents: ModelFileText }>('agent:saveNew', ({ path, contents }) =>
    saveNewModel(path, contents, refusedPath),
  );
  platform.onRequest<AgentReply>('agent:reply', (reply) => calls.reply(reply));

  return {
    consentChanged: () => void calls.endRefused(),
    tools: {
      connected(link, { protocol = '0.0' }) {
        current = { link, protocol };
        send();
      },
      notified: (link, method, params) => host.notified(link, method, params),
      closed(link) {
        host.closed(link);
        if (current?.link === link) current = undefined;
      },
    },
    attach(window) {
      awaitCalls();
      window.onFocus((focused) => {
        if (focused && hidden) return;
        host.update({ focused });
        // The next offer tells that the focus is lost; another window that has it says so itself.
        if (focused) send();
      });
      window.onStopped(() => calls.failAll("The modeller's window stopped."));
      window.onClosed(() => {
        clearTimeout(idle);
        calls.failAll("The modeller's window closed.");
        host.set(undefined);
        send();
      });
    },
  };
}
