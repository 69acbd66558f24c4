/*
 * Draws the working area for one node: a header with its status, the expert and the accept button,
 * then notices about answers that no longer match the node, then the questions themselves. The
 * stored elicitation is first aligned with the node's present parents, and the header and notices
 * work from that aligned record. Each notice or control writes its change to the model store, and
 * the panel is drawn again from the updated document. The questions in ElicitationView get the
 * node alone and are kept apart per network and node.
 */
import { Button, Input, makeStyles } from '@fluentui/react-components';
import { useRef } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { counted } from '../../../common/text/countTexts';
import { dateText } from '../../../common/text/dateTexts';
import { useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useTypedText } from '../../kit/controls/useTypedText';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { expertOf, withExpert } from '../../model/elicitation/elicitationPlan';
import {
  alignElicitationParents,
  factorsNoAnswerMentions,
  fillFactorInAnswers,
} from '../../model/elicitation/elicitationRecord';
import { useModelStore } from '../../model/store/modelStore';
import { acceptElicitation, canAccept } from '../record/acceptElicitation';
import { factorValueWords } from '../record/answerTexts';
import type { ElicitationListRow } from '../record/elicitationList';
import { unaskedOwnStates } from '../record/elicitationStatus';
import { factorNode } from '../record/questionCases';
import { ElicitationStatusBadge } from './ElicitationStatusBadge';
import { ElicitationView } from './ElicitationView';

const useStyles = makeStyles({
  panel: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    minHeight: '100%',
    boxSizing: 'border-box',
    padding: '16px',
    background: 'var(--colorNeutralBackground2)',
    fontSize: '12px',
    lineHeight: '16px',
  },
  line: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  title: { margin: 0, fontSize: '18px', lineHeight: '24px', fontWeight: 600, outline: 'none' },
  end: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px', marginLeft: 'auto' },
  expert: { width: '140px', minWidth: 0 },
  accepted: { color: 'var(--colorStatusSuccessForeground1)', fontWeight: 600 },
});

interface ElicitationNodePanelProps {
  network: Network;
  node: Node;
  row: ElicitationListRow;
}

/** One node's elicitation: how far it has come, who answers, and its questions. */
export function ElicitationNodePanel({ network, node, row }: ElicitationNodePanelProps) {
  const styles = useStyles();
  // Undefined for a node without a table or without an elicitation; the remove button and all
  // three notices are then left out.
  const stored = node.configuration.table?.elicitation;
  // The notices save what they derive from this record, so keeping answers through one of them
  // also stores the aligned parents. Alignment by itself writes nothing here.
  const record = stored && alignElicitationParents(network, node, stored);
  const { status, reasons } = row.status;
  // Used as the React key of the questions, so going to another node starts them afresh instead of
  // carrying over what was open for the last one. The network is part of it because a node id
  // alone need not differ between networks.
  const place = `${network.id} ${node.id}`;
  const expert = expertOf(network, node);
  const title = useRef<HTMLHeadingElement>(null);
  return (
    <div ref={useFocusOnwards(title)} className={styles.panel}>
      <header className={styles.line}>
        <h2 ref={title} tabIndex={-1} className={styles.title}>
          {node.name}
        </h2>
        <ElicitationStatusBadge status={status} />
        <span className={styles.end}>
          {record && (
            <AppTooltip
              relationship="description"
              content="Make this an ordinary node: its table stays exactly as it is, the status goes, and it comes off the list. The answers are kept below and can be restored."
            >
              <Button
                size="small"
                appearance="subtle"
                onClick={() => useModelStore.getState().removeElicitation(network.id, node.id)}
              >
                Remove elicitation
              </Button>
            </AppTooltip>
          )}
          <WhoAnswers network={network} node={node} expert={expert} />
          <Acceptance {...{ network, node, record, status }} />
        </span>
      </header>
      {reasons.map((reason) =>
        status === 'needsReview' ? (
          <WarningText key={reason}>{reason}</WarningText>
        ) : (
          <MutedText key={reason}>{reason}</MutedText>
        ),
      )}
      {record && <NewFactors network={network} node={node} record={record} />}
      {record && <NewStates network={network} node={node} record={record} />}
      {record && <OutdatedAnswers network={network} record={record} />}
      <ElicitationView key={place} node={node} />
    </div>
  );
}

/**
 * Lets the user name who answers. Typing stays local to the field, and the document changes when
 * the field loses the focus. A node without an expert is handled as an empty name, which makes the
 * comparisons below plain string comparisons.
 */
function WhoAnswers({ network, node, expert = '' }: { network: Network; node: Node; expert?: string }) {
  const styles = useStyles();
  // The network and node go along so that the typed text is tied to the node it was typed for.
  const [text, setText] = useTypedText(expert, [network.id, node.id]);
  const commit = () => {
    const typed = text.trim();
    // Leaving the field without a real change writes nothing. Spaces around the name don't count
    // as one.
    if (typed === expert) return;
    const { setElicitationPlan, setElicitation } = useModelStore.getState();
    // The name is stored in the network's plan in any case, also for a node that has no
    // elicitation yet.
    setElicitationPlan(network.id, withExpert(network.elicitationPlan, node.id, typed));
    // The written table names who answered.
    const { elicitation } = node.configuration.table ?? {};
    // The name in the provenance is changed when it is the same as the one shown before. With
    // "Ann" in both, typing "Bo" renames both; if the provenance says "Cy", it stays "Cy" and the
    // plan alone gets "Bo". An elicitation without a named expert is not given one here.
    if (!elicitation?.provenance?.expert || elicitation.provenance.expert !== expert) return;
    const { expert: _, ...others } = elicitation.provenance;
    // An emptied field removes the property instead of storing an empty name, while the rest of
    // the provenance is kept.
    const provenance = typed ? { ...others, expert: typed } : others;
    setElicitation(node.id, { ...elicitation, provenance }, undefined, network.id);
  };
  return (
    <>
      <span>Answered by</span>
      <Input
        size="small"
        className={styles.expert}
        aria-label="Who answers"
        value={text}
        onChange={(_, { value }) => setText(value)}
        onBlur={commit}
      />
    </>
  );
}

