import { makeStyles, mergeClasses } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { OpenElsewhere } from '../kit/blocks/OpenElsewhere';
import { useSectionStyles } from '../kit/blocks/useSectionStyles';
import { PopOutButton } from '../kit/controls/PopOutButton';

const useStyles = makeStyles({
  head: {
    position: 'sticky',
    // Over the gap at the top of the pane, where the content would show.
    top: '-10px',
    zIndex: 1,
    paddingLeft: '10px',
    background: 'var(--colorNeutralBackground1)',
    borderRadius: '6px 6px 0 0',
    boxShadow: '0 1px 0 var(--colorNeutralStroke2)',
  },
});

interface PopOutHeaderProps {
  title: string;
  icon?: ReactNode;
  onPopOut?(): void;
  poppedOut?: boolean;
  children: ReactNode;
}

/** A card that is always open. Its head stays in sight while its content scrolls. */
export function PopOutHeader({ title, icon, onPopOut, poppedOut = false, children }: PopOutHeaderProps) {
  const styles = useStyles();
  const section = useSectionStyles();
  return (
    <section className={section.card} aria-label={title}>
      <div className={mergeClasses(section.head, styles.head)}>
        {icon && <span className={section.icon}>{icon}</span>}
        <span className={mergeClasses(section.title, !poppedOut && section.open)}>{title}</span>
        {onPopOut && <PopOutButton floating={poppedOut} onToggle={onPopOut} />}
      </div>
      {poppedOut ? (
        <OpenElsewhere />
      ) : (
        <div className={mergeClasses(section.body, section.divided)}>{children}</div>
      )}
    </section>
  );
}
