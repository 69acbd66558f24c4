import { Button } from '@fluentui/react-components';
import { FlowRegular } from '@fluentui/react-icons';
import { AppTooltip } from '../../kit/controls/Tooltips';

interface OpenNetworkButtonProps {
  label: string;
  /** What the network shows, and how it is changed. */
  tip: string;
  disabled?: boolean;
  onOpen(): void;
}

/** Leads to the network that was generated for the question. */
export function OpenNetworkButton({ label, tip, disabled, onOpen }: OpenNetworkButtonProps) {
  return (
    <div>
      <AppTooltip content={tip} relationship="description">
        <Button size="small" icon={<FlowRegular />} disabled={disabled} onClick={onOpen}>
          {label}
        </Button>
      </AppTooltip>
    </div>
  );
}
