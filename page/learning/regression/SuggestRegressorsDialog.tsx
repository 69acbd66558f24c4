/*
 * Fetches a pairwise report on the data once, ranks the columns by their link to the outcome and
 * lets the user adjust which of them to use. The report and the limit go through `rankRegressors`,
 * whose `keep` flags are the suggestion; ticks made by hand are held apart and laid over it. The
 * table, the count and the main button all read that combined choice. Nothing reaches the caller
 * until the button is pressed, which passes on the names and then closes the dialog, whereas
 * Cancel only closes it.
 */
import { Button, Checkbox, Input, makeStyles, Spinner } from '@fluentui/react-components';
import { useEffect, useId, useMemo, useRef, useState } from 'react';
import type { PairwiseDataReport } from '../../../common/routes/learningRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { ModalFrame } from '../../kit/blocks/ModalFrame';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { type RankedRegressor, rankRegressors } from './rankRegressors';

/**
 * Stands in whenever the limit field holds no usable number, and is also what the field starts
 * with.
 */
const USUAL_MOST = 10;

const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'center', gap: '8px' },
  most: { width: '64px', minWidth: 0 },
  frame: { maxHeight: '46vh', '& table, & th:last-child': { width: '100%' } },
  unused: { '& td': { color: 'var(--colorNeutralForeground3)' } },
  error: { color: 'var(--colorStatusDangerForeground1)' },
});

interface SuggestRegressorsDialogProps {
  onClose(): void;
  /**
   * Called when the dialog mounts. It may throw at once or reject later: both end up as the error
   * text.
   */
  fetchReport(): Promise<PairwiseDataReport>;
  /** The ticked columns, and all that were ranked. */
  onApply(chosen: string[], all: string[]): void;
}

/** A shortlist of the columns that say most about the outcome. */
export function SuggestRegressorsDialog({ onClose, fetchReport, onApply }: SuggestRegressorsDialogProps) {
  const styles = useStyles();
  const mostId = useId();
  const [report, setReport] = useState<PairwiseDataReport>();
  // Together with `report` this gives three states: neither set shows the spinner, an error shows
  // its message, and a report shows the table.
  const [error, setError] = useState('');
  // Kept as text, so that the field can be empty or half typed without jumping to another number.
  const [mostText, setMostText] = useState(String(USUAL_MOST));
  // Holds only the columns the user has ticked or unticked by hand. A name that is absent follows
  // the suggestion.
  const [ticks, setTicks] = useState<Record<string, boolean>>({});
  // The ref keeps the function of the first render, so a parent that passes a new one on each
  // render does not set off another fetch.
  const fetching = useRef(fetchReport);
  // Calling the function inside `then` turns an error thrown at once into a rejection, so one
  // handler covers both kinds of failure. The empty dependency list ties the fetch to mounting.
  useEffect(() => {
    let shown = true;
    // What the form still lacks is told as a failure too.
    Promise.resolve()
      .then(fetching.current)
      .then(
        (answer) => shown && setReport(answer),
        (problem: Error) => shown && setError(problem.message),
      );
    // An answer that arrives after the dialog has closed is dropped instead of being written to
    // its state.
    return () => {
      shown = false;
    };
  }, []);
  // Always a whole number of at least 1. "4.7" gives 4 and "-3" gives 1, while "", "0" and "0.5"
  // all come to 0 and so fall back to 10.
  const most = Math.max(1, Math.floor(Number(mostText)) || USUAL_MOST);
  // Ranking is repeated only for a new report or limit, not for each tick. Until the report is
  // there the list is empty, which also keeps the main button disabled.
  const ranked = useMemo(() => (report ? rankRegressors(report, most) : []), [report, most]);
  // The operator must be `??`: with `||`, unticking a suggested column would store false and still
  // show it as ticked.
  const isUsed = ({ name, keep }: RankedRegressor) => ticks[name] ?? keep;
  // Keeps the order of the ranking. The limit only goes into the ranking, so ticks added by hand
  // can take this list beyond it.
  const chosen = ranked.filter(isUsed).map(({ name }) => name);
  // The full list goes along so that the caller can tell a column that was left out from one that
  // was never ranked.
  const apply = () => {
    onApply(
      chosen,
      ranked.map(({ name }) => name),
    );
    onClose();
  };
  return (
    <ModalFrame
      title="Suggest regressors"
      width={820}
      dense
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button appearance="primary" disabled={!chosen.length} onClick={apply}>
            Use these {counted(chosen.length, 'regressor')}
          </Button>
        </>
      }
    >
      <div className={styles.row}>
        <AppTooltip
          content="Fewer regressors are quicker to fit and easier to read. The ones left out keep their values, so any can be compared with or put back later."
          relationship="description"
        >
          <label htmlFor={mostId}>Keep at most</label>
        </AppTooltip>
        <Input
          id={mostId}
          size="small"
          type="number"
          min={1}
          className={styles.most}
          value={mostText}
          onChange={(_, { value }) => {
            setMostText(value);
            // Old ticks would hide the suggestion for the new limit, so any edit of the field
            // discards them.
            setTicks({});
          }}
        />
        <MutedText>
          {chosen.length} of {ranked.length} ticked
        </MutedText>
      </div>
      <div>
        Every numeric column, strongest link to the outcome first (mutual information, which also catches
        curves and thresholds; the correlations beside it). A regressor that is nearly a copy of a stronger
        one is set aside. The ticked ones are a suggestion: change any tick before using them.
      </div>
      {error && <div className={styles.error}>{error}</div>}
      {!report && !error && (
        <div className={styles.row}>
          <Spinner size="tiny" /> Reading the data pair by pair…
        </div>
      )}
      {report && (
        <RankedTable
          ranked={ranked}
          hasCategories={report.variables.some(
            ({ role, kind, ordered }) => role === 'outcome' && kind === 'categorical' && !ordered,
          )}
          isUsed={isUsed}
          onUse={(name, use) => setTicks({ ...ticks, [name]: use })}
        />
      )}
      <MutedText>
        Choosing regressors from the same data the regression learns from makes its intervals, inclusion
        probabilities and Bayes factors a little too sure of themselves. The links are each regressor with the
        outcome on its own, so one that matters only alongside another can rank low. Data and fit, once
        calculated, shows whether a regressor left out still carries something the model misses.
      </MutedText>
    </ModalFrame>
  );
}

