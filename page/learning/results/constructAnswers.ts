import { useEffect, useState } from 'react';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { LEARNING_KINDS } from '../../../common/learning/learningKinds';
import type { ClassicalFitRecord, ConstructDescription } from '../../../common/routes/learningRouteTypes';
import {
  classicalFit,
  describeConstruct,
  isClassicalRouteMissing,
} from '../../engine/routes/constructRoutes';

/** What the engine said, or why it did not; `aborted` when it was told to stop. */
export type ConstructAnswer<Answer> =
  { answer: Answer; error?: undefined } | { answer?: undefined; error: string; aborted?: true };

export type ConstructRequest<Answer> = (
  construct: LearningConstruct,
) => Promise<ConstructAnswer<Answer>> | undefined;

/** What the network's spec means. Asked once for each spec. */
export const requestConstructDescription: ConstructRequest<ConstructDescription> = askedOnce(
  ({ kind, spec }) => describeConstruct(kind, spec),
);

/** The classical fit of the same data; null from an engine that has none. Asked once for each spec. */
export const requestClassicalFit: ConstructRequest<ClassicalFitRecord | null> = askedOnce(
  async ({ kind, spec }) => {
    try {
      return await classicalFit(kind, spec);
    } catch (error) {
      if (isClassicalRouteMissing(error)) return null;
      throw error;
    }
  },
);

/** Answers last as long as the spec; after a failure the next one to ask tries again. */
function askedOnce<Answer>(ask: (construct: LearningConstruct) => Promise<Answer>): ConstructRequest<Answer> {
  const answers = new WeakMap<object, Promise<ConstructAnswer<Answer>>>();
  return (construct) => {
    const { kind, spec } = construct;
    if (!spec || !LEARNING_KINDS.includes(kind)) return undefined;
    const known = answers.get(spec);
    if (known) return known;
    const asked = ask(construct).then(
      (answer): ConstructAnswer<Answer> => ({ answer }),
      (error: Error): ConstructAnswer<Answer> => {
        answers.delete(spec);
        return error.name === 'AbortError' ? { error: '', aborted: true } : { error: error.message };
      },
    );
    answers.set(spec, asked);
    return asked;
  };
}

/** The answer for the construct as it is now; nothing until it is there. */
export function usePromisedValue<Answer>(
  construct: LearningConstruct,
  request: ConstructRequest<Answer>,
): ConstructAnswer<Answer> | undefined {
  const { kind, spec } = construct;
  const [held, setHeld] = useState<{ spec: object; value: ConstructAnswer<Answer> }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what is asked for matters
  useEffect(() => {
    let isShown = true;
    request(construct)?.then((value) => {
      if (isShown) setHeld({ spec, value });
    });
    return () => {
      isShown = false;
    };
  }, [kind, spec, request]);
  return held?.spec === spec ? held.value : undefined;
}
