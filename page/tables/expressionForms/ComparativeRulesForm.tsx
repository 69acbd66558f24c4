/*
 * Shows an expression that yields a state as an ordered list of rules with a state for all other
 * cases, and writes edits back as expression text. The value is parsed into rules; an edit builds
 * the next rules, keeps them in the form's own state, and passes their text to `onChange` only if
 * it parses back to itself. The form may therefore be ahead of the stored value. `RuleFields`
 * edits one rule and hands partial changes up, and the split of the parents into discrete and
 * continuous decides whether a condition is tested against a state or a free text.
 */
import { Button } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import { INTERVAL_TYPES } from '../../../common/document/nodeTypeClasses';
import { quoteState, unquoteState } from '../../../common/expressions/quotedStates';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText } from '../../kit/text/MutedText';
import {
  type Clause,
  type ClauseRule,
  type ClauseRules,
  decisionClausesExpression,
  readDecisionClauses,
} from '../../model/tables/clauseRules';
import { discreteParentInfo } from '../../model/tables/conditionTreeEdits';
import { GeneratedExpression } from '../expression/GeneratedExpression';
import { InsertParentButtons } from '../expression/InsertParentButtons';
import { Chooser } from '../forms/Chooser';
import { RuleCard, withItemMoved } from '../forms/RuleCard';
import { useFormStyles } from '../forms/useFormStyles';
import { type ExpressionParent, parentText } from '../functions/parentInsertion';
import { DISCRETE_COMPARISON_OPERATORS, RULE_JOINS, RULE_OPERATORS } from '../tableVocabularies';
import { NOT_ONE_ARGUMENT } from './PredictorInput';
import { type ExpressionFormProps, useFormParents } from './useFormParents';

