/*
 * Accepts connections and answers their requests: with a service method from the table here, a
 * route that reads state on this thread, or a route that a worker calculates. Methods and routes
 * pass the same check first, which wants a handshake and turns requests away once a newer engine
 * takes over. The set of open peers serves the news to all clients, the client count and the wait
 * during a hand-over. A calculation races against its cancel and its time limit, and the client
 * gets whichever settles first.
 */
import { createServer, type Server } from 'node:net';
import { ENGINE_REPLACED, SidecarError } from '../../common/protocol/errorCodes';
import type { EngineReply } from '../../common/routes/calculationTypes';
import { cancelledAnswer, failure, failureOf, lastEvent, success } from '../routes/envelope';
import type { RouteTable, StateRoute, WorkerRoute } from '../routes/routeTable';
import { engineText } from '../work/buildFacts';
import type { MessageHead } from '../work/readHead';
import { shareDone } from '../work/runBlock';
import { runNames } from '../work/runNames';
import type { Service } from '../work/serviceState';
import { pack, unpack } from '../work/sharedColumns';
import { type AppCaller, type AppTools, createAppTools } from './appTools';
import { handshake } from './handshake';
import { type Call, createPeer, methodNotServed, type Peer } from './peer';
import { createSharedSlots, type SharedSlots } from './sharedSlots';

const PROGRESS_MS = 100;
/** How long requests may go on once a newer service takes over. */
const HAND_OVER_MS = 2000;
const NO_HANDSHAKE = -32002;

/** What methods of the service work with. */
interface ServerState {
  service: Service;
  slots: SharedSlots;
  appTools: AppTools;
  handOver(engine: string): { slots: unknown };
}

type Method = (params: Record<string, unknown>, call: Call, state: ServerState) => unknown;

const METHODS: Record<string, Method> = {
  handshake(params, { peer }, { service }) {
    const answer = handshake(params, engineText(service.build));
    // Set only after handshake has returned: if it throws, the connection stays limited to the
    // open methods.
    peer.shookHands = true;
    // A pid that is missing, zero or no number becomes undefined.
    peer.pid = Number((params.client as { pid?: unknown } | undefined)?.pid) || undefined;
    return answer;
  },
  'shared.get': (params, _, { slots }) => slots.get(params),
  'shared.put': (params, _, { slots }) => slots.put(params),
  'app.offerTools': (params, { peer }, { appTools }) => appTools.offer(peer, params),
  'app.toolProgress': (params, { peer }, { appTools }) => appTools.toolProgress(peer, params),
  'app.toolResult': (params, { peer }, { appTools }) => appTools.toolResult(peer, params),
  /** The window that gets the call asks whether the user has allowed the caller. */
  'app.call'({ tool, arguments: args, caller }, call, { appTools }) {
    const { result, cancel } = appTools.call(
      String(tool),
      (args ?? {}) as Record<string, unknown>,
      caller as AppCaller | undefined,
      (value) => call.peer.notify('$/progress', { token: call.id, value }),
    );
    call.onCancel = cancel;
    return result;
  },
  'service.handOver': ({ engine }, _, { handOver }) => handOver(String(engine ?? 'a newer engine')),
};
/** What a connection may ask before it has shaken hands. */
const OPEN_METHODS = ['handshake', 'service.handOver'];

interface ServerOptions {
  service: Service;
  routes: RouteTable;
  /** The service's own folder. */
  home: string;
  log(line: string): void;
  /** The number of clients changed. */
  onClients(count: number): void;
  /** A newer service has taken over and the last request has ended. */
  onHandedOver(): void;
}

interface ClientServer {
  listener: Server;
  slots: SharedSlots;
}

