/*
 * Draws the head of the analyses page: the title with a count, the actions that concern the model
 * as a whole, and tabs once there is data. The chosen tab belongs to the caller, which gets each
 * selection through onTab. The smaller components here take no props and subscribe to the model
 * store themselves, so a change in progress or in the model reaches them without passing through
 * the header. The progress display and the calculate button vanish when they have nothing to say.
 */
import { Button, Dropdown, makeStyles, Option, Spinner, Tab, TabList } from '@fluentui/react-components';
import { useCalculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { learningNetworks, networkUncalculated } from '../../engine/constructs/learningNetworks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { modelOpensOn } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useAboutModel } from '../../model/views/aboutModelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { DataAnalysisIcon } from '../catalogue/AnalysisIcons';
import { CompareAnalyses } from '../comparison/CompareAnalyses';
import { RecomputeStaleButton } from '../recompute/RecomputeStale';
import { cancelRecomputeAll } from '../recompute/recomputeCancel';
import { NewAnalysisMenu } from './NewAnalysisMenu';

const useStyles = makeStyles({
  head: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    // Buttons that find no room beside the title stand below the others.
    justifyContent: 'flex-end',
    gap: '8px 12px',
  },
  icon: {
    display: 'grid',
    placeItems: 'center',
    width: '36px',
    height: '36px',
    borderRadius: '6px',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontSize: '20px',
  },
  titles: { flex: '1 1 200px', minWidth: 0 },
  title: { margin: 0, fontSize: '18px', lineHeight: '24px', fontWeight: 600 },
  muted: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
  progress: { display: 'inline-flex', alignItems: 'center', gap: '6px', fontSize: '12px' },
  opensOn: { minWidth: '150px' },
  tabs: { marginLeft: '-11px', borderBottom: '1px solid var(--colorNeutralStroke2)' },
});

/**
 * These are also the value props of the tabs below. The cast in onTabSelect relies on that, so a
 * new tab needs its value added here.
 */
export type AnalysesTab = 'analyses' | 'dataSets' | 'results';

interface AnalysesHeaderProps {
  /** How many analyses there are, with the learning networks. */
  count: number;
  /**
   * The tab is controlled: it changes on screen only when the caller passes the new one back.
   */
  tab: AnalysesTab;
  onTab(tab: AnalysesTab): void;
}

/** The title of the list of analyses, and what concerns them all. */
export function AnalysesHeader({ count, tab, onTab }: AnalysesHeaderProps) {
  const styles = useStyles();
  // The selector gives a boolean, so this subscription asks for a new render when the answer
  // flips, not at every edit of the model. A model that has learning networks but no data tables
  // gets the tabs too.
  const hasData = useModelStore(
    ({ model }) => !!model.dataTables?.length || !!learningNetworks(model).length,
  );
  return (
    <>
      <div className={styles.head}>
        <span className={styles.icon}>
          <DataAnalysisIcon />
        </span>
        <div className={styles.titles}>
          <h1 className={styles.title}>Analyses</h1>
          <div className={styles.muted}>
            {count
              ? `${count} ${count === 1 ? 'analysis' : 'analyses'}`
              : 'Analyses of data, and sensitivity, dependency, risk and other analyses of networks'}
          </div>
        </div>
        <RecomputeProgress />
        <RecomputeStaleButton />
        <CalculateLearned />
        <CompareAnalyses />
        <OpensOn />
        <AppTooltip content="The model's description, in a panel over this view." relationship="description">
          <Button size="small" onClick={useAboutModel.getState().openPanel}>
            About this model
          </Button>
        </AppTooltip>
        <NewAnalysisMenu />
      </div>
      {hasData && (
        <TabList
          size="small"
          className={styles.tabs}
          selectedValue={tab}
          onTabSelect={(_, { value }) => onTab(value as AnalysesTab)}
        >
          <AppTooltip content="Every analysis, one card each." relationship="description">
            <Tab value="analyses">Analyses</Tab>
          </AppTooltip>
          <AppTooltip
            content="The data sets: which analyses read each, edit, link to a file, quick look."
            relationship="description"
          >
            <Tab value="dataSets">Data sets</Tab>
          </AppTooltip>
          <AppTooltip
            content="Every data analysis's results, and one figure side by side across the analyses of a data set."
            relationship="description"
          >
            <Tab value="results">Results</Tab>
          </AppTooltip>
        </TabList>
      )}
    </>
  );
}

/** While stale analyses are computed anew. */
function RecomputeProgress() {
  const styles = useStyles();
  // Empty when nothing is being recomputed, and then nothing is drawn.
  const progress = useModelStore((state) => state.recompute);
  if (!progress) return null;
  // done counts the finished analyses, so the one being worked on is done + 1: with 2 of 5
  // finished it reads "Recomputing 3 of 5…". Once all 5 are finished, Math.min holds it at 5
  // instead of 6. During a calculation the text in current is shown instead, or "Calculating…" if
  // there is none.
  const { done, total, calculating, current } = progress;
  return (
    <span className={styles.progress} role="status">
      <Spinner size="extra-tiny" />
      {calculating ? current || 'Calculating…' : `Recomputing ${Math.min(done + 1, total)} of ${total}…`}
      <Button size="small" onClick={cancelRecomputeAll}>
        Cancel
      </Button>
    </span>
  );
}

function CalculateLearned() {
  // The whole model is selected and the ids are worked out afterwards. A selector that returned
  // the filtered ids would give a new array each time, which never compares equal to the one
  // before.
  const model = useModelStore((state) => state.model);
  const calculating = useModelLocked();
  // Called ahead of the early return below, because React needs the same hooks in the same order
  // on each render.
  const calculate = useCalculateWithAncestors();
  // Only learning networks that still lack a calculation are kept, so the button counts down as
  // they are calculated and goes away with the last one.
  const ids = learningNetworks(model)
    .map(({ network }) => network.id)
    .filter((id) => networkUncalculated(model, id));
  if (!ids.length) return null;
  const analyses = ids.length === 1 ? 'data analysis' : 'data analyses';
  return (
    <AppTooltip
      content={`Calculate the ${ids.length} ${analyses} not yet calculated.`}
      relationship="description"
    >
      <Button size="small" disabled={calculating} onClick={() => calculate(ids)}>
        Calculate {ids.length}
      </Button>
    </AppTooltip>
  );
}

/**
 * The places that can be chosen. The type allows looking up any string, which the fallback for
 * other values below depends on.
 */
const PLACES: Record<string, string> = { analyses: 'Analyses', model: 'Model' };

function OpensOn() {
  const styles = useStyles();
  // May be a value that is not in PLACES. The dropdown then reads "Opens on: Network" and marks no
  // option, so a network is shown as the opening place but can't be picked here.
  const opensOn = useModelStore(({ model }) => modelOpensOn(model));
  return (
    <AppTooltip
      content="Where this model opens: this Analyses home, or the model. Saved with the model."
      relationship="description"
    >
      <Dropdown
        size="small"
        className={styles.opensOn}
        aria-label="Opens on"
        value={`Opens on: ${PLACES[opensOn] ?? 'Network'}`}
        selectedOptions={[opensOn]}
        onOptionSelect={(_, { optionValue }) =>
          useModelStore.getState().setOpensOn(optionValue as typeof opensOn)
        }
      >
        {Object.entries(PLACES).map(([value, label]) => (
          <Option key={value} value={value}>
            {label}
          </Option>
        ))}
      </Dropdown>
    </AppTooltip>
  );
}
