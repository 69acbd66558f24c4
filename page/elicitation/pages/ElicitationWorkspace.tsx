/*
 * Splits the model's networks into those that can be elicited and those left out with a reason,
 * then shows a list of nodes beside the panel of the chosen one. The choice is not kept here: it
 * is the active network and selected node of the model store, which select writes and ShownNetwork
 * reads back. Requests from elsewhere arrive through the store's elicitationFocus; they select the
 * node first and then sign it off or open the main effects dialog if asked.
 */
import { makeStyles } from '@fluentui/react-components';
import { useEffect, useMemo, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { networkKindNote } from '../../model/elicitation/elicitationRecord';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import { NetworkContextProvider } from '../../widgets/NetworkContext';
import { acceptElicitation } from '../record/acceptElicitation';
import { type ElicitationList, elicitationList, nextNodeToElicit } from '../record/elicitationList';
import { ElicitationNodeList, type ExcludedNetwork, ExcludedNetworks } from './ElicitationNodeList';
import { ElicitationNodePanel } from './ElicitationNodePanel';
import { FitMainEffectsDialog } from './FitMainEffectsDialog';
import { SplitPanes } from './SplitPanes';

const useStyles = makeStyles({
  none: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    padding: '16px',
    fontSize: '13px',
    lineHeight: '18px',
  },
  faint: { color: 'var(--colorNeutralForeground3)' },
  empty: { padding: '16px' },
});

/** The tables of the model that are an expert's judgement, as a checklist, and the one being worked on. */
export function ElicitationWorkspace() {
  const model = useModelStore((state) => state.model);
  const active = useModelStore((state) => state.activeNetworkId);
  const [mainEffects, setMainEffects] = useState<string>();
  const { networks, excluded } = useMemo(() => elicitableNetworks(model), [model]);
  // When the active network is one of the excluded, or none is active, the first one that can be
  // elicited is shown instead; with none at all the page says so.
  const network = networks.find(({ id }) => id === active) ?? networks[0];

  // Called before the early return below, so requests are answered even while there is no network
  // to show, and the hook order stays the same.
  useFocusRequests((networkId, nodeId, request) => {
    select(networkId, nodeId);
    if (request === 'signOff') acceptElicitation(networkId, nodeId);
    if (request === 'fitMainEffects') setMainEffects(nodeId);
  });
  if (!network) return <NothingToElicit excluded={excluded} />;
  return (
    <ShownNetwork
      model={model}
      network={network}
      networks={networks}
      excluded={excluded}
      mainEffects={mainEffects}
      onMainEffectsClosed={() => setMainEffects(undefined)}
    />
  );
}

/** The node on the page is the one that is selected everywhere, so that commands mean it too. */
function select(networkId: string, nodeId: string | undefined) {
  const { activeNetworkId, setActiveNetwork, selectNode } = useModelStore.getState();
  if (networkId !== activeNetworkId) setActiveNetwork(networkId);
  if (nodeId) selectNode(nodeId);
}

/**
 * Keeps the model's order within both lists. A network is excluded exactly when networkKindNote
 * has something to say, and that note becomes the reason shown.
 */
function elicitableNetworks(model: Model) {
  const networks: Network[] = [];
  const excluded: ExcludedNetwork[] = [];
  for (const network of model.networks) {
    const reason = networkKindNote(model, network);
    if (reason) excluded.push({ id: network.id, name: network.name, reason });
    else networks.push(network);
  }
  return { networks, excluded };
}

type Focus = NonNullable<ReturnType<typeof useModelStore.getState>['elicitationFocus']>;

/** Commands and cards ask for a node, and for what to do with it. Each request is answered once. */
function useFocusRequests(answer: (network: string, node: string, request: Focus['request']) => void) {
  const focus = useModelStore((state) => state.elicitationFocus);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request is answered
  useEffect(() => {
    if (!focus) return;
    // Cleared before it is answered, so mounting the page again can't repeat a sign-off. Clearing
    // runs the effect once more, with null, and that run stops at the check above.
    useModelStore.setState({ elicitationFocus: null });
    answer(focus.network, focus.node, focus.request);
  }, [focus]);
}

function NothingToElicit({ excluded }: { excluded: ExcludedNetwork[] }) {
  const styles = useStyles();
  return (
    <div className={styles.none}>
      <MutedText>This model has no network to elicit.</MutedText>
      <ExcludedNetworks networks={excluded} />
      <span className={styles.faint}>
        To use an elicited part in such a model, build it in a standard network and paste it in.
      </span>
    </div>
  );
}

interface ShownNetworkProps {
  model: Model;
  network: Network;
  networks: Network[];
  excluded: ExcludedNetwork[];
  /** The node whose table is being read as main effects. */
  mainEffects: string | undefined;
  onMainEffectsClosed(): void;
}

function ShownNetwork(props: ShownNetworkProps) {
  const { model, network, mainEffects, onMainEffectsClosed } = props;
  const styles = useStyles();
  const list = useMemo(() => elicitationList(model, network), [model, network]);
  // A selection made in another network counts as none here, since its node id belongs to that
  // network.
  const selected = useModelStore((state) =>
    state.activeNetworkId === network.id ? (state.selectedNodeId ?? undefined) : undefined,
  );
  const node = selected ? nodeOf(network, selected) : undefined;
  // A node can be selected and still have no row in either list; the panel then asks for a node
  // just as it does when nothing is selected.
  const row = node && [...list.rows, ...list.offList].find((each) => each.node === node.id);
  // A node that is deleted later leaves its place empty.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a node is chosen for the user only as the page opens
  useEffect(() => {
    // A selection that has a row is left alone. This runs on mount only, and a switch of network
    // doesn't mount the component again, so onNetwork below picks the first node of the new
    // network itself, from a list built for that network.
    if (!row) select(network.id, firstToElicit(list));
  }, []);
  return (
    <SplitPanes
      storageKey="zorvik-modeller-elicit-workspace-v1"
      handleLabel="Resize the node list"
      widths={{ usual: 24, least: 14, most: 45 }}
      first={
        <ElicitationNodeList
          {...props}
          list={list}
          selected={selected}
          onNetwork={(id) => select(id, firstToElicit(elicitationList(model, networkById(model, id)!)))}
          onSelect={(nodeId) => select(network.id, nodeId)}
        />
      }
    >
      {node && row ? (
        <NetworkContextProvider networkId={network.id}>
          <ElicitationNodePanel network={network} node={node} row={row} />
          <FitMainEffectsDialog node={node} open={mainEffects === node.id} onClose={onMainEffectsClosed} />
        </NetworkContextProvider>
      ) : (
        <div className={styles.empty}>
          <MutedText>Select a node.</MutedText>
        </div>
      )}
    </SplitPanes>
  );
}

/**
 * Prefers the node that nextNodeToElicit names and falls back to the first row when it names none.
 * An empty list gives undefined, and nodes in offList are not considered.
 */
const firstToElicit = ({ rows }: ElicitationList) => (nextNodeToElicit(rows) ?? rows[0])?.node;
