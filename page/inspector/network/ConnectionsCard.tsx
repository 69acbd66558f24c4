/*
 * Lists the links that enter or leave one network, with a picker for new links above them and
 * offers to extend a link step by step below. The store's links are filtered by direction, grouped
 * into step bundles and turned into props for ConnectionRow. The offers come from a second pass
 * over the same links, which matches nodes by name and leaves the change itself to a store action.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { networksOnParticles } from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { networkLinkKey } from '../../../common/document/ids';
import { FoldedNote } from '../../kit/blocks/FoldedNote';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { groupStepLinks, isStepLinkBundle } from '../../model/links/stepLinkBundles';
import { matchStepLinksByName } from '../../model/links/stepLinkMatching';
import { stepUnitWord } from '../../model/links/stepLinks';
import { useModelStore } from '../../model/store/modelStore';
import { ConnectionPicker } from './ConnectionPicker';
import { ConnectionRow } from './ConnectionRow';

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '10px' },
  title: {
    paddingTop: '10px',
    borderTop: '1px solid var(--colorNeutralStroke2)',
    fontWeight: 600,
  },
});

/** The links of a network with others: what they pass, and new ones. */
export function ConnectionsCard({ networkId }: { networkId: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const links = model.links ?? [];
  // Incoming rows come before outgoing ones. A link with this network at both ends would land in
  // both lists, and the direction in the row's key keeps the two apart.
  const rows = (['in', 'out'] as const).flatMap((dir) => {
    const end = dir === 'in' ? 'targetNetwork' : 'sourceNetwork';
    return groupStepLinks(
      links.filter((link) => link[end] === networkId),
      dir,
    ).map((item) => {
      if (!isStepLinkBundle(item)) return { dir, link: item };
      // A single step is chosen like the rest of its link.
      const [link, ...others] = item.links;
      // A bundle of one is shown as a plain link and so keeps its pickers. With three links, the
      // row gets the first as link and all three as family.
      return others.length ? { dir, link, family: item } : { dir, link };
    });
  });
  // The key on ConnectionPicker makes React mount a new one when networkId changes, so its local
  // state doesn't carry over to another network. The number in the title counts rows, so a bundle
  // of ten links adds one.
  return (
    <div className={styles.card}>
      <LinkKindHelp networkId={networkId} />
      <ConnectionPicker key={networkId} networkId={networkId} />
      <div className={styles.title}>Connections{rows.length > 0 && ` (${rows.length})`}</div>
      {!rows.length && <MutedText>No cross-network links yet — add one above.</MutedText>}
      {rows.map((row) => (
        <ConnectionRow
          // Without the step, which is chosen in the row.
          key={`${row.dir} ${networkLinkKey({ ...row.link, step: undefined })}`}
          networkId={networkId}
          {...row}
        />
      ))}
      {stepOffers(model, networkId).map((offer) => (
        <StepOffer key={offer.key} offer={offer} />
      ))}
    </div>
  );
}

function LinkKindHelp({ networkId }: { networkId: string }) {
  const model = useModelStore((state) => state.model);
  const particle = useModelStore((state) => state.particle);
  // Asked for this network by id, since the meaning of Combined and One-way in the help depends on
  // whether it is in the set.
  const isOnParticles = networksOnParticles(model, particle).has(networkId);
  return (
    <MutedText>
      <FoldedNote>
        Each connection sets how the source reaches this node.{' '}
        {isOnParticles ? (
          <>
            <b>Combined</b> makes the two networks one calculation; <b>One-way</b> passes the source’s
            particles forward (source calculated on its own, its per-particle correlation preserved).
          </>
        ) : (
          <>
            <b>One-way</b> passes the source’s whole marginal forward. Under dynamic discretisation a{' '}
            <b>Combined</b> link is <b>nothing combined</b>: it passes the source’s marginal too, with no
            shared draw and no update of this network’s copy.
          </>
        )}{' '}
        A <b>Statistic</b> link passes just one number instead.
      </FoldedNote>
    </MutedText>
  );
}

interface StepLinkOffer {
  /**
   * Drops duplicates in stepOffers and is also the React key of the offer.
   */
  key: string;
  link: NetworkLink;
  text: string;
}

/** Links of a dynamic network that could go on step by step into numbered nodes. */
function stepOffers(model: Model, networkId: string): StepLinkOffer[] {
  // Several links may share a source node and a target network, as when a node is linked at
  // several steps. The first one met stands for them, so they lead to one offer at most.
  const seen = new Set<string>();
  return (model.links ?? []).flatMap((link) => {
    const { sourceNetwork, sourceNode, targetNetwork } = link;
    // The separator keeps ids from running together: without it, 'a' with 'bc' and 'ab' with 'c'
    // would give the same key.
    const key = [sourceNetwork, sourceNode, targetNetwork].join('\0');
    if (![sourceNetwork, targetNetwork].includes(networkId) || seen.has(key)) return [];
    // Marked before the matching, so a combination that yields no offer isn't matched again for
    // its next link.
    seen.add(key);
    const { pairs, added } = matchStepLinksByName(model, sourceNetwork, sourceNode, targetNetwork);
    if (!added) return [];
    // The ! relies on a match with something to add having found both networks in the model.
    const [source, target] = [networkById(model, sourceNetwork)!, networkById(model, targetNetwork)!];
    const [first, last] = [pairs[0], pairs[pairs.length - 1]];
    const nodes = `${nodeName(target, first.node)} … ${nodeName(target, last.node)}`;
    const steps = `${stepUnitWord(source)}s ${first.step}–${last.step}`;
    // The range spans all pairs while the number counts those to add or change. With the unit word
    // 'year', pairs for steps 1 to 5 and 3 of them to change, the end reads 'years 1–5 (3 to add
    // or change)'.
    const text = `${nodeName(source, sourceNode)} → ${nodes}, ${steps} (${added} to add or change)`;
    return [{ key, link, text }];
  });
}

function nodeName({ nodes }: Network, nodeId: string) {
  return nodes.find(({ id }) => id === nodeId)?.name || nodeId;
}

function StepOffer({ offer: { link, text } }: { offer: StepLinkOffer }) {
  // The link's own target node and step play no part here: the action gets the same three ids that
  // the offer's key is made of.
  const { sourceNetwork, sourceNode, targetNetwork } = link;
  return (
    <div>
      <AppTooltip
        relationship="description"
        content="Link this node at each step to the node that lines up with it by name, in the family’s kind; single links into those nodes are replaced"
      >
        <Button
          size="small"
          onClick={() => useModelStore.getState().linkEachStep(sourceNetwork, sourceNode, targetNetwork)}
        >
          Link each step
        </Button>
      </AppTooltip>
      <div>
        <MutedText>{text}</MutedText>
      </div>
    </div>
  );
}
