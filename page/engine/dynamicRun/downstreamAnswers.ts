import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { DbnResult, NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { hasSameBasis, MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { applyResults } from '../client/applyResults';
import { downstreamAnswersToResults } from '../dynamic/dbnHandover';

interface Sent {
  /** The model that the run was made for, and the case. */
  model: Model;
  caseId: string;
  dbnId: string;
}

/** Writes what a dynamic network's run found of the ordinary networks that read it into their case. */
export function applyDownstreamAnswers(
  name: string,
  { downstream }: DbnResult,
  { model, caseId, dbnId }: Sent,
): void {
  const { model: open } = useModelStore.getState();
  const { results, declined } = downstreamAnswersToResults(open, downstream ?? {});
  const say = (body: string) =>
    notify({
      id: `dbn-downstream-${name}`,
      intent: 'info',
      timeout: 12_000,
      title: `${name}: findings not fed back`,
      body,
    });
  const networkIds = [dbnId, ...results.keys()];
  if (results.size && !hasSameBasis(model, open, { networkIds, caseIds: [caseId] })) {
    say(MODEL_CHANGED_MEANWHILE);
    return;
  }
  if (results.size) writeNodeResults(caseId, [...results.values()].flat());
  if (declined.length)
    say(
      `${declined.join('; ')}. Those networks are calculated from ${name}'s law forward, their findings not fed back into it.`,
    );
}

/** Puts results of ordinary networks, found by a run of dynamic ones, into a case. */
export function writeNodeResults(
  caseId: string,
  results: NodeResult[],
  diagnostics?: Record<string, NetworkDiagnostics>,
): void {
  const { model, setModel } = useModelStore.getState();
  const engine = modelDefaultEngine(model);
  setModel(applyResults(model, [{ id: caseId, engine, results, diagnostics }], { merge: true }));
}
