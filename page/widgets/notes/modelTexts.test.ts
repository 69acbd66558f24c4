/*
 * Checks the note helpers as plain functions: titles, picture size capping, references in Markdown
 * text, and the small diagrams of a model's networks. Most cases feed in hand-made text or a
 * fixture model and compare the whole result, so a changed default position or naming rule shows
 * up here. The picture case needs no canvas, because the encoder is passed in as a callback.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel, yesNoNode } from '../../model/store/testing/storeFixture';
import { nodeMarks } from './ModelDiagramView';
import { capImageDataUri, dataUriBytes, IMAGE_CAP_BYTES, referencedImages } from './modelPictures';
import { modelTitle } from './modelTitle';
import { freezeStructures, modelDiagram, referencedStructures, structureDiagram } from './structurePictures';

// Blank lines before the heading and spaces after it are dropped. A second-level heading doesn't
// count, so the file name is used and loses only its last extension, in either case. A hash
// without a space is no heading.
test.each([
  ['\n# Sea wall  \nIt holds.', 'wall.cmpx', 'Sea wall'],
  ['## Sea wall', 'Wall.v2.CMPX', 'Wall.v2'],
  ['#hashtag', null, 'Untitled model'],
])('the title of %j in %s', (text, fileName, title) => expect(modelTitle(text, fileName)).toBe(title));

test('a picture that is too large is encoded anew until it fits', async () => {
  // Four base64 characters hold three bytes: 400 give 300, and two padding signs take off two.
  expect(['A'.repeat(400), `data:,${'A'.repeat(398)}==`].map(dataUriBytes)).toEqual([300, 298]);
  // Byte counts must be divisible by three, or the repeat count is no whole number.
  const sized = (bytes: number) => `data:image/jpeg;base64,${'A'.repeat((bytes * 4) / 3)}`;
  const large = sized(600_000);
  const tries: number[][] = [];
  const shrunk = await capImageDataUri(large, (...asked) => {
    tries.push(asked);
    // The first can't be drawn, the second is still too large.
    return ['', sized(IMAGE_CAP_BYTES + 3), sized(IMAGE_CAP_BYTES)][tries.length - 1];
  });
  expect(dataUriBytes(shrunk!)).toBe(IMAGE_CAP_BYTES);
  expect(tries).toEqual([
    [1, 0.8],
    [1, 0.65],
    [0.8, 0.7],
  ]);
  // When each step of the ladder stays too large, the answer is null, not the smallest try.
  expect(await capImageDataUri(large, () => large)).toBeNull();
});

// A bare image:img-2 outside a link target doesn't count, and the live structure is left out even
// where an entry has that name.
test('a text names the pictures and structures that it shows', () => {
  const text = '![a](image:img-1) image:img-2 ![b](structure:s1) ![c](structure:live)';
  expect(referencedImages(text, { 'img-1': 'x', 'img-2': 'y' })).toEqual({ 'img-1': 'x' });
  expect(Object.keys(referencedStructures(text, { s1: 1, s2: 2, live: 3 }))).toEqual(['s1']);
});

test('the structure holds each pair of linked networks once, and what is linked inside them', () => {
  const model = linkedModel();
  const [link] = model.links!;
  // The second link joins the same two networks and merges with the first; the third names an
  // unknown network and is skipped.
  const diagram = modelDiagram({
    ...model,
    links: [link, { ...link, targetNode: 'slip' }, { ...link, sourceNetwork: 'gone' }],
  });
  expect(diagram.links).toEqual([[0, 1]]);
  // Without a stored place, networks stand 440 apart, starting at 80.
  expect(diagram.networks.map(({ x, y }) => [x, y])).toEqual([
    [80, 200],
    [520, 200],
  ]);
  expect(diagram.networks[0]).toMatchObject({
    nodes: [
      [0, 0, 'b'],
      [250, 0, 'b'],
    ],
    edges: [[0, 1]],
  });
});

// The position is looked up by network id when it has no x of its own; 7.4 rounds to 7, and an
// empty name falls back to the id.
test('older positions by network are found', () => {
  const node = {
    ...yesNoNode('a', 'A'),
    graphics: { graph: { position: { n: { x: 7.4, y: 2 } } as never } },
  };
  const networks: Model['networks'] = [{ id: 'n', name: '', nodes: [node], links: [] }];
  expect(modelDiagram({ networks }).networks[0]).toMatchObject({ name: 'n', nodes: [[7, 2, 'b']] });
});

test('nodes on one spot lie in the middle of the card', () => {
  const { centres, mark } = nodeMarks({
    x: 0,
    y: 0,
    nodes: [
      [5, 5, 'b'],
      [5, 5, 'b'],
    ],
  });
  // The last summands, 10 and 6, are half the mark's width and height.
  expect([mark, centres[0]]).toEqual([
    { width: 20, height: 12 },
    { x: 14 + 64 + 10, y: 26 + 14 + 6 },
  ]);
});

// Names s1 and s3 are taken, so the first free one is s2.
test('freezing keeps the structure as it is now, once for all places in the text', () => {
  const model = linkedModel({ structures: { s1: {}, s3: {} } });
  const live = '![x](structure:live)';
  const { text, add } = freezeStructures(`${live} and ${live}`, model);
  expect(text).toBe('![x](structure:s2) and ![x](structure:s2)');
  expect(structureDiagram('s2', () => undefined, add)).toEqual(modelDiagram(model));
  // The stored s1 is an empty object, which fails the shape check and so yields no diagram.
  expect(structureDiagram('s1', () => undefined, model.structures)).toBeUndefined();
  expect(freezeStructures('none', model)).toEqual({ text: 'none', add: {} });
});
