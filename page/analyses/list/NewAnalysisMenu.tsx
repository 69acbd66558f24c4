import { Menu, MenuButton, MenuItem, MenuList, MenuPopover, MenuTrigger } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { ANALYSIS_KIND_TITLES } from '../../../common/document/analysisTypes';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';
import { hasAnalysisPage } from '../AnalysisPage';
import { ANALYSIS_KIND_ICONS, ANALYSIS_MENU_KINDS, CAUSAL_MENU_KINDS } from '../catalogue/analysisKinds';
import { newAnalysisOfKind } from './newAnalysisOfKind';

/** Adds an analysis and opens it. */
export function NewAnalysisMenu() {
  const calculating = useModelStore((state) => state.calculating);
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  const causal = network?.kind === 'causal' ? CAUSAL_MENU_KINDS : [];
  const kinds = [...ANALYSIS_MENU_KINDS, ...causal].filter(hasAnalysisPage);
  return (
    <Menu positioning="below-end">
      <MenuTrigger disableButtonEnhancement>
        <MenuButton size="small" appearance="primary" icon={<AddRegular />} disabled={calculating}>
          New analysis
        </MenuButton>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {kinds.map((kind) => {
            const Icon = ANALYSIS_KIND_ICONS[kind];
            return (
              <MenuItem
                key={kind}
                icon={<Icon />}
                disabled={!network}
                onClick={() => {
                  const id = newAnalysisOfKind(kind);
                  if (id) useModelStore.getState().openAnalysis(id);
                }}
              >
                {ANALYSIS_KIND_TITLES[kind]}
              </MenuItem>
            );
          })}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
