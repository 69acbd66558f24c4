/*
 * Offers the kinds of analysis that can be added and opens the one just made. The kinds are split
 * once by section, and the causal ones join the list only while the active network is causal. A
 * click goes through newAnalysisOfKind, and the id that comes back goes to openAnalysis.
 */
import {
  Menu,
  MenuButton,
  MenuDivider,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
} from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DataAnalysisIcon } from '../catalogue/AnalysisIcons';
import type { AnalysisDefinition } from '../catalogue/analysisDefinition';
import { ANALYSIS_KINDS } from '../catalogue/analysisKinds';
import { newAnalysisOfKind } from './newAnalysisOfKind';

const CAUSAL = ANALYSIS_KINDS.filter(({ section }) => section === 'Causal');
/**
 * A kind without a section falls into neither list, so this menu does not offer it.
 */
const ORDINARY = ANALYSIS_KINDS.filter(({ section }) => section && section !== 'Causal');

/** Adds an analysis and opens it. */
export function NewAnalysisMenu() {
  const calculating = useModelLocked();
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  // The empty list also drops the second divider.
  const causal = network?.kind === 'causal' ? CAUSAL : [];
  const item = (definition: AnalysisDefinition) => (
    <NewOfKind key={definition.kind} definition={definition} disabled={!network} />
  );
  return (
    <Menu positioning="below-end">
      <MenuTrigger disableButtonEnhancement>
        <MenuButton size="small" appearance="primary" icon={<AddRegular />} disabled={calculating}>
          New analysis
        </MenuButton>
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          <MenuItem
            icon={<DataAnalysisIcon />}
            onClick={() => useModelStore.getState().openGallery('Learn from data')}
          >
            Data analysis…
          </MenuItem>
          <MenuDivider />
          {ORDINARY.map(item)}
          {causal.length > 0 && <MenuDivider />}
          {causal.map(item)}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}

function NewOfKind({ definition, disabled }: { definition: AnalysisDefinition; disabled: boolean }) {
  // Read in a component per item, because the number of items changes with the active network and
  // hooks must not be called in a loop of varying length. The text both disables the item and
  // stands below its title as the reason.
  const obstacle = useModelStore(({ model }) => definition.obstacle?.(model));
  return (
    <MenuItem
      icon={<definition.icon />}
      disabled={disabled || !!obstacle}
      subText={obstacle}
      onClick={() => {
        // No id comes back when nothing was added, and no page is opened then.
        const id = newAnalysisOfKind(definition);
        if (id) useModelStore.getState().openAnalysis(id);
      }}
    >
      {definition.title}
    </MenuItem>
  );
}
