/*
 * Carries out the two ways of taking a learned network over: as ordinary nodes holding the
 * estimates, or as a copy that can go on learning. Both hand the change to the model store, which
 * answers with the id of the network or with nothing, and a success notice follows only when there
 * is an id. The first runs at once and then switches to the network workspace; the second is
 * awaited, reports progress and can be aborted.
 */
import type { Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { FittedForm } from '../../../common/routes/learningRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { constructSpecHash } from '../../engine/constructs/constructSpecHash';
import { networkById } from '../../model/document/modelLookUps';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { fitSentence, fittedModelWords, fittedNodes } from './fittedFormTexts';
import { applyChosenInputFamilies, type PickedFamilies } from './inputFamilies';

/**
 * Kept as a function, so each call reads the state as it is then; a network added a moment ago can
 * be looked up by its id.
 */
const store = useModelStore.getState;

interface FittedExport {
  /** The learned network. */
  network: Network;
  construct: LearningConstruct;
  form: FittedForm;
  picked: PickedFamilies;
  /** Null for a new network. */
  targetId: string | null;
}

/** Puts the fitted model among the user's networks, says so and closes the dialog. */
export function addFittedModel({ network, construct, form, picked, targetId }: FittedExport): void {
  // Nothing is built or stored when the edit is refused during a calculation.
  if (refusedWhileCalculating()) return;
  const isRegression = construct.kind === 'glm';
  const { text: how } = fitSentence(form, isRegression);
  // The ISO form gives the day in UTC, which near midnight can differ from the local day.
  const today = new Date().toISOString().slice(0, 10);
  const description = `The fitted ${fittedModelWords(form, isRegression)} exported from ${network.name || network.id} on ${today}. ${how} A snapshot: the estimates are written into the expressions, so recalculating the learning network does not change them.`;
  // The picks are written into a copy of the nodes, and the form passed in stays as it was.
  const fitted = { ...form, nodes: applyChosenInputFamilies(form, picked) };
  // The hash of the construct's spec goes in with the nodes, so it belongs to the spec that this
  // fit was exported from.
  const id = store().addFittedForm(network.id, fitted, targetId, constructSpecHash(construct), description);
  // Without an id nothing was added, so the view stays where it is and no success is told.
  if (!id) return;
  store().setAppMode('build');
  store().setWorkspace('network');
  // The original form will do for the counts and names, as a pick changes only a node's table and
  // description.
  const { inputs, outputs } = fittedNodes(form, isRegression);
  const name = networkById(store().model, id)?.name;
  const over = inputs.length ? ` over ${counted(inputs.length, isRegression ? 'covariate' : 'input')}` : '';
  notify({
    intent: 'success',
    timeout: 8000,
    title: targetId ? `Fitted model pasted into “${name}”` : `Fitted model exported as “${name}”`,
    body: `${counted(form.nodes.length, 'node')}: ${outputs.map((node) => node.name).join(', ')}${over}. ${how}`,
  });
}

/** Makes a copy that goes on learning, as a network of the user's own. `onProgress` is told the part that is done. */
export async function addLearningCopy(
  networkId: string,
  signal: AbortSignal,
  onProgress: (progress: number) => void,
): Promise<void> {
  const id = await store().addLearningCopyJob(networkId, {
    signal,
    // The total may be 0, so it is taken as at least 1 to keep the part a finite number.
    onProgress: (nodes, total) => onProgress(nodes / Math.max(1, total)),
  });
  // An abort ends without a notice, since only a missing id with a signal that wasn't aborted is
  // told as a failure.
  if (id) {
    store().openExportFitted(null);
    notify({
      intent: 'success',
      timeout: 8000,
      title: `Learning copy added as “${networkById(store().model, id)?.name}”`,
      body: 'A learning network of your own, with its own copy of the data: this analysis no longer changes it.',
    });
  } else if (!signal.aborted)
    notify({
      intent: 'warning',
      timeout: 8000,
      title: 'The learning copy was not added',
      body: 'The model changed while it was being copied, so nothing was added. Add it again.',
    });
}
