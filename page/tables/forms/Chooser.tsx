import { Dropdown, Option } from '@fluentui/react-components';
import { AppTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';

interface ChooserProps<Value extends string> {
  /** The control's name for a screen reader. */
  label: string;
  value: Value | undefined;
  /** The label is the value itself where none is given. */
  options: readonly (readonly [value: Value, label?: string])[];
  onChange(value: Value): void;
  /** Stands where nothing is chosen. */
  placeholder?: string;
  /** Stands for a value that is not among the options. */
  unknown?: string;
  /** Shown for the choice in place of its label. */
  text?: string;
  disabled?: boolean;
  /** Why some of the options can't be chosen now. */
  unavailable?: Partial<Record<Value, string>>;
  /** The least width in pixels; the control grows with its place. */
  width?: number;
}

/** Else a long text pushes the arrow out. */
const ROOM_FOR_ICON = { gridTemplateColumns: '[content] minmax(0, 1fr) [icon] auto [end]' };
const CUT = { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' } as const;

/** A dropdown's button whose text is cut where it is too long, and then has a tip. */
export function chooserButton(text = '') {
  return {
    style: ROOM_FOR_ICON,
    children: (
      <TruncationTooltip content={text}>
        <span style={CUT}>{text}</span>
      </TruncationTooltip>
    ),
  };
}

/** Chooses one of a few values, in a line of text and controls. */
export function Chooser<Value extends string>({
  label,
  value,
  options,
  onChange,
  placeholder,
  unknown = '',
  text,
  disabled,
  unavailable,
  width = 88,
}: ChooserProps<Value>) {
  const chosen = options.find(([option]) => option === value);
  const shown = text ?? (chosen ? labelOf(chosen) : unknown);
  return (
    <Dropdown
      size="small"
      aria-label={label}
      style={{ flex: `1 1 ${width}px`, minWidth: 0, maxWidth: 220 }}
      button={chooserButton(shown || placeholder)}
      placeholder={placeholder}
      disabled={disabled}
      value={shown}
      selectedOptions={chosen ? [chosen[0]] : []}
      onOptionSelect={(_, { optionValue }) => {
        const option = options.find(([each]) => each === optionValue);
        if (option) onChange(option[0]);
      }}
    >
      {options.map((option) => (
        <AppTooltip key={option[0]} content={unavailable?.[option[0]]} relationship="description">
          <Option value={option[0]} text={labelOf(option)} disabled={!!unavailable?.[option[0]]}>
            {labelOf(option)}
          </Option>
        </AppTooltip>
      ))}
    </Dropdown>
  );
}

const labelOf = ([value, label]: readonly [value: string, label?: string]) => label ?? value;
