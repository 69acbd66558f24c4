import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';

interface DomNode {
  nodeId: number;
  nodeValue: string;
  localName: string;
  children?: DomNode[];
  shadowRoots?: DomNode[];
}

const TRIES = 100;

/** For tests: clicks a text in a dialog of the platform, which the page's own selectors cannot reach. */
export function clickInDialog(page: Page, text: string, clicks = 1) {
  return untilShown(page, text, async (browser, { nodeId }) => {
    await browser.send('DOM.scrollIntoViewIfNeeded', { nodeId });
    const { quads } = await browser.send('DOM.getContentQuads', { nodeId });
    const [left, top, right, , , bottom] = quads[0] as [number, number, number, number, number, number];
    await page.mouse.click((left + right) / 2, (top + bottom) / 2, { clickCount: clicks });
  });
}

/** For tests: waits until a dialog shows the text; answers all texts of the dialogs then open. */
export function dialogTexts(page: Page, text: string): Promise<string[]> {
  return untilShown(page, text, async (_, __, nodes) => nodes.map((node) => node.nodeValue).filter(Boolean));
}

/** Tries again while the text is missing or not drawn yet. */
async function untilShown<Answer>(
  page: Page,
  text: string,
  use: (browser: CDPSession, found: DomNode, nodes: DomNode[]) => Promise<Answer>,
) {
  const browser = await page.context().newCDPSession(page);
  try {
    for (let tries = 0; tries < TRIES; tries++) {
      const nodes = await dialogNodes(browser);
      // The last is on top.
      const found = nodes.findLast((node) => node.nodeValue === text);
      const answer =
        found &&
        (await use(browser, found, nodes).then(
          (value) => ({ value }),
          () => undefined,
        ));
      if (answer) return answer.value;
      await wait(50);
    }
    throw new Error(`No dialog shows "${text}".`);
  } finally {
    // The click may have closed the window.
    await browser.detach().catch(() => {});
  }
}

async function dialogNodes(browser: CDPSession) {
  const { root } = await browser.send('DOM.getDocument', { depth: -1, pierce: true });
  const roots = nodesOf(root).filter((node) => node.localName === 'modeller-dialogs');
  return roots.flatMap(nodesOf);
}

function nodesOf(node: DomNode): DomNode[] {
  return [node, ...[...(node.children ?? []), ...(node.shadowRoots ?? [])].flatMap(nodesOf)];
}
