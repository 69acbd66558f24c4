/*
 * Builds `window.desktop` on top of the host's channels. Requests go out through `invoke`, which
 * gives a promise, one-way messages through `send`, and events come in through `subscribe`, which
 * returns the function that ends the subscription. Two things keep state for the life of the page:
 * whether the page settles its own closing, and the engine requests under way. The page guards
 * come first and the finished object is assigned last.
 */
import type {
  DesktopBridge,
  EngineBridgeRequest,
  EngineBridgeResult,
  EngineProgress,
  EngineStatus,
} from '../common/bridge/bridgeTypes';
import { listNames } from '../common/bridge/repeatedLists';
import { hostChannels } from './platform/inPage/hostChannels';
import { guardPage, onWindowOpened } from './window/pageGuards';

/** Runs in the page before its own scripts and gives it the `desktop` object, its only way to the host. */
guardPage();
const host = hostChannels();
// A window that the page opens gets the same guard as the page itself, and the host's key guard
// besides.
onWindowOpened((child) => {
  guardPage(child);
  host.guardKeys(child);
});

/**
 * Each name is also the end of a channel's name: `ready` is announced on `engine:ready`.
 */
const ENGINE_STATUSES: EngineStatus[] = ['starting', 'ready', 'restarting', 'down'];

/** Whether the page has ever asked to settle its changes. One that failed to start has none, and could never be closed. */
let guarded = false;
// Subscribed while the bridge loads, so a request to close is answered even if the page's own
// scripts never run.
host.subscribe('app:request-close', () => {
  if (!guarded) host.send('app:confirm-close');
});

/**
 * The values from `host.settings` are read once, while this object is built; a later change there
 * does not reach these fields.
 */
const desktop: DesktopBridge = {
  isDesktop: true,
  platform: host.platform,
  run: host.settings.run as string,
  website: host.settings.website as string | undefined,
  cloudPortal: host.settings.cloudPortal as string | undefined,

  engine: engineBridge(),
  getEngineStatus: () => host.invoke('engine:status'),
  getEngineFailure: () => host.invoke('engine:failure'),
  onEngineStatus(callback) {
    // The channel itself tells the status, so the callback gets the name from the list and the
    // event's payload is not used.
    const ends = ENGINE_STATUSES.map((status) => host.subscribe(`engine:${status}`, () => callback(status)));
    return () => {
      for (const end of ends) end();
    };
  },
  setEngineThreads: (threads) => host.invoke('engine:setThreads', threads),
  setEngineMemory: (giB) => host.invoke('engine:setMemory', giB),
  setEngineArgs: (text) => host.invoke('engine:setEngineArgs', text),
  engineMemoryInfo: () => host.invoke('engine:memoryInfo'),
  restartEngine: () => host.invoke('engine:restart'),

  saveModel: (contents, defaultName) => host.invoke('file:saveModel', { contents, defaultName }),
  saveModelToPath: (path, contents, overwrite) =>
    host.invoke('file:saveModelToPath', { path, contents, overwrite }),
  modelSaveFailure: (path) => host.invoke('file:modelSaveFailure', { path }),
  openModel: () => host.invoke('file:openModel'),
  readModel: (path) => host.invoke('file:readModel', { path }),
  openLibraryModel: () => host.invoke('file:openLibraryModel'),
  isLibraryPath: (path) => host.invoke('file:isLibraryPath', { path }),
  // A failure becomes null, so the caller has to check the result rather than catch an error.
  pathForFile: (file) => host.pathForFile(file).catch(() => null),

  pickDataFile: () => host.invoke('file:pickDataFile'),
  readDataFile: (candidates) => host.invoke('file:readDataFile', { candidates }),
  saveDataFile: (defaultName, payload) => host.invoke('file:saveDataFile', { defaultName, ...payload }),
  saveText: (contents, defaultName) => host.invoke('file:saveText', { contents, defaultName }),
  saveBinary: (base64, defaultName) => host.invoke('file:saveBinary', { base64, defaultName }),

  saveParticleSet: (base64, fileName) => host.invoke('file:saveParticleSet', { base64, fileName }),
  listParticleSets: () => host.invoke('file:listParticleSets'),
  deleteParticleSet: (path) => host.invoke('file:deleteParticleSet', { path }),
  readParticleSetManifest: (path) => host.invoke('file:readParticleSetManifest', { path }),
  readParticleSetFile: (path) => host.invoke('file:readParticleSetFile', { path }),

  userLibrary: {
    info: () => host.invoke('userlib:info'),
    chooseDir: () => host.invoke('userlib:chooseDir'),
    list: () => host.invoke('userlib:list'),
    readFile: (slug, file, binary) => host.invoke('userlib:readFile', { slug, file, binary }),
    saveItem: (slug, files, remove, create) =>
      host.invoke('userlib:saveItem', { slug, files, remove, create }),
    deleteItem: (slug) => host.invoke('userlib:deleteItem', { slug }),
  },

  auth: {
    current: () => host.invoke('auth:current'),
    silent: () => host.invoke('auth:silent'),
    signIn: () => host.invoke('auth:signIn'),
    cancel: () => host.invoke('auth:cancel'),
    signOut: () => host.invoke('auth:signOut'),
    onChanged: (callback) => host.subscribe('auth:changed', callback),
  },

  assistant: {
    chat: (request) => host.invoke('llm:chat', request),
    cancel: () => host.invoke('llm:cancel'),
    // Unlike the engine's progress, these events are not sorted by request here: the callback is
    // put on the channel as it is.
    onProgress: (callback) => host.subscribe('llm:progress', callback),
    models: (need) => host.invoke('llm:models', need),
    keyStatus: () => host.invoke('llm:keyStatus'),
    setKey: (key) => host.invoke('llm:setKey', key),
  },

  aiApps: {
    get: () => host.invoke('aiApps:get'),
    change: (change) => host.invoke('aiApps:change', change),
    // The event only says that something changed; its payload is held back, and the page calls
    // `get` for the new state.
    onChanged: (callback) => host.subscribe('aiApps:changed', () => callback()),
    clients: () => host.invoke('aiClients:list'),
    connect: (id, connect) => host.invoke('aiClients:connect', { id, connect }),
  },

  agent: {
    agentMode: host.settings.agentMode === true,
    offer: (tools, instructions) => host.invoke('agent:offer', { tools, instructions }),
    setState: (state) => host.invoke('agent:state', state),
    show: () => host.invoke('agent:show'),
    saveNew: (path, contents) => host.invoke('agent:saveNew', { path, contents }),
    onCall: (callback) => host.subscribe('agent:call', callback),
    onCancel: (callback) => host.subscribe('agent:cancel', callback),
    // A call comes in as an event and its answer leaves as a request of its own. Nothing here ties
    // the two together, so the reply itself must tell which call it answers.
    reply: (reply) => host.invoke('agent:reply', reply),
  },

  storeGet: (key) => host.invoke('store:get', { key }),
  storeSet: (key, value) => host.invoke('store:set', { key, value }),
  storeSetPart: (part) => host.invoke('store:setPart', part),
  storeDel: (key) => host.invoke('store:del', { key }),
  storeList: (prefix) => host.invoke('store:list', { prefix }),

  getVersion: () => host.invoke('app:version'),
  quit: () => host.invoke('app:quit'),
  onRequestClose(callback) {
    // Never set back, not even when the subscription ends. From here on the page must call
    // `confirmClose` itself, or the host's request to close stays unanswered.
    guarded = true;
    return host.subscribe('app:request-close', () => callback());
  },
  confirmClose: () => host.send('app:confirm-close'),
  openExternal: (url) => host.invoke('shell:openExternal', url),
  setNativeTheme: (mode) => host.send('theme:set', mode),
  setOverlayScale: (scale) => host.send('window:overlay-scale', scale),
  setZoomFactor(factor) {
    try {
      host.setZoomFactor(factor);
    } catch {
      // A factor that the platform refuses leaves the zoom as it is.
    }
  },
  onUiZoom: (callback) => host.subscribe('ui:zoom', callback),
};

