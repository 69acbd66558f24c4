/*
 * Shows what is forced in the other world as chips and lets the user add or remove settings of the
 * page itself. The component holds no list of its own: a removal or an addition builds a complete
 * new list from the current one and hands it to the parent, which passes it back in. Settings that
 * come from the case are displayed but cannot be removed here. The popover keeps its draft to
 * itself until a node and a usable value are chosen.
 */
import { Button, makeStyles, Popover, PopoverSurface, PopoverTrigger } from '@fluentui/react-components';
import { AddRegular, DismissRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import { MutedText } from '../../kit/text/MutedText';
import { typedNumber } from '../../kit/text/typedNumber';
import { Chooser } from '../blocks/Choosers';
import { CausalNodePicker } from './CausalControls';
import type { StoredIntervention } from './causalRequests';
import { type CausalScope, type CausalSetting, fullKeyOf } from './causalScope';
import { doText } from './causalTexts';
import { SettingField } from './SettingField';

const useStyles = makeStyles({
  chip: {
    display: 'inline-flex',
    alignItems: 'center',
    gap: '6px',
    minHeight: '24px',
    boxSizing: 'border-box',
    padding: '0 8px',
    border: '1px solid var(--colorPaletteMarigoldBorderActive)',
    borderRadius: '4px',
    background: 'var(--colorPaletteMarigoldBackground1)',
    color: 'var(--colorPaletteMarigoldForeground2)',
    fontWeight: 600,
  },
  ofCase: { fontWeight: 400 },
  remove: {
    minWidth: 0,
    width: '24px',
    height: '24px',
    margin: '-1px -8px -1px -4px',
    padding: 0,
    color: 'inherit',
  },
  form: { display: 'flex', alignItems: 'flex-end', gap: '10px', padding: '12px' },
});

interface InterventionEditorProps {
  scope: CausalScope;
  /** All that is forced: the page's own settings and those of the case. */
  forced: readonly CausalSetting[];
  /**
   * The part of the forced settings that may be edited. Nodes are identified by their full key.
   */
  own: readonly StoredIntervention[];
  disabled: boolean;
  /**
   * Receives the whole new list, never just the change.
   */
  onChange(own: StoredIntervention[]): void;
}

/** What is forced in the other world. */
export function InterventionEditor({ scope, forced, own, disabled, onChange }: InterventionEditorProps) {
  const styles = useStyles();
  return (
    <Chooser label="Intervene (do):">
      {!forced.length && <MutedText>none yet: pick a node and its value under Add do( ).</MutedText>}
      {forced.map((each) => {
        // Stored interventions name their node by this key, so it must be built before the
        // comparison below. It is the chip's React key as well, so a node may be forced only once.
        const key = fullKeyOf(each, scope);
        const isOwn = own.some(({ node }) => node === key);
        return (
          <span key={key} className={styles.chip}>
            {doText([{ ...each, node: key }], scope)}
            {isOwn ? (
              <Button
                appearance="transparent"
                className={styles.remove}
                icon={<DismissRegular fontSize={12} />}
                aria-label="remove intervention"
                disabled={disabled}
                onClick={() => onChange(own.filter(({ node }) => node !== key))}
              />
            ) : (
              <span className={styles.ofCase}>· from case</span>
            )}
          </span>
        );
      })}
      <AddIntervention
        scope={scope}
        disabled={disabled}
        onAdd={(added) => onChange([...own.filter(({ node }) => node !== added.node), added])}
      />
    </Chooser>
  );
}

interface AddInterventionProps {
  scope: CausalScope;
  disabled: boolean;
  /**
   * Gets a complete intervention only. The editor drops an earlier one for the same node and
   * appends the new one: with A = 1 and B = 2, adding A = 3 leaves B = 2, A = 3.
   */
  onAdd(intervention: StoredIntervention): void;
}

function AddIntervention({ scope, disabled, onAdd }: AddInterventionProps) {
  const styles = useStyles();
  const [open, setOpen] = useState(false);
  const [node, setNode] = useState<string>();
  // Holds either the name of a state or a number in typed form; which of them it is gets decided
  // on each render.
  const [value, setValue] = useState('');
  const chosen = node === undefined ? undefined : scope.node(node);
  // An exact state name wins over a number. For a node with states "0" and "1" the text "1" means
  // the state, not the value 1.
  const isState = !!chosen?.configuration.states?.includes(value);
  const isComplete = node !== undefined && (isState || typedNumber(value) !== undefined);
  const add = () => {
    // Enter in the field calls this too, past the disabled button, so the check is repeated here.
    if (!isComplete) return;
    // Either the state or the value is set, never both.
    onAdd(isState ? { node, state: value } : { node, value: typedNumber(value) });
    // Cleared only after adding. Closing the popover in another way keeps the draft for the next
    // opening.
    setNode(undefined);
    setValue('');
    setOpen(false);
  };
  return (
    <Popover
      positioning="below-start"
      trapFocus
      open={open}
      onOpenChange={(_, { open: next }) => setOpen(next)}
    >
      <PopoverTrigger disableButtonEnhancement>
        <Button size="small" appearance="subtle" icon={<AddRegular />} disabled={disabled}>
          Add do( )
        </Button>
      </PopoverTrigger>
      <PopoverSurface className={styles.form} aria-label="Add do( )">
        <CausalNodePicker
          label="Node"
          scope={scope}
          max={1}
          selected={node === undefined ? [] : [node]}
          onChange={([key]) => {
            setNode(key);
            // A state of the previous node may not exist on the new one, so the value starts again
            // from empty.
            setValue('');
          }}
        />
        <Chooser label="set to">
          <SettingField
            label="set to"
            node={chosen}
            placeholder="state…"
            value={value}
            onText={setValue}
            onEnter={add}
          />
        </Chooser>
        <Button size="small" appearance="primary" disabled={!isComplete} onClick={add}>
          Add
        </Button>
      </PopoverSurface>
    </Popover>
  );
}
