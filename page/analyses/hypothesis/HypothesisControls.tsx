/*
 * Renders the inputs that shape a hypothesis question, with the thresholds in a row below. Nothing
 * here keeps state: each input shows a field of `question` and hands back through `onChange` a
 * partial question with just what changed. Number fields hand over the raw text;
 * `credibleLevelOf`, `marginOf` and `typedNumber` serve only to mark it as wrong, not to convert
 * it. The parameter sets and the parameters for thresholds come from the last report, so before
 * the first run those choices are hidden or disabled.
 */
import { Button, Checkbox, Dropdown, makeStyles, Option, Switch } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { credibleLevelOf, type HypothesisQuestion, marginOf, type ThresholdText } from './hypothesisQuestion';

/**
 * The negative margins take back the height that Fluent's switch adds around itself, so a switch
 * does not make its row taller than the fields beside it. The `.fui-` selectors reach inner parts
 * of the Fluent controls, which a class on the component itself would not style.
 */
const useStyles = makeStyles({
  rows: { display: 'flex', flexDirection: 'column', gap: '12px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 16px', minHeight: '24px' },
  field: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '8px',
    '& .fui-Switch': { marginTop: '-6px', marginBottom: '-6px' },
    '& .fui-Switch__label': { fontSize: '12px', lineHeight: '16px', paddingRight: 0 },
    '& .fui-Checkbox__label': { fontSize: '12px', lineHeight: '16px' },
  },
  threshold: { display: 'inline-flex', alignItems: 'center', gap: '4px' },
  parameter: { minWidth: '120px', maxWidth: '260px' },
  operator: { minWidth: '52px' },
  add: { marginLeft: '-10px' },
  nodes: { minWidth: '260px', maxWidth: '480px' },
});

interface HypothesisControlsProps {
  /**
   * Holds text as it was typed, so its level or margin may not be a valid number yet.
   */
  question: HypothesisQuestion;
  /**
   * Gets only the changed fields, so a caller must merge them into the question and not replace
   * it.
   */
  onChange(changed: Partial<HypothesisQuestion>): void;
  /**
   * The last result, or an empty object before there is one.
   */
  report: HypothesisReport;
  /** The nodes that can be compared, where the user chooses them. */
  nodes?: readonly { id: string; name: string }[];
  /** Of a parameter that no result names yet. */
  nameOf(node: string): string;
  /**
   * Blocks each input that alters the question. The switch for classical tests does not heed it,
   * as it only shows or hides part of a finished result.
   */
  disabled: boolean;
  /** Shown with the result; absent where there are none. */
  classical?: { isOn: boolean; onChange(on: boolean): void };
  /** At the right end of the first row. */
  children: ReactNode;
}

