/*
 * A search box over a list that the caller supplies: typing narrows the options, and choosing one
 * hands its id back and empties the box. It holds nothing but the typed text, so what a pick does
 * and which candidates remain afterwards is up to the caller.
 */
import { Combobox, Option } from '@fluentui/react-components';
import { useState } from 'react';
import { NodeStackLabel } from '../kit/blocks/NodeStackLabel';
import { isTabbedAway } from '../kit/controls/isTabbedAway';

/**
 * Limits the options drawn, not the search: with 200 matches the first 60 show, and more typing
 * reaches the others.
 */
const MOST_OPTIONS = 60;

interface Candidate {
  id: string;
  name: string;
}

interface SearchPickerProps {
  placeholder: string;
  candidates: readonly Candidate[];
  onPick(id: string): void;
}

/** Finds a node or network by its name or id; nothing when there is none to find. */
export function SearchPicker({ placeholder, candidates, onPick }: SearchPickerProps) {
  const [text, setText] = useState('');
  if (!candidates.length) return null;
  const sought = text.trim().toLowerCase();
  // Name and id are joined, so either can match. An empty search is contained in every string and
  // so finds all.
  const found = candidates.filter(({ name, id }) => `${name} ${id}`.toLowerCase().includes(sought));
  return (
    <Combobox
      freeform
      clearable
      size="small"
      style={{ minWidth: 0 }}
      input={{ style: { width: '100%', minWidth: 0 } }}
      aria-label={placeholder}
      placeholder={placeholder}
      value={text}
      selectedOptions={[]}
      onChange={(event) => setText(event.target.value)}
      onOptionSelect={(event, { optionValue }) => {
        // This must come before the text is cleared, since leaving the box by Tab is not to count
        // as a pick.
        if (isTabbedAway(event, sought)) return;
        setText('');
        if (optionValue) onPick(optionValue);
      }}
    >
      {found.slice(0, MOST_OPTIONS).map(({ id, name }) => (
        <Option key={id} value={id} text={name || id}>
          <NodeStackLabel name={name || id} id={id} stack />
        </Option>
      ))}
    </Combobox>
  );
}
