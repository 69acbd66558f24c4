import { ArrowDownRegular, ArrowUpRegular, CopyAddRegular, DismissRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import { IconButton } from '../../kit/controls/IconButton';
import { useFormStyles } from './useFormStyles';

interface RuleCardProps {
  /** The rule's place among the others, which is its priority. */
  position: number;
  count: number;
  onMove(step: -1 | 1): void;
  onDuplicate?(): void;
  onRemove(): void;
  /** The tips of the buttons that move the rule. */
  moveTips?: readonly [up: string, down: string];
  /** Beside the word "When". */
  header?: ReactNode;
  children: ReactNode;
}

/** A rule of a table, with the buttons that change its place. */
export function RuleCard({
  position,
  count,
  onMove,
  onDuplicate,
  onRemove,
  moveTips: [up, down] = ['Move up', 'Move down'],
  header,
  children,
}: RuleCardProps) {
  const styles = useFormStyles();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out as a card
    <div role="group" aria-label={`Rule ${position + 1}`} className={styles.card}>
      <div className={styles.head} style={{ flexWrap: 'wrap' }}>
        <b>When</b>
        {header}
        <span className={styles.end}>
          <IconButton
            tip={up}
            icon={<ArrowUpRegular />}
            disabledFocusable={position === 0}
            onClick={() => onMove(-1)}
          />
          <IconButton
            tip={down}
            icon={<ArrowDownRegular />}
            disabledFocusable={position === count - 1}
            onClick={() => onMove(1)}
          />
          {onDuplicate && <IconButton tip="Duplicate rule" icon={<CopyAddRegular />} onClick={onDuplicate} />}
          <IconButton tip="Remove rule" icon={<DismissRegular />} onClick={onRemove} />
        </span>
      </div>
      {children}
    </div>
  );
}

/** The list with an item and its neighbour swapped; past either end nothing moves. */
export function withItemMoved<Item>(items: readonly Item[], position: number, step: -1 | 1): Item[] {
  const other = position + step;
  if (other < 0 || other >= items.length) return [...items];
  return items.with(position, items[other]).with(other, items[position]);
}
