/*
 * Shows and edits what a node is: its network and group, name, ID, type, simulation settings and a
 * short summary. The node comes from the caller and the network from the context; edits go to
 * store actions, and the new values come back as props. In a network that is generated or built by
 * learning, the ID, the type and deletion are locked, while the name field isn't disabled. The
 * convergence settings appear for simulation nodes when the store's `particle` is off.
 */
import { Checkbox, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular, DeleteRegular, TagRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Model, Network, Node, NodeType } from '../../../common/document/documentTypes';
import { isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { counted } from '../../../common/text/countTexts';
import { RoleTag } from '../../kit/blocks/RoleTag';
import { ConvergenceInput } from '../../kit/controls/ConvergenceInput';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { NODE_TYPE_ORDER, nodeTypeInfo } from '../../model/document/nodeTypes';
import { isGeneratedOrLearningNetwork } from '../../model/document/ownedNetworkView';
import { nodeGroupColor, nodeGroupsOfNetwork } from '../../model/networks/groups';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../../widgets/charts/useInk';
import { useCurrentNetworkId, useIsOtherNetworkContext } from '../../widgets/NetworkContext';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { networkColor } from '../../widgets/pickers/NetworkPicker';
import { NodeNameWithId, nameWithId } from '../../widgets/pickers/NodeNameWithId';
import { LabelledRow, NodeIdField, NodeNameField } from './NodeIdentityFields';

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '8px' },
  line: { display: 'flex', alignItems: 'center', gap: '6px', minWidth: 0 },
  group: { fontWeight: 600, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  groupIcon: { flexShrink: 0, fontSize: '14px' },
  type: { flex: 1, minWidth: 0 },
  simulation: { display: 'flex', flexWrap: 'wrap', alignItems: 'baseline', columnGap: '8px' },
  strong: { fontWeight: 600 },
  small: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
  overridden: { fontWeight: 600, color: 'var(--colorBrandForeground1)' },
  options: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '6px' },
  optionsHead: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '4px',
    minHeight: '24px',
    padding: '2px 4px 2px 0',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground2)',
    fontFamily: 'inherit',
    fontSize: '12px',
    lineHeight: '16px',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
});

/** The node group that colours the node, with that colour. */
export function coloringGroup(model: Model, networkId: string, nodeId: string) {
  // If a node is in several groups, the first in the list wins. If it is in none, the position is
  // −1, `groups[-1]` is undefined, and so is the result. The position goes into the colour lookup,
  // so it must be the one in the full list.
  const groups = nodeGroupsOfNetwork(model, networkId);
  const position = groups.findIndex(({ members }) => members.includes(nodeId));
  const group = groups[position];
  return group && { label: group.label ?? group.id, color: nodeGroupColor(group, position) };
}

/**
 * Serves twice: as the tooltip of the disabled delete button and as the text below the type field.
 */
const LEARNED_NODE_NOTE =
  'This network is built from its data: its nodes keep their IDs and types, and can’t be deleted.';

/** What the node is and where it belongs. */
export function NodeDetailsCard({ node }: { node: Node }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const elsewhere = useIsOtherNetworkContext();
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const network = networkById(model, networkId);
  const simulated = isSimulationNode(node);
  // Its data decides which nodes it has, and of what kind.
  const learned = isGeneratedOrLearningNetwork(model, networkId);
  // The store action gets the node's ID but no network, unlike the type change below, so deleting
  // is open just for a node of the current network.
  const deleteTip = elsewhere ? 'Switch to this node’s network to delete it' : 'Delete node';
  // Disabled yet still focusable, so that the tooltip with the reason can be reached by keyboard.
  // Where both reasons hold, the one about the built network is shown, as switching networks would
  // not help.
  const deleteButton = (
    <IconButton
      tip={learned ? LEARNED_NODE_NOTE : deleteTip}
      icon={<DeleteRegular />}
      disabledFocusable={elsewhere || learned}
      onClick={() => useModelStore.getState().deleteNodes([node.id])}
    />
  );
  return (
    <div className={styles.card}>
      {network && <PlaceLines model={model} network={network} node={node} />}
      <NodeNameField node={node} after={deleteButton} />
      {network && <NodeIdField node={node} network={network} disabled={learned} />}
      <TypeField node={node} disabled={learned} />
      {learned && <MutedText>{LEARNED_NODE_NOTE}</MutedText>}
      {simulated && <SimulationLine node={node} showsConvergence={!particle} />}
      {simulated && !particle && <ConvergenceOptions node={node} />}
      <SummaryLine network={network} node={node} />
    </div>
  );
}

