// How long the page stands still with large data and a large network: the longest task of each deed, and how much of it
// the processor worked for the page. A build can be named, so that two are measured on the same machine.
//   node bench/pauses/main.mjs [rows] [nodes] [folder of a build]
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { rolldown } from 'rolldown';
import { build, dist } from '../../scripts/build.mjs';

/**
 * An argument left out keeps its default. A folder is the third argument, so it needs both numbers
 * before it.
 */
const [rows = 100_000, nodes = 1000] = process.argv.slice(2, 4).map(Number);
const folder = process.argv[4] ?? dist;
/** A deed is over when the page has had no long task for so long, in milliseconds. */
const QUIET = 700;

if (!process.argv[4]) await build();
const scratch = mkdtempSync(join(tmpdir(), 'pauses-'));
/**
 * The helper is TypeScript, so it is bundled before plain Node imports it. The path is relative,
 * so the script has to start in the root of the repository.
 */
const bundle = await rolldown({ input: 'host/testing/clickInDialog.ts', platform: 'node' });
await bundle.write({ file: join(scratch, 'dialogs.mjs') });
const { clickInDialog } = await import(join(scratch, 'dialogs.mjs'));

await inApplication('data', async ({ page, documents, measure }) => {
  const button = (name) => page.getByRole('button', { name, exact: true }).last();
  const press = (name, place) => measure(name, () => place.click());
  writeFileSync(join(documents, 'wear.csv'), csvText());
  await button('Open data file').click();
  await measure(`open ${rows} rows`, () => clickInDialog(page, 'wear.csv', 2));
  await page.getByPlaceholder('Search analysis types').fill('linear regression');
  await press('choose a regression', page.getByRole('button', { name: /^Linear regression/ }));
  await page.getByRole('combobox', { name: 'outcome' }).click();
  await page.getByRole('option', { name: 'wear' }).click();
  await button('Select all').click();
  await page.getByLabel('Network name').click();
  await measure('a key in its name', () => page.keyboard.press('q'));
  await press('Analyse', button('Analyse'));
  // Waits for the results outside the measurement, which may have ended as soon as the page was
  // quiet.
  await page.getByRole('row', { name: /^load/ }).first().waitFor();
  await press('its page “Data”', page.getByRole('tab', { name: 'Data', exact: true }));
  await page.getByRole('textbox', { name: 'Row 2, load' }).first().click();
  await measure('the first key in a cell', () => page.keyboard.press('3'));
  await measure('the next key', () => page.keyboard.press('4'));
  await press('save the data set', button('Save'));
});

// Each kind gets a fresh host and a data folder of its own, so neither meets what the other left
// behind.
for (const kind of ['discrete', 'continuous'])
  await inApplication(kind, async ({ page, measure }) => {
    const file = join(scratch, `${kind}.cmpx`);
    writeFileSync(file, JSON.stringify(largeModel(kind)));
    await measure(`open ${nodes} ${kind} nodes`, () => dropFile(page, file));
    await page.locator('header').getByText(`${kind}.cmpx`).waitFor();
    // The deed includes waiting for the footer. With the click alone, a calculation that leaves
    // the page quiet for longer than QUIET would end the trace before its results are drawn.
    await measure('Calculate', async () => {
      await page.getByRole('button', { name: 'Calculate', exact: true }).click();
      await page.locator('footer').getByText('Calc (DD):').waitFor();
    });
    await measure('add a node', () => page.keyboard.press('n'));
    await measure('a letter of its name', () => page.keyboard.press('q'));
    // Ends the typing, so that the undo after it goes to the model and not to the text field. The
    // name and the node are then undone one by one.
    await page.keyboard.press('Enter');
    await measure('undo the name', () => page.keyboard.press('Control+z'));
    await measure('undo the node', () => page.keyboard.press('Control+z'));
  });

