/*
 * Requests through the pipe of the running engine service, as the application sends them.
 *   node bench/run.mjs bench/service/main.ts
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Model, Node } from '../../common/document/documentTypes';
import { frameMessage, MessageReader } from '../../common/protocol/framing';
import type { EngineReply } from '../../common/routes/calculationTypes';

const REPETITIONS = 300;

const home = mkdtempSync(join(tmpdir(), 'service-'));
const service = spawn(process.execPath, ['scripts/engine.mjs', '--home', home], {
  stdio: ['ignore', 'pipe', 'inherit'],
});
try {
  const ask = await client(await pipeOf());
  const rows = [
    ...(await cases(ask, 'twenty discrete nodes', discrete(20), 5)),
    ...(await cases(ask, 'twenty continuous nodes, 1,000 draws', continuous(20, 1000), 50)),
    await measure('results/evaluate: a curve of 200 points', 5, () => curve(ask)),
    ...(await whileCalculating(ask)),
  ];
  console.table(rows);
  console.log('Milliseconds, with the way through the pipe and back.');
} finally {
  service.kill();
  await new Promise((resolve) => service.once('exit', resolve));
  rmSync(home, { recursive: true, force: true });
}

type Ask = (route: string, body?: object) => Promise<EngineReply>;

/** A case of a document that is sent along each time, and of one that the service holds. */
async function cases(ask: Ask, name: string, model: Model, goal: number) {
  const last = model.networks[0].nodes.length - 1;
  const request = (value: number) => ({
    dataSets: [
      { id: 'Case', observations: [{ node: `n${last}`, entries: [{ value, weight: 1 }] }], results: [] },
    ],
    particle: true,
  });
  const { modelToken } = await ask('calculate/stream', { model, ...request(0) });
  let next = 0;
  return [
    await measure(`${name}: next case`, goal, () =>
      ask('calculate/stream', { modelToken, ...request(next++ % 2) }),
    ),
    await measure(`${name}: document changed`, goal, () =>
      ask('calculate/stream', { model: { ...model, name: `${next++}` }, ...request(next % 2) }),
    ),
  ];
}

function curve(ask: Ask) {
  return ask('results/evaluate', { law: { family: 'Gamma', params: [2, 3] }, curve: { points: 200 } });
}

/** What else is asked for while long calculations keep all threads busy. */
async function whileCalculating(ask: Ask) {
  const model = continuous(40, 2_000_000);
  const data = { id: 'Case', observations: [], results: [] };
  const { threads } = (await ask('threads')) as EngineReply & { threads: number };
  const long = Array.from({ length: threads }, (_, i) =>
    ask('calculate/stream', {
      model: { ...model, id: `long ${i}` },
      dataSets: [data],
      particle: true,
      calcId: 'long',
    }),
  );
  await new Promise((resolve) => setTimeout(resolve, 500));
  const rows = [
    await measure('version while all threads calculate', 5, () => ask('version')),
    await measure('a curve while all threads calculate', 5, () => curve(ask)),
  ];
  await ask('calculate/cancel', { calcId: 'long' });
  const idle = (await Promise.all(long)).find(({ reason }) => reason !== 'cancelled');
  if (idle) throw new Error(`The threads were not busy: ${idle.message ?? 'a calculation had ended'}`);
  return rows;
}

async function measure(request: string, goal: number, work: () => Promise<EngineReply>) {
  const times: number[] = [];
  for (let i = 0; i < REPETITIONS; i++) {
    const started = performance.now();
    const { status = 'success', message, messages } = await work();
    times.push(performance.now() - started);
    if (status !== 'success') throw new Error(`${request}: ${message ?? messages}`);
  }
  times.sort((a, b) => a - b);
  const [median, slow] = [0.5, 0.95].map((share) =>
    Number(times[Math.floor(share * times.length)].toPrecision(3)),
  );
  return { request, median, 'slowest of twenty': slow, goal };
}

function discrete(count: number): Model {
  const nodes = Array.from({ length: count }, (_, i): Node => {
    const columns = 2 ** Math.min(i, 2);
    const chances = Array.from({ length: columns }, (_, column) => (1 + ((i + 3 * column) % 7)) / 8);
    const probabilities = [chances.map((chance) => 1 - chance), chances];
    return {
      id: `n${i}`,
      name: `Node ${i}`,
      configuration: { type: 'DiscreteReal', states: ['0', '1'], table: { type: 'Manual', probabilities } },
    };
  });
  return modelOf(nodes);
}

function continuous(count: number, draws: number): Model {
  const nodes = Array.from({ length: count }, (_, i): Node => {
    const expression = i < 2 ? 'Normal(1, 1)' : `Normal(abs(n${i - 1}) - n${i - 2} / 2, 1)`;
    const table = { type: 'Expression' as const, expressions: [expression] };
    return {
      id: `n${i}`,
      name: `Node ${i}`,
      configuration: { type: 'ContinuousInterval', simulated: true, table },
    };
  });
  return { ...modelOf(nodes), settings: { particle: { count: draws } } };
}

/** Each node depends on the two before it. */
function modelOf(nodes: Node[]): Model {
  const links = nodes.flatMap(({ id }, i) =>
    nodes.slice(Math.max(0, i - 2), i).map((parent) => ({ parent: parent.id, child: id })),
  );
  return { id: 'Bench', name: 'Bench', networks: [{ id: 'net', name: 'Net', nodes, links }], dataSets: [] };
}

function pipeOf(): Promise<string> {
  return new Promise((resolve, reject) => {
    createInterface(service.stdout).on('line', (line) => {
      if (line.startsWith('{"_sidecar":')) resolve(JSON.parse(line).pipe);
    });
    service.once('exit', (code) => reject(new Error(`The service ended (${code}).`)));
  });
}

async function client(pipe: string): Promise<Ask> {
  const socket = connect(pipe);
  const waiting = new Map<number, (answer: EngineReply) => void>();
  const fail = (reason: string) => socket.destroy(new Error(reason));
  const reader = new MessageReader({
    onMessage(message) {
      const { id, result, error } = message as {
        id?: number;
        result?: EngineReply;
        error?: { message: string };
      };
      if (id !== undefined) waiting.get(id)?.(result ?? { status: 'error', message: error?.message });
    },
    onUnreadable: fail,
    onOversize: () => fail('An answer was too long.'),
    onBadHeader: () => fail('An answer came without its length.'),
  });
  socket.on('data', (chunk) => reader.push(chunk));
  let last = 0;
  const call = (method: string, params: object) =>
    new Promise<EngineReply>((resolve) => {
      waiting.set(++last, resolve);
      socket.write(frameMessage({ jsonrpc: '2.0', id: last, method, params }));
    });
  await call('handshake', { protocol: '0.27', client: { name: 'Bench', version: '1' } });
  return (route, body = {}) => call(`public/v1/${route}`, body);
}