/** Rules checked from top to bottom, each of which gives a state of the node. */
export function ComparativeRulesForm(props: ExpressionFormProps) {
  const { node, value, onChange } = props;
  const styles = useFormStyles();
  const { network, parents: linked } = useFormParents(props);
  const { states = [], variables = [] } = node.configuration;
  const info = network && discreteParentInfo(network, node);
  // Reading and writing use the same `info`; the comparisons of texts below rely on that.
  const expressionOf = (rules: ClauseRules) => decisionClausesExpression(rules, info);
  const [firstState = ''] = states;
  // An empty value is not parsed: it starts with no rules and the node's first state. A value that
  // can't be read as rules gives nothing here and leads to the message below.
  const read = value.trim() ? readDecisionClauses(value, info) : { rules: [], otherwise: firstState };

  // A rule that still lacks something is no part of the expression, so the form keeps its own rules.
  const [form, setForm] = useState<{ value: string; rules?: ClauseRules }>({ value });
  // Setting state while rendering makes React render again at once. By then `form.value` equals
  // `value`, so this runs once for each new value.
  if (form.value !== value) {
    // Compared as expressions, not as objects. A value that comes back from this form's own
    // `onChange` keeps the form's rules; a value from elsewhere, such as an undo, drops them for
    // the parsed ones.
    const isOwn = read && form.rules && expressionOf(read) === expressionOf(form.rules);
    setForm({ value, rules: isOwn ? form.rules : undefined });
  }
  const shown = form.rules ?? read;
  // Without a readable value the form's own rules are not offered either, so an edit can't
  // overwrite a text that the rules don't stand for.
  if (!shown || !read)
    return (
      <>
        <div>
          This expression can’t be shown as rules — edit it in Raw, or use Decision rules for a nested
          condition.
        </div>
        <GeneratedExpression label="Current expression" text={value.trim()} />
      </>
    );
  const { rules, otherwise } = shown;
  /** Half a formula, as in "max(", waits in its field: with it the expression would be no rules any more. */
  const isWhole = (text: string) => {
    // That the text can be parsed is not enough. It must come out the same when written again, or
    // the parsed rules would say something other than the fields.
    const back = readDecisionClauses(text, info);
    return !!back && expressionOf(back) === text;
  };
  const written = expressionOf(shown);
  // The rules are stored beside the current `value`, not the coming one. When the new value
  // arrives, the check above sees the difference and decides whether they still belong to it.
  const edit = (changes: Partial<ClauseRules>) => {
    const next = { rules, otherwise, ...changes };
    setForm({ value, rules: next });
    // While the text isn't whole, the stored expression stays at its last whole form, the fields
    // keep what was typed, and the alert below is shown.
    if (isWhole(expressionOf(next))) onChange(expressionOf(next));
  };
  // Discrete parents without states are left out, since a test begins with the first state. The
  // `states!` further down rely on this.
  const all = linked
    .filter(({ type, states: own = [] }) => isContinuous(type) || own.length > 0)
    // The test of a state finds its step by itself.
    .map((each): RuleParent => (isContinuous(each.type) ? { ...each, text: parentText(each) } : each));
  const discrete = all.filter(({ type }) => !isContinuous(type));
  const parents: RuleParents = { discrete, all };
  // A continuous parent is preferred, whatever the order of the links. With no parent at all this
  // is undefined, and both buttons that add a condition are disabled.
  const first = all.find(({ type }) => isContinuous(type)) ?? discrete[0];
  // Must not be called without `first`; "Add rule" is disabled then, and `RuleFields` gets no
  // `newClause`.
  const newClause = (): Clause => {
    const parentId = first.text ?? first.id;
    return { parentId, ...startingTest(parentId, discrete) };
  };
  return (
    <div className={styles.form}>
      {discrete.length > 0 && (
        <div className={styles.note}>
          {discrete.map(({ name }) => name).join(', ')} {discrete.length > 1 ? 'are' : 'is'} tested against a
          state, chosen from the list. For a full decision table over every parent-state combination, use{' '}
          <b>Partition…</b> instead.
        </div>
      )}
      {rules.length > 1 && (
        <div className={styles.note}>
          Checked top to bottom — the first matching rule wins. Reorder with ↑ ↓.
        </div>
      )}
      {rules.map((rule, i) => (
        <RuleCard
          key={i}
          position={i}
          count={rules.length}
          moveTips={['Move up (higher priority)', 'Move down (lower priority)']}
          onMove={(step) => edit({ rules: withItemMoved(rules, i, step) })}
          onDuplicate={() => edit({ rules: rules.toSpliced(i + 1, 0, structuredClone(rule)) })}
          onRemove={() => edit({ rules: rules.toSpliced(i, 1) })}
          header={
            rule.clauses.length > 1 && (
              <Chooser
                label="How conditions join"
                value={rule.join}
                options={(['all', 'any'] as const).map((join) => [join, RULE_JOINS[join]] as const)}
                onChange={(join) => edit({ rules: rules.with(i, { ...rule, join }) })}
              />
            )
          }
        >
          <RuleFields
            rule={rule}
            parents={parents}
            states={states}
            constants={variables}
            newClause={first && newClause}
            onChange={(changes) => edit({ rules: rules.with(i, { ...rule, ...changes }) })}
          />
        </RuleCard>
      ))}
      <div className={styles.line}>
        Otherwise →
        <StateChooser
          label="Otherwise"
          states={states}
          value={otherwise}
          onChange={(state) => edit({ otherwise: state })}
        />
      </div>
      {!isWhole(written) && (
        <div role="alert" className={styles.problem}>
          {NOT_ONE_ARGUMENT}
        </div>
      )}
      <GeneratedExpression text={written} />
      <div className={styles.line}>
        <Button
          size="small"
          icon={<AddRegular />}
          disabled={!first}
          onClick={() =>
            edit({ rules: [...rules, { join: 'all', clauses: [newClause()], result: firstState }] })
          }
        >
          Add rule
        </Button>
        {!first && <MutedText>Add rule needs a parent to test.</MutedText>}
      </div>
    </div>
  );
}

/**
 * `discrete` is a part of `all`: a condition may name any parent of `all`, but is tested against
 * states only if it is found in `discrete`.
 */
interface RuleParents {
  discrete: readonly RuleParent[];
  all: readonly RuleParent[];
}

interface RuleParent extends ExpressionParent {
  /** How an expression reads it, when that is not by its id alone. */
  text?: string;
}

/**
 * A parent without a type is not continuous and is treated by its states.
 */
function isContinuous(type: ExpressionParent['type']) {
  return !!type && INTERVAL_TYPES.includes(type);
}

/** What a text on the left is compared with to begin with. */
function startingTest(parentId: string, discrete: readonly ExpressionParent[]): Pick<Clause, 'op' | 'value'> {
  // Only the bare id counts. For a discrete parent `d` with the states Low and High, `d` starts
  // with `==` and the quoted Low, while `d + 1` starts with `<` and 0.
  const parent = discrete.find(({ id }) => id === parentId.trim());
  return parent ? { op: '==', value: quoteState(parent.states![0]) } : { op: '<', value: '0' };
}

