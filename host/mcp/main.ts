/*
 * Runs the tool server when started without arguments, and otherwise one named command whose
 * result goes to standard output as a single line of JSON.
 */
import { installServer } from './installServer';
import { serveTools } from './serveTools';
import { connectApp, listApps, manualEntry } from './settings/appConnections';

/** Each prints one line of JSON, for the modeller. */
const COMMANDS: Record<string, (ids: string[]) => unknown> = {
  install: () => installServer().catch((error: Error) => ({ changed: false, error: error.message })),
  clients: async () => ({ clients: await listApps() }),
  entry: manualEntry,
  connect: (ids) => Promise.all(ids.map((id) => connectApp(id, true))),
  disconnect: (ids) => Promise.all(ids.map((id) => connectApp(id, false))),
};

/** The server that AI apps start to use the modeller's tools. */
async function main([name, ...rest]: string[]) {
  if (name === undefined) return serveTools();
  // Looks at own keys only, so an inherited name such as "toString" is refused too.
  if (!Object.hasOwn(COMMANDS, name)) {
    throw new Error(`"${name}" is no command. There are: ${Object.keys(COMMANDS).join(', ')}.`);
  }
  const answer = await COMMANDS[name](rest.filter((arg) => arg !== '--json'));
  console.log(JSON.stringify(answer));
  // Treats a single result and a list alike: one entry with an error sets exit code 1, though the
  // whole answer has been printed.
  if ([answer].flat().some((result) => result && typeof result === 'object' && 'error' in result)) {
    process.exitCode = 1;
  }
}

main(process.argv.slice(2)).catch((error: Error) => {
  console.error(error.message);
  process.exit(1);
});
