/*
 * A multiselect dropdown for networks, with a swatch before it that sums up the choice. The parent
 * holds the chosen ids; an empty list means all networks, and the closed field then says so. One
 * chosen network shows its own colour and name, while none or several show a dashed box. Names and
 * colours are looked up in the model from the store, also when `options` narrows the list.
 */
import { Dropdown, makeStyles, Option } from '@fluentui/react-components';
import type { CSSProperties } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { ColorSwatch } from '../../widgets/pickers/ColorSwatch';
import { networkColor, useNetworkPickerStyles } from '../../widgets/pickers/NetworkPicker';
import { NodeNameWithId } from '../../widgets/pickers/NodeNameWithId';

const useStyles = makeStyles({
  /** In place of a colour. */
  several: {
    width: '9px',
    height: '9px',
    boxSizing: 'border-box',
    flexShrink: 0,
    border: '1px dashed currentColor',
    borderRadius: '2px',
    opacity: 0.5,
  },
});

interface NetworksMultiPickerProps {
  /** None stands for all networks. */
  values: readonly string[];
  /**
   * Gets the whole new selection, not the one id that changed. Unticking the last network gives an
   * empty list, which means all networks again.
   */
  onChange(networkIds: string[]): void;
  /** Every network when absent. */
  options?: readonly Network[];
  ariaLabel?: string;
  disabled?: boolean;
  triggerStyle?: CSSProperties;
  tip?: string;
}

/** Chooses any number of networks. */
export function NetworksMultiPicker(props: NetworksMultiPickerProps) {
  const { values, onChange, options, ariaLabel = 'Networks', disabled, triggerStyle, tip } = props;
  const styles = useStyles();
  const shared = useNetworkPickerStyles();
  const model = useModelStore((state) => state.model);
  // Splits off the first id so that a single choice can be told from none and from several.
  const [only, ...others] = values;
  // The test for `undefined` rules out the empty list, where `others` is empty too.
  const isOne = only !== undefined && !others.length;
  // A network that is not found, or has an empty name, is shown by its id. Two ids give "2
  // networks"; the "0 networks" of an empty list is never seen, as the dropdown then says "All
  // networks".
  const shown = isOne ? networkById(model, only)?.name || only : `${values.length} networks`;
  return (
    <AppTooltip content={tip} relationship="description">
      <span className={shared.picker}>
        {isOne ? <ColorSwatch color={networkColor(model, only)} /> : <span className={styles.several} />}
        <Dropdown
          multiselect
          size="small"
          className={shared.dropdown}
          style={triggerStyle}
          listbox={{ className: `zorvik-network-list ${shared.list}` }}
          aria-label={ariaLabel}
          disabled={disabled}
          value={values.length ? shown : 'All networks'}
          selectedOptions={[...values]}
          onOptionSelect={(_, { selectedOptions }) => onChange(selectedOptions)}
        >
          {(options ?? model.networks).map(({ id, name }) => (
            <Option key={id} value={id} text={name || id}>
              <NodeNameWithId name={name || id} id={id} layout="block" dotColor={networkColor(model, id)} />
            </Option>
          ))}
        </Dropdown>
      </span>
    </AppTooltip>
  );
}
