/*
 * Turns the settings of a comparison into a request and asks the engine for the report.
 * acrossNetworksSpec drops what the model no longer has and adds the data for classical tests;
 * readAcross adds the held bases and the calculation id, sends it, and turns each kind of refusal
 * into an error, so a caller gets either a usable report or a thrown message.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { AcrossConfig } from '../../../common/routes/analysisRouteTypes';
import type { AcrossReport } from '../../../common/routes/hypothesisRouteTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { basesToRead } from '../../engine/client/heldBases';
import { runAcross } from '../../engine/routes/analysisRoutes';
import { networkById } from '../../model/document/modelLookUps';
import type { AcrossSettings } from './acrossSettings';
import { learnedQuantityData } from './learnedQuantityData';

/** The request; nothing when fewer than two of the networks still have the quantity. */
export function acrossNetworksSpec(
  model: Model,
  { nodes = [], credibleLevel = 0.95, margin = 0, classical = true }: AcrossSettings,
  caseId: string,
): AcrossConfig | undefined {
  // Settings can outlive a node or a network. With the quantity chosen in A, B and C but since
  // deleted from C, A and B go on; with B gone as well there is no request.
  const present = nodes.filter(({ network, node }) =>
    networkById(model, network)?.nodes.some(({ id }) => id === node),
  );
  if (present.length < 2) return undefined;
  const data = present.flatMap(({ network, node }) => {
    const own = learnedQuantityData(model, network, node);
    return own ? [[network, own] as const] : [];
  });
  // A margin of 0 and an empty set of data are left out of the request, not sent as blank values.
  return {
    networks: present.map(({ network }) => network),
    node: present[0].node,
    nodes: Object.fromEntries(present.map(({ network, node }) => [network, node])),
    dataSet: caseId,
    credibleLevel,
    ...(margin > 0 && { margin }),
    classical,
    ...(data.length && { data: Object.fromEntries(data) }),
  };
}

/** Asks how a quantity compares between networks that estimate it apart. */
export async function readAcross(
  { model, signal, calcId }: AnalysisRun & { model: Model },
  settings: AcrossSettings,
  caseId: string,
): Promise<AcrossReport> {
  const request = acrossNetworksSpec(model, settings, caseId);
  if (!request) throw new Error('Choose a quantity and at least two networks that have it.');
  const asked = { ...request, ...basesToRead(model, { dataSet: caseId }, 'particle'), calcId };
  const report = await runAcross(asked, { modelId: model.id, signal });
  const { notCalculated = [], error } = report;
  // Comes before the general error, so that the message can name the networks, by id where they
  // have no name.
  if (notCalculated.length) {
    const names = notCalculated.map((id) => `“${networkById(model, id)?.name || id}”`).join(', ');
    throw new Error(`The last calculation of this case did not include ${names}.`);
  }
  if (error) throw new Error(error);
  return report;
}
