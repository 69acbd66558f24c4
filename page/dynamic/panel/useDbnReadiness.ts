import { useEffect, useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { refusalWithNames } from '../../engine/dynamicRun/refusalNames';
import { classifyDbn } from '../../engine/routes/dbnRoutes';
import { jsonKey } from '../../model/dynamic/stepKeys';
import { nodeTitle } from '../../model/networkEdits/editedNodes';
import type { DbnReadiness } from './dbnStatus';

/** The engine is asked when the step has not changed for so long. */
const QUIET_MS = 400;
const UNKNOWN: DbnReadiness = { kind: null, error: null };

/** What the engine says of the step; the last answer stands until there is a new one. */
export function useDbnReadiness(step: DbnStepPlan | null, network: Network): DbnReadiness {
  const [readiness, setReadiness] = useState(UNKNOWN);
  const key = jsonKey(step);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the step
  useEffect(() => {
    if (!step) {
      setReadiness(UNKNOWN);
      return;
    }
    const controller = new AbortController();
    const ask = async () => {
      const answer = await classifyDbn(step, controller.signal).then(
        (kind): DbnReadiness => ({ kind, error: null }),
        (error: Error): DbnReadiness => ({ kind: null, error: error.message }),
      );
      if (!controller.signal.aborted) setReadiness(answer);
    };
    const timer = setTimeout(ask, QUIET_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [key]);
  return withNames(readiness, network);
}

/** The engine knows the nodes by their ids alone. */
function withNames({ kind, error }: DbnReadiness, network: Network): DbnReadiness {
  const named = (ids: string[] | undefined) =>
    Array.isArray(ids) ? ids.map((id) => nodeTitle(network, id)) : ids;
  return {
    kind: kind && {
      ...kind,
      ...(kind.reason && { reason: refusalWithNames(kind.reason, network) }),
      sampled: named(kind.sampled),
      exactGiven: named(kind.exactGiven),
    },
    error: error && refusalWithNames(error, network),
  };
}
