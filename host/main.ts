import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { errorSentence } from '../common/files/systemErrors';
import { registerAccount } from './account/accountChannels';
import { answerAgentQuestion, QUESTION_SWITCH } from './agents/agentQuestion';
import { AGENT_SWITCH, installAgentRouter, registerAgents } from './agents/registerAgents';
import { registerEngineChannels, startEngine } from './engine/engineChannels';
import type { EngineRun } from './engine/engineTypes';
import { createHostEngine } from './engine/hostEngine';
import { registerDataFiles } from './files/dataFiles';
import { registerKeyValueFiles, releaseOwnKeys } from './files/keyValueFiles';
import { registerModelFiles } from './files/modelFiles';
import { registerParticleSets } from './files/particleSets';
import { allWritten } from './files/writeFileWhole';
import { registerAssistant } from './llm';
import { myLibraryNotice, registerMyLibrary, yourLibraryDir } from './myLibrary';
import { appPaths, type Platform, startPlatform } from './platform/index';
import { createWindow, registerWindowChannels } from './window/mainWindow';
import { KEY_RULES } from './window/windowGuards';

/** The folder of the built application: `host`, `page` and `engine` lie side by side in it. */
const built = join(dirname(fileURLToPath(import.meta.url)), '..');
const { version } = JSON.parse(readFileSync(join(built, 'host', 'build.json'), 'utf8')) as {
  version: string;
};
const developmentPage = process.env.ZORVIK_VEDODIVE_DEV_URL;
const development = Boolean(developmentPage) || !existsSync(join(built, 'page', 'index.html'));
/** Built from source here: the engine may be newer than the running service though both have the same version. */
const checkout = existsSync(join(built, '..', '.git'));
/** Started for AI apps: nobody sees the window until one of them shows it to the user. */
const agentMode = process.argv.includes(AGENT_SWITCH);
const bridgeScript = readFileSync(join(built, 'host', 'bridge.js'), 'utf8');
const NAME = 'Zorvik modeller';
/** A program of its own looks whether the installed one is older: not while the window still loads. */
const ROUTER_AFTER_MS = 3000;
/** A browser that hangs does not keep the application alive. */
const FAREWELL_MS = 2000;

// Unsaved work hangs on this process: a fault in one request, or a log that nobody reads any more, must not end it.
process.on('uncaughtException', (error) => console.error('[host] unexpected', error));
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

try {
  if (process.argv.includes(QUESTION_SWITCH)) await answerAgentQuestion({ name: NAME, bridgeScript });
  else await run();
  // A drive that no longer answers can hold the process for minutes.
  setTimeout(releaseOwnKeys, FAREWELL_MS);
  await allWritten();
  process.exit(0);
} catch (error) {
  console.error(errorSentence(error));
  process.exit(1);
}

async function run() {
  const platform = await startPlatform({
    name: NAME,
    page: development
      ? { address: developmentPage || 'http://localhost:5173/' }
      : { folder: join(built, 'page') },
    bridgeScript,
    settings: {
      run: String(process.pid),
      agentMode,
      website: process.env.ZORVIK_VEDODIVE_WEBSITE,
      cloudPortal: process.env.ZORVIK_VEDODIVE_CLOUD_PORTAL,
    },
    keyRules: development ? [] : KEY_RULES,
  });
  endOnSignals(platform);
  registerWindowChannels(platform, version);
  registerModelFiles(platform);
  registerDataFiles(platform);
  registerParticleSets(platform);
  registerKeyValueFiles(platform);
  registerMyLibrary(platform);
  registerAssistant(platform);
  const agents = connectEngine(platform);

  // An old library folder is moved before anything lists it.
  yourLibraryDir();
  const devtools = development && process.env.ZORVIK_DEVTOOLS === '1';
  agents.attach(await createWindow(platform, { devtools, hidden: agentMode }));
  // Whoever started this program in a terminal may leave now.
  process.send?.('open');
  if (!agentMode && !development)
    setTimeout(() => installAgentRouter(built, console.log), ROUTER_AFTER_MS).unref();
  showLibraryNotice(platform);
  await platform.ended;
}

/** Such as Ctrl+C in the terminal: the page's last settings are still written. */
function endOnSignals(platform: Platform) {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      platform.end();
      setTimeout(() => process.exit(0), FAREWELL_MS).unref();
    });
  }
}

function connectEngine(platform: Platform) {
  const { userData, home } = appPaths();
  const run: EngineRun = {
    appVersion: version,
    packaged: !development && !checkout,
    userData,
    shared: join(home, '.zorvik'),
    resources: built,
    repository: join(built, '..'),
    builtInEngine: join(built, 'engine', 'main.mjs'),
    launcher: process.platform === 'win32' ? join(built, 'host', 'engineLauncher.mjs') : null,
    log: console.log,
  };
  const callEngine = (method: string, params: object) => engine.service.call(method, params).promise;
  const account = registerAccount(platform, callEngine);
  const log = console.log;
  const agents = registerAgents(platform, { built, version, agentMode, development, callEngine, log });
  const push = (channel: string) => platform.push(channel);
  const engine = createHostEngine(run, { push, ...account, ...agents });
  registerEngineChannels(platform, run, engine);
  startEngine(run, engine);
  return agents;
}

function showLibraryNotice(platform: Platform) {
  const detail = myLibraryNotice();
  if (!detail) return;
  const message = 'Your Library is now My Library';
  platform.showMessageBox({ type: 'info', title: 'My Library', message, detail });
}