/** Listens to clients and answers their requests. */
export function createClientServer(options: ServerOptions): ClientServer {
  const { service, routes, log } = options;
  const peers = new Set<Peer>();
  const tellAll = (method: string, params: object) => {
    for (const peer of peers) if (peer.shookHands) peer.notify(method, params);
  };
  const slots = createSharedSlots(options.home, (change) => tellAll('$/sharedChanged', change));
  const appTools = createAppTools();
  let replacedBy: string | undefined;

  const handOver = (engine: string) => {
    // Must come before the slots are given away: from here on new requests are turned away, so no
    // shared.put can change a slot that the newer service would then miss. A second hand-over is
    // refused as well.
    replacedBy = engine;
    log(`handing over to ${engine}`);
    tellAll('$/engineReplaced', { engine });
    const deadline = Date.now() + HAND_OVER_MS;
    // The slots are returned at once, while this timer lets open requests finish. One that ends
    // after 130 ms is noticed at about 140 ms; those still open after 2000 ms are failed before
    // their connection is closed.
    const wait = setInterval(() => {
      const open = [...peers].some((peer) => peer.openRequests() > 0);
      if (open && Date.now() < deadline) return;
      clearInterval(wait);
      for (const peer of peers) {
        peer.failRequests(replaced(engine));
        peer.close();
      }
      options.onHandedOver();
    }, 20);
    return { slots: slots.handOver() };
  };
  const state: ServerState = { service, slots, appTools, handOver };

  const checkReady = (call: Call, method: string) => {
    // Checked before the handshake rule, so that not even a new handshake gets through during a
    // hand-over.
    if (replacedBy) throw replaced(replacedBy);
    if (call.peer.shookHands || OPEN_METHODS.includes(method)) return;
    throw new SidecarError('The first request of a connection must be "handshake".', NO_HANDSHAKE);
  };

  const listener = createServer({ noDelay: true }, (socket) => {
    const peer = createPeer(socket, {
      method(name, params, call) {
        checkReady(call, name);
        // A plain lookup would also find inherited members such as toString.
        if (!Object.hasOwn(METHODS, name)) throw methodNotServed(name);
        return METHODS[name](params, call, state);
      },
      route(name, message, params, call) {
        checkReady(call, name);
        const route = Object.hasOwn(routes, name) ? routes[name] : undefined;
        if (!route) throw methodNotServed(name);
        // A worker gets the raw message and parses it itself; a state route gets the parsed
        // params, or an empty object.
        if ('worker' in route) return calculate(service, route, { name, message, params }, call);
        return readState(service, route, params ?? {});
      },
      isForWorker: (name) => Object.hasOwn(routes, name) && 'worker' in routes[name],
      // Has a worker read the head, so that this thread stays free for other clients; the run is
      // ended even if the task fails.
      async readHead(body) {
        const run = service.runs.start();
        try {
          return unpack<MessageHead>(await service.pool.task(run, 'readHead', pack({ body })));
        } finally {
          service.runs.end(run);
        }
      },
      closed(closed) {
        // The peer must be gone before the count is passed on: the last one to leave has to give
        // 0, which starts the idle time.
        peers.delete(closed);
        appTools.closed(closed);
        options.onClients(peers.size);
      },
      log,
    });
    peers.add(peer);
    options.onClients(peers.size);
  });
  return { listener, slots };
}

function replaced(engine: string): SidecarError {
  return new SidecarError(`The engine service is handing over to ${engine}.`, ENGINE_REPLACED);
}

async function readState(
  service: Service,
  route: StateRoute,
  params: Record<string, unknown>,
): Promise<EngineReply> {
  // Loading the handler stands outside the try, so a failed load is thrown and not turned into an
  // answer.
  const handler = await route.state();
  try {
    return success(await handler(params, service));
  } catch (error) {
    const failed = failureOf(error as Error);
    if (failed) return failed;
    throw error;
  }
}

/** Has a worker answer, and tells the client meanwhile how far it is. */
function calculate(
  service: Service,
  route: WorkerRoute,
  { name, message, params = {} }: { name: string; message: Uint8Array; params?: Record<string, unknown> },
  call: Call,
) {
  const run = service.runs.start();
  const ending = route.progress ? lastEvent : (answer: EngineReply) => answer;
  const stopProgress = route.progress ? sendProgress(run, call) : () => {};
  call.onCancel = () => service.runs.cancelRun(run);

  const { patience } = route;
  // What a stopped run is answered with. The time limit puts its own sentence here before it
  // cancels, because the cancel may call onStop at once, and that reads this value.
  let ended = cancelledAnswer();
  const limit =
    patience &&
    setTimeout(() => {
      ended = failure(patience.sentence);
      service.runs.cancelRun(run);
    }, patience.ms(message.length));
  // A cancel by name answers at once, whatever the workers are doing.
  const cancelled = new Promise<EngineReply>((resolve) => {
    run.onStop.push(() => resolve(ending(ended)));
  });
  // A long message gets its names from the worker that parses it.
  for (const alias of runNames(params)) service.runs.name(run, alias);
  const answered = service.pool.route(run, name, message).catch((error: Error) => {
    const failed = failureOf(error);
    if (failed) return ending(failed);
    throw error;
  });
  // When the cancel wins, a later answer or error of the worker is dropped. Either way the timers
  // stop and the run is ended.
  return Promise.race([answered, cancelled]).finally(() => {
    clearTimeout(limit);
    stopProgress();
    service.runs.end(run);
  });
}

/** At most ten values a second, which never go back when more work turns up. */
function sendProgress(run: ReturnType<Service['runs']['start']>, { peer, id }: Call): () => void {
  const total = 1000;
  let sent: { current: number; message?: string } = { current: 0 };
  const timer = setInterval(() => {
    // Shares become thousandths: 0.4567 gives 456. When new work lowers the share from 0.6 to
    // 0.45, the client keeps 600.
    const current = Math.max(sent.current, Math.floor(total * shareDone(run.block)));
    const { message } = run;
    // Nothing is sent while number and text both stay the same; a new text alone is enough.
    if (current === sent.current && message === sent.message) return;
    sent = { current, message };
    peer.notify('$/progress', { token: id, value: { type: 'progress', current, total, message } });
  }, PROGRESS_MS);
  return () => clearInterval(timer);
}
