/*
 * Lets the user edit observations in a table with one row per observation and one column per
 * network. No edit is kept here: a changed label, a changed cell or a split becomes a complete new
 * list that goes to the parent, and the table shows it once it comes back in the question. Only
 * the text being typed and the choice to see all rows are local. Long lists are cut, unless a row
 * beyond the cut needs the user's attention.
 */
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { LinkRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { type ComparisonFact, splitFact } from './comparisonFacts';
import { COMPARISON_LIST_LIMIT } from './comparisonTexts';
import { FactCell } from './FactCell';
import type { FactQuestion } from './factQuestion';
import { factsWithoutRange, hasDensity } from './factQuestion';
import { ShowAllToggle } from './ShowAllToggle';

const useStyles = makeStyles({
  table: {
    width: '100%',
    '& td': { height: '33px', paddingTop: '3px', paddingBottom: '3px' },
    '& thead th': { fontWeight: 600 },
    // As wide as its fields; the networks share the rest.
    '& td:first-child': { width: '1%' },
  },
  fact: { display: 'flex', alignItems: 'center', gap: '8px', whiteSpace: 'nowrap' },
  label: { flex: '1 1 auto', minWidth: 0 },
  paired: { display: 'flex', alignItems: 'center', gap: '8px', alignSelf: 'flex-start' },
});

interface FactsTableProps {
  model: Model;
  question: FactQuestion;
  networks: readonly Network[];
  disabled: boolean;
  /**
   * Receives the whole list, also when a single observation has changed.
   */
  onChange(facts: ComparisonFact[]): void;
}

/** Each observation, and which node holds it in each network. */
export function FactsTable({ model, question, networks, disabled, onChange }: FactsTableProps) {
  const styles = useStyles();
  const tables = useTableStyles();
  const [all, setAll] = useState(false);
  const { facts } = question;
  const open = factsWithoutRange(question);
  // The includes test compares by reference, so it finds a fact only if factsWithoutRange hands
  // back the very objects of question.facts.
  const needsLook = (fact: ComparisonFact) => !!fact.paired || open.includes(fact);
  // Only rows beyond the limit are tested, since the others are on screen anyway. If the limit
  // were 10, a paired fact in twelfth place would open the entire list and take the toggle away,
  // so that the row cannot be hidden.
  const isWhole = facts.slice(COMPARISON_LIST_LIMIT).some(needsLook);
  // Matches by id, because the changed fact is a new object. The others keep their identity and
  // their order.
  const replace = (changed: ComparisonFact) =>
    onChange(facts.map((fact) => (fact.id === changed.id ? changed : fact)));
  const paired = facts.filter((fact) => fact.paired);
  return (
    <>
      <div className={tables.frame}>
        <table className={mergeClasses(tables.table, styles.table)}>
          <thead>
            <tr>
              <th>Observation</th>
              {networks.map(({ id, name }) => (
                <th key={id}>{name || id}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {facts.slice(0, all || isWhole ? undefined : COMPARISON_LIST_LIMIT).map((fact) => (
              <tr key={fact.id}>
                <td>
                  <div className={styles.fact}>
                    <LabelField
                      key={fact.label}
                      label={fact.label}
                      disabled={disabled}
                      onCommit={(label) => replace({ ...fact, label })}
                    />
                    {fact.kind !== 'state' && (
                      <MutedText>
                        {fact.kind} ({hasDensity(model, fact) ? 'density' : 'probability'})
                      </MutedText>
                    )}
                  </div>
                </td>
                {networks.map((network) => (
                  <td key={network.id}>
                    <FactCell
                      {...{ fact, network, disabled }}
                      onChange={replace}
                      onSplit={() => onChange(splitFact(facts, fact.id, network.id, model))}
                    />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {!isWhole && (
        <ShowAllToggle total={facts.length} all={all} what="observations" onToggle={() => setAll(!all)} />
      )}
      {paired.length > 0 && (
        <AppTooltip
          content="The networks name this observation differently; they were paired as the same one by their wording. If they are not the same, split it with the button in a network’s cell."
          relationship="description"
        >
          <span className={styles.paired}>
            <LinkRegular fontSize={14} />
            {paired.map(({ label }) => `“${label}”`).join(', ')} {paired.length > 1 ? 'are' : 'is'} paired by
            wording - check.
          </span>
        </AppTooltip>
      )}
    </>
  );
}

interface LabelFieldProps {
  label: string;
  disabled: boolean;
  onCommit(label: string): void;
}

/** Keeps what was typed when it loses the focus. */
function LabelField({ label, disabled, onCommit }: LabelFieldProps) {
  // The label is read only when the field is mounted. The table also uses the label as the field's
  // key, so a changed label mounts a new field with the new text; without that key the old text
  // would stay.
  const [text, setText] = useState(label);
  // Runs on Enter and again when the focus leaves. Once the new label has come back from the
  // parent, the text equals it and is not sent a second time.
  const commit = () => {
    // Blank text does not become a label: spaces alone restore the old one, and " Rain " over the
    // label "Rain" only loses its spaces.
    const typed = text.trim();
    if (typed && typed !== label) onCommit(typed);
    else setText(label);
  };
  // The width follows the committed label and not the typing, within 16 to 26 characters: a label
  // of 9 gives 16, one of 40 gives 26.
  return (
    <Input
      size="small"
      className={useStyles().label}
      input={{ size: Math.min(26, Math.max(16, label.length)) }}
      aria-label="Observation"
      disabled={disabled}
      value={text}
      onChange={(_, { value }) => setText(value)}
      onBlur={commit}
      onKeyDown={({ key }) => key === 'Enter' && commit()}
    />
  );
}
