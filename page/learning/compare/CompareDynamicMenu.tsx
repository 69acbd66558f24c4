/*
 * Offers up to three comparisons for a dynamic network and hands each to
 * `compareWithSiblingNetworks` with the mode that says what to compare with. The model in the
 * store decides which entries appear, so the menu follows changes to it. Copying also needs build
 * mode and is disabled while the model is locked; the other two entries depend only on there being
 * something to compare with.
 */
import { MenuItem } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import { SubMenu } from '../../kit/controls/SubMenu';
import { networkById } from '../../model/document/modelLookUps';
import { notify } from '../../model/notices/notifications';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { hasAnalysisPage } from '../../model/views/analysisOpeners';
import { useModelLocked } from '../../widgets/useModelLocked';
import { compareWithSiblingNetworks, timeTableSiblings } from './compareDynamicNetworks';

/** What a dynamic network can be weighed against by its time table. */
export function CompareDynamicMenu({ network }: { network: Network }) {
  const model = useModelStore((state) => state.model);
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const calculating = useModelLocked();
  const series = networkById(model, network.seriesViewOf?.network);
  const siblings = timeTableSiblings(model, network).length;
  // Without build mode, a series or siblings the submenu would open empty, so it is left out. The
  // hooks stand above this return because React needs them to run in the same order on every
  // render.
  if (!hasAnalysisPage('modelComparison') || !(isBuilding || series || siblings)) return null;
  const copy = () => {
    // No notice when the call answers that nothing came of it.
    if (!compareWithSiblingNetworks(network.id, 'copy')) return;
    notify({
      intent: 'success',
      timeout: 10_000,
      title: `A copy of ${network.name} to change`,
      body: 'It reads the same time table. Change it - a link, an expression, a prior - then open the Model comparison of the two in Analyses to see which the data favour.',
    });
  };
  return (
    <SubMenu label="Compare with">
      {isBuilding && (
        <MenuItem disabled={calculating} onClick={copy}>
          A copy of it to change
        </MenuItem>
      )}
      {series && (
        <MenuItem onClick={() => compareWithSiblingNetworks(network.id, 'series')}>
          The series it was shown from — {series.name}
        </MenuItem>
      )}
      {siblings > 0 && (
        <MenuItem onClick={() => compareWithSiblingNetworks(network.id, 'table')}>
          The other dynamic networks on this time table ({siblings})
        </MenuItem>
      )}
    </SubMenu>
  );
}
