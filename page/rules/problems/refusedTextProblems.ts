/*
 * Turns each unfinished draft that holds a refused text into an error on its node, so that no
 * calculation runs as if the text had not been typed. The network and node are looked up from the
 * place of the draft, and the network's id and name are filled in here.
 */
import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { type Draft, unfinishedDrafts } from '../../model/store/drafts';
import { isRefusedText, type RefusedText } from '../../model/store/refusedTexts';
import type { ModelProblem } from './modelProblems';
import { onNode } from './problemTypes';

/** What was typed into a formula and does not fit there: calculated without it, the figures would be others. */
export function checkRefusedTexts(model: Model, drafts: Draft[]): ModelProblem[] {
  return unfinishedDrafts({ model, drafts })
    .filter(isRefusedText)
    .map(({ place, value }) => {
      // Both look-ups count on the place still existing in the model; a draft for a deleted
      // network or node would throw here.
      const network = networkById(model, place.network)!;
      return {
        code: 'expr.refused-text',
        severity: 'error',
        networkId: network.id,
        networkName: network.name || network.id,
        ...onNode(nodeOf(network, place.node!)!),
        target: { kind: 'expression' },
        message: `“${(value as RefusedText).text}” is not in the formula yet, as it is no single expression. Look for a comma or a bracket too many or missing.`,
      };
    });
}
