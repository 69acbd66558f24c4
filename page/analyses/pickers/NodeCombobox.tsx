/*
 * A text field that filters the nodes as the user types and reports the picked one by its key. The
 * chosen key belongs to the parent; the only state here is the text being typed, which covers the
 * chosen label for as long as it is defined. Leaving the field or picking an option drops that
 * text, and the field falls back to the label of `value`.
 */
import { Combobox, Option } from '@fluentui/react-components';
import { useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { isTabbedAway } from '../../kit/controls/isTabbedAway';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import type { ScopeEntry } from '../particles/particleScope';
import { NetworkSuffix } from './NodeChecklist';
import { labelOf, networkLabelOf, nodeTip } from './nodeTip';

/**
 * Limits the options that are drawn, not the search: the cut comes after the filter, so a node
 * beyond it turns up once the typed text is narrow enough.
 */
const MOST_OPTIONS = 300;

interface NodeComboboxProps {
  eligible: readonly ScopeEntry[];
  /** The chosen key, "" for none. */
  value: string;
  /** Gets "" when the choice is cleared. */
  onSelect(key: string): void;
  entryKey(entry: ScopeEntry): string;
  netById: ReadonlyMap<string, Network>;
  /** The list tells each node's network. */
  wholeModel: boolean;
  placeholder?: string;
  disabled?: boolean;
  minWidth?: number;
  ariaLabel?: string;
}

/** Chooses one node of many by typing a part of its name. */
export function NodeCombobox({
  eligible,
  value,
  onSelect,
  entryKey,
  netById,
  wholeModel,
  placeholder = 'pick a node',
  disabled,
  minWidth = 220,
  ariaLabel = placeholder,
}: NodeComboboxProps) {
  /** Nothing while the user does not type. */
  const [typed, setTyped] = useState<string>();
  // Undefined for "" and for a key that is no longer eligible; the field is then empty and no
  // option is marked.
  const chosen = eligible.find((entry) => entryKey(entry) === value);
  // Without typed text this is "", which every entry contains, so the list opens in full and not
  // filtered by the chosen label.
  const sought = typed?.trim().toLowerCase() ?? '';
  // Label and id are joined, so either one finds the node: label "Rain" with id "n7" matches
  // "rain" as well as "N7".
  const found = eligible.filter(({ n }) => `${labelOf(n)} ${n.id}`.toLowerCase().includes(sought));
  return (
    <Combobox
      freeform
      clearable
      size="small"
      style={{ minWidth }}
      aria-label={ariaLabel}
      placeholder={placeholder}
      disabled={disabled}
      value={typed ?? (chosen ? labelOf(chosen.n) : '')}
      selectedOptions={chosen ? [value] : []}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={() => setTyped(undefined)}
      onOptionSelect={(event, { optionValue = '' }) => {
        // While the user types something else the kit chooses none.
        if (event.type === 'change' || isTabbedAway(event, sought)) return;
        // Must be cleared on a pick, or the typed fragment would go on hiding the label of the new
        // choice.
        setTyped(undefined);
        onSelect(optionValue);
      }}
    >
      {found.slice(0, MOST_OPTIONS).map((entry) => {
        const key = entryKey(entry);
        const network = networkLabelOf(entry, netById);
        return (
          <Option key={key} value={key} text={labelOf(entry.n)}>
            <TipOnDemand content={<MultilineText text={nodeTip(entry.n, network)} />}>
              <span>
                {labelOf(entry.n)}
                {wholeModel && <NetworkSuffix name={network} />}
              </span>
            </TipOnDemand>
          </Option>
        );
      })}
      {!found.length && (
        <Option value="" text="No match" disabled>
          No match
        </Option>
      )}
    </Combobox>
  );
}
