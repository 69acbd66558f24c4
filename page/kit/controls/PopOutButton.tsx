import { OpenRegular } from '@fluentui/react-icons';
import { IconButton } from './IconButton';

interface PopOutButtonProps {
  /** The card shows in a window of its own. */
  floating: boolean;
  onToggle(): void;
}

/** Takes a card out of the inspector, and back. */
export function PopOutButton({ floating, onToggle }: PopOutButtonProps) {
  return (
    <IconButton
      tip={floating ? 'Dock back into the inspector' : 'Pop out into a floating window'}
      icon={<OpenRegular fontSize={14} />}
      pressed={floating}
      onClick={onToggle}
    />
  );
}
