/*
 * Shows the table's columns with the role that each plays in the regression, and lets the user
 * change it. Facts about the columns come in bit by bit from `useColumnFacts`; `inputRows` joins
 * them with the roles and with a remark from `remarkOn`. Dropdown, tick box and the button of a
 * remark all end in `setRole`, which changes the form, and the new `columns` flow back down into
 * the table, the line above it and the grouping panel.
 */
import { makeStyles } from '@fluentui/react-components';
import { useDeferredValue } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ConstructDescription } from '../../../common/routes/learningRouteTypes';
import { grouped } from '../../../common/text/countTexts';
import { MutedText } from '../../kit/text/MutedText';
import { type ColumnProfile, looksLikeRowId, suspectedMissingCode } from '../data/columnProfile';
import { DataInputTable } from '../data/DataInputTable';
import type { InputTableRow } from '../data/inputTableRows';
import { useColumnFacts } from '../data/useColumnFacts';
import { GroupingFactorsPanel } from './GroupingFactorsPanel';
import { levelsOf } from './groupingFactors';
import {
  type ColumnRole,
  cellBudgetLine,
  columnRole,
  countsRows,
  defaultColumnRole,
  hasManyLevels,
  withAllColumns,
  withColumnRole,
  withNoColumns,
} from './regressionColumns';
import type { RegressionStepProps } from './regressionStep';
import { LARGE_DATA_ROWS } from './useRegressionChecks';

/**
 * Also offered while a column's profile is still unread, because only a known label narrows the
 * choice to `TEXT_ROLES`.
 */
const NUMBER_ROLES: ColumnRole[] = ['covariate', 'category', 'grouping', 'unused'];
/**
 * Has no covariate: text can't be multiplied by a slope.
 */
const TEXT_ROLES: ColumnRole[] = ['category', 'grouping', 'unused'];

/**
 * Names the kind of effect along with the role. `InputsLine` pairs them alike: fixed factors are
 * its categories, random ones its grouping factors.
 */
const ROLE_WORDS = { grouping: 'group (random effects)', category: 'category (fixed effects)' };

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
});

interface InputsStepProps extends RegressionStepProps {
  /**
   * Means and standard deviations by place, in the order of the covariates. Without it the line on
   * standardisation is not shown.
   */
  standardisation: ConstructDescription['standardisation'];
  /** Makes the cells of a column that hold the value blank, in this network's data. */
  onMissing(column: string, value: string): void;
}

/** Which columns explain the outcome, and as what. */
export function InputsStep({ standardisation, onMissing, ...step }: InputsStepProps) {
  const styles = useStyles();
  const { form, columns, table, change } = step;
  const { length: rowCount } = table.rows;
  // `done` is the number of columns read so far, and `facts` has a gap for each of the others.
  const { facts, done } = useColumnFacts(table);
  // The budget line waits until every column is read. Until then a large table shows its progress
  // instead: 3 of 8 columns read give 38%.
  const isKnown = done === table.columns.length;
  // Only the budget line uses this deferred copy. After a tick the first render still passes the
  // earlier columns to it, and a later render that React may interrupt brings it up to date, so
  // the tick box need not wait.
  const shown = useDeferredValue(columns);
  // Passes a function to `change`, so the role is set in the form as it is at that moment.
  // Unticking gives the role `unused`, and ticking asks `defaultColumnRole` for a fitting one.
  const setRole = (name: string, role: ColumnRole) =>
    change((now) => withColumnRole(now, columns, table, name, role));
  return (
    <div className={styles.step}>
      <InputsLine {...step} />
      <DataInputTable
        rows={inputRows(step, facts, {
          onMissing,
          asCategory: (name) => setRole(name, 'category'),
        })}
        roleWords={ROLE_WORDS}
        limitNote={form.limitNote}
        budgetLine={isKnown && cellBudgetLine(shown, table)}
        progress={
          !isKnown && rowCount >= LARGE_DATA_ROWS
            ? `Reading ${grouped(rowCount)} rows: ${Math.round((100 * done) / table.columns.length)}%`
            : undefined
        }
        onRole={(name, role) => setRole(name, role as ColumnRole)}
        onTick={(name, isTicked) => setRole(name, isTicked ? defaultColumnRole(columns, name) : 'unused')}
        onSelectAll={() => change((now) => withAllColumns(now, columns, table))}
        onClearAll={() => change((now) => withNoColumns(now, columns))}
      />
      <GroupingFactorsPanel {...step} />
      {standardisation && form.standardise && columns.covariates.length > 0 && (
        <MutedText>Standardisation: {standardisationText(columns.covariates, standardisation)}.</MutedText>
      )}
      <MutedText>
        A column of text enters as a category: an effect for each level against the first, with no dummy
        coding to do. An exported model reads it through Indicator(node, "level"). A column of many levels
        (subjects, sites) should get random effects instead.
      </MutedText>
    </div>
  );
}

