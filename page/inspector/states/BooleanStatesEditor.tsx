/*
 * Edits the two labels of a Boolean node, either by picking a preset pair or by typing. A preset
 * is stored as soon as it is chosen. Typed labels stay local until the focus leaves the pair or
 * Enter is pressed, and are stored only if they pass the checks. Whether the fields are open for
 * typing follows from the stored labels and from the user's choice of the custom option.
 */
import { Dropdown, Input, Option } from '@fluentui/react-components';
import { useRef, useState } from 'react';
import {
  BOOLEAN_STATE_NAMES,
  reservedBooleanStatesProblem,
  trueStateIndex,
} from '../../../common/document/booleanStates';
import type { Node } from '../../../common/document/documentTypes';
import { useTypedText } from '../../kit/controls/useTypedText';
import { STATE_PRESETS } from '../../model/document/nodeTypes';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { StatesBlock, stateNamesProblem, useStateStyles } from './StatesBlock';

const CUSTOM_LABELS_OPTION = 'Custom…';

const PRESETS: Readonly<Record<string, readonly string[]>> = STATE_PRESETS.Boolean;

/** Two labels: a preset pair, or two words of the user's own. */
export function BooleanStatesEditor({ node, embedded }: { node: Node; embedded?: boolean }) {
  const styles = useStateStyles();
  const networkId = useCurrentNetworkId();
  // A node with no states, or with only one, is filled up with the default label of the same
  // position, so there are as many labels as default names.
  const stored = BOOLEAN_STATE_NAMES.map((label, i) => node.configuration.states?.[i] ?? label);
  const [labels, setLabels] = useTypedText(stored);
  // Needed because choosing the custom option changes no label: the stored pair still equals a
  // preset then, and the fields would stay locked without this flag.
  const [custom, setCustom] = useState(false);
  const row = useRef<HTMLDivElement>(null);
  const [warning, setWarning] = useTypedText('', stored);
  // Labels are compared position by position, so a preset's words in reverse order don't match
  // that preset.
  const preset = Object.keys(PRESETS).find((name) => PRESETS[name].every((label, i) => label === stored[i]));
  const isCustom = custom || !preset;
  const write = (states: string[]) => useModelStore.getState().setNodeStates(node.id, states, networkId);

  // The custom option has no entry among the presets, so it returns before any write and leaves
  // the current labels as the starting point for typing.
  const choose = (option: string) => {
    setWarning('');
    setCustom(option === CUSTOM_LABELS_OPTION);
    if (!PRESETS[option]) return;
    setLabels([...PRESETS[option]]);
    // Field texts and store each get a copy of their own, which keeps the shared preset arrays out
    // of reach of later changes.
    write([...PRESETS[option]]);
  };
  // Going back to the stored labels withdraws an earlier warning without a write. Otherwise the
  // general check of names comes first, and the one for reserved words is asked only if that finds
  // nothing.
  const commit = () => {
    if (labels.every((label, i) => label === stored[i])) return setWarning('');
    const problem =
      stateNamesProblem(labels, node.configuration.type) ||
      (reservedBooleanStatesProblem(labels, stored) ?? '');
    // Refused labels stay in the fields beside the warning, so that they can be corrected; the
    // node keeps its old ones meanwhile.
    setWarning(problem);
    if (!problem) write(labels);
  };
  return (
    <StatesBlock title={embedded ? undefined : 'States'}>
      <Dropdown
        size="small"
        aria-label="Labels"
        style={{ minWidth: 0 }}
        value={isCustom ? CUSTOM_LABELS_OPTION : preset}
        selectedOptions={[isCustom ? CUSTOM_LABELS_OPTION : preset]}
        onOptionSelect={(_, { optionValue }) => optionValue && choose(optionValue)}
      >
        {[...Object.keys(PRESETS), CUSTOM_LABELS_OPTION].map((option) => (
          <Option key={option}>{option}</Option>
        ))}
      </Dropdown>
      <div ref={row} className={styles.row}>
        {labels.map((label, i) => (
          <Input
            key={i}
            size="small"
            className={styles.field}
            aria-label={`State ${i + 1}`}
            disabled={!isCustom}
            readOnly={!isCustom}
            value={label}
            onChange={(_, { value }) => setLabels(labels.with(i, value))}
            // Two new labels are judged together, so not on the way from one to the other.
            onBlur={({ relatedTarget }) => row.current?.contains(relatedTarget) || commit()}
            onKeyDown={(event) => event.key === 'Enter' && commit()}
          />
        ))}
      </div>
      {warning && (
        <div role="alert" className={styles.warning}>
          {warning}
        </div>
      )}
      {isCustom ? (
        <div className={styles.note}>
          <b>{labels[trueStateIndex(labels)]}</b> counts as true
          {trueStateIndex(labels) === 1 && ', being the second'}.
        </div>
      ) : (
        <div className={styles.note}>
          Fixed labels and order. Choose <b>Custom…</b> to name the states yourself.
        </div>
      )}
    </StatesBlock>
  );
}