interface RankedTableProps {
  ranked: RankedRegressor[];
  /** The outcome's categories have no order, so there is no correlation with it. */
  hasCategories: boolean;
  /**
   * Passed in so that the table and the count of ticked columns follow the same rule.
   */
  isUsed(regressor: RankedRegressor): boolean;
  onUse(name: string, use: boolean): void;
}

/**
 * Header and body both branch on `hasCategories` and must stay in step: five columns with η, six
 * with Pearson and Spearman.
 */
function RankedTable({ ranked, hasCategories, isUsed, onUse }: RankedTableProps) {
  const styles = useStyles();
  const table = useTableStyles();
  // A missing, NaN or infinite value becomes a dash, while a true zero still reads "0.00".
  const text = (value: number | undefined) =>
    value !== undefined && Number.isFinite(value) ? value.toFixed(2) : '—';
  return (
    <div className={`${table.frame} ${styles.frame}`}>
      <table className={table.table}>
        <thead>
          <tr>
            <th>Use</th>
            <th>Regressor</th>
            <AppTooltip
              content="Each regressor's mutual information with the outcome in bits, or what a correlation of its size carries when that is more: a coarse estimate of the information (a yes/no outcome, few rows) would otherwise miss a clear straight-line link."
              relationship="description"
            >
              <th align="right">Link (bits)</th>
            </AppTooltip>
            {hasCategories ? (
              <AppTooltip
                content="The correlation ratio: how much of the regressor's spread the outcome's categories account for, from 0 (none) to 1 (all). A correlation needs ordered values, which these categories lack."
                relationship="description"
              >
                <th align="right">η</th>
              </AppTooltip>
            ) : (
              <>
                <th align="right">Pearson</th>
                <th align="right">Spearman</th>
              </>
            )}
            <th>Why</th>
          </tr>
        </thead>
        <tbody>
          {ranked.map((regressor) => {
            // `strength` is formatted directly and must be a number in every entry; the other
            // measures may be missing, as `text` handles that.
            const { name, strength, eta, pearson, spearman, reason } = regressor;
            const used = isUsed(regressor);
            return (
              <tr key={name} className={used ? undefined : styles.unused}>
                <td>
                  <Checkbox
                    aria-label={`Use ${name}`}
                    checked={used}
                    onChange={(_, { checked }) => onUse(name, checked === true)}
                  />
                </td>
                <td>{name}</td>
                <td align="right">{strength.toFixed(3)}</td>
                {hasCategories ? (
                  <td align="right">{text(eta)}</td>
                ) : (
                  <>
                    <td align="right">{text(pearson)}</td>
                    <td align="right">{text(spearman)}</td>
                  </>
                )}
                <td>{reason}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}
