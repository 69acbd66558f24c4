/*
 * Draws a collapsible block for one combination of parent states, with chips in the head that name
 * the states. The expression's text is only for the closed head; the editor itself comes in as
 * children, so the block does not know how an expression is changed. The chips are a component of
 * their own, which lets a row without a block show the same combination.
 */
import { makeStyles } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import type { ParentCombination } from '../../../common/document/parentCombinations';
import { unwrapArithmetic } from '../../../common/expressions/expressionCall';

/**
 * The chips take the free width and wrap, while the expression keeps its size up to 55% of the
 * head and is then cut with an ellipsis. The zero minimum widths let the chips shrink below their
 * content.
 */
const useStyles = makeStyles({
  block: { border: '1px solid var(--colorNeutralStroke2)', borderRadius: '6px', minWidth: 0 },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    width: '100%',
    minHeight: '28px',
    padding: '3px 8px 3px 4px',
    border: 'none',
    borderRadius: '6px',
    background: 'transparent',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  chevron: { flexShrink: 0, fontSize: '16px', color: 'var(--colorNeutralForeground2)' },
  /** Grows faster than the choice of a state beside it. */
  chips: { display: 'flex', flexWrap: 'wrap', flex: '3 1 0', gap: '4px', minWidth: 0 },
  chip: {
    padding: '0 6px',
    borderRadius: '3px',
    background: 'var(--colorNeutralBackground4)',
    lineHeight: '18px',
    overflowWrap: 'anywhere',
  },
  expression: {
    flexShrink: 0,
    maxWidth: '55%',
    marginLeft: 'auto',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    fontFamily: 'var(--fontFamilyMonospace)',
    color: 'var(--colorNeutralForeground2)',
  },
  body: { padding: '4px 8px 8px' },
});

/** The states that a partition stands for. */
export function CombinationChips({ cells }: Pick<ParentCombination, 'cells'>) {
  // A parent without a name is shown by its id, so a chip reads, for example, "n1 = High".
  const styles = useStyles();
  return (
    <span className={styles.chips}>
      {cells.map(({ id, name, state }) => (
        <span key={id} className={styles.chip}>
          {name || id} = {state}
        </span>
      ))}
    </span>
  );
}

interface PartitionBlockProps {
  combination: ParentCombination;
  /** Shown while the block is closed. */
  expression: string;
  /** The expression's editor. */
  children: ReactNode;
}

/** One partition's expression; only the first is open to start with. */
export function PartitionBlock({ combination, expression, children }: PartitionBlockProps) {
  const styles = useStyles();
  // The index counts only when the block is mounted. After that the user's clicks decide, and a
  // block reused for another combination keeps its open or closed state.
  const [open, setOpen] = useState(combination.index === 0);
  const Chevron = open ? ChevronDownRegular : ChevronRightRegular;
  // A closed block does not render its children, so their local state is lost on closing and many
  // blocks cost little until opened. An expression that is blank once unwrapped shows as a dash.
  return (
    <div className={styles.block}>
      <button type="button" className={styles.head} aria-expanded={open} onClick={() => setOpen(!open)}>
        <Chevron className={styles.chevron} aria-hidden />
        <CombinationChips cells={combination.cells} />
        {!open && <span className={styles.expression}>{unwrapArithmetic(expression) || '—'}</span>}
      </button>
      {open && <div className={styles.body}>{children}</div>}
    </div>
  );
}
