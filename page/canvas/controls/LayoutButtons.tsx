import { ArrowResetRegular, SaveRegular } from '@fluentui/react-icons';
import { IconButton } from '../../kit/controls/IconButton';
import { unlessCalculating } from './unlessCalculating';

interface LayoutButtonsProps {
  /** What is arranged: "node" or "card". */
  what: string;
  hasLayout: boolean;
  onSave(): void;
  onRestore(): void;
}

/** Keeps an arrangement of the canvas with its zoom, and brings it back. */
export function LayoutButtons({ what, hasLayout, onSave, onRestore }: LayoutButtonsProps) {
  return (
    <>
      <IconButton
        tip={`Save layout — remember the current ${what} arrangement and zoom`}
        name="Save layout"
        icon={<SaveRegular />}
        onClick={unlessCalculating(onSave)}
      />
      <IconButton
        tip={hasLayout ? 'Restore saved layout' : 'No saved layout yet — use Save layout first'}
        name="Restore layout"
        icon={<ArrowResetRegular />}
        disabledFocusable={!hasLayout}
        onClick={unlessCalculating(onRestore)}
      />
    </>
  );
}
