/*
 * Decides what to show for one node's elicitation: a reason why it can't be done, the finished
 * table, or the working page with its questions. ElicitationView finds the network and checks for
 * a blocker, then ElicitationPage takes record, plan and fit from one session and compares them
 * with the node's table. A table that is up to date is shown by WrittenTable until the user
 * chooses to revise. Otherwise the toolbar, the notices and either the expert or the facilitator
 * layout share that same session, so a switch of layout loses none of it.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { counted } from '../../../common/text/countTexts';
import { dateText } from '../../../common/text/dateTexts';
import { FoldedHead } from '../../kit/blocks/FoldedPart';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { answersFingerprint } from '../../model/elicitation/answersFingerprint';
import { elicitationBlocker } from '../../model/elicitation/elicitationRecord';
import { type ElicitationKind, elicitationKind } from '../../model/elicitation/elicitationTypes';
import { tableMatchesElicitation } from '../../model/elicitation/elicitedTableMark';
import { asksEveryCase } from '../../model/elicitation/partitionFactors';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { CompareWithBaselineSwitch, useCompareWithBaseline } from '../answers/BaselineComparison';
import { fittedGrid } from '../fit/fittedTable';
import { SHARED_EFFECTS_NEED_UPDATE } from '../fit/partitionedFit';
import { answersInOneState } from '../record/answersInOneState';
import { unaskedPoints } from '../record/elicitationStatus';
import {
  EVERY_CASE_UNSUPPORTED,
  everyCaseUnsupported,
  writeElicitedTable,
} from '../record/writeElicitedTable';
import { ElicitedTablePanel } from '../table/ElicitedTablePanel';
import { CasesStandApart } from './CasesStandApart';
import { ElicitationGuidePanel } from './ElicitationGuidePanel';
import { ElicitationQuestionPage } from './ElicitationQuestionPage';
import { FacilitatorSections } from './FacilitatorSections';
import { tableReadiness } from './tableReadiness';
import { type ElicitationSession, useElicitationSession } from './useElicitationSession';

const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    gap: '10px',
    minWidth: 0,
    containerType: 'inline-size',
    fontSize: '12px',
    lineHeight: '16px',
  },
  toolbar: { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: '8px' },
  end: { display: 'flex', alignItems: 'center', gap: '8px', marginLeft: 'auto' },
  notices: { display: 'flex', flexDirection: 'column', gap: '4px', ':empty': { display: 'none' } },
});

/** The page on which one node's table is made from what an expert says. */
export function ElicitationView({ node }: { node: Node }) {
  // The network comes from the surrounding context and is looked up in the model afresh, so a
  // network that is no longer found renders nothing.
  const networkId = useCurrentNetworkId();
  const model = useModelStore((state) => state.model);
  const network = networkById(model, networkId);
  if (!network) return null;
  // This check has to come before the page is mounted: the assertion on elicitationKind below
  // counts on nodes without a kind having been stopped here.
  const blocker = elicitationBlocker(network, node, model);
  if (blocker) return <MutedText>{blocker}</MutedText>;
  return (
    <ElicitationPage
      key={`${network.id} ${node.id}`}
      network={network}
      node={node}
      kind={elicitationKind(node)!}
    />
  );
}

interface ElicitationPageProps {
  network: Network;
  node: Node;
  kind: ElicitationKind;
}

/**
 * The key given by ElicitationView holds both ids, so another node mounts a new page and no open
 * guide, revision or wanted question carries over. The hooks all stand above the early return for
 * a written table, because React needs them to run in the same order on each render.
 */
