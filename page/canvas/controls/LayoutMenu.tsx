import { MenuDivider } from '@fluentui/react-components';
import { OrganizationHorizontalRegular, OrganizationRegular } from '@fluentui/react-icons';
import { CanvasMenu, ChoiceItem } from '../../kit/controls/CanvasMenu';
import type { Direction } from '../../model/store/storeRecords';

export const LAYOUT_DIRECTIONS: { dir: Direction; label: string }[] = [
  { dir: 'LR', label: 'Left → right' },
  { dir: 'RL', label: 'Right → left' },
  { dir: 'TB', label: 'Top → down' },
  { dir: 'BT', label: 'Bottom → up' },
];

interface LayoutMenuProps {
  direction: Direction;
  /** All that is laid out. */
  whole?: string;
  onLayout(direction: Direction): void;
  onTidy(): void;
  /** Where time steps can be laid out as columns or rows. */
  onTimeGrid?(direction: Direction): void;
}

export function LayoutMenu({ direction, whole = 'network', onLayout, onTidy, onTimeGrid }: LayoutMenuProps) {
  const isLevel = direction === 'LR' || direction === 'RL';
  const { label } = LAYOUT_DIRECTIONS.find(({ dir }) => dir === direction)!;
  return (
    <CanvasMenu
      name="Layout"
      tip={`Layout: ${label} — auto-arrange the whole ${whole}`}
      icon={isLevel ? <OrganizationHorizontalRegular /> : <OrganizationRegular />}
    >
      {LAYOUT_DIRECTIONS.map((each) => (
        <ChoiceItem key={each.dir} chosen={each.dir === direction} onClick={() => onLayout(each.dir)}>
          Layout {each.label.toLowerCase()}
        </ChoiceItem>
      ))}
      <MenuDivider />
      <ChoiceItem onClick={onTidy}>Tidy layout</ChoiceItem>
      {onTimeGrid && (
        <>
          <ChoiceItem onClick={() => onTimeGrid('LR')}>Time series — horizontal</ChoiceItem>
          <ChoiceItem onClick={() => onTimeGrid('TB')}>Time series — vertical</ChoiceItem>
        </>
      )}
    </CanvasMenu>
  );
}
