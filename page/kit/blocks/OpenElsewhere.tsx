import { useSectionStyles } from './useSectionStyles';

/** Stands in for a card that shows in a window of its own. */
export function OpenElsewhere() {
  return (
    <div className={useSectionStyles().elsewhere}>
      Open in a floating window — pop it back with the button above.
    </div>
  );
}
