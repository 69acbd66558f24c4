/*
 * Opens the dynamic network that stands for a time series, having one built from the series' spec
 * when the model holds none. Building takes several awaited steps, during which the model can
 * change, so the store is read again after the waits and the result is added only if the series
 * still has the spec it was built from. What is thrown inside the try ends as an error notice, and
 * success ends as a notice saying how the new network relates to the series.
 */
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { networksBuilt } from '../../engine/constructs/networksBuilt';
import { seriesStep } from '../../engine/routes/dbnRoutes';
import { networkById } from '../../model/document/modelLookUps';
import { seriesDataBinding, seriesViewNetworkOf } from '../../model/dynamic/derivedViews';
import type { BuiltSeriesView } from '../../model/modelEdits/builtNetworks';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isLearningOwned } from '../../model/networks/ownedNetworks';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';

const store = useModelStore.getState;

/** Shows a learned series as the dynamic network that steps through it; adds that when there is none yet. */
export async function showSeriesAsDynamicNetwork(networkId: string): Promise<void> {
  const { model } = store();
  const construct = constructOfNetwork(model, networkId);
  if (construct?.kind !== 'timeSeries') return;
  // An existing view is only made active; nothing is built, and the check for a running
  // calculation below is not reached.
  const shown = seriesViewNetworkOf(model, networkId);
  if (shown) {
    store().setActiveNetwork(shown.id);
    return;
  }
  if (refusedWhileCalculating()) return;
  await networksBuilt();
  const series = networkById(model, networkId);
  const name = series?.name || networkId;
  try {
    // Read from the store again, since the model taken at the top may be out of date after the
    // wait. This same object is compared below.
    const spec = constructOfNetwork(store().model, networkId)!.spec as SeriesSpec;
    const built = await seriesStep<BuiltSeriesView>(spec, name);
    await calculationEnded();
    const { model: now, addSeriesView } = store();
    // Compared by identity, so a spec replaced by an equal copy also counts as changed and the
    // built network is dropped.
    if (constructOfNetwork(now, networkId)?.spec !== spec)
      throw new Error('The series was changed meanwhile. Try again.');
    const { nodes } = built.network;
    const inputs = nodes.filter(({ timeRole }) => timeRole === 'input').length;
    const binding = seriesDataBinding(now, construct.dataTable, nodes, inputs);
    // A falsy result means that nothing was added, so it is turned into an error for the catch
    // below instead of the success notice.
    if (!addSeriesView(networkId, built, binding))
      throw new Error('The model could not be changed. Try again.');
    const shares = binding
      ? `It reads the series' data set (${binding.valueColumn}), so the two share their data. `
      : '';
    // An analysis shows its networks without their bars.
    const next = isLearningOwned(series)
      ? 'It belongs to the analysis; Add to my model gives you one to edit and calculate.'
      : "While its nodes and links are the series' own it calculates as the series; Back to the series on its bar returns here.";
    notify({
      intent: 'success',
      timeout: 8000,
      title: `${name} shown as a dynamic network`,
      body: `${shares}One time step run over the series' values. ${next}`,
    });
  } catch (error) {
    notify({
      intent: 'error',
      timeout: 0,
      title: `${name} was not shown as a dynamic network`,
      body: (error as Error).message,
    });
  }
}