/** What is asked about the parameters. */
export function HypothesisControls(props: HypothesisControlsProps) {
  const { question, onChange, report, nodes, nameOf, disabled, classical, children } = props;
  const styles = useStyles();
  // A report that was never filled has neither, and the empty list then hides both the dropdown
  // and the intercept checkbox.
  const { parameterSets = [], set } = report;
  // The user's pick comes before the set that the result was made for. With sets a and b, a result
  // for a and no pick shows a; after picking b the dropdown shows b, while the result is still
  // that of a. An id found in no set leaves the dropdown blank.
  const chosenSet = parameterSets.find(({ id }) => id === (question.parameterSet ?? set?.id));
  return (
    <div className={styles.rows}>
      <div className={styles.row}>
        {nodes && <NodeSetPicker {...{ question, onChange, nodes, disabled }} />}
        {parameterSets.length > 1 && (
          <Dropdown
            size="small"
            className={styles.parameter}
            aria-label="Parameters"
            disabled={disabled}
            value={chosenSet?.label ?? ''}
            selectedOptions={chosenSet ? [chosenSet.id] : []}
            onOptionSelect={(_, { optionValue }) => onChange({ parameterSet: optionValue })}
          >
            {parameterSets.map(({ id, label }) => (
              <Option key={id} value={id}>
                {label}
              </Option>
            ))}
          </Dropdown>
        )}
        <AppTooltip
          content="The probability each interval holds the value, given the data and the prior (the Bayesian counterpart of a confidence level). The classical tests use the same level."
          relationship="description"
        >
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is inside */}
          <label className={styles.field}>
            Credible level
            <NumberText
              value={question.level}
              isWrong={!credibleLevelOf(question)}
              disabled={disabled}
              onChange={(level) => onChange({ level })}
            />
            %
          </label>
        </AppTooltip>
        <AppTooltip
          content="The probability two parameters differ by less than a size you say is too small to matter. P(A > B) says which way; this says whether the difference matters at all."
          relationship="description"
        >
          <span className={styles.field}>
            <Switch
              label="Practically the same if they differ by less than"
              checked={question.hasMargin}
              disabled={disabled}
              onChange={(_, { checked }) => onChange({ hasMargin: checked })}
            />
            <NumberText
              ariaLabel="The difference that is too small to matter"
              value={question.margin}
              isWrong={question.hasMargin && !marginOf(question)}
              disabled={disabled || !question.hasMargin}
              onChange={(margin) => onChange({ margin })}
            />
          </span>
        </AppTooltip>
        {parameterSets.some(({ interceptZero }) => interceptZero) && (
          <span className={styles.field}>
            <Checkbox
              label="Also test the intercept against 0"
              checked={question.interceptTest}
              disabled={disabled}
              onChange={(_, { checked }) => onChange({ interceptTest: checked === true })}
            />
          </span>
        )}
        {classical && (
          <span className={styles.field}>
            <Switch
              label="Classical tests"
              checked={classical.isOn}
              onChange={(_, { checked }) => classical.onChange(checked)}
            />
          </span>
        )}
        {children}
      </div>
      <Thresholds {...{ question, onChange, nameOf, disabled }} parameters={report.parameters ?? []} />
    </div>
  );
}

/**
 * Fluent hands over the whole new selection on every click, so the question's `nodes` are replaced
 * and not added to. Nothing here enforces two or more; the page blocks the run below that.
 */
function NodeSetPicker({
  question,
  onChange,
  nodes = [],
  disabled,
}: Pick<HypothesisControlsProps, 'question' | 'onChange' | 'nodes' | 'disabled'>) {
  const styles = useStyles();
  // Filtering `nodes`, not mapping the picked ids, puts the names in the order of `nodes` and not
  // in that of the clicks: with A, B and C, picking C and then A reads "A, C". A picked id that
  // `nodes` does not hold drops out of this text but stays among the selected options.
  const names = nodes.filter(({ id }) => question.nodes.includes(id)).map(({ name }) => name);
  return (
    <AppTooltip
      content="The network's parameters to compare with each other: two or more. Their differences, ratios and odds ratios come back pairwise, as for a learning network."
      relationship="description"
    >
      <Dropdown
        multiselect
        size="small"
        className={styles.nodes}
        aria-label="Parameters to compare"
        placeholder="Parameters to compare"
        disabled={disabled}
        value={names.join(', ')}
        selectedOptions={[...question.nodes]}
        onOptionSelect={(_, { selectedOptions }) => onChange({ nodes: selectedOptions })}
      >
        {nodes.map(({ id, name }) => (
          <Option key={id} value={id}>
            {name}
          </Option>
        ))}
      </Dropdown>
    </AppTooltip>
  );
}

interface ThresholdsProps
  extends Pick<HypothesisControlsProps, 'question' | 'onChange' | 'nameOf' | 'disabled'> {
  /**
   * Those of the last report, empty before the first run. A new threshold starts at the `mean` of
   * the first one.
   */
  parameters: readonly { node: string; label: string; mean: number }[];
}

/** Values above or below which parameters may lie. */
function Thresholds({ question, onChange, nameOf, disabled, parameters }: ThresholdsProps) {
  const styles = useStyles();
  const { thresholds } = question;
  // Undefined when there are no parameters. The button is then disabled, which is what lets its
  // click handler read `first.node` without a check.
  const [first] = parameters;
  // Rows are told apart by position, since two can be equal: pressing the button twice adds the
  // same threshold twice. `change(1, { op: '<' })` copies the list with only the second entry
  // replaced, so the question that is shown now is not mutated.
  const change = (at: number, changed: Partial<ThresholdText>) =>
    onChange({ thresholds: thresholds.map((each, i) => (i === at ? { ...each, ...changed } : each)) });
  return (
    <div className={styles.row}>
      {thresholds.map((threshold, i) => (
        <ThresholdRow
          key={i}
          {...{ threshold, parameters, nameOf, disabled }}
          onChange={(changed) => change(i, changed)}
          onRemove={() => onChange({ thresholds: thresholds.filter((_, k) => k !== i) })}
        />
      ))}
      <Button
        size="small"
        appearance="subtle"
        className={styles.add}
        icon={<AddRegular />}
        disabledFocusable={disabled || !first}
        onClick={() =>
          onChange({
            thresholds: [
              ...thresholds,
              { node: first.node, op: '>', text: formatSignificant(first.mean, 2) },
            ],
          })
        }
      >
        Ask whether a parameter is above or below a value
      </Button>
      {!first && <MutedText>(after the first run)</MutedText>}
    </div>
  );
}

