import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { withLabelIds } from '../../../common/learning/labelIds';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { specDigestOf } from '../../model/basis/networkDigest';
import { networkById } from '../../model/document/modelLookUps';
import { pageTurn } from '../../model/document/pageTurns';
import { hasSameContent } from '../../model/document/sameContent';
import { isTyped } from '../../model/modelEdits/goneWithRebuild';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { notify } from '../../model/notices/notifications';
import { ANALYSIS_DATA } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';

export interface AnalysisOrder {
  kind: LearningKind;
  spec: LearningSpec;
  /** The construct that is built anew; null for a new network. */
  constructId: string | null;
  /** Of the network. */
  name: string;
  /** Told of the construct as soon as it exists: what fails after that must not make a second one. */
  onMade(constructId: string): void;
  /** Lets the construct read its data; answers the names of other networks that were built again. */
  bindData(constructId: string): Promise<string[]>;
}

const store = useModelStore.getState;

/** Has the engine build the network, puts it into the model with its data, and opens its page. */
export async function analyseNetwork(order: AnalysisOrder): Promise<void> {
  const { kind, constructId, name, onMade, bindData } = order;
  const modelId = store().model.id;
  const edited = store().model.constructs?.find(({ id }) => id === constructId);
  const spec = withLabelIds(kind, order.spec, edited?.spec, { fromForm: true });
  const subgraph = await buildConstructSubgraph({ construct: kind, spec });
  specDigestOf({ kind, spec });
  await pageTurn();
  await calculationEnded();
  if (store().model.id !== modelId) throw new Error('The model changed meanwhile, so nothing was applied.');

  const { model: before } = store();
  const id = constructId
    ? store().updateConstruct(constructId, subgraph, spec)
    : store().applyConstruct(subgraph, kind, spec, name);
  if (constructId) {
    tellOfTypedLaws(constructId);
    renameNetworkOf(constructId, name);
  }
  if (!id) throw new Error('Could not create the network.');
  onMade(id);
  const others = await bindData(id);
  // The network, its data and what else was built from them: Undo takes back all of it.
  store().squashUndoSince(before);
  if (store().past.at(-1)?.model === before && hasSameContent(before, store().model))
    store().forgetLastStep();
  store().setDraft(ANALYSIS_DATA);
  if (others.length) store().showNotice('Data set updated', alsoUpdatedText(others).trim());
  store().analyseConstruct(id);
}

function networkOf(constructId: string) {
  const { model } = store();
  return networkById(model, model.constructs?.find(({ id }) => id === constructId)?.network);
}

/** The form does not know them, and somebody may wonder why a new prior changes nothing. */
function tellOfTypedLaws(constructId: string) {
  const typed = networkOf(constructId)?.nodes.filter(isTyped) ?? [];
  if (!typed.length) return;
  const names = typed.map(({ id, name }) => `“${name || id}”`).join(', ');
  notify({
    intent: 'info',
    timeout: 10_000,
    title: 'Laws that were typed on the network stay',
    body: `Settings do not change those of ${names}.`,
  });
}

function renameNetworkOf(constructId: string, name: string) {
  const { renameNetwork } = store();
  const network = networkOf(constructId);
  if (network && name && name !== network.name) renameNetwork(network.id, name);
}

function alsoUpdatedText(names: string[]): string {
  return names.length ? ` Also updated, as they read the same data set: ${names.join(', ')}.` : '';
}