/** All inputs in a line. */
function InputsLine({ columns, table }: RegressionStepProps) {
  const { covariates, factors, candidates, unused } = columns;
  // An interaction is left out, since the columns it joins are factors themselves.
  const main = factors.filter(({ interaction }) => !interaction);
  const named = (effect: string) => main.filter((factor) => factor.effect === effect).map(({ name }) => name);
  const parts = [
    { label: 'categories', names: named('fixed') },
    { label: 'grouping factors', names: named('random') },
  ];
  // Goes through the candidates, so an unused name that is no longer one, such as a column that
  // became the outcome, is not listed as left out.
  const left = candidates.filter((name) => unused.includes(name));
  return (
    <div>
      regressors: {covariates.length ? <strong>{covariates.join(', ')}</strong> : 'none'}
      {parts.map(
        ({ label, names }) =>
          names.length > 0 && (
            <span key={label}>
              {' '}
              · {label}: <strong>{names.join(', ')}</strong>
            </span>
          ),
      )}
      <MutedText>
        {left.length > 0 && <> · left out: {left.join(', ')}</>} · {grouped(table.rows.length)} rows
      </MutedText>
    </div>
  );
}

/**
 * What the buttons of a remark can do. Both take a column's name, so one object serves all rows.
 */
interface RowActions extends Pick<InputsStepProps, 'onMissing'> {
  asCategory(column: string): void;
}

/**
 * Puts the outcome, trials and exposure first, as far as they are set. Their empty `roles` leave
 * nothing to choose, because they are set in another step; the candidates follow with their roles
 * and remarks.
 */
function inputRows(
  { columns, table }: RegressionStepProps,
  facts: (ColumnProfile | undefined)[],
  actions: RowActions,
): InputTableRow[] {
  const { outcome, trials, exposure, candidates } = columns;
  const fixed = { outcome, trials, exposure };
  const declared = (name: string) => entryOf(table.types, name);
  // `facts` runs parallel to the table's columns, hence the search by place. The result is
  // undefined until that column is read.
  const factsOf = (name: string) => facts[table.columns.indexOf(name)];
  return [
    ...Object.entries(fixed).flatMap(([role, name]): InputTableRow[] =>
      name === undefined ? [] : [{ name, role, roles: [], facts: factsOf(name), declared: declared(name) }],
    ),
    ...candidates.map((name): InputTableRow => {
      const profile = factsOf(name);
      return {
        ...{ name, role: columnRole(columns, name), facts: profile, declared: declared(name) },
        roles: profile?.label ? TEXT_ROLES : NUMBER_ROLES,
        ...remarkOn(name, columns, table, profile, actions),
      };
    }),
  ];
}

/** What is odd about a column as an input, and what helps. */
function remarkOn(
  name: string,
  columns: RegressionStepProps['columns'],
  table: DataTable,
  facts: ColumnProfile | undefined,
  { onMissing, asCategory }: RowActions,
): Pick<InputTableRow, 'warning' | 'warningActions'> {
  // At most one remark is made, so the order decides. A row id or a count of cases rules the
  // column out and comes first, then a suspected code, and last the mere number of levels.
  const count = table.rows.length;
  const isWide = hasManyLevels(columns, table, name);
  if (looksLikeRowId(facts, count)) return { warning: 'every value different: a row id, not an input' };
  if (countsRows(table, name))
    return {
      warning:
        'how often each row occurred? The regression counts every row once: give it data with one row per case.',
    };
  // A column with many levels skips the search for a code and gets the remark on its levels.
  const code = isWide ? undefined : suspectedMissingCode(facts, count);
  // The share is a part of 1: 0.125 reads as 13%. Treating the column as a category is not offered
  // where it is one already.
  if (code)
    return {
      warning: `${code.value} in ${Math.round(100 * code.share)}% of rows: a code (such as "never")? As a number it pulls the slope.`,
      warningActions: [
        { label: 'Treat as missing', onClick: () => onMissing(name, code.value) },
        ...(columnRole(columns, name) === 'category'
          ? []
          : [{ label: 'As a category', onClick: () => asCategory(name) }]),
      ],
    };
  if (!isWide) return {};
  // One level is the reference for the others, so 40 distinct values make 39 effects.
  const levels = levelsOf(table, name).length;
  return {
    warning: `${grouped(levels)} distinct values: as a category that is ${grouped(levels - 1)} effects`,
  };
}

function standardisationText(
  covariates: string[],
  { mean, sd }: NonNullable<ConstructDescription['standardisation']>,
) {
  // Four significant digits, and the way back through `Number` drops the zeros that `toPrecision`
  // adds: 12.3456 gives 12.35, and 2 gives 2, not 2.000. A covariate with no entry yet gets a
  // dash.
  const text = (value: number) => (Number.isFinite(value) ? String(Number(value.toPrecision(4))) : '—');
  return covariates.map((name, i) => `${name} (mean ${text(mean[i])}, sd ${text(sd[i])})`).join('; ');
}
