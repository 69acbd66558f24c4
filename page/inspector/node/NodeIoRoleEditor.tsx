/*
 * Lets the user choose whether a node is an input, an output or neither across networks, and lists
 * the nodes it is linked to in other networks. The role is derived from the two flags in the
 * node's configuration on every render, so no copy of it is held here and a choice shows once the
 * store has changed. The links come from the whole model, and a click on one goes to the node at
 * its other end. Managing the links is left to the connections popup, which opens for this node's
 * network.
 */
import { Button, makeStyles, Radio, RadioGroup } from '@fluentui/react-components';
import { ArrowLeftRegular, ArrowRightRegular, LinkRegular } from '@fluentui/react-icons';
import type { Node } from '../../../common/document/documentTypes';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { crossLinksOfNode, linkActsAs, type NodeLinkItem } from '../../rules/links/linkWords';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';

type Role = 'none' | 'input' | 'output';

/**
 * What a chosen role sends to the store. Taking the role away names both flags as false, while the
 * other two roles name only the flag they set, so what becomes of the opposite flag rests with
 * setNodeIO.
 */
const FLAGS_OF_ROLE: Record<Role, { input?: boolean; output?: boolean }> = {
  none: { input: false, output: false },
  input: { input: true },
  output: { output: true },
};

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', alignItems: 'stretch', gap: '8px' },
  link: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    width: '100%',
    padding: '5px 8px',
    border: '1px solid var(--colorNeutralStroke1)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    color: 'var(--colorNeutralForeground1)',
    fontFamily: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorNeutralBackground1Hover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  arrow: { flexShrink: 0, fontSize: '16px', color: 'var(--colorNeutralForeground2)' },
  words: { display: 'flex', flexDirection: 'column', minWidth: 0, overflowWrap: 'anywhere' },
});

/** Whether the node takes its value from another network or gives it to one, and which nodes it is linked to. */
export function NodeIoRoleEditor({ node }: { node: Node }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const model = useModelStore((state) => state.model);
  const { input, output } = node.configuration;
  // The input flag is looked at first, so a configuration with both flags set shows as an input.
  const role: Role = input ? 'input' : output ? 'output' : 'none';
  // Only links inside this network count as parents, and a network that isn't found counts as
  // having none. Parents bar the choice of input, except for a node that is an input already: its
  // option stays enabled so that the current role isn't greyed out.
  const hasParents = networkById(model, networkId)?.links.some(({ child }) => child === node.id) ?? false;
  // These are listed whatever the role is, so links of a node whose role is "none" still show.
  const linked = crossLinksOfNode(model, networkId, node.id);
  return (
    <div className={styles.card}>
      <MutedText>
        This node’s cross-network role. An input receives its value from another network; an output sends its
        value out. A node can be one of these, or neither — never both.
      </MutedText>
      <RadioGroup
        aria-label="Cross-network role"
        value={role}
        onChange={(_, { value }) =>
          useModelStore.getState().setNodeIO(networkId, node.id, FLAGS_OF_ROLE[value as Role])
        }
      >
        <Radio value="none" label="Neither" />
        <Radio value="input" label="Input node" disabled={hasParents && !input} />
        <Radio value="output" label="Output node" />
      </RadioGroup>
      {hasParents && <MutedText>An input node can’t have parents in this network.</MutedText>}
      {role !== 'none' && (
        <AppTooltip
          content="Open this network’s Connections card to link this node to another network"
          relationship="description"
        >
          <Button size="small" icon={<LinkRegular />} onClick={() => manageConnections(networkId)}>
            Add / manage connections…
          </Button>
        </AppTooltip>
      )}
      {linked.length > 0 && (
        <TitledBlock title="Linked across networks">
          {linked.map((item) => (
            <LinkedNode key={`${item.direction} ${item.networkId} ${item.nodeId}`} item={item} />
          ))}
        </TitledBlock>
      )}
    </div>
  );
}

/**
 * Reads the store at the moment of the click, so it needs no subscription and compares with the
 * network that is active then.
 */
function manageConnections(networkId: string) {
  const { activeNetworkId, setActiveNetwork, openModelPopup } = useModelStore.getState();
  // Another network takes the selection away; in its own the node stays selected.
  if (networkId !== activeNetworkId) setActiveNetwork(networkId);
  // Comes after the switch, so that the node's own network is the active one when the popup opens.
  openModelPopup('connections');
}

/**
 * One link as a button, worded from this node's side: "to" gives a right arrow and "feeds", any
 * other direction a left arrow and "fed by".
 */
function LinkedNode({ item }: { item: NodeLinkItem }) {
  const styles = useStyles();
  const { direction, networkId, nodeId, networkName, nodeName } = item;
  // Worked out from the model and the particle setting together, so the shown type follows a
  // change in either one.
  const type = useModelStore(({ model, particle }) => linkActsAs(model, particle, item.link));
  const Arrow = direction === 'to' ? ArrowRightRegular : ArrowLeftRegular;
  return (
    <AppTooltip content={`Jump to “${nodeName}” in “${networkName}” (${type})`} relationship="description">
      <button
        type="button"
        className={styles.link}
        onClick={() => useModelStore.getState().goToNode(networkId, nodeId)}
      >
        <Arrow className={styles.arrow} aria-hidden />
        <span className={styles.words}>
          <span>
            {direction === 'to' ? 'feeds' : 'fed by'} {nodeName}
          </span>
          <MutedText>
            {networkName} · {type}
          </MutedText>
        </span>
      </button>
    </AppTooltip>
  );
}