interface ThresholdRowProps extends Pick<ThresholdsProps, 'parameters' | 'nameOf' | 'disabled'> {
  threshold: ThresholdText;
  /**
   * Takes a part of the threshold; `Thresholds` spreads it over the old entry, so the other two
   * fields survive.
   */
  onChange(changed: Partial<ThresholdText>): void;
  onRemove(): void;
}

/**
 * One threshold, written as P(parameter > value) and edited in place. The row does not know its
 * own index; `Thresholds` binds it into both callbacks.
 */
function ThresholdRow({ threshold, parameters, nameOf, disabled, onChange, onRemove }: ThresholdRowProps) {
  const styles = useStyles();
  // The current parameters may lack `node`, and then `nameOf` supplies its name, so the row still
  // says what it asks. The text is marked as wrong only when something is typed that is no number:
  // an empty field stays unmarked, and a zero passes because the check is against undefined and
  // not for a truthy value.
  const { node, op, text } = threshold;
  return (
    <span className={styles.threshold}>
      P(
      <Dropdown
        size="small"
        className={styles.parameter}
        aria-label="Parameter"
        disabled={disabled}
        value={parameters.find((each) => each.node === node)?.label ?? nameOf(node)}
        selectedOptions={[node]}
        onOptionSelect={(_, { optionValue }) => onChange({ node: optionValue })}
      >
        {parameters.map((each) => (
          <Option key={each.node} value={each.node}>
            {each.label}
          </Option>
        ))}
      </Dropdown>
      <Dropdown
        size="small"
        className={styles.operator}
        aria-label="Above or below"
        disabled={disabled}
        value={op}
        selectedOptions={[op]}
        onOptionSelect={(_, { optionValue }) => onChange({ op: optionValue === '<' ? '<' : '>' })}
      >
        <Option value=">">&gt;</Option>
        <Option value="<">&lt;</Option>
      </Dropdown>
      <NumberText
        ariaLabel="Value"
        value={text}
        isWrong={!!text.trim() && typedNumber(text) === undefined}
        disabled={disabled}
        onChange={(typed) => onChange({ text: typed })}
      />
      )
      <IconButton tip="Remove threshold" icon={<DismissRegular />} disabled={disabled} onClick={onRemove} />
    </span>
  );
}

interface NumberTextProps {
  value: string;
  onChange(text: string): void;
  /**
   * Decided by the caller, as each field has its own rule: the margin counts as wrong only while
   * its switch is on, and a threshold may be empty.
   */
  isWrong: boolean;
  disabled: boolean;
  /**
   * Left out where a label element around the field names it already, as for the credible level.
   */
  ariaLabel?: string;
}

/** A number that is kept as it is typed. */
function NumberText({ value, onChange, isWrong, disabled, ariaLabel }: NumberTextProps) {
  // Wrong text stays in the field and still goes to `onChange`, so a half-typed number such as "-"
  // is not lost; only the border and `aria-invalid` change. `|| undefined` drops that attribute
  // altogether when the text is fine.
  return (
    <NumberTextInput
      placeholder="—"
      style={{
        width: 52,
        minWidth: 0,
        ...(isWrong && { borderColor: 'var(--colorStatusDangerBorderActive)' }),
      }}
      input={{ style: { textAlign: 'right', fontVariantNumeric: 'tabular-nums' } }}
      aria-label={ariaLabel}
      aria-invalid={isWrong || undefined}
      disabled={disabled}
      value={value}
      onText={onChange}
    />
  );
}
