// An engine service for tests: a real process with the protocol and nothing to calculate.
// Options: --build <name>, --start <line to print instead of serving>, --fail <text for the error output>,
// --refuse <handshakes to refuse as too old>.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';

const option = (name, fallback) => {
  const at = process.argv.indexOf(`--${name}`);
  return at < 0 ? fallback : process.argv[at + 1];
};
const home = option('home');
const build = option('build', 'b1-1-gaaa');
const descriptor = join(home, 'sidecar.json');
const clients = new Set();
let replacedBy = null;

const frame = (message) => {
  const body = JSON.stringify(message);
  return `Content-Length: ${Buffer.byteLength(body)}\r\n\r\n${body}`;
};

function onMessages(socket, handle) {
  let text = '';
  socket.setEncoding('latin1').on('data', (chunk) => {
    text += chunk;
    for (;;) {
      const header = /^Content-Length: (\d+)\r\n\r\n/.exec(text);
      const end = header && header[0].length + Number(header[1]);
      if (!header || text.length < end) return;
      const body = text.slice(header[0].length, end);
      text = text.slice(end);
      handle(JSON.parse(Buffer.from(body, 'latin1').toString('utf8')));
    }
  });
  socket.on('error', () => {});
}

const methods = {
  handshake: () => ({ result: { engine: `built-in 1.0.0 (${build})`, protocol: '0.36', pid: process.pid } }),
  'public/v1/version': () => ({ result: { coreBuild: build, threads: process.env.ZORVIK_ENGINE_THREADS } }),
  'public/v1/echo': ({ params }) => ({ result: params }),
  'public/v1/die': () => process.exit(1),
  /** Answers only when cancelled, or, in a service that took over, at once. */
  'public/v1/long': ({ id }, socket) => {
    socket.write(frame({ method: '$/progress', params: { token: id, value: build } }));
    return process.argv.includes('--replace') ? { result: build } : null;
  },
  handOver: ({ params }) => {
    replacedBy = params.engine;
    for (const client of clients) client.write(frame({ method: '$/engineReplaced', params }));
    setTimeout(() => process.exit(0), 50);
    return { result: true };
  },
};

let refusals = Number(option('refuse', 0));
function answer(message, socket) {
  const { id, method, params } = message;
  const reply = (outcome) => outcome && socket.write(frame({ ...outcome, id, jsonrpc: '2.0' }));
  if (method === '$/cancelRequest') {
    socket.write(frame({ error: { code: -32800, message: 'cancelled' }, id: params.id, jsonrpc: '2.0' }));
  } else if (method === 'handshake' && refusals-- > 0) {
    reply({ error: { code: -32010, message: 'Too old.', data: { fit: 'SIDECAR_TOO_OLD' } } });
  } else if (replacedBy) {
    reply({ error: { code: -32030, message: 'replaced' } });
  } else {
    reply(
      methods[method]?.(message, socket) ??
        (method in methods ? null : { error: { code: -32601, message: 'no' } }),
    );
  }
}

function runningPipe() {
  try {
    return JSON.parse(readFileSync(descriptor, 'utf8')).pipe;
  } catch {
    return undefined;
  }
}

/** Asks the running service to end. */
function takeOver(pipe) {
  return new Promise((resolve) => {
    const running = connect(pipe);
    running.resume().on('error', resolve).on('close', resolve);
    running.write(frame({ id: 1, method: 'handOver', params: { engine: build } }));
  });
}

mkdirSync(home, { recursive: true });
if (option('fail')) {
  process.stderr.write(option('fail'));
  process.exitCode = 1;
} else if (option('start')) {
  console.log(option('start'));
} else {
  const running = process.argv.includes('--replace') && runningPipe();
  const pipe =
    process.platform === 'win32' ? `\\\\.\\pipe\\fake-${process.pid}` : join(home, `${process.pid}.sock`);
  const server = createServer((socket) => {
    clients.add(socket);
    socket.on('close', () => {
      clients.delete(socket);
      // Ends itself like the real one, so that no test leaves a process behind.
      setTimeout(() => clients.size === 0 && process.exit(0), 300);
    });
    onMessages(socket, (message) => answer(message, socket));
  });
  server.listen(pipe, async () => {
    writeFileSync(descriptor, JSON.stringify({ pipe, started: new Date().toISOString() }));
    // Only now: the clients of the old service look for this one as soon as that has ended.
    if (running) await takeOver(running);
    console.log(
      `working in ${option('directoryWorking')}\n{"_sidecar":"ready","pipe":${JSON.stringify(pipe)}}`,
    );
  });
  process.on('exit', () => rmSync(pipe, { force: true }));
  setTimeout(() => process.exit(0), 15_000);
}
