/*
 * Offers the ways to align or distribute the selected boxes and hands the chosen one to onArrange.
 * The menu opens from two boxes on, but each operation has a minimum of its own, so an item can be
 * disabled in an open menu.
 */
import { MenuDivider } from '@fluentui/react-components';
import { AlignLeftRegular } from '@fluentui/react-icons';
import { Fragment } from 'react';
import { CanvasMenu, ChoiceItem } from '../../kit/controls/CanvasMenu';
import { ARRANGE_OPERATIONS, type ArrangeOperation, arrangeMinimum } from '../layout/arrange';
import { unlessCalculating } from './unlessCalculating';

interface ArrangeMenuProps {
  /** How many boxes are selected. */
  selected: number;
  /** What they are called. */
  boxes?: string;
  disabled?: boolean;
  onArrange(op: ArrangeOperation): void;
}

export function ArrangeMenu({ selected, boxes = 'nodes', disabled, onArrange }: ArrangeMenuProps) {
  // With fewer than two boxes the menu is disabled, and the tip then says what to select first.
  const tip =
    selected >= 2
      ? `Arrange — align or distribute the selected ${boxes}`
      : `Arrange — select two or more ${boxes} first`;
  return (
    <CanvasMenu name="Arrange" tip={tip} icon={<AlignLeftRegular />} disabled={disabled || selected < 2}>
      {ARRANGE_OPERATIONS.map(({ op, label }) => (
        <Fragment key={op}>
          {op === 'h' && <MenuDivider />}
          <ChoiceItem
            disabled={selected < arrangeMinimum(op)}
            onClick={unlessCalculating(() => onArrange(op))}
          >
            {label}
          </ChoiceItem>
        </Fragment>
      ))}
    </CanvasMenu>
  );
}
