/*
 * Edits the values that a policy search tries of each chosen variable, and builds the list of
 * variables when the choice changes. A variable with states is tried in all of them, while a
 * number needs two ends and a count of steps. Both the table and the list builder suggest ends
 * from the calculated distribution of the node, looking in the given case first. Changes go to the
 * caller as a whole new list, and the present one is never altered.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { DismissRegular } from '@fluentui/react-icons';
import type { Model } from '../../../common/document/documentTypes';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { analysisCases } from '../causal/causalCases';
import type { CausalScope } from '../causal/causalScope';
import { causalFigure } from '../causal/causalTexts';
import { caseResultOf, distributionOf } from '../causal/outcomeLaws';
import type { PolicyVariable } from './policyKind';
import { DEFAULT_STEPS } from './policyQuestion';
import { SEARCH_NOTE } from './policyTexts';

const useStyles = makeStyles({
  frame: { alignSelf: 'flex-start' },
  number: { width: '88px', minWidth: 0 },
  note: { color: 'var(--colorNeutralForeground3)' },
  range: { padding: '0 4px', fontWeight: 400 },
});

/**
 * Pairs each setting with its heading. The length counts too: a row of states spans these three
 * columns and the one with the range, four in all.
 */
const FIELDS = [
  ['min', 'from'],
  ['max', 'to'],
  ['steps', 'steps'],
] as const;

/**
 * Each variable's node must be a key that the scope knows, since its node is looked up without a
 * check.
 */
interface PolicyVariablesProps {
  model: Model;
  caseId: string;
  scope: CausalScope;
  levers: readonly PolicyVariable[];
  disabled: boolean;
  onChange(levers: PolicyVariable[]): void;
}

/** The values that the search tries of each variable. */
export function PolicyVariables({ model, caseId, scope, levers, disabled, onChange }: PolicyVariablesProps) {
  const styles = useStyles();
  const table = useTableStyles();
  return (
    <>
      <div className={`${table.frame} ${styles.frame}`}>
        <table className={table.table} aria-label="Values to try">
          {levers.some(({ node }) => !statesOf(scope, node).length) && (
            <thead>
              <tr>
                <th>Variable</th>
                {FIELDS.map(([field, label]) => (
                  <th key={field}>{label}</th>
                ))}
                <th colSpan={2} />
              </tr>
            </thead>
          )}
          <tbody>
            {levers.map((lever, i) => {
              // Names the variable in its row and in the labels of its controls, which would
              // otherwise sound alike for every row.
              const name = scope.nameOf(lever.node);
              const states = statesOf(scope, lever.node);
              // Undefined for a variable with states, whose row does not show it, and for a number
              // without a usable distribution, whose row asks for a calculation instead.
              const range = usualRange(model, caseId, scope, lever.node);
              return (
                <tr key={lever.node}>
                  <td>do( {name} )</td>
                  {states.length > 0 ? (
                    <td colSpan={FIELDS.length + 1}>all {states.length} states</td>
                  ) : (
                    <>
                      {FIELDS.map(([field, label]) => (
                        <td key={field}>
                          <NumberTextInput
                            className={styles.number}
                            aria-label={`${name}: ${label}`}
                            value={lever[field] ?? (field === 'steps' ? DEFAULT_STEPS : '')}
                            disabled={disabled}
                            onText={(text) => onChange(levers.with(i, { ...lever, [field]: text }))}
                          />
                        </td>
                      ))}
                      <td className={styles.note}>
                        {range ? (
                          <AppTooltip content="Try the values of this range" relationship="description">
                            <Button
                              size="small"
                              appearance="subtle"
                              className={styles.range}
                              disabled={disabled}
                              onClick={() => onChange(levers.with(i, { ...lever, ...endsOf(range) }))}
                            >
                              99% range {causalFigure(range[0])}–{causalFigure(range[1])}
                            </Button>
                          </AppTooltip>
                        ) : (
                          'calculate the model to see its range'
                        )}
                      </td>
                    </>
                  )}
                  <td>
                    <Button
                      size="small"
                      appearance="subtle"
                      icon={<DismissRegular />}
                      aria-label={`remove factor ${name}`}
                      disabled={disabled}
                      onClick={() => onChange(levers.toSpliced(i, 1))}
                    />
                  </td>
                </tr>
              );
            })}
          </tbody>
        </table>
      </div>
      <MutedText>{SEARCH_NOTE}</MutedText>
    </>
  );
}

/**
 * An empty list marks the variable as a number, the distinction on which the table and the ranges
 * depend.
 */
function statesOf({ node }: CausalScope, key: string): readonly string[] {
  return node(key)!.configuration.states ?? [];
}

/** The range that holds 99 % of a number: in the case, or in another when it is known there. */
function usualRange(
  model: Model,
  caseId: string,
  scope: CausalScope,
  key: string,
): [number, number] | undefined {
  // The first usable range wins, so one from another case serves only when the given case has
  // none.
  for (const each of [caseId, ...analysisCases(model)]) {
    const range = rangeIn(model, each, scope, key);
    if (range) return range;
  }
  return undefined;
}

function rangeIn(
  model: Model,
  caseId: string,
  scope: CausalScope,
  key: string,
): [number, number] | undefined {
  const node = scope.node(key)!;
  if (statesOf(scope, key).length) return undefined;
  // The node may lie in another network than the analysis, so the result is sought in the network
  // that the key refers to.
  const { network } = scope.refOf(key);
  const result = caseResultOf(model, caseId, network, node.id);
  // Leaves out 0.5 % at either end, which makes 99 % between them. Without a distribution both
  // ends are undefined.
  const [low, high] = [0.005, 0.995].map((share) => distributionOf(result, node)?.quantile(share));
  // Equal ends are refused as well, because a fixed value spans no range to step through.
  return isFiniteNumber(low) && isFiniteNumber(high) && high > low ? [low, high] : undefined;
}

/** The chosen variables: those that were there before keep their values, new ones begin with their usual range. */
export function leversFor(
  { model, caseId, scope, levers }: Pick<PolicyVariablesProps, 'model' | 'caseId' | 'scope' | 'levers'>,
  keys: readonly string[],
): PolicyVariable[] {
  // The result follows the order of the keys. A known variable is passed on as it is, with
  // whatever the user typed; one that was removed and chosen again starts afresh.
  return keys.map((node) => {
    const known = levers.find((lever) => lever.node === node);
    if (known) return known;
    // Without a known range the ends are simply absent, and their fields stay empty until the user
    // fills them.
    return { node, ...endsOf(usualRange(model, caseId, scope, node)), steps: DEFAULT_STEPS };
  });
}

function endsOf(range: readonly number[] | undefined): Pick<PolicyVariable, 'min' | 'max'> {
  const [min, max] = range?.map(threeSignificant) ?? [];
  // Gives an empty object rather than undefined ends, so that spreading it adds or overwrites
  // nothing.
  return range ? { min, max } : {};
}
