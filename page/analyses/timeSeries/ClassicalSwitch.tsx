import { makeStyles, Switch } from '@fluentui/react-components';
import { AppTooltip } from '../../kit/controls/Tooltips';

const useStyles = makeStyles({
  // It is higher than the other controls of the line.
  small: { marginTop: '-6px', marginBottom: '-6px', '& label': { fontSize: '12px', lineHeight: '16px' } },
});

interface ClassicalSwitchProps {
  checked: boolean;
  onChange(checked: boolean): void;
  tip: string;
}

/** Draws the classical fit over the bands. */
export function ClassicalSwitch({ checked, onChange, tip }: ClassicalSwitchProps) {
  return (
    <AppTooltip content={tip} relationship="description">
      <Switch
        className={useStyles().small}
        label="Classical fit"
        checked={checked}
        onChange={(_, data) => onChange(data.checked)}
      />
    </AppTooltip>
  );
}
