/*
 * Offers the four layout directions, a tidy command and, where the caller supplies a handler, two
 * time series layouts. It keeps no state: the current direction comes in as a prop and only sets
 * the icon, the tip and the chosen item, while each click goes through unlessCalculating to the
 * caller's handler.
 */
import { MenuDivider } from '@fluentui/react-components';
import { OrganizationHorizontalRegular, OrganizationRegular } from '@fluentui/react-icons';
import { CanvasMenu, ChoiceItem } from '../../kit/controls/CanvasMenu';
import type { Direction } from '../../model/store/storeRecords';
import { unlessCalculating } from './unlessCalculating';

/**
 * The menu lists them in this order. Each Direction needs an entry, since the current one is
 * looked up here without a fallback.
 */
export const LAYOUT_DIRECTIONS: { dir: Direction; label: string }[] = [
  { dir: 'LR', label: 'Left → right' },
  { dir: 'RL', label: 'Right → left' },
  { dir: 'TB', label: 'Top → down' },
  { dir: 'BT', label: 'Bottom → up' },
];

interface LayoutMenuProps {
  direction: Direction;
  /** What the menu does, where that is not to a network. */
  tip?(direction: string): string;
  onLayout(direction: Direction): void;
  onTidy(): void;
  /** Where time steps can be laid out as columns or rows. */
  onTimeGrid?(direction: Direction): void;
}

export function LayoutMenu({
  direction,
  tip = (label) => `Layout: ${label} — auto-arrange the whole network`,
  onLayout,
  onTidy,
  onTimeGrid,
}: LayoutMenuProps) {
  // Both level directions share one icon, and TB and BT the other.
  const isLevel = direction === 'LR' || direction === 'RL';
  // The tip takes the label as it stands, "Left → right", while the items write it in lower case
  // after "Layout".
  const { label } = LAYOUT_DIRECTIONS.find(({ dir }) => dir === direction)!;
  return (
    <CanvasMenu
      name="Layout"
      tip={tip(label)}
      icon={isLevel ? <OrganizationHorizontalRegular /> : <OrganizationRegular />}
    >
      {LAYOUT_DIRECTIONS.map((each) => (
        <ChoiceItem
          key={each.dir}
          chosen={each.dir === direction}
          onClick={unlessCalculating(() => onLayout(each.dir))}
        >
          Layout {each.label.toLowerCase()}
        </ChoiceItem>
      ))}
      <MenuDivider />
      <ChoiceItem onClick={unlessCalculating(onTidy)}>Tidy layout</ChoiceItem>
      {onTimeGrid && (
        <>
          <ChoiceItem onClick={unlessCalculating(() => onTimeGrid('LR'))}>
            Time series — horizontal
          </ChoiceItem>
          <ChoiceItem onClick={unlessCalculating(() => onTimeGrid('TB'))}>Time series — vertical</ChoiceItem>
        </>
      )}
    </CanvasMenu>
  );
}
