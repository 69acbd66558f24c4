import { useState } from 'react';

interface Change<Value> {
  /** What the change makes of the value shown. */
  apply(shown: Value): Value;
  /** Makes it in the host, which answers the new value. */
  send(): Promise<Value>;
  onFailure(message: string): void;
}

/**
 * Shows a value of the host, and each change of it at once, while the host is told of one change after another.
 * The host's own value shows again when no change is waiting; so a change that failed is taken back.
 */
export function useOptimisticQueue<Value>() {
  const [shown, show] = useState<Value>();
  const [queue] = useState(() => createQueue<Value>(show));
  return { shown, ...queue };
}

export function createQueue<Value>(show: (update: (shown: Value | undefined) => Value | undefined) => void): {
  setHostValue(value: Value): void;
  change(change: Change<Value>): void;
} {
  let newest: Value | undefined;
  let waiting = 0;
  let last = Promise.resolve();
  const settle = () => {
    if (!waiting && newest !== undefined) show(() => newest);
  };
  return {
    setHostValue(value) {
      newest = value;
      settle();
    },
    change({ apply, send, onFailure }) {
      show((shown) => shown && apply(shown));
      waiting++;
      last = last
        .then(send)
        .then(
          (value) => {
            newest = value;
          },
          (error: Error) => onFailure(error.message),
        )
        .then(() => {
          waiting--;
          settle();
        });
    },
  };
}
