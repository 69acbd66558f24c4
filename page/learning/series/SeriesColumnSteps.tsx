/*
 * Lets the user say which columns hold the time, the series and its inputs, and warns when the
 * rows don't follow the time. The steps keep no choices themselves: they show the columns in
 * effect and send each edit through change, while repairs to the row order go through changeRows.
 * Column lists are narrowed by what is already in use, so that one column is not offered for two
 * conflicting roles.
 */
import { Button, Checkbox, makeStyles } from '@fluentui/react-components';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isMultiSeriesKind, takesTrialsColumn } from '../../../common/learning/seriesKinds';
import { Banner } from '../../kit/blocks/Banner';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { ROW_ORDER_PROBLEMS, rowsInOrder } from '../../model/dataTables/timeOrder';
import { missingStepsText } from '../../model/dynamic/forecastTable';
import { ColumnChoice } from '../builders/ColumnChoice';
import { looksLikeRowId } from '../data/columnProfile';
import { DataInputTable } from '../data/DataInputTable';
import { useColumnFacts } from '../data/useColumnFacts';
import { type SeriesColumns, timesOfRows } from './seriesColumns';
import type { SeriesForm } from './seriesForm';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '8px 14px' },
  boxes: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '0 8px' },
});

interface SeriesStepProps {
  form: SeriesForm;
  /**
   * Leaves out rows that a filter removes, unlike the rows that changeRows passes to its callback.
   */
  columns: SeriesColumns;
  /** The rows to learn from. */
  table: DataTable;
  /**
   * Merges the given keys into the form and leaves the others alone. A list replaces the old one
   * whole, so callers pass every name that is to stay.
   */
  change(part: Partial<SeriesForm>): void;
}

interface TimeColumnProps extends SeriesStepProps {
  /** Changes the rows for this network, those that a filter leaves out included. */
  changeRows(change: (rows: string[][]) => string[][]): void;
  /**
   * Blank rows are not offered for insertion while this is true, since they would have no value
   * for the filter to judge.
   */
  isFiltered: boolean;
}

/** Which column tells the time, and whether the rows follow it. */
export function TimeColumn({ columns, table, change, changeRows, isFiltered }: TimeColumnProps) {
  const styles = useStyles();
  const { time } = columns;
  // The findings come from the rows to learn from, so a fault among rows that are filtered out is
  // not reported here.
  const { order, repeated, missing, unclear, unread } = timesOfRows(columns, table);
  // No known order counts as no fault. A wrong order hides the notes on repeated and skipped
  // times, so falling dates with a gap first show only "Turn them round", and the gap is told once
  // the order is 'rising'. With 'several' there is a warning but no button. Unclear and unread
  // dates are told in either case.
  const isWrong = order !== undefined && order !== 'rising';
  // Serves both repairs: without added it only sorts, and with the missing times it also inserts
  // rows for them. It counts on a chosen time column, so it should be called only from warnings
  // about that column.
  const putInOrder = (added?: string[]) =>
    changeRows((rows) => rowsInOrder(table.columns, rows, time!, added));
  return (
    <>
      <div className={styles.row}>
        <ColumnChoice
          label="time"
          tip="An optional column naming each time point (a date, a month): the rows must stand in its order, and dates tell how long a season is."
          value={columns.time}
          names={table.columns}
          mayBeNone
          onChange={(time) => change({ time })}
        />
      </div>
      {isWrong && (
        <Banner
          intent="warning"
          actions={
            order !== 'several' && (
              <Button
                size="small"
                onClick={() => (order === 'falling' ? changeRows((rows) => rows.toReversed()) : putInOrder())}
              >
                {order === 'falling' ? 'Turn them round' : 'Put them in order'}
              </Button>
            )
          }
        >
          {ROW_ORDER_PROBLEMS[order]}
        </Banner>
      )}
      {!isWrong && repeated.length > 0 && (
        <Banner intent="warning">
          Several rows have the same time ({missingStepsText({ missing: repeated })}). Each row is one step of
          the series.
        </Banner>
      )}
      {!isWrong && missing.length > 0 && (
        <Banner
          intent="warning"
          actions={
            // A regressor would need its value there, and a filter its own.
            !columns.covariates.length &&
            !isFiltered && (
              <Button size="small" onClick={() => putInOrder(missing)}>
                Insert {missing.length === 1 ? 'it' : 'them'}, blank
              </Button>
            )
          }
        >
          The column {time} skips {missingStepsText({ missing })}. Each row is one step, so the rows either
          side of a skip are taken as neighbouring steps.
        </Banner>
      )}
      {unclear && (
        <Banner intent="warning">
          Nothing in the column {time} tells whether {unclear} begins with the day or with the month. Dates as
          2024-12-31 are always clear.
        </Banner>
      )}
      {unread && (
        <Banner intent="warning">
          “{unread}” in the column {time} is no date that can be read, so its row keeps its place.
        </Banner>
      )}
    </>
  );
}

