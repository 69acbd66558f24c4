/*
 * Shows the side list of nodes to elicit in one network, with the overall progress, a button for
 * the next node and folded sections for what is not on the list. The rows arrive ready made in a
 * list, and choosing one is reported through onSelect, so the selection belongs to the page
 * around. Changes to the document, such as listing a node or restoring kept answers, go straight
 * to the model store and come back as new props. The one state held here is whether a section is
 * unfolded.
 */
import { Button, Dropdown, makeStyles, mergeClasses, Option } from '@fluentui/react-components';
import { AddRegular, ChevronDownRegular, ChevronRightRegular, SubtractRegular } from '@fluentui/react-icons';
import { type ReactNode, useRef, useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { ElicitationArchiveEntry } from '../../../common/document/tableTypes';
import { counted } from '../../../common/text/countTexts';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { IconButton } from '../../kit/controls/IconButton';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { restorableArchiveEntries } from '../../model/elicitation/elicitationArchive';
import { withNodeListed } from '../../model/elicitation/elicitationPlan';
import { nodeOf } from '../../model/networkEdits/editedNodes';
import { useModelStore } from '../../model/store/modelStore';
import {
  type ElicitationList,
  type ElicitationListRow,
  elicitationProgress,
  nextNodeToElicit,
} from '../record/elicitationList';
import { ElicitationStatusBadge } from './ElicitationStatusBadge';

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    minHeight: '100%',
    boxSizing: 'border-box',
    // What stands last can be scrolled out from under a notice.
    padding: '10px 10px 120px',
    background: 'var(--colorNeutralBackground1)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  title: { flex: 1, margin: 0, fontSize: '15px', lineHeight: '20px', fontWeight: 600, outline: 'none' },
  network: { flex: '1 1 100px', minWidth: 0 },
  faint: { color: 'var(--colorNeutralForeground3)' },
  list: { display: 'flex', flexDirection: 'column', margin: 0, padding: 0, listStyle: 'none' },
  row: {
    display: 'flex',
    alignItems: 'flex-start',
    gap: '4px',
    padding: '4px 4px 4px 0',
    borderRadius: '4px',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
  },
  selected: {
    background: 'var(--colorBrandBackground2)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
  },
  choose: {
    flex: 1,
    minWidth: 0,
    padding: '2px 0 2px 8px',
    border: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  head: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '2px 6px', marginBottom: '2px' },
  numbered: { display: 'flex', gap: '6px', maxWidth: '100%' },
  number: { color: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  name: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap', fontWeight: 600 },
  fold: { justifyContent: 'flex-start', paddingLeft: 0 },
  folded: { display: 'flex', flexDirection: 'column', gap: '6px', paddingTop: '4px' },
});

interface ElicitationNodeListProps {
  model: Model;
  /** Whose list is shown. */
  network: Network;
  /** The networks that can be elicited. */
  networks: Network[];
  /** The others, with the reason. */
  excluded: ExcludedNetwork[];
  /**
   * Has the numbered rows, the rows that are off the list, and whether the order takes impact into
   * account.
   */
  list: ElicitationList;
  /**
   * The id of the chosen node; undefined marks no row.
   */
  selected: string | undefined;
  onNetwork(id: string): void;
  onSelect(nodeId: string): void;
}

