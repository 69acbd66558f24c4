/*
 * Draws one entry in a network's list of cross-network links: which node is tied to which, what
 * passes between them, and buttons to highlight or delete. An entry stands either for a single
 * link, which is edited through two pickers, or for a bundle of links over several steps, which is
 * described in words and highlighted or deleted as a whole. The model and the highlight are read
 * from the store and edits go back through its actions, so the row keeps no state of its own.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { DeleteRegular, EyeOffRegular, EyeRegular } from '@fluentui/react-icons';
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import { networkLinkKey } from '../../../common/document/ids';
import { DbnLinkStepPicker } from '../../calculation/dynamicReport/DbnLinkStepPicker';
import { RoleTag } from '../../kit/blocks/RoleTag';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { type StepLinkBundle, stepLinkBundleText } from '../../model/links/stepLinkBundles';
import { useModelStore } from '../../model/store/modelStore';
import {
  linkPassingText,
  linkRoutingNote,
  linkStepText,
  stepLinkBundleKind,
} from '../../rules/links/linkWords';
import { LinkPassTypePicker } from './LinkPassTypePicker';

const useStyles = makeStyles({
  row: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    padding: '6px 4px 8px 8px',
    borderRadius: '4px',
    border: '1px solid var(--colorNeutralStroke2)',
  },
  lit: { border: '1px solid var(--colorBrandStroke1)' },
  head: { display: 'flex', alignItems: 'flex-start', gap: '2px' },
  words: { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
  ends: { display: 'flex', flexWrap: 'wrap', alignItems: 'baseline', columnGap: '6px' },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
  details: { display: 'flex', flexDirection: 'column', gap: '6px', paddingRight: '4px' },
});

interface ConnectionRowProps {
  networkId: string;
  link: NetworkLink;
  /**
   * Seen from networkId: 'in' means that this network is the link's target, 'out' that it is the
   * source. It has to agree with the link, because the names of both nodes are picked by it.
   */
  dir: 'in' | 'out';
  /** The links of several steps, of which `link` is the first. */
  family?: StepLinkBundle;
}

/** A link of the network, or its links of several steps as one. */
export function ConnectionRow({ networkId, link, dir, family }: ConnectionRowProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  const caseId = useModelStore((state) => state.activeCaseId);
  // A single link becomes a list of one, so showLinks can take a list in both cases.
  const links = family?.links ?? [link];
  // The first link's key decides for a whole bundle. This works because showLinks highlights the
  // keys of all its links together.
  const isLit = useModelStore(({ highlight }) => !!highlight?.edges.includes(networkLinkKey(link)));
  const note = linkRoutingNote(caseById(model, caseId), link);
  const isIn = dir === 'in';
  const otherNetwork = isIn ? link.sourceNetwork : link.targetNetwork;
  // Falls back to the id when the network or the node isn't found, and also when the name is
  // empty, hence || and not ??.
  const nodeName = (id: string, node: string) =>
    networkById(model, id)?.nodes.find((each) => each.id === node)?.name || node;
  // Has to be an empty string when there is no step to tell: the text below joins it with &&,
  // which would print undefined as a word.
  const when = linkStepText(model, link);
  const { removeCrossLink, removeCrossLinks, setCrossLinkStep } = useModelStore.getState();
  return (
    <div className={mergeClasses(styles.row, isLit && styles.lit)}>
      <div className={styles.head}>
        <div className={styles.words}>
          <div className={styles.ends}>
            <RoleTag role={dir} />
            <span>{nodeName(networkId, isIn ? link.targetNode : link.sourceNode)}</span>
            <span>{isIn ? '←' : '→'}</span>
            <b>
              {family ? 'step by step' : nodeName(otherNetwork, isIn ? link.sourceNode : link.targetNode)}
            </b>
          </div>
          <MutedText>
            {family
              ? stepLinkBundleText(model, family)
              : `${isIn ? 'from' : 'to'} ${networkById(model, otherNetwork)?.name || otherNetwork}${when && ` · ${when}`}`}
          </MutedText>
        </div>
        <IconButton
          tip={isLit ? 'Hide highlight on the diagram' : 'Show this connection on the diagram'}
          icon={isLit ? <EyeOffRegular /> : <EyeRegular />}
          pressed={isLit}
          onClick={() => (isLit ? useModelStore.getState().clearHighlight() : showLinks(links))}
        />
        <IconButton
          tip={family ? `Delete the ${links.length} links` : 'Delete link'}
          icon={<DeleteRegular />}
          className={styles.danger}
          onClick={() => (family ? removeCrossLinks(links) : removeCrossLink(link))}
        />
      </div>
      <div className={styles.details}>
        {family ? (
          <span>{familyPassingText(model, particle, family)}</span>
        ) : (
          <>
            <LinkPassTypePicker link={link} />
            <DbnLinkStepPicker
              model={model}
              sourceNetwork={link.sourceNetwork}
              targetNetwork={link.targetNetwork}
              step={link.step}
              link={link}
              onStep={(step) => setCrossLinkStep(link, step)}
            />
          </>
        )}
        {note && <WarningText>{note}</WarningText>}
      </div>
    </div>
  );
}

/**
 * Builds the sentence that a bundle shows in place of the pickers. The first link speaks for the
 * rest when it comes to statistics, so a bundle must not be empty or mix statistic links with
 * others.
 */
function familyPassingText(model: Model, particle: boolean, family: StepLinkBundle) {
  const [link] = family.links;
  // Statistics return early, as their sentence needs neither the direction nor the kind of the
  // bundle.
  if (isStatisticLink(link)) return `Passes ${linkPassingText(link)} at each step.`;
  const what =
    family.dir === 'in'
      ? 'Passes each step’s distribution from that step’s node'
      : 'Passes this node’s distribution at each step';
  return `${what}, ${stepLinkBundleKind(model, particle, family)}.`;
}

function showLinks(links: NetworkLink[]) {
  const { setWorkspace, setHighlight, focusNetworks } = useModelStore.getState();
  // Both ends come from the first link, so the list must hold at least one link and its links
  // should join the same two networks.
  const networks = [links[0].sourceNetwork, links[0].targetNetwork];
  setWorkspace('model');
  // map also hands networkLinkKey the index and the array, so an optional second parameter added
  // to it would receive the index here.
  setHighlight(networks, links.map(networkLinkKey), null);
  focusNetworks(networks);
}
