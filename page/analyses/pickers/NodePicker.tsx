/*
 * Picks a control by the number of eligible nodes: a plain dropdown for few, a `NodeCombobox` with
 * typing for many. Both get the same choice and report a key through `onPick`, so the parent
 * needn't know which one is drawn.
 */
import { Dropdown, Option } from '@fluentui/react-components';
import { NODE_SEARCH_THRESHOLD } from '../../widgets/charts/chartNumbers';
import type { ScopeEntry } from '../particles/particleScope';
import { NodeCombobox } from './NodeCombobox';
import { labelOf } from './nodeTip';

const PLACEHOLDER = 'Choose a node';

interface NodePickerProps {
  eligible: readonly ScopeEntry[];
  /** Its first key is the choice. */
  selected: ReadonlySet<string>;
  entryKey(entry: ScopeEntry): string;
  disabled?: boolean;
  /** Gets "" when the choice is cleared. */
  onPick(key: string): void;
}

/** Chooses one node: from a list, or by its name where there are many. */
export function NodePicker({ eligible, selected, entryKey, disabled, onPick }: NodePickerProps) {
  // A set iterates in the order of insertion, so this is the key added first; an empty set gives
  // "".
  const [value = ''] = selected;
  // Exactly as many nodes as the threshold still get the dropdown.
  if (eligible.length > NODE_SEARCH_THRESHOLD)
    return (
      <NodeCombobox
        eligible={eligible}
        value={value}
        onSelect={onPick}
        entryKey={entryKey}
        netById={new Map()}
        wholeModel={false}
        placeholder={PLACEHOLDER}
        disabled={disabled}
      />
    );
  // A key that is not among the eligible nodes finds nothing; the dropdown then shows the
  // placeholder and marks no option.
  const chosen = eligible.find((entry) => entryKey(entry) === value);
  return (
    <Dropdown
      size="small"
      style={{ minWidth: 220 }}
      aria-label={PLACEHOLDER}
      placeholder={PLACEHOLDER}
      disabled={disabled}
      value={chosen ? labelOf(chosen.n) : ''}
      selectedOptions={chosen ? [value] : []}
      onOptionSelect={(_, { optionValue = '' }) => onPick(optionValue)}
    >
      {eligible.map((entry) => (
        <Option key={entryKey(entry)} value={entryKey(entry)} text={labelOf(entry.n)}>
          {labelOf(entry.n)}
        </Option>
      ))}
    </Dropdown>
  );
}
