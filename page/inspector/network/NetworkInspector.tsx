import { FlowchartRegular, PlugConnectedRegular, PulseRegular } from '@fluentui/react-icons';
import type { ComponentType, ReactElement } from 'react';
import { NetworkCalcCardSwitch } from '../../calculation/cards/NetworkCalculationCard';
import { DerivedNote } from '../../kit/blocks/PropertyRow';
import { networkById } from '../../model/document/modelLookUps';
import { generatedEditNotice, isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { InspectorSection } from '../InspectorSection';
import { ConnectionsCard } from './ConnectionsCard';
import { NetworkPropertiesCard } from './NetworkPropertiesCard';

interface NetworkCardRow {
  title: string;
  icon: ReactElement;
  view: ComponentType<{ networkId: string; floating: boolean }>;
  /** Of its window; without one the window is as high as what it holds. */
  size?: { w: number; h: number };
  /** Changes the network, so it is not there for one that is only looked at. */
  edits?: boolean;
}

/** The cards of a network from top to bottom, in the inspector and in windows of their own. */
const NETWORK_CARDS: Readonly<Record<string, NetworkCardRow>> = {
  network: { title: 'Network', icon: <FlowchartRegular />, view: NetworkPropertiesCard, edits: true },
  diagnostics: {
    title: 'Calculation',
    icon: <PulseRegular />,
    view: NetworkCalcCardSwitch,
    size: { w: 440, h: 480 },
  },
  connections: { title: 'Connections', icon: <PlugConnectedRegular />, view: ConnectionsCard, edits: true },
};

/** Windows also know the connections by an older key. */
export function networkCardRow(card: string): NetworkCardRow | undefined {
  return NETWORK_CARDS[card === 'io' ? 'connections' : card];
}

/** The cards of the network that the inspector shows. */
export function NetworkInspector({ networkId }: { networkId: string }) {
  const model = useModelStore((state) => state.model);
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const popups = useModelStore((state) => state.modelPopups);
  const network = networkById(model, networkId);
  if (!network) return null;
  const isGenerated = isGeneratedNetwork(network);
  const { openModelPopup, closeModelPopup } = useModelStore.getState();
  return (
    <>
      {isBuilding && isGenerated && <DerivedNote text={generatedEditNotice(model, network)} />}
      {Object.entries(NETWORK_CARDS)
        .filter(([, { edits }]) => !edits || (isBuilding && !isGenerated))
        .map(([card, { title, icon, view: View }]) => {
          const floating = popups.includes(card);
          return (
            <InspectorSection
              key={card}
              name={`network ${card}`}
              title={title}
              icon={icon}
              defaultOpen
              floating={floating}
              onToggleFloat={() => (floating ? closeModelPopup : openModelPopup)(card)}
            >
              <View networkId={networkId} floating={false} />
            </InspectorSection>
          );
        })}
    </>
  );
}
