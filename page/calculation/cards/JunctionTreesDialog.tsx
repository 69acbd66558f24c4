/*
 * Asks the engine for the structure of the junction trees of the open model and shows how large
 * they are. The outer component mounts the inner one only while the dialog is open, so opening
 * starts a request and closing cancels it. useTreeEstimates owns the request and delivers either
 * estimates or an error text; Trees then has the estimates judged and lists the networks, largest
 * clique first. Each network becomes a card with its biggest cliques.
 */
import { Badge, Button, makeStyles, mergeClasses, Spinner } from '@fluentui/react-components';
import { useCallback, useEffect, useRef, useState } from 'react';
import { counted } from '../../../common/text/countTexts';
import { inspectJunctionTrees } from '../../engine/client/junctionTreeInspection';
import {
  ESTIMATE_SIM_NODE_STATES,
  type FeasibilityVerdict,
  formatCount,
  type JunctionTreeEstimates,
  judgeJunctionTreeFeasibility,
  type NetworkTreeEstimate,
} from '../../engine/planning/junctionTreeFeasibility';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { TruncationTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';

/**
 * Upper limit of cliques listed per network; the remainder is given as a count.
 */
const JT_LARGEST_CLIQUES = 12;

const useStyles = makeStyles({
  line: { display: 'flex', alignItems: 'center', gap: '8px' },
  error: {
    padding: '8px 10px',
    border: '1px solid var(--colorStatusDangerBorder1)',
    borderRadius: '4px',
    background: 'var(--colorStatusDangerBackground1)',
    color: 'var(--colorStatusDangerForeground1)',
    whiteSpace: 'pre-wrap',
  },
  list: { display: 'flex', flexDirection: 'column', gap: '8px', maxHeight: '420px', overflow: 'auto' },
  card: { flexShrink: 0, border: '1px solid var(--colorNeutralStroke2)', borderRadius: '6px' },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '8px',
    minHeight: '32px',
    boxSizing: 'border-box',
    padding: '4px 10px',
    borderBottom: '1px solid var(--colorNeutralStroke2)',
  },
  name: { flex: 1, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap', fontWeight: 600 },
  figures: { color: 'var(--colorNeutralForeground3)', fontVariantNumeric: 'tabular-nums' },
  body: { display: 'flex', flexDirection: 'column', gap: '4px', padding: '8px 10px' },
  clique: { display: 'grid', gridTemplateColumns: '56px minmax(0, 1fr)', gap: '10px' },
  cells: { textAlign: 'right', fontVariantNumeric: 'tabular-nums' },
  strong: { fontWeight: 600 },
  danger: { color: 'var(--colorStatusDangerForeground1)' },
});

const store = useModelStore.getState;

/** The junction trees that the engine would build for the open model, and whether they fit. */
export function JunctionTreesDialog() {
  const isOpen = useModelStore((state) => state.dialog?.kind === 'junctionTrees');
  return isOpen && <OpenJunctionTrees />;
}

/**
 * Keyed by the verdict's level, so the type checker demands an entry here for a level that is
 * added.
 */
const VERDICTS: Record<
  FeasibilityVerdict['level'],
  { text: string; badge: 'danger' | 'warning' | 'success'; color: string }
> = {
  block: {
    text: 'Likely to run out of memory',
    badge: 'danger',
    color: 'var(--colorStatusDangerForeground1)',
  },
  warn: { text: 'Large — may be slow', badge: 'warning', color: 'var(--colorStatusWarningForeground1)' },
  ok: { text: 'Feasible', badge: 'success', color: 'var(--colorStatusSuccessForeground1)' },
};

function OpenJunctionTrees() {
  const styles = useStyles();
  const { estimates, error, loading, load } = useTreeEstimates();
  // The Close button and the frame's own closing share this handler. The request needs no handling
  // here, as unmounting aborts it.
  const close = () => store().setJtInspectOpen(false);
  return (
    <ModalFrame
      title="Junction trees"
      withCross
      dense
      width={720}
      onClose={close}
      actions={
        <>
          <Button disabled={loading} onClick={load}>
            Refresh
          </Button>
          <Button appearance="primary" onClick={close}>
            Close
          </Button>
        </>
      }
    >
      <MutedText>
        Structure only — no calculation is run. Trees are built from the binary-factorised model (the same
        cliques a calculation would use); simulation nodes are counted as 20 states.
      </MutedText>
      {loading && (
        <span className={styles.line}>
          <Spinner size="extra-tiny" /> Building junction trees…
        </span>
      )}
      {!loading && error && <div className={styles.error}>{error}</div>}
      {!loading && estimates && <Trees estimates={estimates} />}
    </ModalFrame>
  );
}

/**
 * One of the two fields is filled after an answer; both are missing before the first one.
 */
interface Loaded {
  estimates?: JunctionTreeEstimates;
  error?: string;
}

/** Asked for again whenever the model changes. */
function useTreeEstimates() {
  const model = useModelStore((state) => state.model);
  const [loaded, setLoaded] = useState<Loaded>({});
  // Starts as true because the request begins in an effect, after the first render; the spinner is
  // thus there from the start.
  const [loading, setLoading] = useState(true);
  // Holds the controller of the latest request. A ref is used because changing it must not cause a
  // render.
  const asked = useRef<AbortController>(null);
  const load = useCallback(async () => {
    // A new request cancels the one before it, so at most one is current, whether it came from
    // Refresh or from a changed model.
    asked.current?.abort();
    const controller = new AbortController();
    asked.current = controller;
    setLoading(true);
    const { signal } = controller;
    // Success and failure are both turned into a Loaded value, so a failed inspection ends as text
    // in the dialog and not as a rejected promise.
    const answer = await inspectJunctionTrees(model, {
      simNodeStates: ESTIMATE_SIM_NODE_STATES,
      signal,
    }).then(
      (estimates): Loaded => ({ estimates }),
      (error): Loaded => ({ error: failureText(error) }),
    );
    // An aborted request must change nothing. Its successor has already set loading to true, and
    // clearing that here would hide the spinner while the newer answer is still awaited.
    if (signal.aborted) return;
    // The whole value is replaced, so an earlier error disappears once estimates arrive, and the
    // other way round.
    setLoaded(answer);
    setLoading(false);
  }, [model]);
  // load changes its identity with the model, which makes this effect run again. The cleanup
  // aborts through the ref, so it also reaches a request started by Refresh.
  useEffect(() => {
    void load();
    return () => asked.current?.abort();
  }, [load]);
  return { ...loaded, loading, load };
}

/**
 * An error flagged as unavailable gets an explanation of its own. Otherwise its message is used,
 * or its string form if the message is empty.
 */
function failureText(error: Error & { unavailable?: boolean }) {
  return error.unavailable
    ? 'This engine build has no junction-tree inspection endpoint. Update the engine sidecar to use this feature.'
    : error.message || String(error);
}

function Trees({ estimates }: { estimates: JunctionTreeEstimates }) {
  const styles = useStyles();
  const verdict = judgeJunctionTreeFeasibility(estimates);
  const { text, badge, color } = VERDICTS[verdict.level];
  // If the engine gives no maximum for the model, the one found by the verdict is used.
  const { networks = [], heapMaxMB, modelMaxCliqueCells = verdict.maxCliqueCells } = estimates;
  // The heap is mentioned only if the engine reported it; a reported 0 would still be shown.
  const heap = heapMaxMB === undefined ? '' : ` · heap ~${Math.round(heapMaxMB)} MB`;
  // Sorted on a copy, because sort works in place and the estimates are held in state. Networks
  // without a maximum count as 0 and go to the end.
  const sorted = [...networks].sort((a, b) => (b.maxCliqueCells ?? 0) - (a.maxCliqueCells ?? 0));
  return (
    <>
      <div className={styles.line}>
        <Badge appearance="filled" color={badge}>
          {text}
        </Badge>
        <span>
          Largest clique <b style={{ color }}>{formatCount(modelMaxCliqueCells)}</b>
          {` cells (~${Math.round(verdict.cliqueMB)} MB as one table)${heap}`}
        </span>
      </div>
      <div className={styles.list}>
        {sorted.map((network) => (
          <JunctionTreeNetworkCard key={network.id} network={network} />
        ))}
      </div>
    </>
  );
}

function JunctionTreeNetworkCard({ network }: { network: NetworkTreeEstimate }) {
  const styles = useStyles();
  // Missing figures become an empty list or 0, so a network that failed can still show its header,
  // with the error in place of the cliques.
  const { name, infeasible, error, cliques = [], maxCliqueCells = 0, estimatedMB = 0 } = network;
  // Of 15 cliques the 12 with the most cells are kept and left becomes 3, shown as a closing line.
  // With 12 or fewer, left is 0 and that line is omitted.
  const largest = [...cliques].sort((a, b) => b.cells - a.cells).slice(0, JT_LARGEST_CLIQUES);
  const left = cliques.length - largest.length;
  // The first clique is the largest after sorting, so it alone is set in bold, and in the danger
  // colour if the network is infeasible. Members and memberStates are paired by index and must
  // have the same order.
  return (
    <section className={styles.card} aria-label={name}>
      <div className={styles.head}>
        <TruncationTooltip content={name}>
          <span className={styles.name}>{name}</span>
        </TruncationTooltip>
        {infeasible && (
          <Badge size="small" color="danger">
            infeasible
          </Badge>
        )}
        <span className={styles.figures}>
          {`${counted(cliques.length, 'clique')} · max ${formatCount(maxCliqueCells)} · ${Math.round(estimatedMB)} MB`}
        </span>
      </div>
      <div className={styles.body}>
        {error && <span className={styles.danger}>{error}</span>}
        {!error && !cliques.length && <MutedText>No cliques (single/empty network).</MutedText>}
        {!error &&
          largest.map(({ id, cells, members, memberStates }, i) => (
            <div key={id} className={styles.clique}>
              <span
                className={mergeClasses(
                  styles.cells,
                  i === 0 && styles.strong,
                  i === 0 && infeasible && styles.danger,
                )}
              >
                {formatCount(cells)}
              </span>
              <span>{members.map((member, k) => `${member}(${memberStates[k]})`).join(' · ')}</span>
            </div>
          ))}
        {!error && left > 0 && <MutedText>{`… and ${counted(left, 'smaller clique')}`}</MutedText>}
      </div>
    </section>
  );
}
