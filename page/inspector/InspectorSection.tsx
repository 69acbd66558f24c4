import { Button, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronRightRegular } from '@fluentui/react-icons';
import { type ReactNode, useState } from 'react';
import { OpenElsewhere } from '../kit/blocks/OpenElsewhere';
import { useSectionStyles } from '../kit/blocks/useSectionStyles';
import { PopOutButton } from '../kit/controls/PopOutButton';

interface InspectorSectionProps {
  title: string;
  icon?: ReactNode;
  /** The card shows in a window of its own. */
  floating?: boolean;
  onToggleFloat?(): void;
  defaultOpen?: boolean;
  /** Called when the user opens or closes the section. */
  onOpenChange?(open: boolean): void;
  children: ReactNode;
}

/** One section of the inspector: a card that opens, closes and can be popped out. */
export function InspectorSection({
  title,
  icon,
  floating = false,
  onToggleFloat,
  defaultOpen = false,
  onOpenChange,
  children,
}: InspectorSectionProps) {
  const styles = useSectionStyles();
  const [open, setOpen] = useState(defaultOpen);
  const toggle = () => {
    setOpen(!open);
    onOpenChange?.(!open);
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
