/*
 * Edits states that are single labels: names, names in a ranked order, or the values of a
 * DiscreteReal node. Typing changes local text, and the problem shown is worked out from that text
 * on each render. Leaving a field, moving, adding, removing or choosing a preset passes a complete
 * list to commit, which writes it to the model store only if stateNamesProblem finds nothing wrong
 * and it differs from what is stored.
 */
import { Button, Dropdown, Input, Option } from '@fluentui/react-components';
import { AddRegular, ArrowDownRegular, ArrowUpRegular, DismissRegular } from '@fluentui/react-icons';
import { useRef } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { typeInNewField } from '../../kit/controls/typeInNewField';
import { useTypedText } from '../../kit/controls/useTypedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { STATE_PRESETS } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { confirmStateRemoval } from './confirmStateRemoval';
import { StatesBlock, stateNamesProblem, useStateStyles } from './StatesBlock';

/**
 * Widened to string keys, because the dropdown hands back its option as a plain string.
 */
const PRESETS: Readonly<Record<string, readonly string[]>> = STATE_PRESETS.Ranked;

/** States by name, in an order that counts for ranked ones; or the values of a node of numbers. */
export function StateListEditor({ node, embedded }: { node: Node; embedded?: boolean }) {
  const styles = useStateStyles();
  const networkId = useCurrentNetworkId();
  const stored = node.configuration.states ?? [];
  const [states, setStates] = useTypedText(stored);
  const ranked = node.configuration.type === 'Ranked';
  const numbers = node.configuration.type === 'DiscreteReal';
  const word = numbers ? 'value' : 'state';
  // Follows every keystroke, so the message can appear and go while a field is still being typed
  // in, before anything is committed.
  const problem = stateNamesProblem(states, node.configuration.type);
  const rows = useRef<HTMLDivElement>(null);
  // A row holds exactly one input and the preset dropdown lies outside this element, so the
  // position among the inputs is the position of the state.
  const fieldOf = (position: number) => rows.current?.querySelectorAll('input')[position];

  /** Another list that could not be stored yet stays one while its fields are put right. */
  const isOtherList = useRef(false);
  // Callers pass the whole next list; only a blurred field passes typedOver as true.
  const commit = (typed: string[], typedOver = false) => {
    isOtherList.current ||= !typedOver;
    // Normalised before the check and the comparison, so that "5%" typed over a stored "0.05" ends
    // as the same list and stores nothing.
    const list = numbers ? typed.map(plainNumber) : typed;
    // Shown even if the check below refuses it, so that the typed text is not lost.
    setStates(list);
    if (stateNamesProblem(list, node.configuration.type)) return;
    // An earlier refused addition or removal still counts here: a new list whose duplicate name is
    // then corrected in its field is stored with typedOver false.
    const isTypedOver = !isOtherList.current;
    isOtherList.current = false;
    if (!sameList(list, stored))
      useModelStore.getState().setNodeStates(node.id, list, networkId, { typedOver: isTypedOver });
  };
  // The question comes first; declined, it leaves the list as it is.
  const remove = async (position: number) => {
    if (await confirmStateRemoval(node, networkId, word)) commit(states.toSpliced(position, 1));
  };
  // Both labels are read from the unchanged states, so neither overwrites the other: swapping 0
  // and 1 in "Low", "Medium", "High" gives "Medium", "Low", "High".
  const swap = (position: number, other: number) =>
    commit(states.with(position, states[other]).with(other, states[position]));

  const add = () => {
    // Runs before commit, while the new row is not yet in the element.
    typeInNewField(rows.current);
    commit([...states, nextLabel(states, numbers)]);
  };

  return (
    <StatesBlock title={embedded ? undefined : numbers ? 'Values' : 'States'}>
      <div ref={rows} className={styles.rows}>
        {states.map((label, i) => (
          <div key={i} className={styles.row}>
            <Input
              size="small"
              className={styles.field}
              inputMode={numbers ? 'decimal' : undefined}
              aria-label={`${numbers ? 'Value' : 'State'} ${i + 1}`}
              value={label}
              onChange={(_, { value }) => setStates(states.with(i, value))}
              onBlur={() => commit(states, true)}
              onKeyDown={({ key, currentTarget }) => {
                if (key !== 'Enter') return;
                // Leaving the field runs onBlur, which commits the list; Enter needs no commit of
                // its own.
                currentTarget.blur();
                const next = fieldOf(i + 1);
                // The next state's text is selected whole, so that typing replaces it. In the last
                // row there is no next field and the steps below apply.
                if (next) return next.select();
                // Who types on is not to write over the last one.
                currentTarget.focus();
                // Puts the caret behind the text with nothing selected.
                currentTarget.setSelectionRange(label.length, label.length);
              }}
            />
            {ranked && (
              <>
                <IconButton
                  tip="Move up"
                  icon={<ArrowUpRegular />}
                  disabled={i === 0}
                  onClick={() => swap(i, i - 1)}
                />
                <IconButton
                  tip="Move down"
                  icon={<ArrowDownRegular />}
                  disabled={i === states.length - 1}
                  onClick={() => swap(i, i + 1)}
                />
              </>
            )}
            <IconButton
              tip={`Remove ${word}`}
              icon={<DismissRegular />}
              disabled={states.length <= 1}
              onClick={() => remove(i)}
            />
          </div>
        ))}
      </div>
      {problem && (
        <div role="alert" className={styles.problem}>
          {problem}
        </div>
      )}
      <div className={styles.line}>
        <Button size="small" icon={<AddRegular />} onClick={add}>
          Add {word}
        </Button>
        {ranked && (
          <Dropdown
            size="small"
            aria-label="Preset"
            placeholder="Preset…"
            style={{ minWidth: 0, width: 150 }}
            value=""
            selectedOptions={[]}
            onOptionSelect={(_, { optionValue }) => optionValue && commit([...PRESETS[optionValue]])}
          >
            {Object.keys(PRESETS).map((name) => (
              <Option key={name}>{name}</Option>
            ))}
          </Dropdown>
        )}
      </div>
    </StatesBlock>
  );
}

/** "5%" as "0.05", and any other text as it is. */
function plainNumber(text: string): string {
  // Text that Number can read stays exactly as typed, so "0.50" keeps its zero. An empty text
  // counts as readable too, since Number gives 0 for it, and so remains empty for
  // stateNamesProblem to report. What neither Number nor typedNumber understands is also returned
  // unchanged.
  return Number.isNaN(Number(text)) ? String(typedNumber(text) ?? text) : text;
}

/**
 * Position counts, so moving a state is a change even though the labels are the same.
 */
function sameList<T>(one: readonly T[], other: readonly T[]): boolean {
  return one.length === other.length && one.every((item, i) => item === other[i]);
}

/** The first number from the list's length on that no state has yet. */
function nextLabel(states: readonly string[], numbers: boolean): string {
  // Compared without surrounding spaces, so " State 3 " also takes "State 3".
  const taken = new Set(states.map((label) => label.trim()));
  const label = (n: number) => (numbers ? String(n) : `State ${n + 1}`);
  // With "State 1" and "State 3" the search starts at 2, whose label "State 3" is taken, and so
  // gives "State 4". For values "0" and "2" it passes over "2" and gives "3". The loop ends
  // because the set is finite.
  let number = states.length;
  while (taken.has(label(number))) number++;
  return label(number);
}
