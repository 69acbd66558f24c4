/*
 * Checks the choice of substitute models, the judgement of a model by its abilities and name, and
 * the shortening of a refusal. All of it runs on small catalogues built here, without network or
 * files.
 */
import { expect, test } from 'vitest';
import type { ModelInfo } from '../../common/bridge/assistantTypes';
import { buildModelChain, refusalReason } from './modelChain';
import { isReasoningModel, unsuitableReason } from './modelSuitability';

/**
 * States no output limit, so the default of 8192 counts unless a test sets another.
 */
const model = (id: string, more: Partial<ModelInfo> = {}): ModelInfo => ({
  id,
  name: id,
  free: true,
  structured: true,
  reasoning: false,
  tools: true,
  ...more,
});

test('free models are replaced by free ones: the roomier first, then the steady', () => {
  // Against 8192 for the requested model, 9000 is roomier and an equal limit is merely steady. The
  // others drop out: one by its reasoning name, one for lacking structured output, one for lacking
  // tools despite its 90,000, and one for not being free.
  const catalogue = [
    model('x/asked'),
    model('x/steady'),
    model('x/thinking'),
    model('x/loose', { structured: false }),
    model('x/mute', { tools: false, maxCompletionTokens: 90_000 }),
    model('x/roomy', { maxCompletionTokens: 9000 }),
    model('x/paid', { free: false, maxCompletionTokens: 90_000 }),
  ];
  expect(buildModelChain('x/asked', catalogue, { tools: true })).toEqual(['x/asked', 'x/roomy', 'x/steady']);
  expect(buildModelChain('x/unknown', catalogue, { tools: true })).toEqual(['x/unknown']);
});

test('paid models are replaced by those of the nearest price', () => {
  const paid = (id: string, promptPrice: number, maxCompletionTokens: number) =>
    model(id, { free: false, promptPrice, maxCompletionTokens });
  // The distances from price 2 are 7, 1 and 1. The tie goes to the larger output, 9500 before
  // 9000, and the farthest falls to the limit of three.
  const catalogue = [
    paid('far', 9, 99_000),
    paid('asked', 2, 8000),
    paid('near', 3, 9000),
    paid('too', 1, 9500),
  ];
  expect(buildModelChain('asked', catalogue, {})).toEqual(['asked', 'too', 'near']);
});

test('a model is judged by what it can and by its name', () => {
  const reason = (id: string, more?: Partial<ModelInfo>) =>
    unsuitableReason(model(id, more), { tools: true });
  expect(reason('acme/voice', { audio: true })).toBe('it writes audio, not text');
  expect(reason('acme/chat', { tools: false })).toMatch('can’t call tools');
  expect(reason('acme/chat-3.2-3b-instruct')).toBe('too small (3B parameters) to keep to the reply format');
  expect(reason('acme/chat-1.5b')).toMatch('1.5B');
  expect(reason('acme/Shield-9b')).toMatch('safety classifier');
  // 7 is the smallest size allowed. In "8x7b" no separator stands before the 7, so no size is read
  // and none is held against it.
  expect(['acme/chat-7b', 'acme/mix-8x7b', 'acme/chat'].map((id) => reason(id))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);

  // The neutral name makes sure that the id alone decides.
  const thinks = (id: string) => isReasoningModel(model(id, { name: 'Chat' }));
  expect(['acme/o3-mini', 'acme/r1-distill', 'acme/QwQ-32b'].map(thinks)).toEqual([true, true, true]);
  // Near misses: the short names count only between separators or at the end.
  expect(['acme/o3x', 'acme/pro1', 'acme/gpt-4o'].map(thinks)).toEqual([false, false, false]);
});

test('a refusal becomes a few words', () => {
  // The dot inside the id ends no sentence, because white space must follow it.
  expect(refusalReason('a/b.c', 'a/b.c is not a valid model ID. See the list.')).toBe('not a valid model ID');
  expect(refusalReason('a', '.')).toBe('refused');
  expect(refusalReason('a/b', 'x'.repeat(300))).toHaveLength(120);
});
