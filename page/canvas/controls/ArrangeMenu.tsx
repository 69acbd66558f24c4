import { MenuDivider } from '@fluentui/react-components';
import { AlignLeftRegular } from '@fluentui/react-icons';
import { Fragment } from 'react';
import { ARRANGE_OPERATIONS, type ArrangeOperation, arrangeMinimum } from '../layout/arrange';
import { CanvasMenu, ChoiceItem } from './CanvasMenu';

interface ArrangeMenuProps {
  /** How many boxes are selected. */
  selected: number;
  disabled?: boolean;
  onArrange(op: ArrangeOperation): void;
}

export function ArrangeMenu({ selected, disabled, onArrange }: ArrangeMenuProps) {
  const tip =
    selected >= 2
      ? 'Arrange — align or distribute the selected nodes'
      : 'Arrange — select two or more nodes first';
  return (
    <CanvasMenu name="Arrange" tip={tip} icon={<AlignLeftRegular />} disabled={disabled || selected < 2}>
      {ARRANGE_OPERATIONS.map(({ op, label }) => (
        <Fragment key={op}>
          {op === 'h' && <MenuDivider />}
          <ChoiceItem disabled={selected < arrangeMinimum(op)} onClick={() => onArrange(op)}>
            {label}
          </ChoiceItem>
        </Fragment>
      ))}
    </CanvasMenu>
  );
}