/** The nodes to elicit, in the order to tackle them. */
export function ElicitationNodeList(props: ElicitationNodeListProps) {
  const { model, network, networks, excluded, list, selected, onNetwork, onSelect } = props;
  const styles = useStyles();
  // These counts are taken over the whole model, whereas the rows and the next node below belong
  // to the network shown. The two can therefore differ: the Next button may be disabled while the
  // counts still show work in another network.
  const { signedOff, listed, review } = elicitationProgress(model);
  // Undefined when no row is left to tackle. The Next button is disabled then, which is what
  // allows its click handler to use next without a test.
  const next = nextNodeToElicit(list.rows);
  // The heading has tabIndex -1, so code can put the focus on it although the Tab key passes it
  // by. The section's focus hook needs this element as its target.
  const title = useRef<HTMLHeadingElement>(null);
  // The archive belongs to the model, so it is narrowed to this network. A model without an
  // archive gives an empty list, and the section is left out. The filter passes the archive's own
  // objects on, which KeptAnswers relies on.
  const kept = (model.elicitationArchive ?? []).filter((entry) => entry.network === network.id);
  // The number decides whether NodeRow treats the node as listed. Callers for nodes off the list
  // must wrap this function, as in (each) => row(each): given to map directly, it would receive
  // the index as its number and every such row would look listed.
  const row = (each: ElicitationListRow, number?: number) => (
    <NodeRow
      key={each.node}
      network={network}
      row={each}
      number={number}
      selected={each.node === selected}
      onSelect={onSelect}
    />
  );
  return (
    <section ref={useFocusOnwards(title)} aria-label="Nodes to elicit" className={styles.panel}>
      <div className={styles.line}>
        <h2 ref={title} tabIndex={-1} className={styles.title}>
          Elicitation
        </h2>
        <MutedText>
          {signedOff} of {listed} accepted{review > 0 && ` · ${review} to review`}
        </MutedText>
      </div>
      <MutedText>
        The nodes whose tables are an expert’s judgement, in the order to tackle them. Each is fitted from a
        few answers and accepted when it is coherent and the expert is happy.
      </MutedText>
      <div className={styles.line}>
        {networks.length > 1 && (
          <Dropdown
            size="small"
            aria-label="Network"
            className={styles.network}
            value={network.name}
            selectedOptions={[network.id]}
            onOptionSelect={(_, { optionValue }) => optionValue && onNetwork(optionValue)}
          >
            {networks.map(({ id, name }) => (
              <Option key={id} value={id}>
                {name}
              </Option>
            ))}
          </Dropdown>
        )}
        <Button size="small" appearance="primary" disabled={!next} onClick={() => onSelect(next!.node)}>
          Next
        </Button>
      </div>
      <span className={styles.faint}>
        {list.byImpact
          ? 'Parents first; then the nodes the network’s results are most sensitive to.'
          : 'Parents first. A saved sensitivity analysis on this network also orders them by impact.'}
      </span>
      {list.rows.length ? (
        <ol className={styles.list}>{list.rows.map((each, i) => row(each, i + 1))}</ol>
      ) : (
        <MutedText>Nothing in this network needs an expert’s judgement.</MutedText>
      )}
      {list.offList.length > 0 && (
        <CollapsibleSection title={`Not on the list (${list.offList.length})`}>
          <ul className={styles.list}>{list.offList.map((each) => row(each))}</ul>
        </CollapsibleSection>
      )}
      {excluded.length > 0 && (
        <CollapsibleSection title={`Networks not elicited (${excluded.length})`}>
          <ExcludedNetworks networks={excluded} />
          <span className={styles.faint}>
            To use an elicited part in one of these, build it in a standard network and paste it in.
          </span>
        </CollapsibleSection>
      )}
      {kept.length > 0 && (
        <CollapsibleSection title={`Answers kept (${kept.length})`}>
          {kept.map((entry) => (
            <KeptAnswers key={entry.node} model={model} network={network} entry={entry} onSelect={onSelect} />
          ))}
        </CollapsibleSection>
      )}
    </section>
  );
}

/**
 * A network that is shown with the reason why its nodes are not elicited.
 */
export interface ExcludedNetwork {
  id: string;
  name: string;
  reason: string;
}

/**
 * Returns the bare lines without a frame of their own, so the caller decides on the layout and on
 * what to say when there are none.
 */
export function ExcludedNetworks({ networks }: { networks: ExcludedNetwork[] }) {
  return networks.map(({ id, name, reason }) => (
    <div key={id}>
      {name}: {reason}
    </div>
  ));
}

interface NodeRowProps {
  network: Network;
  row: ElicitationListRow;
  /** Its place on the list; none for a node that is not on it. */
  number?: number;
  /**
   * Highlights the row and sets aria-current on its button; when false the attribute is left out
   * altogether.
   */
  selected: boolean;
  onSelect(nodeId: string): void;
}

/**
 * One node as a row with two buttons side by side: the wide one chooses the node, the small one
 * puts it on the list or takes it off. They are siblings because a button must not contain
 * another, and so a click on the small one does not also choose the node.
 */
