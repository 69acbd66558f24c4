/*
 * Replaces a node's table by a baseline and effects of its parents' states. Reading gets a grid
 * and has it decomposed without changing the model; writing takes that result and stores its
 * expression together with a new elicitation record. The two are separate calls, so a caller can
 * look at the residual before anything is replaced.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';
import type { DecomposedFit } from '../../../common/routes/elicitationRouteTypes';
import { generateNpt } from '../../engine/routes/analysisRoutes';
import { answersFingerprint } from '../../model/elicitation/answersFingerprint';
import { defaultElicitation } from '../../model/elicitation/elicitationRecord';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { useModelStore } from '../../model/store/modelStore';
import { factorNode, factorValues } from '../record/questionCases';
import { type AnswersFit, type DecomposeRequest, decomposeTable } from './elicitationClient';
import { fittedGrid } from './fittedTable';

export type MainEffects = AnswersFit<DecomposedFit>;

/** Reads the node's table as a baseline and one effect for each state of each parent. */
export async function readMainEffects(
  model: Model,
  network: Network,
  node: Node,
  signal?: AbortSignal,
): Promise<MainEffects> {
  const { type, probabilities } = node.configuration.table ?? {};
  // Only a filled manual table is used as it stands; for other types the engine works out the grid
  // from the model.
  const grid =
    type === 'Manual' && probabilities?.length
      ? probabilities
      : await generateNpt(model, { node: node.id, network: network.id }, { signal });
  if (!grid?.length) throw new Error('The engine returned no table for this node.');
  return decomposeTable(decomposeRequest(network, node, grid), signal);
}

function decomposeRequest(network: Network, node: Node, probabilities: number[][]): DecomposeRequest {
  const { type, states = [] } = node.configuration;
  // The parents come from a default record, not from the node's present one, so references chosen
  // there earlier play no part.
  const parents = defaultElicitation(network, node).parents.map(({ id, reference }) => ({
    id,
    type: factorNode(network, id)?.configuration.type,
    states: factorValues(network, id),
    reference,
  }));
  return { child: { id: node.id, type, states }, parents, probabilities, model: { link: 'auto' } };
}

/** Makes the effects the node's table; cells of the fitted table become its answers. */
export function writeMainEffects(network: Network, node: Node, fit: MainEffects): void {
  // Without an expression nothing is written and no error is raised. The calculation check comes
  // second, so it isn't made for a fit that couldn't be stored anyway.
  if (!fit.expression || refusedWhileCalculating()) return;
  const record: ElicitationRecord = {
    ...defaultElicitation(network, node),
    answers: (fit.seed ?? []).map((answer, i) => ({ id: `a${i + 1}`, ...answer }) as ElicitationAnswer),
    provenance: { notes: 'Fitted to the earlier table (main effects).' },
  };
  // The fingerprint is taken from the new record with its seed answers in place, so the stored
  // summary belongs to exactly these answers.
  const lastFit = {
    status: fit.status,
    conflicts: fit.conflicts.length,
    missing: fit.missing.length,
    outside: fit.answers.filter(({ outside }) => outside).length,
    answers: answersFingerprint(record),
  };
  // The grid goes along only when the fit's table is complete; otherwise the expression is stored
  // with an undefined grid.
  useModelStore
    .getState()
    .replaceElicitation(
      node.id,
      { ...record, lastFit },
      { compiled: fit.expression, grid: fittedGrid(fit) },
      network.id,
    );
}
