import { Input, type InputProps } from '@fluentui/react-components';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { firstControl } from '../blocks/useFocusReturn';
import { isEnteredAgain } from './leaveField';

interface InlineNameFieldProps {
  name: string;
  ariaLabel: string;
  appearance?: InputProps['appearance'];
  /** The new name, never blank. */
  onCommit(name: string): void;
  onClose(): void;
}

/** Takes the place of a name in a list: Enter and leaving the field keep what was typed, Escape does not. */
export function InlineNameField({ name, ariaLabel, appearance, onCommit, onClose }: InlineNameFieldProps) {
  /** Nothing before the first letter: the name may still change. */
  const [typed, setTyped] = useState<string>();
  const store = () => typed?.trim() && onCommit(typed.trim());
  const isDone = useRef(false);
  const finish = (isKept: boolean) => {
    // The field that closes also loses the focus.
    if (isDone.current) return;
    isDone.current = true;
    if (isKept) store();
    onClose();
  };
  return (
    <Input
      size="small"
      appearance={appearance}
      aria-label={ariaLabel}
      autoFocus
      value={typed ?? name}
      style={{ width: '100%', minWidth: 0 }}
      onFocus={(event) => event.target.select()}
      onChange={(_, data) => setTyped(data.value)}
      onBlur={() => {
        if (isEnteredAgain()) store();
        else finish(true);
      }}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        // Commands act here too.
        if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        event.preventDefault();
        const place = event.currentTarget.closest('.fui-Input')!.parentElement!;
        // Before the next key comes.
        flushSync(() => finish(event.key === 'Enter'));
        focusName(place);
      }}
    />
  );
}

/** The keyboard stays in the list, at what took the field's place. */
function focusName(place: Element) {
  if (document.activeElement !== document.body) return;
  (place.closest<HTMLElement>('[role="treeitem"]') ?? firstControl(place))?.focus();
}
