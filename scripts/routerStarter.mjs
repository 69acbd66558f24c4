// Makes the file by which AI apps start the modeller's MCP server, beside the server's bundled code.
import { execFileSync } from 'node:child_process';
import { copyFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

/** What Node looks for in an executable that holds a program. */
const FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2';

export function makeStarter(folder, code, platform = process.platform) {
  if (platform === 'win32') makeExecutable(folder, code, join(folder, 'zorvik-mcp.exe'));
  else writeFileSync(join(folder, 'zorvik-mcp'), shellScript(code), { mode: 0o755 });
}

/** The shell gives way to Node, so that the AI app stays the parent process. AI apps may start it without a PATH. */
function shellScript(code) {
  const node = `'${process.execPath.replaceAll("'", "'\\''")}'`;
  return `#!/bin/sh
node=${node}
[ -x "$node" ] || node=node
exec "$node" "$(dirname -- "$0")/${code}" "$@"
`;
}

/** AI apps on Windows start nothing but executables: a copy of Node that holds the code. */
function makeExecutable(folder, code, executable) {
  const blob = join(folder, 'program.blob');
  const settings = join(folder, 'program.json');
  writeFileSync(
    settings,
    JSON.stringify({ main: join(folder, code), output: blob, disableExperimentalSEAWarning: true }),
  );
  execFileSync(process.execPath, ['--experimental-sea-config', settings], { stdio: 'pipe' });
  copyFileSync(process.execPath, executable);
  const postject = createRequire(import.meta.url).resolve('postject/dist/cli.js');
  const segment = process.platform === 'darwin' ? ['--macho-segment-name', 'NODE_SEA'] : [];
  execFileSync(
    process.execPath,
    [postject, executable, 'NODE_SEA_BLOB', blob, '--sentinel-fuse', FUSE, ...segment],
    { stdio: 'pipe' },
  );
  for (const part of [blob, settings, join(folder, code)]) rmSync(part);
}