interface AcceptanceProps {
  network: Network;
  node: Node;
  record: ElicitationRecord | undefined;
  status: ElicitationListRow['status']['status'];
}

/**
 * Shows either the date of acceptance or the button that accepts.
 */
function Acceptance({ network, node, record, status }: AcceptanceProps) {
  const styles = useStyles();
  // The status alone is not enough, as the date is read from the sign-off in the record. If either
  // is missing, the button is shown.
  if (status === 'signedOff' && record?.signOff)
    return (
      <AppTooltip
        relationship="description"
        content="Revising any answer reopens it: the table then needs accepting again."
      >
        <span className={styles.accepted}>Accepted on {dateText(record.signOff.on)}</span>
      </AppTooltip>
    );
  // Decides the button's look, its tooltip and whether it can be used. The button is disabled with
  // disabledFocusable, so it can still take the focus and its tooltip can explain what is lacking.
  const coherent = canAccept(network, node, record);
  return (
    <AppTooltip
      relationship="description"
      content={
        coherent
          ? 'The expert is happy with this table.'
          : 'Accepting needs a table written from the answers with no conflicts, every effect pinned down and every check inside the expert’s range.'
      }
    >
      <Button
        size="small"
        appearance={coherent ? 'primary' : 'secondary'}
        disabledFocusable={!coherent}
        onClick={() => acceptElicitation(network.id, node.id)}
      >
        {status === 'needsReview' ? 'Accept again' : 'Accept'}
      </Button>
    </AppTooltip>
  );
}

/**
 * What the notices about answers share; the record is the aligned one from the panel, so it is
 * present whenever they are drawn.
 */
interface AnswersProps {
  network: Network;
  node: Node;
  record: ElicitationRecord;
}

/** Parents that came after the answers: the expert may say at which of their values the answers hold. */
function NewFactors({ network, node, record }: AnswersProps) {
  const styles = useStyles();
  // Gives one line for each such parent, and an empty array, which draws nothing, when there is
  // none. Clicking a button fills in that one parent; the others keep their lines until they are
  // dealt with as well.
  return factorsNoAnswerMentions(record).map((id) => {
    const parent = factorNode(network, id);
    // The reference value comes from the parent's entry in the record and is used for the wording
    // on the button. The value written into the answers is left to fillFactorInAnswers, which gets
    // the record and the id.
    const { reference = '' } = record.parents.find((factor) => factor.id === id) ?? {};
    return (
      <div key={id} className={styles.line}>
        The answers were given before {parent?.name ?? id} was a parent.
        <Button
          size="small"
          onClick={() =>
            useModelStore
              .getState()
              .setElicitation(node.id, fillFactorInAnswers(record, id), undefined, network.id)
          }
        >
          Keep them as answers at {factorValueWords(parent, reference)}
        </Button>
      </div>
    );
  });
}

/** States of the node that came after the answers, which have 0 for them until the expert says otherwise. */
function NewStates({ network, node, record }: AnswersProps) {
  const styles = useStyles();
  // Accepting the zeros means storing the record without its newStates mark; the answers are
  // passed on unchanged.
  const { newStates: _, ...known } = record;
  // Several states share one line and one button, so they are kept together and not state by
  // state.
  const states = unaskedOwnStates(node, record);
  if (!states.length) return null;
  const names = states.join(', ');
  return (
    <div className={styles.line}>
      The answers were given before {names} {states.length > 1 ? 'were states' : 'was a state'} of {node.name}
      .
      <Button
        size="small"
        onClick={() => useModelStore.getState().setElicitation(node.id, known, undefined, network.id)}
      >
        Keep them with 0 for {names}
      </Button>
    </div>
  );
}

function OutdatedAnswers({ network, record }: Pick<AnswersProps, 'network' | 'record'>) {
  // A record need not have outdated answers, so a missing list counts as empty.
  const { outdated = [], parents } = record;
  const isGone = (id: string) => !parents.some((factor) => factor.id === id);
  // Collects the ids that the outdated answers mention but that are no longer parents, each once.
  // With the parent a, answers about {a, b} and {b, c} give b and c.
  const gone = [...new Set(outdated.flatMap(({ config }) => Object.keys(config).filter(isGone)))];
  // An id whose node can't be found adds no name, because flatMap drops the empty array. If no
  // name is left, the sentence speaks of "what is deleted" instead.
  const names = gone.flatMap((id) => factorNode(network, id)?.name ?? []).join(', ');
  if (!outdated.length) return null;
  return (
    <MutedText>
      {counted(outdated.length, 'answer')} about {names || 'what is deleted'} no longer count
      {outdated.length === 1 && 's'}.
    </MutedText>
  );
}
