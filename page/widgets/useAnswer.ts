import { useEffect, useState } from 'react';

export interface AnswerState<Result> {
  result: Result | null;
  pending: boolean;
  /** Why there is none. */
  error: string | null;
}

/**
 * The answer to a question that `key` stands for: it is asked anew when the key changes, and an answer to an
 * older question is dropped. An empty key asks nothing.
 */
export function useAnswer<Result>(key: string, ask: () => Promise<Result>): AnswerState<Result> {
  const [answer, setAnswer] = useState<Omit<AnswerState<Result>, 'pending'> & { key: string }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for all that is asked
  useEffect(() => {
    if (!key) return undefined;
    let isCurrent = true;
    ask().then(
      (result) => isCurrent && setAnswer({ key, result, error: null }),
      (error: Error) => isCurrent && setAnswer({ key, result: null, error: error.message }),
    );
    return () => {
      isCurrent = false;
    };
  }, [key]);
  const own = key && answer?.key === key ? answer : undefined;
  return { result: own?.result ?? null, pending: !!key && !own, error: own?.error ?? null };
}
