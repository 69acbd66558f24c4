/*
 * Offers a button that switches a list between its first rows and all of them; the caller holds
 * that state and cuts the list itself.
 */
import { Button } from '@fluentui/react-components';
import { COMPARISON_LIST_LIMIT } from './comparisonTexts';

interface ShowAllToggleProps {
  total: number;
  all: boolean;
  onToggle(): void;
  /** "observations" */
  what: string;
}

/** Below the first rows of a long list. */
export function ShowAllToggle({ total, all, onToggle, what }: ShowAllToggleProps) {
  // A list of exactly the limit has nothing more to show, so it gets no button.
  if (total <= COMPARISON_LIST_LIMIT) return null;
  return (
    <Button size="small" appearance="subtle" style={{ alignSelf: 'flex-start' }} onClick={onToggle}>
      {all ? `Show the first ${COMPARISON_LIST_LIMIT}` : `Show all ${total} ${what}`}
    </Button>
  );
}
