/*
 * Has the engine unroll a dynamic network's step plan, builds ordinary networks from the answer
 * and adds them to the open model, with a notification for each outcome. Two checks come first and
 * can refuse without asking the engine: the size, and a common source that has learned from the
 * time table. The model is read from the store twice, before and after the waiting, since it can
 * change in between. Errors thrown on the way, including a model that changed, end in one error
 * notification.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { counted } from '../../../common/text/countTexts';
import { hearsOfData, sharedHubGroups } from '../../engine/commonSources/sharedHubs';
import { answerWithNames } from '../../engine/dynamicRun/refusalNames';
import { unrollDbn } from '../../engine/routes/dbnRoutes';
import { MODEL_CHANGED_MEANWHILE } from '../../model/basis/basis';
import { networkById } from '../../model/document/modelLookUps';
import { jsonKey } from '../../model/dynamic/stepKeys';
import { tooBigToUnroll, type WriteOutOptions, writeOutNetworks } from '../../model/dynamic/writeOutNetworks';
import { stepCount } from '../../model/dynamic/writtenOutResult';
import { calculationEnded } from '../../model/modelEdits/replaceModel';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';

/** Writes a dynamic network out over its steps as ordinary networks, and says how that went. */
export async function unrollToStepNetworks(
  networkId: string,
  step: DbnStepPlan,
  options: WriteOutOptions,
): Promise<void> {
  // Used for the checks and to recognise the model later; the networks are built from the fresh
  // state read after the waiting.
  const { model } = useModelStore.getState();
  const name = networkById(model, networkId)?.name ?? networkId;
  // The first refusal found is shown, so the common source is looked at just when the size is
  // acceptable.
  const refusal = tooBigToUnroll(step, name) ?? heardTwice(model, networkId, name, step);
  if (refusal) {
    notify({ intent: 'warning', timeout: 0, ...refusal });
    return;
  }
  try {
    const { subgraph, observations = [] } = await answerWithNames(
      networkById(model, networkId),
      unrollDbn(step),
    );
    // Waits before reading the store again, so that the model used below is the one that stands
    // after the calculation.
    await calculationEnded();
    const { model: open, addUnrolledNetworks } = useModelStore.getState();
    const network = networkById(open, networkId);
    // Another model may have been opened, or the network deleted, while the engine was at work;
    // the written-out networks would then have no place to go.
    if (open.id !== model.id || !network) throw new Error(MODEL_CHANGED_MEANWHILE);
    const base = [`${networkId}_unrolled`, `${name} (unrolled)`] as const;
    const built = writeOutNetworks(open, network, subgraph!, observations, ...base, options);
    const { aliases } = built;
    // An empty list means that nothing was added, which is reported like a changed model. The key
    // of the step is stored along with the networks, as a record of the plan they came from.
    if (!addUnrolledNetworks(built, { network: networkId, key: jsonKey(step), aliases }).length)
      throw new Error(MODEL_CHANGED_MEANWHILE);
    const nodes = built.networks.reduce((sum, each) => sum + each.nodes.length, 0);
    const links = options.link === 'MarginalForward' ? 'One-way' : 'Combined';
    // The link type is mentioned just when there is more than one network, as a single one has no
    // links between networks.
    const shape =
      built.networks.length === 1
        ? `${nodes} nodes, one column per step`
        : `${built.networks.length} networks (${nodes} nodes) in a group of their own, ${links} links between them`;
    notify({
      intent: 'success',
      timeout: 8000,
      title: `${name} unrolled over ${counted(stepCount(step), 'step')}`,
      body: `${shape}; the time table's values are observations in the case. A view of ${name}: Retract on its bar removes it, and it is not saved with the model.`,
    });
  } catch (error) {
    notify({
      intent: 'error',
      timeout: 0,
      title: `${name} was not unrolled`,
      body: (error as Error).message,
    });
  }
}

/**
 * A common source that has learned from the time table tells the written-out steps what it learned, and there the table
 * would count once more.
 */
function heardTwice(model: Model, networkId: string, name: string, { nodes, table }: DbnStepPlan) {
  // A variable counts as found when the table has a column for it with at least one cell that
  // isn't null; a column of empty cells tells nothing.
  const isFound = (id: string) => {
    const column = table.columns.indexOf(id);
    return column >= 0 && table.rows.some((row) => row[column] !== null);
  };
  // Without an observed dynamic node there is nothing to count twice, and the search for common
  // sources is skipped.
  if (!nodes.some(({ id, role }) => role === 'dynamic' && isFound(id))) return null;
  const { groups } = sharedHubGroups(model, [networkId]);
  const learning = groups.filter((group) => hearsOfData(model, group)).flatMap(({ hubs }) => hubs);
  // One link into this network from a source that has learned is enough to refuse; the first one
  // found gives its name to the message.
  const source = model.links?.find(
    ({ sourceNetwork, targetNetwork }) => targetNetwork === networkId && learning.includes(sourceNetwork),
  );
  if (!source) return null;
  const from = networkById(model, source.sourceNetwork)?.name ?? source.sourceNetwork;
  return {
    title: `${name} cannot be written out`,
    body: `${from} is calculated together with it and has learned from its time table, whose values would count twice. Make the links from ${from} One-way first.`,
  };
}
