/*
 * Shows for one network what typed values of its continuous nodes are checked against, and lets
 * the user switch that check on or off and choose the reference case. The view reads the model and
 * the active case from the store, while its picked case and filter text are local state that is
 * lost on unmount. It hands the network, the shown case and the normalised filter to the table,
 * which works out the ranges of each row anew on every render. Changes go back through store
 * actions, and the new model then renders the view again.
 */
import { Checkbox, Input, mergeClasses } from '@fluentui/react-components';
import { SearchRegular, WarningRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Case, Model, Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { dateTimeText } from '../../../common/text/dateTexts';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';
import { caseById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import {
  type BoundsSource,
  entryBounds,
  referenceCaseId,
  referenceCaseMarginal,
  resultQuantiles,
  resultValueRange,
  type ValueBounds,
} from '../../rules/entries/valueBounds';
import { CaseChoice } from './CaseChoice';
import { areBoundsStale, formatBoundRange } from './calibrateEntryBounds';
import { useValidationStyles } from './useValidationStyles';

/**
 * Wording of the Source column. The Record type makes a new bounds source without a label a
 * compile error.
 */
const BOUND_LEVEL_LABELS: Record<BoundsSource, string> = {
  structural: 'Fixed',
  calibrated: 'Inferred',
  manual: 'Manual',
  marginal: 'Calculated',
};

/**
 * For event handlers: it reads the store at the moment of the call and subscribes to nothing. What
 * is rendered must come from the hook instead, or it would not follow changes.
 */
const store = useModelStore.getState;

/** What typed values of each node of a network are checked against. */
export function NetworkValidationView({ network }: { network: Network }) {
  const styles = useValidationStyles();
  const model = useModelStore((state) => state.model);
  const activeId = useModelStore((state) => state.activeCaseId);
  const [picked, setPicked] = useState('');
  const [filter, setFilter] = useState('');
  // A pick that is not found, because none was made or the case has since been removed, falls back
  // to the active case. Until the user picks, the table therefore follows the active case.
  const shown = caseById(model, picked) ?? caseById(model, activeId);
  // A network without validation settings gives undefined for all four. The checkbox tests for
  // "not false", so such a network shows as enforced.
  const { enabled, calibratedAt, basis, basisCase } = network.entryValidation ?? {};
  // The recorded case is compared with the case that is active now, not with the one active during
  // the run. Bounds inferred from Base read "active case" while Base is active, and "Base" once
  // another case is.
  const derivedFrom = basisCase && basisCase !== activeId ? basisCase : 'active case';
  return (
    <div className={styles.page}>
      <span className={styles.muted}>
        Data validation catches typos and unit slips. A typed value is compared with what the{' '}
        <b>reference case</b> expects for the node (its median and 90% range, below); a value far outside it
        is kept and marked for checking. Values outside a node's <b>fixed</b> range are always blocked.
      </span>
      <div className={styles.line}>
        Reference case:
        <CaseChoice
          label="Reference case"
          value={referenceCaseId(model, network) ?? ''}
          onChange={(caseId) => store().setEntryReferenceCase(caseId, network.id)}
        />
        <span className={styles.muted}>
          The case holding the model's credible starting state (default: the first case).
        </span>
      </div>
      <div className={styles.line}>
        <Checkbox
          label="Enforce bounds on data entry (this network)"
          checked={enabled !== false}
          onChange={(_, { checked }) => store().setEntryValidationEnabled(network.id, checked === true)}
        />
        <span className={mergeClasses(styles.end, styles.muted)}>
          {calibratedAt
            ? `Inferred ${dateTimeText(calibratedAt)} · ${basis === 'current' ? derivedFrom : 'no data'}`
            : 'Not inferred yet.'}
        </span>
      </div>
      {areBoundsStale(network) && (
        <span className={styles.warning}>
          This network changed since its bounds were inferred — re-derive from Manage data validation to
          refresh.
        </span>
      )}
      <div className={styles.line}>
        Current column · case:
        <CaseChoice
          label="Case of the Current column"
          marksActive
          value={shown?.id ?? ''}
          onChange={setPicked}
        />
        <Input
          size="small"
          className={styles.grow}
          aria-label="Filter nodes"
          placeholder="Filter nodes…"
          contentBefore={<SearchRegular />}
          value={filter}
          onChange={(_, { value }) => setFilter(value)}
        />
      </div>
      <NodesTable network={network} dataSet={shown} filter={filter.trim().toLowerCase()} />
    </div>
  );
}

interface NodesTableProps {
  network: Network;
  /**
   * Undefined when neither the picked nor the active case is found. The ranges then rest on what
   * the nodes themselves carry.
   */
  dataSet: Case | undefined;
  /**
   * Must arrive trimmed and in lower case, since only the node's side is lowered before the
   * comparison. Empty text matches every node.
   */
  filter: string;
}

function NodesTable({ network, dataSet, filter }: NodesTableProps) {
  const styles = useValidationStyles();
  const table = useTableStyles();
  const model = useModelStore((state) => state.model);
  const activeId = useModelStore((state) => state.activeCaseId);
  // Name and id are searched as one text, so either can match. Discrete nodes are left out before
  // the filter applies, which is why the empty table has two different messages.
  const nodes = network.nodes.filter(
    (node) => isContinuousNode(node) && `${node.name} ${node.id}`.toLowerCase().includes(filter),
  );
  // Goes into the column heading, so that a case other than the active one is named there.
  const current = dataSet && dataSet.id !== activeId ? dataSet.id : 'active case';
  return (
    <div className={mergeClasses(table.frame, styles.box)}>
      <table className={mergeClasses(table.table, table.hover, styles.table)}>
        <thead className={styles.head}>
          <tr>
            <th scope="col">Node</th>
            <th scope="col" align="right">
              Enforced
            </th>
            <th scope="col">Source</th>
            {['Reference expects (90%)', 'Initial (inferred)', `Current (${current})`].map((head) => (
              <th key={head} scope="col" align="right">
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {nodes.map((node) => (
            <NodeRow key={node.id} node={node} {...nodeRanges(model, network, node, dataSet)} />
          ))}
          {!nodes.length && (
            <tr>
              <td colSpan={6}>{filter ? 'No continuous nodes match.' : 'No continuous nodes.'}</td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}

interface NodeRanges {
  enforced: ReturnType<typeof entryBounds>;
  /** The median and the middle 90 % of the reference case. */
  expected?: string;
  /**
   * The bounds stored on the node, whatever their source; those set by the user appear here too.
   */
  initial?: ValueBounds;
  current?: ValueBounds | null;
  /** The node's values have left the range that was inferred for them. */
  drifts: boolean;
}

/**
 * Gathers the figures of one row. Enforced and current follow the shown case, expected follows the
 * reference case, and initial is the same whichever case is shown.
 */
function nodeRanges(model: Model, network: Network, node: Node, dataSet: Case | undefined): NodeRanges {
  // An entry list that is present but empty counts as not observed. For an observed node the
  // case's result is ignored, so the enforced and current ranges are found without calculated
  // values.
  const isObserved = !!findFindingEntry(dataSet?.observations, network.id, node.id)?.entries.length;
  const values = isObserved
    ? undefined
    : findObservationEntry(dataSet?.results, network.id, node.id)?.resultValues;
  // Without a range from the shown case's result, the bounds last kept on the node stand in.
  const current = resultValueRange(values) ?? node.currentBounds;
  const initial = node.entryBounds;
  return {
    enforced: entryBounds(nodeInCase(network, node, dataSet), values),
    expected: expectedText(model, network, node.id),
    initial,
    current,
    drifts: !!initial && !!current && isBeyond(current, initial),
  };
}

/** To the digits in which the bounds are kept and shown. */
function isBeyond(current: ValueBounds, { min, max }: ValueBounds) {
  // Both sides are rounded before they are compared, because inferred bounds are stored with six
  // digits. With a stored minimum of 1.23457, a current minimum of 1.234568 is slightly lower, yet
  // it rounds to the same number and is no drift.
  const rounded = (value: number | null, open: number) =>
    value === null ? open : Number(formatSignificant(value, 6));
  // An open end of the initial range cannot be passed, so it is skipped. An open end of the
  // current range counts as infinite: with 1 – 3.5 initially and −∞ – 3 now, the lower end has
  // drifted.
  return (
    (min !== null && rounded(current.min, -Infinity) < rounded(min, -Infinity)) ||
    (max !== null && rounded(current.max, Infinity) > rounded(max, Infinity))
  );
}

function expectedText(model: Model, network: Network, nodeId: string) {
  const reference = referenceCaseMarginal(model, network, nodeId);
  // The 5 % and 95 % quantiles enclose the middle 90 %. The order of the levels matters, as the
  // result is taken apart by position below.
  const read = reference && resultQuantiles(reference.values, [0.05, 0.5, 0.95], reference.statistics);
  if (!read) return undefined;
  // Quantiles of 2, 5 and 9 become "5 (2 – 9)", with the median first.
  const [low, median, high] = read.map((value) => formatSignificant(value, 6));
  return `${median} (${low} – ${high})`;
}

function NodeRow({ node, enforced, expected, initial, current, drifts }: NodeRanges & { node: Node }) {
  const styles = useValidationStyles();
  return (
    <tr>
      <td>
        {node.name} {node.id !== node.name && <span className={styles.id}>{node.id}</span>}
      </td>
      <td align="right">{formatBoundRange(enforced)}</td>
      <td>{enforced ? BOUND_LEVEL_LABELS[enforced.source] : <span className={styles.muted}>none</span>}</td>
      <td align="right">{expected ?? <span className={styles.muted}>not calculated</span>}</td>
      <td align="right">{formatBoundRange(initial)}</td>
      <td align="right">
        <span className={styles.mark}>
          {drifts && (
            <AppTooltip content="The current marginal has moved outside the initial inferred range — validation now tracks the current range.">
              <WarningRegular className={styles.icon} role="img" />
            </AppTooltip>
          )}
          {formatBoundRange(current)}
        </span>
      </td>
    </tr>
  );
}