function ElicitationPage({ network, node, kind }: ElicitationPageProps) {
  const styles = useStyles();
  const session = useElicitationSession(network, node, kind);
  const [mode, setMode] = useElicitationMode();
  const [compare, setCompare] = useCompareWithBaseline();
  const [guideOpen, setGuideOpen] = useState(false);
  // Once set this lasts until the page is mounted again, so the questions stay open while answers
  // change and the table is rewritten.
  const [revising, setRevising] = useState(false);
  // Set by the question page through onReview; while it is true the toolbar leaves out its own
  // button for writing the table.
  const [reviewing, setReviewing] = useState(false);
  const { record, plan, fitting } = session;
  const { fit, pending } = fitting;

  // Key of a question that a notice asks the expert layout to open. It is cleared through
  // onWantedShown, so asking for the same key again is once more a change of state.
  const [wanted, setWanted] = useState<string>();
  const written = tableMatchesElicitation(node);
  // The table may be behind the answers that it was written from.
  const { lastFit } = record;
  // Two things put a written table behind: the fingerprint of the answers differs from the one
  // kept with the last fit, or the node now has points nobody was asked about. Without a last fit
  // only the second test counts. A table that isn't written is never behind.
  const isBehind =
    written &&
    ((!!lastFit && lastFit.answers !== answersFingerprint(record)) ||
      unaskedPoints(network, node, record).length > 0);
  const { probabilities } = node.configuration.table ?? {};
  // The node's own probabilities come first, and the grid of the current fit stands in when they
  // are missing or empty. If neither gives a grid, the working page is shown even for a table that
  // is written.
  const grid = probabilities?.length ? probabilities : fittedGrid(fit);
  if (written && !isBehind && grid && !revising)
    return <WrittenTable session={session} grid={grid} onRevise={() => setRevising(true)} />;

  // After a failure the fit shown is one of other answers.
  const isOpen = pending || !!fitting.error;
  // canWrite only enables the buttons. The other flags travel on to writeElicitedTable, where
  // isBehind is taken from fitting.slow and not from the isBehind above, which is about the table
  // already written.
  const { canWrite, ...flags } = tableReadiness(network, node, record, fit, isOpen);
  const write = () =>
    writeElicitedTable(network.id, node, record, fit, { ...flags, isBehind: !!fitting.slow });
  return (
    <div className={styles.page}>
      <div className={styles.toolbar}>
        <SegmentedChoice
          ariaLabel="View"
          value={mode}
          options={[
            ['expert', 'Expert'],
            ['facilitator', 'Facilitator'],
          ]}
          onChange={setMode}
        />
        {record.parents.length > 0 && <CompareWithBaselineSwitch on={compare} onChange={setCompare} />}
        <FoldedHead title="What does this mean?" open={guideOpen} onToggle={() => setGuideOpen(!guideOpen)} />
        <span className={styles.end}>
          {pending && <Spinner size="extra-tiny" label="Fitting" />}
          {!reviewing && (
            <AppTooltip
              relationship="description"
              content={`Replace ${node.name}’s probability table with the one fitted from these answers. The table it has now is kept and can be restored from its tab.`}
            >
              <Button size="small" appearance="primary" disabled={!canWrite} onClick={write}>
                Use as {node.name}’s table
              </Button>
            </AppTooltip>
          )}
        </span>
      </div>
      {guideOpen && (
        <ElicitationGuidePanel
          network={network}
          node={node}
          record={record}
          kind={kind}
          plan={plan}
          onClose={() => setGuideOpen(false)}
        />
      )}
      <Notices
        session={session}
        written={written}
        isBehind={isBehind}
        onQuestion={mode === 'expert' ? setWanted : session.select}
      />
      {mode === 'expert' ? (
        <ElicitationQuestionPage
          session={session}
          written={written && !isBehind}
          canWrite={canWrite}
          onWrite={write}
          compare={compare}
          wanted={wanted}
          onWantedShown={() => setWanted(undefined)}
          onReview={setReviewing}
        />
      ) : (
        <FacilitatorSections session={session} />
      )}
    </div>
  );
}

/**
 * In the expert layout onQuestion sets the wanted key, in the facilitator layout it selects in the
 * session directly, so Notices needn't know which one is open.
 */
interface NoticesProps {
  session: ElicitationSession;
  written: boolean;
  isBehind: boolean;
  /** Opens a question by its key. */
  onQuestion(key: string): void;
}