await inApplication('cases', async ({ page, measure }) => {
  const file = join(scratch, 'cases.cmpx');
  // Twelve cases with one finding each on n0, from 8 up to 11.67 in steps of a third, about its
  // mean of 10.
  const dataSets = Array.from({ length: 12 }, (_, i) => ({
    id: `Case ${i + 1}`,
    observations: [{ network: 'net', node: 'n0', entries: [{ value: 8 + i / 3, weight: 1 }] }],
  }));
  const settings = { engine: 'particle', particle: { count: 4000 } };
  writeFileSync(file, JSON.stringify({ ...largeModel('continuous', 360), dataSets, settings }));
  await dropFile(page, file);
  await page.locator('header').getByText('cases.cmpx').waitFor();
  await measure('Calculate 12 cases of 360', async () => {
    await page.getByRole('button', { name: 'Calculate', exact: true }).click();
    await page.locator('footer').getByText('Calc (TRAVEX):').waitFor({ timeout: 120_000 });
    // The trace stays open for eight seconds after the text first shows, so that long tasks that
    // follow it still count.
    await wait(8000);
  });
});
rmSync(scratch, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
// The connections to the browsers are not closed above, so the end is not left to Node.
process.exit(0);

/**
 * Starts the host on its own data folder, joins its page through the debug port and hands it to
 * the given steps. The host is ended even when a step fails, and its exit is awaited before the
 * next one starts.
 */
async function inApplication(name, use) {
  const data = join(scratch, name);
  const documents = join(data, 'Documents');
  mkdirSync(documents, { recursive: true });
  const host = spawn(process.execPath, [join(folder, 'host', 'main.mjs')], {
    env: { ...process.env, ZORVIK_USER_DATA: data, ZORVIK_HEADLESS: '1', ZORVIK_DEBUG_PORT: '1' },
    stdio: 'ignore',
  });
  try {
    const portFile = join(data, 'window', 'DevToolsActivePort');
    while (!existsSync(portFile)) await wait(100);
    const [port] = readFileSync(portFile, 'utf8').split('\n');
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const [page] = browser.contexts().flatMap((context) => context.pages());
    await page.getByRole('button', { name: 'Open data file', exact: true }).waitFor();
    const session = await page.context().newCDPSession(page);
    // All measurements in one application share this session, so they must run one after another:
    // each starts and ends the trace on it.
    await use({ page, documents, measure: (deed, act) => measure(page, session, deed, act) });
  } finally {
    host.kill();
    await once(host, 'exit');
  }
}

/**
 * Runs the deed under a trace, waits until the page is quiet, then looks for the longest task on
 * the main thread of the page.
 */
async function measure(page, session, deed, act) {
  const events = [];
  const collect = ({ value }) => events.push(...value);
  session.on('Tracing.dataCollected', collect);
  // The first category brings the tasks, the second the names of the threads by which those of the
  // page are told apart.
  const traceConfig = { includedCategories: ['toplevel', '__metadata'] };
  await session.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig });
  await act();
  // The clock starts at the end of the deed, so the wait lasts at least 700 ms. A long task
  // reported after 600 ms starts it again and makes the wait 1300 ms or more.
  await page.evaluate(async (quiet) => {
    let last = performance.now();
    const observer = new PerformanceObserver(() => (last = performance.now()));
    observer.observe({ type: 'longtask' });
    while (performance.now() - last < quiet) await new Promise((resolve) => setTimeout(resolve, 50));
    observer.disconnect();
  }, QUIET);
  // Listens before asking for the end, or the answer could be missed. Events still arrive between
  // the two, so the collector is taken off only after completion.
  const ended = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve));
  await session.send('Tracing.end');
  await ended;
  session.off('Tracing.dataCollected', collect);
  // A thread number counts only together with its process.
  const threadOf = ({ pid, tid }) => `${pid} ${tid}`;
  const isPage = ({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain';
  const pages = events.filter(isPage).map(threadOf);
  const tasks = events.filter((event) => /RunTask$/.test(event.name) && pages.includes(threadOf(event)));
  // Trace times are in microseconds: 180000 becomes 180 ms. dur is time on the clock and tdur time
  // on the processor, and the two maxima may belong to different tasks. Without tasks the result
  // is 0.
  const longest = (member) => tasks.reduce((most, task) => Math.max(most, task[member] ?? 0), 0) / 1000;
  console.log(`${deed.padEnd(26)} ${longest('tdur').toFixed(0)} ms worked, ${longest('dur').toFixed(0)} ms`);
}

async function dropFile(page, path) {
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'])
    await session.send('Input.dispatchDragEvent', { type, x: 500, y: 400, data });
}

function csvText() {
  const lines = Array.from({ length: rows }, (_, i) => {
    // Made from the row number alone, so the data are the same on each run. Row 1 has load 7.919
    // and heat 47.29, and with 0.124 from the last term its wear is 30.6910.
    const [load, heat] = [((i * 7919) % 12_000) / 1000, 20 + ((i * 104_729) % 6000) / 100];
    const wear = (10 + 2 * load + 0.1 * heat + ((i * 31) % 997) / 250).toFixed(4);
    return [`R${i}`, load, heat, ['yard', 'quay', 'dock'][i % 3], i % 7 ? 'no' : 'yes', wear].join();
  });
  return ['record,load,heat,place,worn,wear', ...lines].join('\n');
}

/** Rows of 30 nodes, each with the one before as its cause. */
function largeModel(kind, count = nodes) {
  // Nodes 0, 30, 60 and so on have no cause, so 1000 nodes make 34 separate chains with 966 links.
  const isFirst = (i) => i % 30 === 0;
  // The rows are False and True, the columns the states of the cause: after True the node is True
  // with 0.7, after False with 0.2.
  const yesOrNo = (i) => ({
    type: 'Boolean',
    states: ['False', 'True'],
    table: {
      type: 'Manual',
      probabilities: isFirst(i)
        ? [[0.4], [0.6]]
        : [
            [0.8, 0.3],
            [0.2, 0.7],
          ],
    },
  });
  // A mean of 10 stays 10 along the chain, as 0.9 * 10 + 1 = 10, so the values do not drift
  // however long the row is.
  const sampled = (i) => ({
    type: 'ContinuousInterval',
    simulated: true,
    states: [],
    table: { type: 'Expression', expressions: [`Normal(${isFirst(i) ? 10 : `0.9 * n${i - 1} + 1`}, 4)`] },
  });
  const list = Array.from({ length: count }, (_, i) => ({
    id: `n${i}`,
    name: `Node ${i}`,
    configuration: kind === 'continuous' ? sampled(i) : yesOrNo(i),
    graphics: { graph: { position: { x: (i % 30) * 230, y: Math.floor(i / 30) * 170 } } },
  }));
  const links = list.flatMap(({ id }, i) => (isFirst(i) ? [] : [{ parent: `n${i - 1}`, child: id }]));
  return { networks: [{ id: 'net', name: 'Net', nodes: list, links }], links: [], dataSets: [] };
}