interface RuleFieldsProps {
  rule: ClauseRule;
  parents: RuleParents;
  states: readonly string[];
  constants: readonly { name: string; value?: unknown }[];
  /** Nothing when there is no parent to test. */
  newClause?(): Clause;
  /**
   * Takes the changed fields alone; the form lays them over the rule, so a change of the
   * conditions leaves its result and join as they were.
   */
  onChange(changes: Partial<ClauseRule>): void;
}

function RuleFields({ rule, parents, states, constants, newClause, onChange }: RuleFieldsProps) {
  const styles = useFormStyles();
  const { join, clauses, result } = rule;
  // `with` copies the list, so the rule that was passed in is never altered, and the condition's
  // other fields are kept.
  const edit = (i: number, changes: Partial<Clause>) =>
    onChange({ clauses: clauses.with(i, { ...clauses[i], ...changes }) });
  const discreteParent = (text: string) => parents.discrete.find(({ id }) => id === text.trim());
  return (
    <>
      {clauses.map(({ parentId, op, value }, i) => {
        // Decides what stands on the right: a choice of states or a free text. Operator and value
        // start afresh only when the left side passes from one kind to the other, so typing on
        // from `x` to `x * 2` for a continuous `x` keeps the test.
        const parent = discreteParent(parentId);
        // For a discrete parent the list is narrowed to the operators that suit states; any other
        // left side gets them all.
        const operators = RULE_OPERATORS.filter(
          ([each]) => !parent || DISCRETE_COMPARISON_OPERATORS.includes(each),
        );
        return (
          <div key={i} className={styles.line}>
            {i > 0 && <span className={styles.word}>{join === 'any' ? 'or' : 'and'}</span>}
            <InsertParentButtons
              placeholder="parent / expression"
              parents={parents.all}
              constants={constants}
              value={parentId}
              onChange={(text) =>
                edit(i, {
                  parentId: text,
                  ...(!discreteParent(text) !== !parent && startingTest(text, parents.discrete)),
                })
              }
            />
            {/* In a narrow pane the test stands whole on a line of its own. */}
            <span className={styles.line} style={{ flex: '1 1 190px', flexWrap: 'nowrap' }}>
              <Chooser
                label="Comparison"
                value={op}
                unknown={op}
                options={operators}
                onChange={(next) => edit(i, { op: next })}
              />
              {parent ? (
                <StateChooser
                  label={`State of ${parent.name}`}
                  states={parent.states!}
                  value={unquoteState(value) ?? value}
                  onChange={(state) => edit(i, { value: quoteState(state) })}
                />
              ) : (
                <InsertParentButtons
                  placeholder="value / expression"
                  parents={parents.all}
                  constants={constants}
                  value={value}
                  onChange={(text) => edit(i, { value: text })}
                />
              )}
              {clauses.length > 1 && (
                <IconButton
                  tip="Remove condition"
                  icon={<DismissRegular />}
                  onClick={() => onChange({ clauses: clauses.toSpliced(i, 1) })}
                />
              )}
            </span>
          </div>
        );
      })}
      <div className={styles.line}>
        <Button
          size="small"
          appearance="subtle"
          icon={<AddRegular />}
          disabled={!newClause}
          onClick={() => newClause && onChange({ clauses: [...clauses, newClause()] })}
        >
          Condition
        </Button>
        <span className={styles.end}>
          <span className={styles.word}>→ then</span>
          <StateChooser
            label="Then"
            states={states}
            value={result}
            onChange={(state) => onChange({ result: state })}
          />
        </span>
      </div>
    </>
  );
}

interface StateChooserProps {
  label: string;
  states: readonly string[];
  value: string;
  onChange(state: string): void;
}

/**
 * Works with bare state names. A condition's value is quoted in the rules, so `RuleFields`
 * unquotes it on the way in and quotes the choice on the way out; the results of rules are passed
 * as they are.
 */
function StateChooser({ label, states, value, onChange }: StateChooserProps) {
  return (
    <Chooser
      label={label}
      placeholder="state"
      value={value}
      unknown={value}
      options={states.map((state) => [state] as const)}
      onChange={onChange}
    />
  );
}
