/*
 * Renders short Markdown samples to static HTML and compares the strings, so no browser page is
 * needed. Attributes that carry only looks are stripped first, which leaves tags, links and text
 * to compare. Single lines go straight to the inline renderer, while the last test draws the whole
 * view to see how blocks and options work together.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { renderInlineMarkdown, resolveImageSource } from './MarkdownInline';
import { MarkdownView } from './MarkdownView';

const plain = (markup: string) => markup.replace(/ (class|style|draggable)="[^"]*"/g, '');
const inline = (text: string) => plain(renderToStaticMarkup(renderInlineMarkdown(text, 'k')));

test.each([
  ['See https://a.org/x.', 'See <a href="https://a.org/x">https://a.org/x</a>.'],
  ['[a **b**](http://c.org)', '<a href="http://c.org">a <strong>b</strong></a>'],
  ['[run](javascript:alert(1))', 'run)'],
  ['*a _b_* `**c**`', '<em>a <em>b</em></em> <code>**c**</code>'],
  ['River_level_now and _so_ on', 'River_level_now and <em>so</em> on'],
  ['from $5 to $6', 'from $5 to $6'],
  ['with $x_i$, too', 'with <span><span>xᵢ</span></span>, too'],
  ['![Plan](image:none)', '<span>[picture: Plan not found]</span>'],
  ['<script>', '&lt;script&gt;'],
])('the line %j', (text, markup) => {
  expect(inline(text)).toBe(markup);
});

// "image:constructor" must give undefined although every plain object inherits a property of that
// name: names have to be the object's own.
test('only pictures of the model, of the web and within the text are shown', () => {
  const images = { plan: 'data:image/png;base64,AA' };
  const sources = [
    'image:plan',
    'image:constructor',
    'HTTPS://a.org/b.png',
    'data:image/bmp;base64,AA',
    'file:///etc/x.png',
  ];
  expect(sources.map((src) => resolveImageSource(src, { images }))).toEqual([
    images.plan,
    undefined,
    'HTTPS://a.org/b.png',
    undefined,
    undefined,
  ]);
});

test('a title that the place shows itself is left out', () => {
  const draw = (text: string) =>
    plain(renderToStaticMarkup(<MarkdownView text={text} skipTitle noPictures />));
  // The div is directly followed by the figure, which shows that nothing of the title is left.
  expect(draw('# Title\n![A](image:a)')).toContain('<div><figure><span>[picture: A]</span>');
  // A heading of level 2 stays, even as the first block.
  expect(draw('## Second')).toContain('<h2>Second</h2>');
});
