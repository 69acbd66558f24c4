import { Button } from '@fluentui/react-components';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useModelStore } from '../../model/store/modelStore';
import type { PrecisionPreset } from './runToPrecisionForm';

/** Opens the dialog that brings a figure to a precision, with that figure chosen. */
export function SharpenButton({ tip, preset }: { tip: string; preset: PrecisionPreset }) {
  return (
    <AppTooltip relationship="description" content={tip}>
      <Button size="small" onClick={() => useModelStore.getState().setSharpenOpen(true, { ...preset })}>
        Sharpen…
      </Button>
    </AppTooltip>
  );
}
