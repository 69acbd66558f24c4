/*
 * Passes params through JSON between one `listNames` and one `listKeeper`, so the test covers both
 * ends of the exchange. The two share state across the sends, which makes their order matter: what
 * is kept at one step decides what the next can restore.
 */
import { expect, test } from 'vitest';
import { listKeeper, listNames } from './repeatedLists';

const longList = (first: number) => Array.from({ length: 3000 }, (_, i) => ({ y: first + i, x: [i] }));

test('a long list crosses once, and each request arrives whole', () => {
  const names = listNames();
  const keep = listKeeper();
  const send = (params: Record<string, unknown>) => {
    const text = JSON.stringify(names.take(params));
    const { params: left, lists } = JSON.parse(text);
    return { size: text.length, whole: keep(left, lists) };
  };
  const spec = { rows: longList(0), covariates: ['a'], others: { wind: longList(5) } };
  const first = { construct: 'glm', spec };
  expect(send(first).whole).toEqual(first);
  const second = { modelToken: 'a', spec: { ...spec, covariates: [] } };
  const { size, whole } = send(second);
  expect(whole).toEqual(second);
  expect(size).toBeLessThan(300);

  // Others have taken their place: the page is told so, and sends them once more.
  for (let i = 1; i < 5; i++) send({ rows: longList(i) });
  // The first two lists had names 1 and 2. Four newer ones fill the four places, so those names
  // find nothing until `forget` makes the lists travel again, under new names.
  expect(send(first).whole).toBeUndefined();
  names.forget();
  expect(send(first).whole).toEqual(first);

  const many = { dataTables: Array.from({ length: 9 }, (_, i) => ({ rows: longList(i) })) };
  // Nine lists exceed the usual four places, yet the second round, which sends names alone, must
  // still find them all.
  for (let time = 0; time < 2; time++) expect(send(many).whole).toEqual(many);
});
