/*
 * Offers a learned time series as a dynamic network, by one of two routes. For a network owned by
 * its analysis the view is made first, then looked up and shown as an owned network; for any
 * other, the app switches to Build first and the view is made there. Ownership and kind come from
 * the store's model and decide the route, the tooltip and whether there is a button.
 */
import { Button } from '@fluentui/react-components';
import { BranchForkRegular } from '@fluentui/react-icons';
import { showSeriesAsDynamicNetwork } from '../../dynamic/series/showSeriesAsDynamicNetwork';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { seriesViewNetworkOf } from '../../model/dynamic/derivedViews';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isLearningOwned } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';

const SERIES =
  'The series as its dynamic network, in Build: one time step - its nodes and how each step follows the one before - run over the series’ values.';

/** Of a learned series; nothing for any other network. */
export function AsDynamicNetworkButton({ networkId }: { networkId: string }) {
  const calculating = useModelLocked();
  const isOwned = useModelStore(({ model }) => isLearningOwned(networkById(model, networkId)));
  const kind = useModelStore(({ model }) => constructOfNetwork(model, networkId)?.kind);
  // This return has to stay below the hooks, which React needs in the same order at each render.
  if (kind !== 'timeSeries') return null;
  const more = isOwned
    ? 'It belongs to this analysis and is read-only; Add to my model (its Generated group) gives you an editable dynamic network.'
    : 'Edit it like any dynamic network.';
  return (
    <AppTooltip content={`${SERIES} ${more}`} relationship="description">
      <Button
        size="small"
        icon={<BranchForkRegular />}
        disabled={calculating}
        onClick={() => void (isOwned ? showOwned(networkId) : showInBuild(networkId))}
      >
        As a dynamic network
      </Button>
    </AppTooltip>
  );
}

async function showOwned(networkId: string) {
  await showSeriesAsDynamicNetwork(networkId);
  // Read again after the await, since a model taken before it would lack a view that was just
  // made.
  const { model, showOwnedNetwork } = useModelStore.getState();
  const view = seriesViewNetworkOf(model, networkId);
  if (view) showOwnedNetwork(view.id);
}

async function showInBuild(networkId: string) {
  const { setAppMode, setWorkspace } = useModelStore.getState();
  setAppMode('build');
  setWorkspace('network');
  await showSeriesAsDynamicNetwork(networkId);
}
