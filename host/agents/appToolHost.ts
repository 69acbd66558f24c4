import type { AgentCaller, AppToolAnswer, AppToolDefinition } from '../../common/bridge/agentTypes';
import type { Connection } from '../engine/connection';

/** The first protocol of the engine service that carries tools for AI apps. */
const APP_TOOLS_PROTOCOL = '0.32';

export type ToolLink = Pick<Connection, 'request' | 'isOpen'>;

/** A call as the engine service passed it on. */
export interface ToolCall {
  tool: string;
  arguments: Record<string, unknown>;
  caller: AgentCaller | undefined;
  /** Aborted when the AI app no longer waits. */
  signal: AbortSignal;
  progress(value: { message: string }): void;
}

/** What this copy of the modeller serves now. */
export interface AppToolOffer {
  app: string;
  tools: AppToolDefinition[];
  handler(call: ToolCall): Promise<AppToolAnswer>;
  /** Files open in the window, by their full paths. */
  openFiles: string[];
  title: string;
  /** A copy for AI apps whose window nobody has seen yet. */
  hidden: boolean;
  focused: boolean;
}

/** Offers the modeller's tools to the engine service and answers the calls that come back from it. */
export class AppToolHost {
  offer: AppToolOffer | undefined;
  /** By connection and the call's number: each engine service counts its calls anew. */
  private readonly running = new Map<ToolLink, Map<number, AbortController>>();
  /** Where tools stand that must be withdrawn one day. */
  private readonly offeredOn = new Set<ToolLink>();
  private readonly sending = new Map<ToolLink, Promise<void>>();
  private toldTooOld = false;

  constructor(private readonly log: (line: string) => void) {}

  set(offer: AppToolOffer | undefined): void {
    this.offer = offer?.tools.length ? offer : undefined;
  }

  update(fields: Partial<AppToolOffer>): void {
    if (this.offer) this.offer = { ...this.offer, ...fields };
  }

  /** One after another, each with what is offered when its turn comes, so that the last one sent is true. */
  send(link: ToolLink, protocol: string): Promise<void> {
    const sent = (this.sending.get(link) ?? Promise.resolve()).then(() => this.sendNow(link, protocol));
    this.sending.set(link, sent);
    return sent;
  }

  private async sendNow(link: ToolLink, protocol: string): Promise<void> {
    const { offer } = this;
    if (!protocolAtLeast(protocol, APP_TOOLS_PROTOCOL)) {
      if (offer && !this.toldTooOld) {
        this.toldTooOld = true;
        this.log(
          `[agents] the engine service speaks protocol ${protocol}: agents cannot reach the modeller's tools before ${APP_TOOLS_PROTOCOL}`,
        );
      }
      return;
    }
    if (!link.isOpen || (!offer && !this.offeredOn.has(link))) return;
    const {
      app = 'vedodive',
      tools = [],
      openFiles = [],
      focused = false,
      title = '',
      hidden = false,
    } = offer ?? {};
    try {
      await link.request('app.offerTools', {
        app,
        tools: tools.map(definitionOf),
        openFiles,
        focused,
        title,
        hidden,
      });
      if (offer) this.offeredOn.add(link);
      else this.offeredOn.delete(link);
    } catch (error) {
      this.log(
        `[agents] could not offer the modeller's tools to the engine service: ${(error as Error).message}`,
      );
    }
  }

  /** Takes a notification of the engine service; answers whether it concerned a call. */
  notified(link: ToolLink, method: string, params: Record<string, unknown>): boolean {
    const { callId, tool, arguments: args, caller } = params;
    if (typeof callId !== 'number') return false;
    if (method === '$/app.cancelTool') {
      this.running.get(link)?.get(callId)?.abort();
      return true;
    }
    if (method !== '$/app.callTool') return false;
    void this.serve(
      link,
      callId,
      String(tool ?? ''),
      (args ?? {}) as ToolCall['arguments'],
      caller as AgentCaller,
    );
    return true;
  }

  /** Forgets a connection that has ended, and cancels what came over it. */
  closed(link: ToolLink): void {
    for (const controller of this.running.get(link)?.values() ?? []) controller.abort();
    this.running.delete(link);
    this.offeredOn.delete(link);
    this.sending.delete(link);
  }

  async serve(
    link: ToolLink,
    callId: number,
    tool: string,
    args: ToolCall['arguments'],
    caller: AgentCaller | undefined,
  ): Promise<void> {
    const controller = new AbortController();
    const { signal } = controller;
    const calls = this.running.get(link) ?? new Map<number, AbortController>();
    this.running.set(link, calls.set(callId, controller));
    const progress: ToolCall['progress'] = (value) => {
      if (!signal.aborted) link.request('app.toolProgress', { callId, value }).catch(() => {});
    };
    try {
      const { offer } = this;
      if (!offer?.tools.some(({ name }) => name === tool)) {
        throw new Error(`The modeller no longer serves ${tool}.`);
      }
      const result = await offer.handler({ tool, arguments: args, caller, signal, progress });
      // The engine service has answered a cancelled call itself.
      if (!signal.aborted) await link.request('app.toolResult', { callId, result });
    } catch (error) {
      if (!signal.aborted) await this.fail(link, callId, (error as Error).message);
    } finally {
      calls.delete(callId);
    }
  }

  private async fail(link: ToolLink, callId: number, message: string): Promise<void> {
    try {
      await link.request('app.toolResult', { callId, error: { message } });
    } catch (error) {
      this.log(`[agents] could not answer the engine service's call ${callId}: ${(error as Error).message}`);
    }
  }
}

/** Whether a protocol such as "0.36" is the one asked for or a later one. */
function protocolAtLeast(version: string, least: string): boolean {
  const [major, minor] = version.split('.').map(Number);
  const [leastMajor, leastMinor] = least.split('.').map(Number);
  return major === leastMajor ? minor >= leastMinor : major > leastMajor;
}

/** The fields that leave the host. */
export function definitionOf({ name, description, inputSchema, long }: AppToolDefinition): AppToolDefinition {
  return { name, description, inputSchema, kind: 'app', ...(long === true && { long }) };
}
