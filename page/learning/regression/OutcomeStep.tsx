/*
 * Sets the outcome column and what goes with it: the answer that counts as yes, trials, exposure,
 * name and order of levels. It then reports which rows drop out and what remains to learn from.
 * The `family` in `columns` decides which fields show. Edits go to the form through `change`, and
 * the texts follow from the `columns` and `table` of the next render. A new outcome column also
 * clears `levels` and `outcomeStates`, which describe the values of the previous one.
 */
import { Button, Checkbox, Input, makeStyles } from '@fluentui/react-components';
import { ChevronLeftRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { useId, useMemo } from 'react';
import { experimentDesignEntry } from '../../../common/learning/experimentDesigns';
import { outcomeStatesOf } from '../../../common/learning/outcomeLabels';
import { countOf, grouped } from '../../../common/text/countTexts';
import { IconButton } from '../../kit/controls/IconButton';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { numberOrNull } from '../../model/dataTables/columnTypes';
import { ColumnChoice } from '../builders/ColumnChoice';
import { columnOutline } from '../data/columnProfile';
import { unusableRowsText } from '../data/unusableRows';
import { levelsOf } from './groupingFactors';
import { COUNTS_HINT, outcomeKindHint, yesChoice } from './outcomeChoice';
import { regressionTitle } from './regressionNotes';
import { outcomeName } from './regressionSpec';
import type { RegressionStepProps } from './regressionStep';
import { leftOutRows } from './rowsLearned';

const useStyles = makeStyles({
  step: { display: 'flex', flexDirection: 'column', gap: '8px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: '8px 14px' },
  field: { display: 'flex', flexDirection: 'column', gap: '4px', color: 'var(--colorNeutralForeground2)' },
  count: { width: '64px', minWidth: 0 },
  name: { width: '150px', minWidth: 0 },
  becomes: { alignSelf: 'flex-end', lineHeight: '24px' },
  levels: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '6px' },
  level: {
    display: 'inline-flex',
    alignItems: 'center',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '4px',
  },
});

/**
 * `onPoisson` is reached from the hint about counts alone, and only for a regression that is new
 * and not yet of that kind. `numberOf` takes the row's cells, not its index, so a warning can name
 * the row by the number that the user sees.
 */
interface OutcomeStepProps extends RegressionStepProps {
  /** Learns from the same data as counts. */
  onPoisson(): void;
  /** The row's place in the table as the user sees it, from 1. */
  numberOf(row: string[]): number;
}

/** What the regression explains. */
export function OutcomeStep({ onPoisson, numberOf, ...step }: OutcomeStepProps) {
  const styles = useStyles();
  const { form, columns, table, change, editing } = step;
  const { family, outcome, trials, trialsEach, exposure, factors } = columns;
  // Kept between renders, so that typing a name doesn't go through the rows again unless it brings
  // new `columns`. Its parts feed four separate messages below: incomplete, unreadable, unexposed
  // and kept rows.
  const left = useMemo(() => leftOutRows(columns, table), [columns, table]);
  // Undefined without an outcome, which hides the phrase on what the column becomes.
  const facts = outcome === undefined ? undefined : columnOutline(table, outcome);
  const hint = useMemo(() => {
    // No guess is made about the kind of outcome when there are grouping factors, when the form's
    // kind is an experiment design, or before an outcome is chosen.
    const isAsked = !factors.length && !experimentDesignEntry(form.kind) && outcome !== undefined;
    if (!isAsked) return undefined;
    const values = levelsOf(table, outcome);
    const { label } = columnOutline(table, outcome);
    // A column with a label is judged by all its values. In one without, a value that can't be
    // read as a number is dropped first, so that a stray entry doesn't sway the guess.
    return outcomeKindHint(form, label ? values : values.filter((value) => numberOrNull(value) !== null));
  }, [form, factors, outcome, table]);
  // The field for “counts as yes” shows only when this gives something. The form stores the states
  // built from both labels and the pick, not the pick alone.
  const answers = yesChoice(form, columns, table);
  // Ties the label to its input with an id that is unique on the page. The field shows the derived
  // name until the user types one; from then on even an emptied name stands, because `??` replaces
  // only null and undefined.
  const nameId = useId();
  // Asks whether the setting is there, not whether it holds a usable number. The field thus stays
  // in place while its text is cleared to type another number, and the column choice for trials
  // stays hidden.
  const isSame = trialsEach !== undefined;
  return (
    <div className={styles.step}>
      <div className={styles.row}>
        <ColumnChoice
          label="outcome"
          value={outcome}
          names={table.columns}
          onChange={(name) =>
            change({ outcome: name ?? undefined, levels: undefined, outcomeStates: undefined })
          }
        />
        {answers && (
          <ColumnChoice
            label="counts as yes"
            value={answers.yes}
            names={answers.labels}
            onChange={(yes) => yes && change({ outcomeStates: outcomeStatesOf(answers.labels, yes) })}
          />
        )}
        {family === 'binomial' && (
          <>
            {!isSame && (
              <ColumnChoice
                label="trials m"
                value={trials}
                names={table.columns.filter((name) => name !== outcome)}
                mayBeNone
                onChange={(name) => change({ trials: name })}
              />
            )}
            <Checkbox
              label="m is the same for every row"
              checked={isSame}
              onChange={(_, { checked }) => change({ trialsEach: checked ? '' : null })}
            />
            {isSame && (
              <NumberTextInput
                className={styles.count}
                inputMode="numeric"
                aria-label="m, the trials in every row"
                placeholder="m"
                value={trialsEach}
                onText={(text) => change({ trialsEach: text })}
              />
            )}
          </>
        )}
        {family === 'poisson' && (
          <ColumnChoice
            label="exposure"
            value={exposure}
            names={table.columns.filter((name) => name !== outcome)}
            mayBeNone
            onChange={(name) => change({ exposure: name })}
          />
        )}
        <div className={styles.field}>
          <label htmlFor={nameId}>Outcome name</label>
          <Input
            id={nameId}
            size="small"
            className={styles.name}
            value={form.outcomeName ?? outcomeName(form, columns)}
            onChange={(_, { value }) => change({ outcomeName: value })}
          />
        </div>
        {facts && (
          <span className={styles.becomes}>
            {outcome}: {facts.kind}, {countOf(facts.levels, 'different value')} →{' '}
            <strong>{regressionTitle(form, family)}</strong>
          </span>
        )}
      </div>
      {columns.levels.length > 0 && (
        <LevelOrder levels={columns.levels} onChange={(levels) => change({ levels })} />
      )}
      {left.incomplete > 0 && (
        <MutedText>
          {grouped(left.incomplete)} of {grouped(table.rows.length)} rows have a blank in a column the model
          reads and are left out (complete cases).
        </MutedText>
      )}
      {left.unreadable.length > 0 && (
        <WarningText>{unusableRowsText(left.unreadable, ({ cells }) => numberOf(cells))}</WarningText>
      )}
      {left.unexposed > 0 && (
        <MutedText>
          {countOf(left.unexposed, 'row')} with exposure 0 and no events left out:{' '}
          {left.unexposed === 1 ? 'it says' : 'they say'} nothing about the rate.
        </MutedText>
      )}
      {left.kept.rows < table.rows.length && <KeptRows outcome={outcome} {...left.kept} />}
      {hint && (
        <div className={styles.levels}>
          <MutedText>Outcome column looks like {hint}.</MutedText>
          {hint === COUNTS_HINT && !editing && form.kind !== 'poisson' && (
            <Button size="small" onClick={onPoisson}>
              Use Poisson
            </Button>
          )}
        </div>
      )}
    </div>
  );
}

/** More different outcomes than these are not listed. */
const FEW_OUTCOMES = 6;

/** What is left to learn from. A column that is filled after a failure alone leaves no other outcome. */
function KeptRows({
  outcome,
  rows,
  outcomes,
}: {
  /**
   * Named in the text only when there are rows left, so it can be missing.
   */
  outcome?: string;
  /**
   * The rows that are left after all the reasons for leaving some out. The parent shows this part
   * only if that is fewer than the table has.
   */
  rows: number;
  /**
   * The different outcomes among the kept rows, each once.
   */
  outcomes: readonly string[];
}) {
  const left = `${countOf(rows, 'row')} ${rows === 1 ? 'is' : 'are'} left`;
  // With a single outcome left there is no difference for the inputs to explain, hence a warning
  // and not a muted note. With no rows at all the muted text says so by its count.
  if (rows > 0 && outcomes.length === 1)
    return (
      <WarningText>
        {left}, and {outcome} is “{outcomes[0]}” in all of them.
      </WarningText>
    );
  // The values are listed up to `FEW_OUTCOMES`: six are named, while for seven the sentence ends
  // after the number of rows.
  const values = outcomes.map((each) => `“${each}”`).join(', ');
  return (
    <MutedText>
      {left}
      {rows > 0 && outcomes.length <= FEW_OUTCOMES && `, with ${outcome} ${values}`}.
    </MutedText>
  );
}

/**
 * Keeps no order of its own. Each click reports a whole new list, which the form stores and passes
 * back as `levels`.
 */
function LevelOrder({ levels, onChange }: { levels: string[]; onChange(levels: string[]): void }) {
  const styles = useStyles();
  // Both values are read from the old list and `with` returns copies, so nothing is overwritten
  // before it is used. Moving `mid` down in low, mid, high is swap(1, 0): first low, low, high,
  // then mid, low, high. The places must exist, which the disabled arrows at both ends ensure: -1
  // would put undefined first, and a place past the end makes `with` throw.
  const swap = (a: number, b: number) => onChange(levels.with(a, levels[b]).with(b, levels[a]));
  return (
    <div className={styles.levels}>
      <AppTooltip
        content="The outcome's levels in order, lowest first: the order the cut points sit between. A data set's Ranked column brings its order; use the arrows to change it."
        relationship="description"
      >
        <span>levels, lowest first:</span>
      </AppTooltip>
      {levels.map((level, i) => (
        <span key={level} className={styles.level}>
          <IconButton
            icon={<ChevronLeftRegular />}
            name={`Move ${level} down the order`}
            tip="Lower"
            disabled={i === 0}
            onClick={() => swap(i, i - 1)}
          />
          {level}
          <IconButton
            icon={<ChevronRightRegular />}
            name={`Move ${level} up the order`}
            tip="Higher"
            disabled={i === levels.length - 1}
            onClick={() => swap(i, i + 1)}
          />
        </span>
      ))}
    </div>
  );
}