window.desktop = desktop;

/** Requests are numbered from 1 in each page load; progress reaches only the request it belongs to. */
function engineBridge(): DesktopBridge['engine'] {
  // Progress callbacks by request id. An entry lives from the request until its promise settles.
  const listeners = new Map<number, (value: unknown) => void>();
  const names = listNames();
  // Ids whose cancelling has to be repeated if the host asks for the request once more.
  const cancelled = new Set<number>();
  let lastId = 0;
  // One subscription serves all requests. Progress for an id without a callback, or for one that
  // has ended, is dropped.
  host.subscribe<EngineProgress>('engine:progress', ({ id, value }) => listeners.get(id)?.(value));

  return {
    // The id is returned at once, next to the promise, so that the caller can cancel before any
    // answer has come.
    request(route, params = {}, onProgress) {
      const id = ++lastId;
      // Registered before the request goes out, so that not even the first progress can be missed.
      if (onProgress) listeners.set(id, onProgress);
      // Both attempts carry the same id and route, so progress and cancelling work across a repeat
      // without the caller noticing.
      const ask = (request: Pick<EngineBridgeRequest, 'params' | 'lists'>) =>
        host.invoke<EngineBridgeResult | null>('engine:request', { id, route, ...request });
      // The second attempt, after the host answered null: it sends the params as the caller gave
      // them, without `lists`. Its result is passed on as it is, so there is no third attempt.
      const askWhole = () => {
        // What `names` has kept is dropped first, so that later requests do not build on it
        // either.
        names.forget();
        // Sent before the cancel below, which must find the request already there. For a request 1
        // cancelled early, the host sees request 1, cancel 1, request 1, cancel 1.
        const result = ask({ params }) as Promise<EngineBridgeResult>;
        // The first time there was nothing yet that could be cancelled.
        if (cancelled.has(id)) host.send('engine:cancel', id);
        return result;
      };
      const promise = ask(names.take(params))
        .then((result) => result ?? askWhole())
        .finally(() => {
          // Runs after success and failure alike, and only once a repeat has ended too, so the id
          // stays known for as long as it can still be needed.
          listeners.delete(id);
          cancelled.delete(id);
        });
      return { id, promise };
    },
    cancel(id) {
      // Noted before it is sent: should the host then answer null, `askWhole` finds the id here
      // and cancels the repeat as well.
      cancelled.add(id);
      host.send('engine:cancel', id);
    },
  };
}
