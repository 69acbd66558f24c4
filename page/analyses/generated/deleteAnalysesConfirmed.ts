/*
 * Deletes analyses after asking what has to be asked, and names the generated networks that would
 * go with them. The question is put together from the caller's message and that loss. Declining it
 * leaves the model as it was.
 */
import type { Model } from '../../../common/document/documentTypes';
import { generatingAnalysisId, isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';

interface DeletionOptions {
  title?: string;
  message?: string;
  /** The user has agreed to the message already. */
  confirmed?: boolean;
}

/** Deletes analyses with the networks that they generated, which the user has to know before. */
export async function deleteAnalysesConfirmed(
  ids: readonly string[],
  { title, message, confirmed }: DeletionOptions = {},
): Promise<void> {
  const { model, askConfirm, deleteAnalysis } = useModelStore.getState();
  const loss = generatedLoss(model, ids);
  // A loss is asked about even when the caller's message was already agreed to, because that
  // agreement did not cover the networks. Without a loss, only an unconfirmed message is asked,
  // and with neither the deletion starts at once.
  const question = loss ? [message, loss].filter(Boolean).join('\n\n') : !confirmed && message;
  if (question) {
    const asked = { message: question, confirmLabel: 'Delete', danger: true };
    if (!(await askConfirm(title ?? usualTitle(model, ids), asked))) return;
  }
  // Read again because the model may have changed while the dialog was open. It has to happen
  // before the first deletion, so that squashUndoSince gets the state from before all of them.
  const { model: before, past, squashUndoSince } = useModelStore.getState();
  for (const id of ids) deleteAnalysis(id);
  squashUndoSince(before, past);
}

function usualTitle(model: Model, ids: readonly string[]) {
  if (ids.length > 1) return `Delete ${ids.length} analyses?`;
  const title = model.analyses?.find(({ id }) => id === ids[0])?.title;
  return `Delete “${title ?? 'the analysis'}”?`;
}

function generatedLoss(model: Model, ids: readonly string[]): string | undefined {
  const lost = model.networks.filter(
    (network) => isGeneratedNetwork(network) && ids.includes(generatingAnalysisId(network) ?? ''),
  );
  if (!lost.length) return undefined;
  const [whose, it] =
    lost.length > 1 ? ['Their generated networks are', 'them'] : ['Its generated network is', 'it'];
  const names = lost.map(({ name }) => `“${name}”`).join(', ');
  return `${whose} deleted with ${ids.length > 1 ? 'them' : 'it'}: ${names}. To keep ${it}, use Add to my model first.`;
}
