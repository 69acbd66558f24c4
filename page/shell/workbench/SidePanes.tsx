/*
 * Draws the two panes that stand at the sides of the workbench, each a head with tabs and buttons
 * over a scrolling body. Which tab is chosen lives in the model store, while widths and open flags
 * live in the pane layout that the row of panes reads, so the head changes both without passing
 * anything up. On the left the chosen tab decides which view is mounted; on the right the same
 * inspector is drawn whatever the tab. While the model is locked, a body can fade and take no
 * clicks.
 */
import { makeStyles, mergeClasses, Tab, TabList } from '@fluentui/react-components';
import {
  AddRegular,
  ArrowCollapseAllRegular,
  ArrowExpandAllRegular,
  MaximizeRegular,
  SubtractRegular,
} from '@fluentui/react-icons';
import { type ComponentType, type ReactNode, useEffect, useRef } from 'react';
import { useModelProblems } from '../../calculation/problems/useModelProblems';
import { FOCUS_PANE, useFocusOnwards } from '../../kit/blocks/useFocusReturn';
import { IconButton } from '../../kit/controls/IconButton';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { SectionErrorBoundary } from '../root/SectionErrorBoundary';
import { LAYOUT_KEYS, turnedWidths, usePaneLayout, widthsOf } from './paneLayout';
import { useShownMode, useShownWorkspace } from './shownPlaces';
import { useKeptScroll } from './useKeptScroll';
import { INSPECTOR, LEFT_TABS, type PaneView } from './workbenchPanes';

/** Where the tabs would not fit otherwise. */
const CLOSE_TABS = {
  '& .fui-Tab': { paddingInline: '1px' },
  '& .fui-Tab::before, & .fui-Tab::after': { insetInline: '3px' },
};

const useStyles = makeStyles({
  pane: {
    display: 'flex',
    flexDirection: 'column',
    flex: 1,
    minHeight: 0,
    background: 'var(--colorNeutralBackground1)',
    containerType: 'inline-size',
  },
  // The hairline lies under the tabs; where the buttons don't fit beside them, they follow below it.
  head: {
    position: 'relative',
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    flexShrink: 0,
    padding: '0 6px',
    '::after': {
      content: '""',
      position: 'absolute',
      inset: '33px 0 auto',
      height: '1px',
      background: 'var(--colorNeutralStroke2)',
    },
  },
  tabs: {
    height: '34px',
    minWidth: 0,
    maxWidth: '100%',
    overflowX: 'auto',
    scrollbarWidth: 'none',
    '& .fui-Tab': { paddingInline: '5px' },
    '& .fui-Tab::before, & .fui-Tab::after': { insetInline: '7px' },
    // What scrolls would cut off a ring around the tab.
    '& .fui-Tab[data-fui-focus-visible]': { boxShadow: 'inset 0 0 0 2px var(--colorStrokeFocus2)' },
    '@container (width < 190px)': CLOSE_TABS,
    ':has(.fui-Tab:nth-of-type(4))': {
      '@container (width < 300px)': CLOSE_TABS,
      // The one that tells of errors must not lie out of view.
      '@container (width < 250px)': { flexWrap: 'wrap', height: 'auto', minHeight: '34px' },
      '@container (width < 190px)': {
        '& .fui-Tab__content, & .fui-Tab__content--reserved-space': { paddingInline: '1px' },
      },
    },
  },
  buttons: { display: 'flex', gap: '2px', margin: '1px 0 1px auto' },
  body: { flex: 1, minHeight: 0, overflow: 'auto' },
  inspector: { background: 'var(--colorNeutralBackground2)' },
  // Most calculations are over before anything has to look different.
  resting: { opacity: 0.55, transition: 'opacity 100ms 400ms', pointerEvents: 'none' },
});

