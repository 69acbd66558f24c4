/*
 * Lets the expert pick one of three levels of confidence for an answer, shown by label but
 * reported by key.
 */
import { Dropdown, Option } from '@fluentui/react-components';
import type { ElicitationAnswer } from '../../../common/document/tableTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';

type Confidence = NonNullable<ElicitationAnswer['confidence']>;

/**
 * The order here is the order in the list, and the type demands a label for each level.
 */
const LABELS: Record<Confidence, string> = { low: 'Unsure', medium: 'Fairly sure', high: 'Sure' };

interface HowSurePickerProps {
  /**
   * Undefined is shown as Fairly sure, but onChange is not called for it, so the answer itself
   * stays without a confidence until one is picked.
   */
  value: Confidence | undefined;
  onChange(value: Confidence): void;
}

/** How much an answer weighs when the answers disagree. */
export function HowSurePicker({ value = 'medium', onChange }: HowSurePickerProps) {
  return (
    <AppTooltip
      relationship="description"
      content="How much weight this answer gets when answers disagree: as if the expert had seen about 10 cases (Unsure), 40 (Fairly sure) or 160 (Sure)."
    >
      <Dropdown
        size="small"
        aria-label="How sure"
        style={{ minWidth: '120px' }}
        value={LABELS[value]}
        selectedOptions={[value]}
        onOptionSelect={(_, { optionValue }) => onChange(optionValue as Confidence)}
      >
        {Object.entries(LABELS).map(([confidence, label]) => (
          <Option key={confidence} value={confidence}>
            {label}
          </Option>
        ))}
      </Dropdown>
    </AppTooltip>
  );
}
