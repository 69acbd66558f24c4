/*
 * Links a node of one network to a node of another in two stages. The first stage lists the
 * network's own inputs and outputs, and can mark further nodes as such. Choosing one opens the
 * second stage, which searches the other networks for partners that pass the link rules and adds
 * the link to the store when one is clicked. The outer component holds what passes between the
 * stages: the node being linked and the name last linked, which either stage confirms. Where a
 * link is given a time step, the second stage keeps that choice until it is closed.
 */
import { Button, Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ArrowLeftRegular, ChevronRightRegular, LinkRegular, SearchRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { DbnLinkStepPicker } from '../../calculation/dynamicReport/DbnLinkStepPicker';
import { TitledBlock } from '../../kit/blocks/PrecisionBlocks';
import { RoleTag } from '../../kit/blocks/RoleTag';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { validateNetworkLink } from '../../model/links/networkLinkRules';
import { useModelStore } from '../../model/store/modelStore';
import { SearchPicker } from '../SearchPicker';

const useStyles = makeStyles({
  box: { display: 'flex', flexDirection: 'column', gap: '8px' },
  title: { display: 'flex', alignItems: 'center', gap: '6px', fontWeight: 600 },
  rows: { display: 'flex', flexDirection: 'column' },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: '100%',
    minHeight: '26px',
    padding: '0 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground1)',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover:enabled': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
    ':disabled': { opacity: 0.55, cursor: 'default' },
  },
  name: { flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  pick: { marginLeft: 'auto' },
  list: { display: 'flex', flexDirection: 'column', gap: '6px', maxHeight: '240px', overflowY: 'auto' },
  network: { fontWeight: 600 },
  done: { color: 'var(--colorStatusSuccessForeground1)' },
});

/**
 * Seen from the network being inspected: "in" is a node that receives a link, "out" one that feeds
 * it. The partner always has the other role.
 */
type Role = 'in' | 'out';

/**
 * The node chosen in the first stage. Null in its place means that the first stage is showing.
 */
interface Linking {
  role: Role;
  nodeId: string;
}

/** Adds links: first a node of this network is chosen, then one of another network that fits. */
export function ConnectionPicker({ networkId }: { networkId: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const [linking, setLinking] = useState<Linking | null>(null);
  // The name of the partner last linked, or empty. It outlives the change of stage, so the
  // confirmation can still be read after an input has led back to the list.
  const [linked, setLinked] = useState('');
  const network = networkById(model, networkId);
  if (!network) return null;
  return (
    <div className={styles.box}>
      <div className={styles.title}>
        <LinkRegular fontSize={16} /> Add a connection
      </div>
      {linking ? (
        <PartnerPicker
          key={linking.nodeId}
          model={model}
          network={network}
          linking={linking}
          linked={linked}
          onBack={() => setLinking(null)}
          onLinked={(name) => {
            // Set for both roles, as either stage may be the one that shows it next.
            setLinked(name);
            // An input takes one link, an output feeds any number.
            if (linking.role === 'in') setLinking(null);
          }}
        />
      ) : (
        <OwnNodes
          model={model}
          network={network}
          linked={linked}
          onChoose={(chosen) => {
            // A new choice starts without the confirmation of the link before it.
            setLinked('');
            setLinking(chosen);
          }}
        />
      )}
    </div>
  );
}

interface OwnNodesProps {
  model: Model;
  network: Network;
  linked: string;
  onChoose(linking: Linking): void;
}

/**
 * Lists the nodes that can be linked, with how far each is linked already, and lets further nodes
 * be marked. A node marked as both input and output stands in both lists.
 */
function OwnNodes({ model, network, linked, onChoose }: OwnNodesProps) {
  const styles = useStyles();
  const { nodes, links } = network;
  const inputs = nodes.filter(({ configuration }) => configuration.input);
  const outputs = nodes.filter(({ configuration }) => configuration.output);
  // The nodes with a parent inside this network. They are left out of the candidates for an input.
  const hasParents = new Set(links.map(({ child }) => child));
  // Counts the links between networks at one end of a node: for an input those that arrive, for an
  // output those that leave. Network and node must both match, because the links of the whole
  // model lie in one list.
  const linksOf = (role: Role, nodeId: string) =>
    (model.links ?? []).filter((link) =>
      role === 'in'
        ? link.targetNetwork === network.id && link.targetNode === nodeId
        : link.sourceNetwork === network.id && link.sourceNode === nodeId,
    ).length;
  const { setNodeIO } = useModelStore.getState();
  return (
    <>
      {!inputs.length && !outputs.length && (
        <MutedText>
          No input or output nodes yet — mark one below, then pick a node in another network to connect it to.
        </MutedText>
      )}
      {inputs.length > 0 && (
        <TitledBlock title="Inputs">
          <div className={styles.rows}>
            {inputs.map(({ id, name }) => {
              // A linked input is disabled, as it takes no second link.
              const isLinked = linksOf('in', id) > 0;
              return (
                <NodeButton
                  key={id}
                  tag="in"
                  name={name || id}
                  note={isLinked && 'linked'}
                  icon={<ChevronRightRegular />}
                  disabled={isLinked}
                  onClick={() => onChoose({ role: 'in', nodeId: id })}
                />
              );
            })}
          </div>
        </TitledBlock>
      )}
      {outputs.length > 0 && (
        <TitledBlock title="Outputs">
          <div className={styles.rows}>
            {outputs.map(({ id, name }) => {
              // An output stays enabled whatever the count: one that feeds two networks reads "2
              // linked" and can be chosen again.
              const count = linksOf('out', id);
              return (
                <NodeButton
                  key={id}
                  tag="out"
                  name={name || id}
                  note={count > 0 && `${count} linked`}
                  icon={<ChevronRightRegular />}
                  onClick={() => onChoose({ role: 'out', nodeId: id })}
                />
              );
            })}
          </div>
        </TitledBlock>
      )}
      {linked && <div className={styles.done}>✓ Linked to {linked}</div>}
      <SearchPicker
        placeholder="Mark a node as input…"
        candidates={nodes.filter(({ id, configuration }) => !configuration.input && !hasParents.has(id))}
        onPick={(id) => setNodeIO(network.id, id, { input: true })}
      />
      <SearchPicker
        placeholder="Mark a node as output…"
        candidates={nodes.filter(({ configuration }) => !configuration.output)}
        onPick={(id) => setNodeIO(network.id, id, { output: true })}
      />
    </>
  );
}

interface NodeButtonProps {
  tag: Role;
  name: string;
  /**
   * May also be false, which the callers pass when there is nothing to note, and then no text is
   * drawn.
   */
  note?: ReactNode;
  icon: ReactNode;
  disabled?: boolean;
  onClick(): void;
}

function NodeButton({ tag, name, note, icon, disabled, onClick }: NodeButtonProps) {
  const styles = useStyles();
  return (
    <button type="button" className={styles.row} disabled={disabled} onClick={onClick}>
      <RoleTag role={tag} />
      <span className={styles.name}>{name}</span>
      {note && <MutedText>{note}</MutedText>}
      {icon}
    </button>
  );
}

/** The step for links out of a dynamic network is chosen once for all networks. */
const SHARED = '*';

interface PartnerPickerProps {
  model: Model;
  network: Network;
  linking: Linking;
  linked: string;
  onBack(): void;
  onLinked(name: string): void;
}

/**
 * The second stage. It is mounted anew for each chosen node, so the search and the steps start
 * empty. For an output it stays open after a link, and then both carry over to the next one.
 */
function PartnerPicker({ model, network, linking, linked, onBack, onLinked }: PartnerPickerProps) {
  const styles = useStyles();
  const [search, setSearch] = useState('');
  // The chosen step by key: the id of the other network, or `SHARED` when one step serves all. A
  // missing entry means that none was chosen.
  const [steps, setSteps] = useState<Record<string, number | undefined>>({});
  const { role, nodeId } = linking;
  const isOut = role === 'out';
  // Only an output of a dynamic network shares its step. For an input, each source network has its
  // own picker and its own entry.
  const sharesStep = isOut && isDynamicNetwork(network);
  // Worked out at each render from the current model, so the rules see a link as soon as it has
  // been added.
  const partners = linkPartners(model, network.id, linking, search.trim().toLowerCase());
  // Stands in for all static partners in the shared step picker, which needs some target network.
  // When the search leaves only dynamic partners, there is none and the picker goes away.
  const firstStatic = sharesStep ? partners.find((each) => !isDynamicNetwork(each.network)) : undefined;
  // An input of a dynamic network is linked for the whole run.
  const namesStep = (other: Network) => !isDynamicNetwork(isOut ? other : network);
  // Draws the step picker for one network, or nothing when the target of the link is dynamic. The
  // key decides where the choice is stored and must be the one that `add` reads later.
  const stepPicker = (other: Network, key: string) => {
    const [source, target] = isOut ? [network, other] : [other, network];
    if (!namesStep(other)) return null;
    return (
      <DbnLinkStepPicker
        model={model}
        sourceNetwork={source.id}
        targetNetwork={target.id}
        step={entryOf(steps, key)}
        onStep={(step) => setSteps({ ...steps, [key]: step })}
      />
    );
  };
  // Adds the link with the step that belongs to it. From a dynamic network, a step of 3 stored
  // under `SHARED` goes to every static partner clicked afterwards; for an input, the step is
  // looked up under the id of the source network.
  const add = (other: Network, node: Node) => {
    const step = namesStep(other) ? entryOf(steps, sharesStep ? SHARED : other.id) : undefined;
    const own = { network: network.id, node: nodeId };
    const partner = { network: other.id, node: node.id };
    // A link runs from output to input, so the inspected node is the source for "out" and the
    // target for "in".
    const [source, target] = isOut ? [own, partner] : [partner, own];
    // The step is left out altogether when none was chosen. The test is against undefined, so a
    // step of 0 is kept.
    useModelStore.getState().addCrossLink({
      sourceNetwork: source.network,
      sourceNode: source.node,
      targetNetwork: target.network,
      targetNode: target.node,
      ...(step !== undefined && { step }),
    });
    onLinked(node.name || node.id);
  };
  const wanted = isOut ? 'input' : 'output';
  return (
    <>
      <div className={styles.title}>
        <Button size="small" appearance="subtle" icon={<ArrowLeftRegular />} onClick={onBack}>
          Back
        </Button>
        <RoleTag role={role} />
        <span className={styles.name}>{network.nodes.find(({ id }) => id === nodeId)?.name || nodeId}</span>
        <span className={styles.pick}>
          <MutedText>pick an {wanted}</MutedText>
        </span>
      </div>
      {linked && <div className={styles.done}>✓ Linked to {linked} — pick another or Back</div>}
      {firstStatic && stepPicker(firstStatic.network, SHARED)}
      <Input
        autoFocus
        size="small"
        aria-label="Search networks / nodes"
        placeholder="Search networks / nodes…"
        contentBefore={<SearchRegular />}
        value={search}
        onChange={(_, { value }) => setSearch(value)}
      />
      <div className={styles.list}>
        {!partners.length && (
          <MutedText>
            No compatible {wanted} nodes{search.trim() && ' match your search'}. Targets must be{' '}
            {isOut ? 'unlinked input' : 'output'} nodes of a matching type and state count.
          </MutedText>
        )}
        {partners.map(({ network: other, nodes }) => (
          <div key={other.id}>
            <div className={mergeClasses(styles.name, styles.network)}>{other.name || other.id}</div>
            {!sharesStep && stepPicker(other, other.id)}
            {nodes.map((node) => (
              <NodeButton
                key={node.id}
                tag={isOut ? 'in' : 'out'}
                name={node.name || node.id}
                icon={<LinkRegular />}
                onClick={() => add(other, node)}
              />
            ))}
          </div>
        ))}
      </div>
    </>
  );
}

/** The nodes of other networks that may be linked with the node, and that the search finds. */
function linkPartners(model: Model, networkId: string, { role, nodeId }: Linking, sought: string) {
  // The rule check takes the source first, so the arguments change places with the role. The
  // partner must also be marked for the opposite role.
  const fits = (other: Network, { id, configuration }: Node) =>
    role === 'out'
      ? configuration.input && validateNetworkLink(model, networkId, nodeId, other.id, id).ok
      : configuration.output && validateNetworkLink(model, other.id, id, networkId, nodeId).ok;
  // A match in the network's name is enough, so typing that name lists all its fitting nodes. The
  // caller has already trimmed the search and put it in lower case.
  const isFound = (other: Network, { name }: Node) =>
    [name, other.name].some((text) => text?.toLowerCase().includes(sought));
  // The inspected network is left out, and so are networks with no node left, so an empty result
  // means that there is nothing to pick. The search is tested before the rules, which spares the
  // check for nodes that would not show.
  return model.networks
    .filter(({ id }) => id !== networkId)
    .map((network) => ({
      network,
      nodes: network.nodes.filter((node) => isFound(network, node) && fits(network, node)),
    }))
    .filter(({ nodes }) => nodes.length);
}
