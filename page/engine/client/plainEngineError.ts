const ENGINE_ENDED =
  'The engine stopped during the calculation and is starting again. Nothing in your model has changed: calculate again once it is ready.';

/** The engine's message without the class that it came from, and in plain words where nothing came back. */
export function plainEngineError(message: string): string {
  const plain = message.replace(/^\s*(?:[\w$]+\.)+[\w$]*(?:Exception|Error):\s*/, '').trim();
  return plain === 'The engine service closed the connection' ? ENGINE_ENDED : plain;
}
