/**
 * For long work: called between its steps, it answers a promise to wait for when so many milliseconds have
 * passed. The page then takes waiting input and draws. `before` ends what belongs to the time until then.
 */
export function pausesEvery(milliseconds: number): (before?: () => void) => Promise<void> | undefined {
  let started = performance.now();
  return (before) => {
    if (performance.now() - started < milliseconds) return undefined;
    before?.();
    return pageTurn().then(() => {
      started = performance.now();
    });
  };
}

/** Lets the page take waiting input and draw. A timer would wait for longer than it needs. */
export function pageTurn(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
