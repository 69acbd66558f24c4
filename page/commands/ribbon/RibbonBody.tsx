/*
 * Lays out the commands of one tab as a toolbar of labelled sections. The overflow container
 * measures them and hides whole sections when the width runs short, by the priority each is given.
 * The menu "More" gets the same sections under the same ids, which ties its entries to what is
 * hidden.
 */
import {
  makeStyles,
  mergeClasses,
  Overflow,
  OverflowItem,
  useArrowNavigationGroup,
} from '@fluentui/react-components';
import type { RibbonGroup } from '../../widgets/commands/command';
import { RibbonButton } from './RibbonButton';
import { MoreMenu, RibbonDropdown } from './RibbonMenus';
import {
  COMPACT_SECTIONS,
  LAYOUT_SECTION,
  type SectionRun,
  sectionLabel,
  sectionPriority,
  splitLayoutCommands,
} from './ribbonRules';

/** Free for the button "More". */
const RESERVE = 64;

const useStyles = makeStyles({
  body: {
    display: 'flex',
    height: '84px',
    boxSizing: 'border-box',
    padding: '4px 0 3px',
    overflow: 'hidden',
  },
  run: {
    display: 'flex',
    flexDirection: 'column',
    justifyContent: 'space-between',
    flexShrink: 0,
    padding: '0 5px',
  },
  further: { borderLeft: '1px solid var(--colorNeutralStroke2)' },
  buttons: { display: 'flex', gap: '2px', justifyContent: 'center' },
  compact: {
    display: 'grid',
    gridTemplateRows: 'repeat(2, 26px)',
    gridAutoFlow: 'column',
    gap: '4px 2px',
    paddingTop: '1px',
  },
  label: {
    fontSize: '10.5px',
    lineHeight: '14px',
    textAlign: 'center',
    whiteSpace: 'nowrap',
    color: 'var(--colorNeutralForeground3)',
  },
});

interface RibbonBodyProps {
  tab: RibbonGroup;
  runs: SectionRun[];
}

/** The commands of a tab. Sections that find no room go into the menu "More" as a whole. */
export function RibbonBody({ tab, runs }: RibbonBodyProps) {
  const styles = useStyles();
  // Makes the toolbar a single stop for the Tab key: the arrow keys move between the buttons, and
  // coming back lands on the last one used.
  const arrowKeys = useArrowNavigationGroup({ axis: 'horizontal', memorizeCurrent: true });
  // The index keeps ids apart when a section name occurs twice or is empty: an unnamed first run
  // becomes "sec#0". The overflow container tells its items by these ids.
  const sections = runs.map((run, i) => ({ ...run, id: `${run.section || 'sec'}#${i}` }));
  return (
    <Overflow minimumVisible={1} padding={RESERVE}>
      <div role="toolbar" aria-label={`${tab} commands`} className={styles.body} {...arrowKeys}>
        {sections.map(({ id, ...run }, i) => (
          <OverflowItem key={id} id={id} priority={sectionPriority(run.section, i, sections.length)}>
            <div className={mergeClasses(styles.run, i > 0 && styles.further)}>
              <RunButtons {...run} />
              <span className={styles.label}>{sectionLabel(run.section)}</span>
            </div>
          </OverflowItem>
        ))}
        <MoreMenu sections={sections} />
      </div>
    </Overflow>
  );
}

function RunButtons({ section, commands }: SectionRun) {
  const styles = useStyles();
  // The layout section shows two dropdowns in place of a button for each command.
  if (section === LAYOUT_SECTION) {
    const { layout, arrange } = splitLayoutCommands(commands);
    return (
      <div className={styles.buttons}>
        <RibbonDropdown label="Layout" commands={layout} />
        <RibbonDropdown label="Arrange" commands={arrange} />
      </div>
    );
  }
  // Compact sections fill a grid of two rows column by column, so five commands take three
  // columns. Their buttons show just the icon.
  const compact = COMPACT_SECTIONS.includes(section);
  return (
    <div className={mergeClasses(styles.buttons, compact && styles.compact)}>
      {commands.map((command) => (
        <RibbonButton key={command.id} command={command} compact={compact} />
      ))}
    </div>
  );
}