/** What to know of the table and the fit, whichever view is open. */
function Notices({ session, written, isBehind, onQuestion }: NoticesProps) {
  const { node, record, fitting } = session;
  const { fit, unavailable, error, slow } = fitting;
  // Used twice: it adds a warning of its own, and it holds back CasesStandApart, which is shown
  // only for records that ask every case and are supported.
  const unsupported = everyCaseUnsupported(record, fit);
  // A compiled mark that is still there while written is false means the expression was changed
  // after the table was written; that pair brings up the warning about replacing the change.
  const wasWritten = !!node.configuration.table?.elicitation?.compiled;
  const onlyState = answersInOneState(node, record);
  // Each entry is a text or something falsy, and the filter drops the falsy ones. The text itself
  // serves as the React key. With no warnings and no other notice the container stays empty and
  // its :empty style hides it, so it adds no second gap to the page.
  const warnings = [
    onlyState &&
      `All these answers lie in one state of ${node.name}, ${onlyState}, so tables that go by its states can’t tell them apart. Divide it under States beside the network.`,
    !written &&
      wasWritten &&
      'The node’s expression has changed since it was written from these answers. Writing the table again replaces that change.',
    unavailable &&
      `${unavailable} The answers are kept; the table is fitted once a server with the fitter is running.`,
    error,
    slow,
    fit?.messages.includes(SHARED_EFFECTS_NEED_UPDATE) && SHARED_EFFECTS_NEED_UPDATE,
    unsupported && EVERY_CASE_UNSUPPORTED,
  ].filter((text) => !!text);
  return (
    <div className={useStyles().notices}>
      {written && (
        <MutedText>
          {isBehind
            ? 'The answers, or what they are about, have changed since the table was written.'
            : `The table was written from these answers${writtenOn(session)}.`}
        </MutedText>
      )}
      {warnings.map((text) => (
        <WarningText key={String(text)}>{text}</WarningText>
      ))}
      {asksEveryCase(record) && !unsupported && (
        <CasesStandApart record={record} fit={fit} onGo={onQuestion} />
      )}
    </div>
  );
}

/**
 * Gives an ending with its own leading space, or an empty string without a date, so callers can
 * append it directly. A date that dateText turns into nothing is shown as it was stored.
 */
function writtenOn({ record }: ElicitationSession) {
  const date = record.provenance?.elicitedOn;
  return date ? ` on ${dateText(date) || date}` : '';
}

interface WrittenTableProps {
  session: ElicitationSession;
  grid: number[][];
  onRevise(): void;
}

/** Nothing is open any more: the table, and the way back to its answers. */
function WrittenTable({ session, grid, onRevise }: WrittenTableProps) {
  const { network, node, record } = session;
  const styles = useStyles();
  // What was read from a table names no source.
  const isAsked = !record.answers.length || record.answers.some(({ source }) => source);
  const origin = isAsked
    ? `written from ${counted(record.answers.length, 'answer')}${writtenOn(session)}`
    : 'fitted to its earlier table: nobody was asked yet';
  const hasExpression = node.configuration.table?.type !== 'Manual';
  return (
    <div className={styles.page}>
      <span>
        {node.name}’s table, {origin}.{hasExpression && ' The expression it came from is kept behind it.'}
      </span>
      <ElicitedTablePanel network={network} node={node} record={record} probabilities={grid} />
      <div>
        <Button size="small" onClick={onRevise}>
          Revise the answers
        </Button>
      </div>
    </div>
  );
}

type ElicitationMode = 'expert' | 'facilitator';

const MODE_KEY = 'zorvik.elicitView';

/** For whom the page is laid out; kept for the next time. */
function useElicitationMode() {
  const [mode, setMode] = useState(storedMode);
  const change = (chosen: ElicitationMode) => {
    setMode(chosen);
    try {
      localStorage.setItem(MODE_KEY, chosen);
    } catch {
      // The choice then lasts as long as the page.
    }
  };
  return [mode, change] as const;
}

/**
 * Passed to useState as a function, so storage is read only on the first render. Anything but the
 * exact word facilitator, including nothing stored yet, gives expert; so does a browser that
 * throws on access.
 */
function storedMode(): ElicitationMode {
  try {
    return localStorage.getItem(MODE_KEY) === 'facilitator' ? 'facilitator' : 'expert';
  } catch {
    return 'expert';
  }
}
