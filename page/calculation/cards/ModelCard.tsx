/*
 * Shows the file name and the counts of networks, nodes and cases, then the calculation settings
 * and, in build mode only, a notes field. What it shows is read through store subscriptions, so
 * the card follows edits made elsewhere. Typing in the notes writes each change straight to the
 * model settings, and the new text comes back through the same subscription; there is no draft to
 * save or lose.
 */
import { Textarea } from '@fluentui/react-components';
import { DocumentRegular, NoteRegular } from '@fluentui/react-icons';
import { PropertyRow } from '../../kit/blocks/PropertyRow';
import { ownCases } from '../../model/networks/ownedNetworks';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { PopOutHeader } from '../../widgets/PopOutHeader';
import { CalculationSettingsCard } from './CalculationSettingsCard';

/** The model itself: its file and size, how it is calculated, and its notes. */
export function ModelCard() {
  const model = useModelStore((state) => state.model);
  const fileName = useModelStore((state) => state.fileName);
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  // Sums over all networks, so networks of 3 and 5 nodes show 8; without networks the sum stays at
  // its start value, 0.
  const nodes = model.networks.reduce((sum, network) => sum + network.nodes.length, 0);
  return (
    <>
      <PopOutHeader title="Model" icon={<DocumentRegular />}>
        <PropertyRow label="File" value={fileName || 'Untitled (unsaved)'} />
        <PropertyRow label="Networks" value={String(model.networks.length)} />
        <PropertyRow label="Nodes" value={String(nodes)} />
        <PropertyRow label="Cases" value={String(ownCases(model).length)} />
      </PopOutHeader>
      <CalculationSettingsCard />
      {isBuilding && (
        <PopOutHeader title="Notes" icon={<NoteRegular />}>
          <Textarea
            size="small"
            resize="vertical"
            aria-label="Notes of the model"
            style={{ width: '100%' }}
            textarea={{ style: { minHeight: 96 } }}
            placeholder="Description, assumptions, provenance…"
            value={model.settings?.notes ?? ''}
            onChange={(_, { value }) => useModelStore.getState().setModelSettings({ notes: value })}
          />
        </PopOutHeader>
      )}
    </>
  );
}