function NodeRow({ network, row, number, selected, onSelect }: NodeRowProps) {
  const styles = useStyles();
  const { node, name, status, ready } = row;
  // Compared with undefined rather than tested for truth, so the rule is the presence of a number
  // and not its value.
  const isListed = number !== undefined;
  // Turns the listing round: a listed node is taken off, another one is added. The new plan is
  // worked out from the network in the props and then stored as a whole for that network.
  const setListed = () => {
    const plan = withNodeListed(network.elicitationPlan, node, !isListed);
    useModelStore.getState().setElicitationPlan(network.id, plan);
  };
  return (
    <li className={mergeClasses(styles.row, selected && styles.selected)}>
      <button
        type="button"
        aria-current={selected || undefined}
        className={styles.choose}
        onClick={() => onSelect(node)}
      >
        <span className={styles.head}>
          <span className={styles.numbered}>
            {isListed && <span className={styles.number}>{number}</span>}
            <TruncationTooltip content={name}>
              <span className={styles.name}>{name}</span>
            </TruncationTooltip>
          </span>
          {isListed && <ElicitationStatusBadge status={status.status} />}
        </span>
        {isListed && !ready && status.status === 'notStarted' && (
          <div className={styles.faint}>after its parents</div>
        )}
        <MutedText>{rowNotes(row, isListed)}</MutedText>
      </button>
      <IconButton
        icon={isListed ? <SubtractRegular /> : <AddRegular />}
        tip={isListed ? 'Take off the list' : 'Add to the list'}
        name={isListed ? `Take ${name} off the list` : `Add ${name} to the list`}
        onClick={setListed}
      />
    </li>
  );
}

/**
 * Builds the small print under a name from up to three parts. The first reason of the status goes
 * before the candidate's reason, and a full stop at its end is cut because more may follow. For a
 * node off the list with the reason "Has no data." and the expert "Ann" the line is "Has no data ·
 * Ann".
 */
function rowNotes({ status, candidate, questions, columns, expert }: ElicitationListRow, isListed: boolean) {
  // Without a number of columns the question count stands alone, with no "for" after it.
  const size = columns === undefined ? '' : ` for ${counted(columns, 'column')}`;
  // Parts that don't apply come out as false, undefined or an empty text, and the filter drops
  // them before joining, so no separator is left dangling. A node with 0 questions says nothing
  // about questions.
  return [
    // Others follow in the same line.
    (status.reasons[0] ?? candidate.reason).replace(/\.$/, ''),
    isListed && questions > 0 && counted(questions, 'question') + size,
    expert,
  ]
    .filter(Boolean)
    .join(' · ');
}

interface KeptAnswersProps {
  model: Model;
  network: Network;
  entry: ElicitationArchiveEntry;
  onSelect(nodeId: string): void;
}

/** Answers whose node was deleted, or is elicited no longer. */
function KeptAnswers({ model, network, entry, onSelect }: KeptAnswersProps) {
  const styles = useStyles();
  // The name is the one kept in the entry, so the line can still be worded when the node itself is
  // gone.
  const { node, name, elicitation, why, removedOn } = entry;
  // The comparison is by identity: entry has to be the very object from the model's archive. A
  // copy with the same content would count as not restorable.
  const isRestorable = restorableArchiveEntries(model).includes(entry);
  // Undefined if the network has no node with this id. It picks the explanation when restoring is
  // not possible: no such node comes first, then a node that has answers of its own, and what
  // remains is put down to changed states. An elicitation with 0 answers falls into that last
  // case.
  const now = nodeOf(network, node);
  return (
    <div className={styles.line}>
      {name} — {counted(elicitation.answers.length, 'answer')},{' '}
      {why === 'removed' ? 'elicitation removed' : 'node deleted'} {removedOn}
      {isRestorable ? (
        <Button
          size="small"
          onClick={() => {
            // Restoring comes first, so that the node being selected next already has its answers
            // back in the store.
            useModelStore.getState().restoreArchivedElicitation(network.id, node);
            onSelect(node);
          }}
        >
          Restore
        </Button>
      ) : (
        <span className={styles.faint}>
          {!now
            ? `kept until a node ${node} exists again`
            : now.configuration.table?.elicitation?.answers.length
              ? 'kept: the node has other answers now'
              : 'kept: the node or a parent has other states now'}
        </span>
      )}
    </div>
  );
}

/**
 * A section that can be folded away under a button with its title.
 */
interface CollapsibleSectionProps {
  title: string;
  initiallyOpen?: boolean;
  children: ReactNode;
}

/**
 * The children are not drawn while it is folded, so any state inside them is lost on closing. That
 * suits the plain lists and lines placed here.
 */
function CollapsibleSection({ title, initiallyOpen = false, children }: CollapsibleSectionProps) {
  const styles = useStyles();
  // The initial value is read at the first drawing; changing initiallyOpen later neither opens nor
  // closes a section that is already there.
  const [open, setOpen] = useState(initiallyOpen);
  return (
    <div>
      <Button
        size="small"
        appearance="transparent"
        className={styles.fold}
        aria-expanded={open}
        icon={open ? <ChevronDownRegular /> : <ChevronRightRegular />}
        onClick={() => setOpen(!open)}
      >
        {title}
      </Button>
      {open && <div className={styles.folded}>{children}</div>}
    </div>
  );
}