/** Which column is the series; or which columns are, where several are learned together. */
export function SeriesOutcomeStep(props: SeriesStepProps) {
  const { form, columns, table, change } = props;
  const styles = useStyles();
  const { kind } = form;
  // Kinds that learn several series together have no single value column, so they get tick boxes
  // in place of the choices below.
  if (isMultiSeriesKind(kind)) return <SeriesBoxes {...props} />;
  // The time column is taken out first, and the two choices below then leave out each other's
  // column. With columns month, sales and hours, and month as the time, choosing sales as the
  // values leaves only hours for the exposure.
  const others = table.columns.filter((name) => name !== columns.time);
  const isShare = kind === 'proportions';
  // Only the label depends on this. For proportions the same value column is called "positives",
  // and its second column can't be none, whereas an exposure may be left out.
  const counts = kind === 'counts' || kind === 'changeRate';
  return (
    <div className={styles.row}>
      <ColumnChoice
        label={isShare ? 'positives' : counts ? 'counts' : 'values'}
        tip={
          isShare
            ? 'The column holding the number of positives in each row.'
            : 'The column holding the series’ values.'
        }
        value={columns.value}
        names={others.filter((name) => name !== columns.trials)}
        onChange={(value) => change({ value: value ?? undefined })}
      />
      {takesTrialsColumn(kind) && (
        <ColumnChoice
          label={isShare ? 'tested' : 'exposure'}
          tip={
            isShare
              ? 'The column holding the number tested in each row.'
              : 'An optional column with each row’s exposure (population, hours, vehicles): the rate is then per unit of exposure. None: the rate is per row.'
          }
          value={columns.trials}
          names={others.filter((name) => name !== columns.value)}
          mayBeNone={!isShare}
          onChange={(trials) => change({ trials })}
        />
      )}
    </div>
  );
}

/**
 * A newly ticked column goes to the end of the list, so the series stand in the order of ticking
 * and not of the table: ticking b and then a gives [b, a]. Unticking keeps the order of the rest.
 */
function SeriesBoxes({ columns: { time, series }, table, change }: SeriesStepProps) {
  const styles = useStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line of controls
    <div role="group" aria-label="Series" className={styles.boxes}>
      Series
      {table.columns
        .filter((name) => name !== time)
        .map((name) => (
          <AppTooltip
            key={name}
            content={`Explain ${name} together with the other series chosen (2 to 4).`}
            relationship="description"
          >
            <Checkbox
              label={name}
              checked={series.includes(name)}
              onChange={(_, { checked }) =>
                change({ series: checked ? [...series, name] : series.filter((each) => each !== name) })
              }
            />
          </AppTooltip>
        ))}
    </div>
  );
}

/**
 * Ends both sentences of the inputs step, hence the small first letter and the full stop.
 */
const FUTURE = 'the forecast needs their future values: rows at the end with them and no value.';

/** Which other columns were observed with each value. */
export function SeriesInputsStep({ form, columns, table, change }: SeriesStepProps) {
  const styles = useStyles();
  // Covariates are those in effect, which the form may not list itself. The first tick or untick
  // therefore stores the whole list, with that one change made.
  const { candidates, covariates } = columns;
  const { facts } = useColumnFacts(table);
  // Facts are matched by position, so they must stand in the same order as the table's columns.
  const factsOf = (name: string) => facts[table.columns.indexOf(name)];
  const isStateSpace = form.kind === 'stateSpace';
  // Ticking a box and choosing a role both end here, so the two controls can't disagree about
  // whether a column is used.
  const setUsed = (name: string, isUsed: boolean) =>
    change({ covariates: isUsed ? [...covariates, name] : covariates.filter((each) => each !== name) });
  // Selecting all passes over columns that look like row ids, because a running number would enter
  // the model as if it were an observed input. Such a column can still be ticked by itself. The
  // words differ for a state space model, but the choice is stored as covariates for it too.
  return (
    <div className={styles.step}>
      <div>
        {isStateSpace
          ? `Inputs the matrices read by name at each time (a control, an intervention 0/1); ${FUTURE}`
          : `Regressors observed with each value (a price, a promotion, an intervention 0/1); ${FUTURE}`}
      </div>
      <DataInputTable
        rows={candidates.map((name) => ({
          ...{ name, facts: factsOf(name), declared: entryOf(table.types, name) },
          role: covariates.includes(name) ? 'covariate' : 'unused',
          roles: ['covariate', 'unused'],
        }))}
        roleWords={{ covariate: isStateSpace ? 'input' : 'regressor' }}
        onRole={(name, role) => setUsed(name, role === 'covariate')}
        onTick={setUsed}
        onSelectAll={() =>
          change({
            covariates: candidates.filter((name) => !looksLikeRowId(factsOf(name), table.rows.length)),
          })
        }
        onClearAll={() => change({ covariates: [] })}
      />
    </div>
  );
}
