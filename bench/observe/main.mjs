// How soon a finding shows: from the click on a state to the frame with the new charts, in the whole application.
//   node bench/observe/main.mjs [nodes]
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { build, dist } from '../../scripts/build.mjs';

const nodes = Number(process.argv[2] ?? 30);
const CLICKS = 40;
const STATES = ['Low', 'Medium', 'High'];

await build();
/**
 * This folder is the user data of the application, so the port file, the model and the lock of the
 * engine service all lie under it and go with it at the end.
 */
const folder = mkdtempSync(join(tmpdir(), 'observe-'));
const host = spawn(process.execPath, [join(dist, 'host', 'main.mjs')], {
  env: { ...process.env, ZORVIK_USER_DATA: folder, ZORVIK_HEADLESS: '1', ZORVIK_DEBUG_PORT: '1' },
  stdio: 'ignore',
});
try {
  const page = await openPage();
  const file = join(folder, 'Observe.cmpx');
  writeFileSync(file, JSON.stringify(discreteModel(nodes)));
  await dropFile(page, file);
  await page.locator('header').getByText('Observe.cmpx').waitFor();
  await page.getByRole('button', { name: 'Calculate', exact: true }).click();
  await page.locator('footer').getByText('Calc (DD):').waitFor();
  // From here on a click on a state has to bring new charts without a press on Calculate, which is
  // what timeOfClick waits for.
  await page.getByRole('button', { name: /Auto-calc/ }).click();
  const times = [];
  for (let i = 0; i < CLICKS; i++) {
    // The pause lies outside the measured time and keeps the clicks apart.
    await page.waitForTimeout(600);
    // The states go round, Low, Medium, High, Low, so that no click repeats the one before. A
    // click that left the text of the last card as it was would keep timeOfClick waiting.
    times.push(await timeOfClick(page, STATES[i % STATES.length]));
  }
  times.sort((a, b) => a - b);
  // Takes a place in the sorted times without interpolation: of 40 times the median is at index
  // 19, 95% at 37 and the worst at 39.
  const at = (share) => Math.round(times[Math.floor(share * (times.length - 1))]);
  console.log(`${nodes} nodes, click to charts: median ${at(0.5)}, 95% ${at(0.95)}, worst ${at(1)} ms`);
} finally {
  // The order matters: the host goes first, then the engine service, whose process number is read
  // from the folder, and the folder last. Removal is tried again while files are still held.
  host.kill();
  await once(host, 'exit');
  endEngineService();
  await wait(500);
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
}

/** From the moment of the click until a frame with other figures on the last card was drawn. */
async function timeOfClick(page, state) {
  // Only sets the watch and returns at once. The promise stays on the window, because returning it
  // would make this call wait for a click that comes after it.
  await page.evaluate(
    (last) => {
      const card = document.querySelector(`.react-flow__node[data-id="${last}"]`);
      window.shown_ = new Promise((resolve) => {
        let clicked = 0;
        // Listens in the capture phase, ahead of handlers further down the page, and takes the
        // time of the event itself, which runs on the same clock as performance.now().
        window.addEventListener('click', ({ timeStamp }) => (clicked = timeStamp), {
          capture: true,
          once: true,
        });
        const before = card.textContent;
        const observer = new MutationObserver(() => {
          // Changes that leave the text equal, such as a new style or a replaced element, do not
          // count as an answer.
          if (card.textContent === before) return;
          observer.disconnect();
          // A message that is sent when a frame begins comes after that frame is drawn.
          requestAnimationFrame(() => {
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = () => resolve(performance.now() - clicked);
            port2.postMessage('');
          });
        });
        observer.observe(card, { subtree: true, childList: true, characterData: true });
      });
    },
    `n${nodes - 1}`,
  );
  await page.locator('.react-flow__node[data-id="n0"]').getByRole('button', { name: state }).click();
  return page.evaluate(() => window.shown_);
}

/** States that depend on the node before and the one above. The first node is shown with its states to press. */
function discreteModel(count) {
  // For 30 nodes the columns are 6 high. Node 8 hangs on 7 and 2, node 3 only on 2, and node 6,
  // the top of the second column, on 5 and 0.
  const rows = Math.ceil(Math.sqrt(count));
  const parentsOf = (i) => [i - 1, i - rows].filter((parent) => parent >= 0);
  const name = (i) => `n${i}`;
  return {
    id: 'observe',
    networks: [
      {
        id: 'net',
        name: 'Net',
        nodes: Array.from({ length: count }, (_, i) => ({
          id: name(i),
          name: `Quantity ${i}`,
          ...(i === 0 && { chart: { view: 'data' } }),
          graphics: { graph: { position: { x: Math.floor(i / rows) * 290, y: (i % rows) * 160 } } },
          configuration: {
            type: 'Labelled',
            states: STATES,
            table: { type: 'Manual', probabilities: probabilities(parentsOf(i).length) },
          },
        })),
        links: Array.from({ length: count }, (_, i) =>
          parentsOf(i).map((parent) => ({ parent: name(parent), child: name(i) })),
        ).flat(),
      },
    ],
    links: [],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'dd' },
  };
}

/** Each parent pulls its child to its own state, so that a finding is felt by all. */
function probabilities(parents) {
  const columns = Array.from({ length: 3 ** parents }, (_, column) => {
    const weights = STATES.map((_, state) => {
      // The column number holds the parents' states as digits of base 3, the first parent fastest.
      // Column 5 of two parents means High and Medium, so the weights are 1, 42 and 43 of 86.
      // Without parents there is one column of 1, 2 and 3 sixths.
      const same = Array.from({ length: parents }, (_, at) => Math.floor(column / 3 ** at) % 3 === state);
      return 1 + state + 40 * same.filter(Boolean).length;
    });
    const total = weights.reduce((sum, weight) => sum + weight, 0);
    return weights.map((weight) => weight / total);
  });
  // Turned round, since the table has a row for each state and a column for each combination of
  // parents.
  return STATES.map((_, state) => columns.map((column) => column[state]));
}

async function openPage() {
  const portFile = join(folder, 'window', 'DevToolsActivePort');
  // The port is the first line of the file, so it is whole only once a line break follows it.
  while (!existsSync(portFile) || !readFileSync(portFile, 'utf8').includes('\n')) await wait(50);
  const browser = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(portFile, 'utf8').split('\n')[0]}`,
  );
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  // The browser may list other pages too; ours is the one at the root of a local port.
  const isOurs = (page) => /^http:\/\/127\.0\.0\.1:\d+\/$/.test(page.url());
  while (!pages().some(isOurs)) await wait(50);
  const page = pages().find(isOurs);
  await page.getByRole('button', { name: 'New model' }).waitFor();
  // Waits for the engine as well, so that its start does not fall into the first calculation.
  while (!(await page.evaluate(async () => (await window.desktop.getEngineStatus()) === 'ready')))
    await wait(50);
  return page;
}

/**
 * The protocol takes the path itself, so the page gets a real file with no dialog. The three
 * events come in the order of a drag by hand.
 */
async function dropFile(page, path) {
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'])
    await session.send('Input.dispatchDragEvent', { type, x: 500, y: 400, data });
}

/** It would wait for further clients. */
function endEngineService() {
  // The lock file holds the process number. A missing file and a process that is already gone both
  // throw, and both mean that there is nothing to end.
  try {
    process.kill(Number(readFileSync(join(folder, '.zorvik', 'sidecar', 'sidecar.lock'), 'utf8')));
  } catch {
    // It has ended before.
  }
}
