// How the canvas of a large network keeps up: frame times while it is panned, zoomed, and a node is dragged.
//   node bench/canvas/main.mjs [nodes]
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import react from '@vitejs/plugin-react';
import { chromium } from 'playwright-core';
import { build } from 'vite';

const nodes = Number(process.argv[2] ?? 1000);
/**
 * No server is needed behind this address: the route below answers its requests from the built
 * folder.
 */
const ADDRESS = 'http://canvas.localhost/';
const TYPES = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.woff2': 'font/woff2' };
/**
 * The first path that exists is launched, so the environment variable goes before the usual
 * places.
 */
const BROWSERS = [process.env.ZORVIK_BROWSER, '/usr/bin/chromium', '/usr/bin/google-chrome'];

const folder = mkdtempSync(join(tmpdir(), 'canvas-'));
// Without a config file, only the settings given here count. The output goes to the temporary
// folder, which is removed at the end.
await build({
  configFile: false,
  root: import.meta.dirname,
  base: './',
  plugins: [react()],
  logLevel: 'error',
  build: { target: 'chrome120', outDir: folder, emptyOutDir: true, chunkSizeWarningLimit: 9000 },
});
const browser = await chromium.launch({ executablePath: BROWSERS.find((path) => path && existsSync(path)) });
try {
  const page = await browser.newPage({ viewport: { width: 1200, height: 800 } });
  // Has to be in place before goto, or the first request would go out to the network. Files that
  // were not built get a 404.
  await page.route(`${ADDRESS}**`, (route) => {
    const { pathname } = new URL(route.request().url());
    const file = join(folder, pathname === '/' ? 'index.html' : pathname);
    if (!existsSync(file)) return route.fulfill({ status: 404 });
    return route.fulfill({ body: readFileSync(file), contentType: TYPES[extname(file)] });
  });
  await page.goto(`${ADDRESS}?nodes=${nodes}`);
  await page.waitForSelector('.react-flow__node');
  // The page's clock starts with its navigation, so this is the time from opening until the first
  // node was seen.
  const opened = await page.evaluate(() => performance.now());
  // Lets work that follows the first display run out, so that it does not count as panning.
  await page.waitForTimeout(1500);
  console.log(`${nodes} nodes, shown after ${Math.round(opened)} ms`);

  const [x, y] = [600, 400];
  await measure(page, 'pan, all in view', () => drag(page, [x, 60], [x - 200, 200]));
  await measure(page, 'zoom in', () => wheel(page, [x, y], -100, 16));
  await measure(page, 'pan, close up', async () => {
    // The empty point is looked up again before each drag, since the drag before has moved the
    // cards.
    for (let i = 0; i < 3; i++) await drag(page, await emptyPoint(page), [200, 300]);
  });
  const card = await page.evaluate(() => {
    const inside = [...document.querySelectorAll('.react-flow__node')].map((node) =>
      node.getBoundingClientRect(),
    );
    // A card in the middle of the window stays inside it when dragged: at most 700 + 30 + 250 =
    // 980 of 1200 across, and 500 + 12 + 160 = 672 of 800 down.
    const box = inside.find(({ left, top }) => left > 300 && left < 700 && top > 150 && top < 500);
    return [box.left + 30, box.top + 12];
  });
  await measure(page, 'drag a node', () => drag(page, card, [card[0] + 250, card[1] + 160]));
  await measure(page, 'zoom out', () => wheel(page, [x, y], 100, 20));
} finally {
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}

/**
 * Notes the time between animation frames while act runs. The list and the frame handle are kept
 * on window, because the two evaluate calls share no variables.
 */
async function measure(page, name, act) {
  await page.evaluate(() => {
    window.frames_ = [];
    let last = performance.now();
    const note = (now) => {
      window.frames_.push(now - last);
      last = now;
      window.frame_ = requestAnimationFrame(note);
    };
    window.frame_ = requestAnimationFrame(note);
  });
  await act();
  const frames = await page.evaluate(() => {
    cancelAnimationFrame(window.frame_);
    // The first interval starts at an arbitrary moment between two frames, so it is dropped. The
    // rest is sorted for at, which picks by position: of 101 frames, 0.95 takes the one at index
    // 95.
    return window.frames_.slice(1).sort((a, b) => a - b);
  });
  const at = (share) => frames[Math.floor(share * (frames.length - 1))].toFixed(1).padStart(6);
  // A frame lasts about 16.7 ms at 60 Hz, so more than 20 ms means that one was missed.
  const late = frames.filter((time) => time > 20).length;
  console.log(
    `${name.padEnd(18)} median ${at(0.5)}  95% ${at(0.95)}  worst ${at(1)} ms, ${late} of ${frames.length} late`,
  );
}

async function drag(page, [x, y], [toX, toY]) {
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Small steps with pauses give the page frames to draw in between; the whole drag takes at least
  // 450 ms. The last step lands exactly on the goal.
  for (let i = 1; i <= 45; i++) {
    await page.mouse.move(x + ((toX - x) * i) / 45, y + ((toY - y) * i) / 45);
    await page.waitForTimeout(10);
  }
  await page.mouse.up();
}

async function wheel(page, [x, y], delta, steps) {
  await page.mouse.move(x, y);
  for (let i = 0; i < steps; i++) {
    await page.mouse.wheel(0, delta);
    await page.waitForTimeout(25);
  }
}

/** A point at which nothing but the canvas itself lies. */
function emptyPoint(page) {
  // Scans in steps of 7 pixels and takes the first hit. As x is at least 700, a drag from there to
  // 200 pans by 500 pixels or more.
  return page.evaluate(() => {
    for (let y = 500; y < 760; y += 7)
      for (let x = 700; x < 1000; x += 7)
        if (document.elementFromPoint(x, y)?.classList.contains('react-flow__pane')) return [x, y];
  });
}
