import { Button, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import { OpenElsewhere } from '../kit/blocks/OpenElsewhere';
import { useSectionStyles } from '../kit/blocks/useSectionStyles';
import { PopOutButton } from '../kit/controls/PopOutButton';

interface InspectorSectionProps {
  /** The section stays open or closed under this name, whatever is shown in between. */
  name: string;
  title: string;
  icon?: ReactNode;
  /** The card shows in a window of its own. */
  floating?: boolean;
  onToggleFloat?(): void;
  defaultOpen?: boolean;
  children: ReactNode;
}

/** What the user opened and closed, by the names of the sections. */
const openSections = new Map<string, boolean>();

/** One section of the inspector: a card that opens, closes and can be popped out. */
export function InspectorSection({
  name,
  title,
  icon,
  floating = false,
  onToggleFloat,
  defaultOpen = false,
  children,
}: InspectorSectionProps) {
  const styles = useSectionStyles();
  const [open, setOpen] = useState(openSections.get(name) ?? defaultOpen);
  const toggle = () => {
    setOpen(!open);
    openSections.set(name, !open);
  };
  return (
    <section className={styles.card} aria-label={title}>
      <div className={styles.head}>
        <Button
          size="small"
          appearance="transparent"
          aria-label={open ? 'Collapse' : 'Expand'}
          aria-expanded={open}
          icon={open ? <ChevronDownRegular fontSize={14} /> : <ChevronRightRegular fontSize={14} />}
          onClick={toggle}
        />
        {icon && <span className={styles.icon}>{icon}</span>}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the chevron does the same by keyboard */}
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the chevron is the control */}
        <span
          className={mergeClasses(styles.title, open && !floating && styles.open)}
          style={{ cursor: 'pointer' }}
          onClick={toggle}
        >
          {title}
        </span>
        {onToggleFloat && <PopOutButton floating={floating} onToggle={onToggleFloat} />}
      </div>
      {floating && <OpenElsewhere />}
      {!floating && open && <div className={mergeClasses(styles.body, styles.divided)}>{children}</div>}
    </section>
  );
}
