/*
 * Offers networks in a dropdown, each with its colour, and hands the id of the picked one to
 * `onChange`. The picker holds no choice itself: the caller must pass the new id back as `value`
 * before the display changes. Its colours come from `networkColor`, which reads a table kept for
 * each model object.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import type { CSSProperties } from 'react';
import type { Model, Network } from '../../../common/document/documentTypes';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { networkById } from '../../model/document/modelLookUps';
import { networksByColor, userNetworks } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { ColorSwatch } from './ColorSwatch';
import { NodeNameWithId } from './NodeNameWithId';

export const useNetworkPickerStyles = makeStyles({
  picker: { display: 'inline-flex', alignItems: 'center', gap: '6px', minWidth: 0 },
  dropdown: { minWidth: '200px', maxWidth: '360px' },
  // Else a long name makes the row of choices higher.
  chosen: { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  list: {
    minWidth: 'min(360px, 92vw)',
    maxWidth: 'min(480px, 92vw)',
    // The greatest height is the kit's own, which keeps the list in the window.
    height: 'calc-size(auto, min(size, 420px))',
  },
});

interface NetworkPickerProps {
  /**
   * It need not be among `options`: its name and colour are looked up in the whole model.
   */
  value: string;
  onChange(networkId: string): void;
  /** The user's own networks when absent. */
  options?: readonly Network[];
  ariaLabel?: string;
  disabled?: boolean;
  triggerStyle?: CSSProperties;
}

/** Chooses one network. */
export function NetworkPicker(props: NetworkPickerProps) {
  const { value, onChange, options, ariaLabel = 'Network', disabled, triggerStyle } = props;
  const styles = useNetworkPickerStyles();
  const model = useModelStore((state) => state.model);
  // A network that isn't found, or has an empty name, is shown by its id.
  const name = networkById(model, value)?.name || value;
  return (
    <span className={styles.picker}>
      <ColorSwatch color={networkColor(model, value)} />
      <Dropdown
        size="small"
        className={styles.dropdown}
        style={triggerStyle}
        listbox={{ className: `zorvik-network-list ${styles.list}` }}
        aria-label={ariaLabel}
        disabled={disabled}
        value={name}
        button={{ children: <span className={styles.chosen}>{name}</span> }}
        selectedOptions={[value]}
        onOptionSelect={(_, { optionValue }) => optionValue && onChange(optionValue)}
      >
        {(options ?? userNetworks(model)).map(({ id, name }) => (
          <Option key={id} value={id} text={name || id} checkIcon={null}>
            <NodeNameWithId name={name || id} id={id} layout="block" dotColor={networkColor(model, id)} />
          </Option>
        ))}
      </Dropdown>
    </span>
  );
}

/**
 * Relies on a changed model being a new object; one changed in place would keep its old colours.
 * The weak keys let a table go together with its model.
 */
const known = new WeakMap<Model, Map<string, string>>();

export function networkColor(model: Model, networkId: string): string {
  // Lists ask for each of their networks, and some views with every change of the store.
  let colors = known.get(model);
  if (!colors) {
    // The place in this order picks the colour, so the third network gets `paletteColor(2)`.
    colors = new Map(networksByColor(model).map(({ id }, place) => [id, paletteColor(place)]));
    known.set(model, colors);
  }
  // An id outside the table shares the colour of the first place.
  return colors.get(networkId) ?? paletteColor(0);
}