function PlaceLines({ model, network, node }: { model: Model; network: Network; node: Node }) {
  const styles = useStyles();
  const ink = useInk();
  // A node outside all groups gets the network line alone.
  const group = coloringGroup(model, network.id, node.id);
  return (
    <>
      <AppTooltip content={`In network: ${nameWithId(network)}`} relationship="description">
        <div className={styles.line}>
          <ColorSwatch color={networkColor(model, network.id)} />
          <NodeNameWithId name={network.name} id={network.id} fontSize={12} />
        </div>
      </AppTooltip>
      {group && (
        <AppTooltip content={`Group: ${group.label}`} relationship="description">
          <div className={styles.line} style={{ color: ink(group.color) }}>
            <TagRegular className={styles.groupIcon} aria-hidden />
            <span className={styles.group}>{group.label}</span>
          </div>
        </AppTooltip>
      )}
    </>
  );
}

function TypeField({ node, disabled }: { node: Node; disabled: boolean }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const { type, label } = nodeTypeInfo(node.configuration.type);
  // A node that simulates is offered just the types that can do so, as any other would leave its
  // expression without a use; other nodes are offered the whole list, in its fixed order.
  const offered = NODE_TYPE_ORDER.map(nodeTypeInfo).filter(
    ({ canSimulate }) => canSimulate || !isSimulationNode(node),
  );
  return (
    <LabelledRow label="Type">
      {(id) => (
        <Dropdown
          id={id}
          size="small"
          className={styles.type}
          style={{ minWidth: 0 }}
          disabled={disabled}
          value={label}
          selectedOptions={[type]}
          onOptionSelect={(_, { optionValue }) => {
            // Choosing the current type again does nothing, which keeps a mere look into the list
            // from changing the node.
            if (optionValue && optionValue !== node.configuration.type)
              useModelStore.getState().changeNodeType(node.id, optionValue as NodeType, networkId);
          }}
        >
          {offered.map((each) => (
            <Option key={each.type} value={each.type}>
              {each.label}
            </Option>
          ))}
        </Dropdown>
      )}
    </LabelledRow>
  );
}

/**
 * The model's threshold, or 0.01 if its settings have none. The line and the options both read it
 * here, so they show the same default.
 */
const useModelConvergence = () => useModelStore(({ model }) => model.settings?.convergence ?? 0.01);

function SimulationLine({ node, showsConvergence }: { node: Node; showsConvergence: boolean }) {
  const styles = useStyles();
  const inherited = useModelConvergence();
  // Undefined means that the node follows the model. An own value counts as overridden even if it
  // equals the default; 0.01 reads “1e-2” in either case.
  const own = node.configuration.simulationConvergence;
  return (
    <div className={styles.simulation}>
      <span className={styles.strong}>Simulation node (expression-driven)</span>
      {showsConvergence && (
        <AppTooltip
          content="Dynamic-discretisation convergence threshold (entropy error). Change it under Options."
          relationship="description"
        >
          <span className={styles.small}>
            convergence {(own ?? inherited).toExponential()} ·{' '}
            {own === undefined ? 'default' : <span className={styles.overridden}>overridden</span>}
          </span>
        </AppTooltip>
      )}
    </div>
  );
}

function ConvergenceOptions({ node }: { node: Node }) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const networkId = useCurrentNetworkId();
  const inherited = useModelConvergence();
  const own = node.configuration.simulationConvergence;
  // Null takes the override away. Ticking the box stores the model's present value, say 0.01, so
  // the figure doesn't jump, but later changes to the model's default no longer reach the node.
  // Unticking it drops whatever was typed.
  const write = (value: number | null) =>
    useModelStore.getState().setNodeSimulationConvergence(node.id, value, networkId);
  const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
  return (
    <div className={styles.options}>
      <button
        type="button"
        className={styles.optionsHead}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <Chevron fontSize={14} aria-hidden />
        Options
      </button>
      {open && (
        <>
          <Checkbox
            label="Override simulation convergence"
            checked={own !== undefined}
            onChange={(_, { checked }) => write(checked === true ? inherited : null)}
          />
          {own === undefined ? (
            <MutedText>Using the model default ({inherited.toExponential()}).</MutedText>
          ) : (
            <ConvergenceInput value={own} onChange={write} />
          )}
        </>
      )}
    </div>
  );
}

/**
 * Sums up the node in one line, with tags for its input and output roles.
 */
function SummaryLine({ network, node }: { network?: Network; node: Node }) {
  const styles = useStyles();
  // Counts the links that end at this node. Without a network there are none to count, and the
  // node is called a root.
  const parents = network?.links.filter(({ child }) => child === node.id).length ?? 0;
  // Parts that don't apply are false and are filtered out before joining: an ordinary node with 3
  // states and no parents reads “3 states · root”.
  const words = [
    isSimulationNode(node) && 'simulation',
    stateCount(node) > 0 && `${stateCount(node)} states`,
    parents ? counted(parents, 'parent') : 'root',
  ];
  const { input, output } = node.configuration;
  // A node can have both roles, and “in” then stands before “out”.
  const roles = [...(input ? ['in'] : []), ...(output ? ['out'] : [])];
  return (
    <div className={styles.line}>
      <MutedText>{words.filter(Boolean).join(' · ')}</MutedText>
      {roles.map((role) => (
        <RoleTag key={role} role={role} />
      ))}
    </div>
  );
}
