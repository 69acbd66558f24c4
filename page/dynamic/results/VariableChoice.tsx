/*
 * A button that opens a list of checkboxes. The component keeps no choice of its own: ticks are
 * read from chosen, each click hands a complete new list to onChange, and the caller must pass
 * that back for the tick to change. Once the limit is reached, unticked boxes are disabled while
 * ticked ones can still be cleared.
 */
import {
  Button,
  Checkbox,
  makeStyles,
  Popover,
  PopoverSurface,
  PopoverTrigger,
} from '@fluentui/react-components';
import { ChevronDownRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';

const useStyles = makeStyles({
  surface: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    width: '300px',
    maxHeight: '50vh',
    overflow: 'auto',
    padding: '10px',
    fontSize: '12px',
    lineHeight: '16px',
  },
  item: { minHeight: '26px', fontSize: '12px' },
  actions: { display: 'flex', gap: '6px' },
});

interface VariableChoiceProps {
  /** On the button that opens the list. */
  label: string;
  /**
   * Ids must be unique, as they serve both as keys and as the identity of a tick.
   */
  variables: readonly { id: string; name: string }[];
  chosen: readonly string[];
  /**
   * Receives the whole new choice, not the one id that changed.
   */
  onChange(chosen: string[]): void;
  /** No more than these can be chosen. */
  most?: number;
  note?: ReactNode;
  actions?: ReactNode;
}

/** A list in which variables are ticked; the choice keeps the order of the list. */
export function VariableChoice({
  label,
  variables,
  chosen,
  onChange,
  most = Infinity,
  note,
  actions,
}: VariableChoiceProps) {
  const styles = useStyles();
  const toggle = (id: string) => {
    const isChosen = chosen.includes(id);
    const ids = variables.map((each) => each.id);
    // Rebuilding from the full list is what keeps its order: with a, b, c listed and c chosen,
    // ticking a gives a, c. Chosen ids that are no longer listed drop out here.
    onChange(ids.filter((each) => (each === id ? !isChosen : chosen.includes(each))));
  };
  return (
    <Popover positioning="below-start" trapFocus>
      <PopoverTrigger disableButtonEnhancement>
        <Button size="small" icon={<ChevronDownRegular />} iconPosition="after">
          {label}
        </Button>
      </PopoverTrigger>
      <PopoverSurface className={styles.surface} aria-label={label}>
        {note}
        {actions && <div className={styles.actions}>{actions}</div>}
        {variables.map(({ id, name }) => (
          <Checkbox
            key={id}
            className={styles.item}
            label={name}
            checked={chosen.includes(id)}
            disabled={!chosen.includes(id) && chosen.length >= most}
            onChange={() => toggle(id)}
          />
        ))}
      </PopoverSurface>
    </Popover>
  );
}
