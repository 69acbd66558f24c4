import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { formatStateLabel } from '../../../common/document/stateIntervals';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { typedNumber } from '../../kit/text/typedNumber';

const useStyles = makeStyles({
  fields: { display: 'flex', gap: '6px' },
  state: { minWidth: '110px', width: '150px' },
  number: { minWidth: '80px', width: '110px' },
});

interface SettingFieldProps {
  label: string;
  /** Nothing before one is chosen. */
  node: Node | undefined;
  /** A state, or a number as it was typed. */
  value: string;
  /** While no state is chosen. */
  placeholder: string;
  disabled?: boolean;
  onText(value: string): void;
  onEnter?(): void;
}

/** What a node is set to: one of its states, a number, or either where its states are ranges of numbers. */
export function SettingField(props: SettingFieldProps) {
  const { label, node, value, placeholder, disabled, onText, onEnter } = props;
  const styles = useStyles();
  // A whole number may be a state, too, and stays in the field in which it is typed.
  const [typed, setTyped] = useState<string>();
  const { states = [] } = node?.configuration ?? {};
  const isNumber =
    value === typed || !states.length || (!states.includes(value) && typedNumber(value) !== undefined);
  const state = isNumber ? '' : value;
  const isNumeric = !!node && isContinuousNode(node);
  const shown = (each: string) =>
    isNumeric ? formatStateLabel(each, node.configuration.type === 'IntegerInterval') : each;
  return (
    <div className={styles.fields}>
      {states.length > 0 && (
        <Dropdown
          size="small"
          className={styles.state}
          aria-label={label}
          placeholder={placeholder}
          value={state && shown(state)}
          selectedOptions={[state]}
          disabled={disabled}
          onOptionSelect={(_, { optionValue = '' }) => {
            setTyped(undefined);
            onText(optionValue);
          }}
        >
          {states.map((each) => (
            <Option key={each} value={each}>
              {shown(each)}
            </Option>
          ))}
        </Dropdown>
      )}
      {(!states.length || isNumeric) && (
        <NumberTextInput
          className={styles.number}
          aria-label={states.length ? `${label}, a number` : label}
          placeholder={states.length ? 'or a number' : 'value'}
          value={isNumber ? value : ''}
          disabled={disabled || !node}
          onText={(text) => {
            setTyped(text);
            onText(text);
          }}
          onKeyDown={({ key }) => key === 'Enter' && onEnter?.()}
        />
      )}
    </div>
  );
}