/** Networks, groups and what is wrong with them. */
export function LeftPane() {
  const styles = useStyles();
  const area = useRef<HTMLDivElement>(null);
  const mode = useShownMode();
  const calculating = useModelLocked();
  const chosen = useModelStore((state) => state.leftPanelTab);
  const { setLeftPanelTab, expandExplorer } = useModelStore.getState();
  const hasProblems = useModelProblems().diagnostics.length > 0;
  // Build-only tabs drop out in use mode, and the problems tab is there only while there are
  // diagnostics.
  const tabs = LEFT_TABS.filter(
    ({ id, buildOnly }) => (!buildOnly || mode !== 'use') && (id !== 'problems' || hasProblems),
  );
  useEffect(() => {
    // The next problem, maybe of another model, is not to bring it forward again.
    if (chosen === 'problems' && !hasProblems) setLeftPanelTab('explorer');
  }, [chosen, hasProblems, setLeftPanelTab]);
  // The store can still name a tab that is not offered now, say a build-only one after a switch to
  // use mode; the first offered tab then stands in. At least one tab must pass the filter, since
  // its id is read at once.
  const tab = tabs.find(({ id }) => id === chosen) ?? tabs[0];
  useKeptScroll(area, tab.id);
  // The key gives each tab a freshly mounted view, so neither local state nor a caught error
  // passes from one tab to the next.
  return (
    <div ref={useFocusOnwards(area)} className={styles.pane}>
      <PaneHead side="left" tabs={tabs} chosen={tab.id} onChoose={setLeftPanelTab}>
        {tab.id === 'explorer' && (
          <>
            <IconButton
              icon={<ArrowExpandAllRegular />}
              tip="Expand all"
              onClick={() => expandExplorer(true)}
            />
            <IconButton
              icon={<ArrowCollapseAllRegular />}
              tip="Collapse all"
              onClick={() => expandExplorer(false)}
            />
            {mode !== 'use' && (
              <IconButton
                icon={<AddRegular />}
                tip="Add network"
                disabled={calculating}
                onClick={() => useModelStore.getState().openGallery()}
              />
            )}
          </>
        )}
      </PaneHead>
      <div
        ref={area}
        {...FOCUS_PANE}
        className={mergeClasses(styles.body, calculating && tab.restsWhileCalculating && styles.resting)}
      >
        <GuardedView key={tab.id} {...tab} />
      </div>
    </div>
  );
}

const MODEL_TABS = [
  { id: 'model', label: 'Model' },
  { id: 'network', label: 'Network' },
] as const;
const NODE_TABS = [
  { id: 'node', label: 'Node' },
  { id: 'network', label: 'Network' },
] as const;

/** The properties of what is selected. */
export function RightPane() {
  const styles = useStyles();
  const area = useRef<HTMLDivElement>(null);
  const inModel = useShownWorkspace() === 'model';
  const calculating = useModelLocked();
  const chosen = useModelStore((state) => state.rightPanelTab);
  const { setRightPanelTab } = useModelStore.getState();
  const tabs = inModel ? MODEL_TABS : NODE_TABS;
  // A stored tab other than 'network' selects the first of the set: with 'node' left over from a
  // network, the model workspace marks 'model'. Nothing is written to the store for that.
  return (
    <div ref={useFocusOnwards(area)} className={styles.pane}>
      <PaneHead
        side="right"
        tabs={tabs}
        chosen={chosen === 'network' ? 'network' : tabs[0].id}
        onChoose={setRightPanelTab}
      />
      <div
        ref={area}
        {...FOCUS_PANE}
        className={mergeClasses(styles.body, styles.inspector, calculating && styles.resting)}
      >
        {INSPECTOR && <GuardedView {...INSPECTOR} />}
      </div>
    </div>
  );
}

interface PaneHeadProps<Id extends string> {
  side: 'left' | 'right';
  /**
   * A tab with a head draws that component in place of its label text.
   */
  tabs: readonly { id: Id; label: string; head?: ComponentType }[];
  chosen: Id;
  onChoose(id: Id): void;
  /** Further buttons before those of the pane. */
  children?: ReactNode;
}

function PaneHead<Id extends string>({ side, tabs, chosen, onChoose, children }: PaneHeadProps<Id>) {
  const styles = useStyles();
  const layoutKey = LAYOUT_KEYS[useShownWorkspace()];
  const { setOpen, setWidths } = usePaneLayout.getState();
  // Reads the widths at the press, so the head need not be drawn anew while a pane is pulled. The
  // left pane goes from 18 to 55 percent; pressed again, 55 is above the 45 that counts as
  // maximised, and it returns to 18. Others that were narrowed for it stay narrow.
  const turnWidth = () =>
    setWidths(layoutKey, turnedWidths(widthsOf(usePaneLayout.getState(), layoutKey), side));
  // Minimise only clears the open flag. The row then hides the pane by display: none, so its views
  // stay mounted and its width is kept for reopening.
  return (
    <div className={styles.head}>
      <TabList
        size="small"
        className={styles.tabs}
        selectedValue={chosen}
        onTabSelect={(_, { value }) => onChoose(value as Id)}
      >
        {tabs.map(({ id, label, head: Head }) => (
          <Tab key={id} value={id}>
            {Head ? <Head /> : label}
          </Tab>
        ))}
      </TabList>
      <div className={styles.buttons}>
        {children}
        <IconButton icon={<MaximizeRegular fontSize={14} />} tip="Maximise / restore" onClick={turnWidth} />
        <IconButton
          icon={<SubtractRegular fontSize={14} />}
          tip="Minimise"
          onClick={() => setOpen(side, false)}
        />
      </div>
    </div>
  );
}

/** A view that fails to draw leaves the others as they are. */
export function GuardedView({ view: View, label }: PaneView) {
  // Without a label there is no boundary here, and an error goes on to the next one further out.
  if (!label) return <View />;
  return (
    <SectionErrorBoundary label={label}>
      <View />
    </SectionErrorBoundary>
  );
}
