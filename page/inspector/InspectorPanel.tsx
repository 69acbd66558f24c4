/*
 * Draws the right pane from the selection held in the model store: the model card, the inspector
 * of the active network, or the sections of the selected node. An effect turns a change of
 * selection into a tab, and that tab together with the workspace decides what is drawn. For a
 * node, a table of cards is filtered by whether the node may be edited here, and each row that is
 * left becomes a collapsible section around its card. Whether a section floats is kept in the
 * store, so the pane only reads that flag and asks for it to be toggled.
 */
import { makeStyles } from '@fluentui/react-components';
import { useEffect } from 'react';
import type { Network, Node } from '../../common/document/documentTypes';
import { ModelCard } from '../calculation/cards/ModelCard';
import { DerivedNote } from '../kit/blocks/PropertyRow';
import { networkById } from '../model/document/modelLookUps';
import { nodeOf } from '../model/networkEdits/editedNodes';
import { generatedEditNotice, isGeneratedNetwork } from '../model/networks/generatedNetworks';
import { isBuildMode } from '../model/storage/appSettings';
import { useModelStore } from '../model/store/modelStore';
import { FLOATING_SECTION_FLAGS } from '../model/store/storeModelHelpers';
import { InspectorSection } from './InspectorSection';
import { NetworkInspector } from './network/NetworkInspector';
import { NODE_CARDS, type NodeCardRow, toggleFloating } from './nodeCards';
import { NODE_SECTION_ICONS } from './nodeSections';

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    height: '100%',
    boxSizing: 'border-box',
    // The scroll bar lies in the gap at the right.
    padding: '10px 0 10px 10px',
    overflowY: 'auto',
    scrollbarGutter: 'stable',
    background: 'var(--colorNeutralBackground2)',
    fontSize: '12px',
    lineHeight: '16px',
    '& > *': { flexShrink: 0 },
  },
  hint: { padding: '6px', color: 'var(--colorNeutralForeground3)' },
});

/** The right pane: what is selected, to read and to edit. */
export function InspectorPanel() {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const activeNetworkId = useModelStore((state) => state.activeNetworkId);
  const selectedNodeId = useModelStore((state) => state.selectedNodeId);
  const workspace = useModelStore((state) => state.workspace);
  const tab = useModelStore((state) => state.rightPanelTab);
  useTabOfSelection();
  const network = networkById(model, activeNetworkId);
  const node = selectedNodeId ? nodeOf(network, selectedNodeId) : undefined;
  const showsNetwork = tab === 'network';
  // In the model workspace any tab but "network" means the model card, so a tab left at "node"
  // shows it too until the effect has set the right one.
  if (workspace === 'model' && !showsNetwork)
    return (
      <div className={styles.panel}>
        <ModelCard />
      </div>
    );
  return (
    <div className={styles.panel}>
      {showsNetwork && network && <NetworkInspector networkId={network.id} />}
      {showsNetwork && !network && <div className={styles.hint}>Select a network to inspect it.</div>}
      {!showsNetwork && network && node && <NodeSections network={network} node={node} />}
      {!showsNetwork && !node && (
        <div className={styles.hint}>
          Select a node to inspect it, or switch to the <b>Network</b> tab for network properties.
        </div>
      )}
    </div>
  );
}

/** Selecting something brings its tab forward; the user may then choose another one. */
function useTabOfSelection() {
  const workspace = useModelStore((state) => state.workspace);
  const modelSelected = useModelStore((state) => state.modelSelected);
  const selectedNodeId = useModelStore((state) => state.selectedNodeId);
  // The tab itself is left out of the dependencies on purpose: with it there, a tab chosen by hand
  // would be set back at once. As it is, the choice lasts until the workspace or the selection
  // changes, and going from one node to another brings the node tab forward again.
  useEffect(() => {
    const { setRightPanelTab } = useModelStore.getState();
    if (workspace === 'model') setRightPanelTab(modelSelected ? 'model' : 'network');
    else setRightPanelTab(selectedNodeId ? 'node' : 'network');
  }, [workspace, modelSelected, selectedNodeId]);
}

function NodeSections({ network, node }: { network: Network; node: Node }) {
  const model = useModelStore((state) => state.model);
  const builds = useModelStore((state) => isBuildMode(state.usageMode));
  const generated = isGeneratedNetwork(network);
  const editable = builds && !generated;
  // A row marked `edits` shows only while the node is editable, one marked `reads` only while it
  // is not, and a row with neither mark shows in both cases. In build mode on a generated network,
  // `editable` is false, so the reading cards appear under the notice. A row without `applies`
  // fits every node.
  return (
    <>
      {builds && generated && <DerivedNote text={generatedEditNotice(model, network)} />}
      {NODE_CARDS.filter(
        ({ edits, reads, applies }) => (editable ? !reads : !edits) && (applies?.(node) ?? true),
      ).map((section) => (
        <NodeSection key={section.kind} {...section} node={node} />
      ))}
    </>
  );
}

interface NodeSectionProps extends NodeCardRow {
  node: Node;
}

function NodeSection({ kind, title, card: Card, reads, node }: NodeSectionProps) {
  // The flag is shared by all rows of the same kind. A reading card ignores it and gets no pop-out
  // button, or it would be hidden here with no way to bring it back.
  const floating = useModelStore((state) => state[FLOATING_SECTION_FLAGS[kind]]);
  const Icon = NODE_SECTION_ICONS[kind];
  return (
    <InspectorSection
      name={`node ${kind}`}
      title={title}
      icon={<Icon />}
      floating={floating && !reads}
      onToggleFloat={reads ? undefined : () => toggleFloating(kind)}
      defaultOpen={kind === 'node'}
    >
      <Card node={node} />
    </InspectorSection>
  );
}
