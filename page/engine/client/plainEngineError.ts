const ENGINE_ENDED =
  'The engine stopped during the calculation and is starting again. Nothing in your model has changed: calculate again once it is ready.';

/** What other engines call things, and what the user knows them as. */
const WORDS: [RegExp, string][] = [
  [/\s*\((?:it )?may be rao[- ]?blackwellised\s*\/?\s*marginal[- ]?only\)/gi, ''],
  [/rao[- ]?blackwellised\s*\/?\s*marginal[- ]?only/gi, 'computed exactly'],
  [/(?:warm (?:tpx|particle) |particle )population/gi, 'particle-engine results'],
  [/per-particle samples/gi, 'particle-engine results'],
];

/** The engine's message without the class that it came from, and in plain words where nothing came back. */
export function plainEngineError(message: string): string {
  const plain = message.replace(/^\s*(?:[\w$]+\.)+[\w$]*(?:Exception|Error):\s*/, '').trim();
  if (plain === 'The engine service closed the connection') return ENGINE_ENDED;
  return WORDS.reduce((text, [engineWord, word]) => text.replace(engineWord, word), plain);
}
