/*
 * Lets the user choose a numeric target, two drivers and a number of bins, has the surface
 * calculated, and shows it as a heat map or in three dimensions. The choices start from the
 * settings stored with the analysis and then live in the page's own state; comparing the two tells
 * whether the result is out of date. A run turns the choices into node references and hands them
 * to `readPage`, together with the request to make. What is shown comes from the analysis's data,
 * not from the run itself: either a surface, or a message that there is none, with an offer to
 * sample where the report makes one.
 */
import { Button, Dropdown, makeStyles, Option, Tab, TabList } from '@fluentui/react-components';
import { lazy, Suspense, useEffect, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { ResponseSurfaceReport } from '../../../common/routes/surfaceReportTypes';
import { runResponseSurface } from '../../engine/routes/analysisRoutes';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { NetworkPicker } from '../../widgets/pickers/NetworkPicker';
import { useFollowed } from '../../widgets/useFollowed';
import { ChartColorField } from '../blocks/ChartColorField';
import { Chooser } from '../blocks/Choosers';
import { HelpText } from '../blocks/HelpText';
import type { AnalysisPageProps } from '../catalogue/analysisDefinition';
import { PageNodes, ParticlePageFrame } from '../particles/ParticlePageFrame';
import { chosenEntries, followedKey, type ScopeEntry } from '../particles/particleScope';
import type { ParticleStatusTexts } from '../particles/ScopeChoosers';
import { sampledLabel } from '../particles/sampledLabel';
import {
  isSameSet,
  nodeRefsOf,
  particlePageState,
  readPage,
  storedKeys,
  useChosenNodes,
  useParticlePage,
} from '../particles/useParticlePage';
import { NodeCombobox } from '../pickers/NodeCombobox';
import { ResponseSurfaceHeatMap } from './ResponseSurfaceHeatMap';
import type { SurfaceViewName } from './responseSurfaceKind';
import { isSurface, type Surface } from './surfaceReport';
import { heatMapWidth, SURFACE_BIN_CHOICES, SURFACE_COLOR } from './surfaceTexts';

/**
 * `lazy` needs a module with a default export, and the component is a named one. It is loaded when
 * the 3‑D view is first shown.
 */
const ResponseSurface3D = lazy(async () => ({
  default: (await import('./ResponseSurface3D')).ResponseSurface3D,
}));

/**
 * Stands in for missing stored bins both at the start and in the comparison below, so an untouched
 * page does not count as changed.
 */
const USUAL_BINS = 8;

/**
 * `notReady` is added where the page is rendered, because it depends on which choice is still
 * open.
 */
const STATUS_TEXTS: ParticleStatusTexts = {
  needs: 'the response surface needs',
  changed: 'the target, drivers or bins changed — Recalculate to update the surface',
  upToDate: 'the selection or bins',
  nothingYet: 'pick a target and two drivers, then Calculate',
};

const JOINED_NOTE =
  'the target and both drivers must share one particle population (the same calculation); a triple across a forward-pass boundary has no particles in common.';

const SCOPE_NOTE = {
  combined: JOINED_NOTE,
  joined: () => JOINED_NOTE,
  offer: 'Pick “Whole model” to choose across the joined swarm.',
};

/** How the mean of a node varies with two others. */
export function ResponseSurfacePage({
  analysis,
  startView,
}: AnalysisPageProps<AnalysisOf<'responseSurface'>>) {
  const page = useParticlePage(analysis, 'Response surface');
  const { scope, netIds, eligible, read, networkId } = page;
  const { settings } = analysis;
  const [bins, setBins] = useState(settings.bins ?? USUAL_BINS);
  // A set of at most one key, in the form that `isSameSet` compares with the current choice
  // further down.
  const storedTarget = storedKeys(settings.target ? [settings.target] : [], scope);
  // The empty string means that no target is chosen. The second function carries the held key
  // through renames, so the choice is not lost with the old name.
  const [targetKey, setTargetKey] = useFollowed(
    () => [...storedTarget][0] ?? '',
    (key, renames) => followedKey(key, networkId, renames),
    { of: analysis, as: 'target' },
  );
  const [chosenTargetNet, setTargetNet] = useFollowed(
    () => settings.target?.network,
    (id, renames) => id && renames.networkId(id),
    { of: analysis, as: 'target network' },
  );
  // A given `startView` wins over the stored default: 'chart' opens the chart even when the
  // settings say 'surface'. With neither, the chart is shown.
  const [view, setView] = useState<SurfaceViewName>(
    startView === 'surface' || (!startView && settings.defaultView === 'surface') ? 'surface' : 'chart',
  );
  // The state above reads `startView` on the first render only, so one that arrives later is taken
  // over here. An undefined one leaves the user's view as it is.
  useEffect(() => {
    if (startView === 'surface' || startView === 'chart') setView(startView);
  }, [startView]);

  // In one network the target comes from that network. Across the whole model it is the chosen
  // network as long as that is still among the page's networks, and otherwise the first.
  const targetNet = !scope.wholeModel
    ? networkId
    : chosenTargetNet && netIds.includes(chosenTargetNet)
      ? chosenTargetNet
      : netIds[0];
  // A mean needs numbers, so discrete nodes are not offered as targets.
  const targets = eligible.filter(({ n, netId }) => netId === targetNet && isContinuousNode(n));
  // Undefined when the key matches none of the targets, so a held key that no longer fits counts
  // as no choice.
  const [target] = chosenEntries(targets, new Set(targetKey ? [targetKey] : []), scope.entryKey);
  // The target is left out of the nodes on offer, since it cannot be its own driver.
  const drivers = useChosenNodes(
    page,
    settings.nodes,
    eligible.filter((entry) => entry !== target),
  );
  const { data } = analysis;
  // Data without cells still counts as a report when it says that there is no exact joint;
  // `NoSurface` then shows its message. Anything else is treated as not calculated yet.
  const report = data?.cells || data?.noExactJoint ? data : undefined;
  const state = particlePageState(page, {
    hasReport: !!report,
    ready: !!target && drivers.entries.length === 2,
    changed:
      bins !== (settings.bins ?? USUAL_BINS) ||
      !isSameSet(storedTarget, new Set(target ? [scope.entryKey(target)] : [])) ||
      drivers.changed,
  });

  // `sample` is set only by the button in `NoSurface`. The frame's `onRun` is wrapped in a
  // function of its own, so nothing it passes can end up here.
  const run = (sample?: true) => {
    if (!target || drivers.entries.length !== 2)
      return read.setError('Pick a numeric target and exactly two driver nodes.');
    // The first one chosen lies across.
    const order = [...drivers.selected];
    // A Set keeps the order in which its keys were added, which the entries need not follow. If B
    // was picked before A, `order` is B, A, and the entries A, B are sorted to B, A, so B lies
    // across.
    const placeOf = (entry: ScopeEntry) => order.indexOf(scope.entryKey(entry));
    const entries = drivers.entries.toSorted((a, b) => placeOf(a) - placeOf(b));
    // Writes the sorted pair back, so the selection holds exactly the two drivers that are sent,
    // in the same order.
    drivers.setSelected(new Set(entries.map(scope.entryKey)));
    // The references are told apart by position, so the target must go in first.
    const [targetRef, ...nodes] = nodeRefsOf([target, ...entries]);
    const chosen = { target: targetRef, nodes, bins };
    readPage(page, {
      config: chosen,
      nodes: [targetRef, ...nodes],
      sample,
      // The model and settings are those that `readPage` hands in, and its signal goes along so
      // that the request can be aborted.
      ask: ({ model, signal }, config) => runResponseSurface(model, config, { signal }),
    });
  };
  // Run when the page's network changes, as the chosen keys belong to nodes of the old one. The
  // bins stay.
  const clearNodes = () => {
    setTargetKey('');
    drivers.setSelected(new Set());
  };

  return (
    <ParticlePageFrame
      page={page}
      state={state}
      texts={{
        ...STATUS_TEXTS,
        notReady: target
          ? `pick two driver nodes${drivers.entries.length === 1 ? ' (one more)' : ''}`
          : 'pick a numeric target node',
      }}
      what="this surface"
      scopeNote={SCOPE_NOTE}
      onNetworkChange={clearNodes}
      onRun={() => run()}
      choosers={
        <>
          <Chooser label="Target">
            {scope.wholeModel && (
              <NetworkPicker
                ariaLabel="Target network"
                value={targetNet}
                options={netIds.flatMap((id) => scope.netById.get(id) ?? [])}
                disabled={state.fixed}
                onChange={(id) => {
                  setTargetNet(id);
                  // The old key names a node of the previous network. The drivers stay, because
                  // across the whole model they are not tied to the target's network.
                  setTargetKey('');
                }}
              />
            )}
            <NodeCombobox
              ariaLabel="Target"
              placeholder="search a node"
              minWidth={200}
              eligible={targets}
              value={target ? scope.entryKey(target) : ''}
              entryKey={scope.entryKey}
              netById={scope.netById}
              wholeModel={scope.wholeModel}
              disabled={state.fixed || !targets.length}
              onSelect={(key) => {
                setTargetKey(key);
                // A node that was a driver and now becomes the target gives up its place as a
                // driver; the others keep their order.
                drivers.setSelected(new Set([...drivers.selected].filter((each) => each !== key)));
              }}
            />
          </Chooser>
          <Chooser label="Bins">
            <Dropdown
              size="small"
              aria-label="Bins"
              style={{ minWidth: 64 }}
              disabled={state.fixed}
              value={String(bins)}
              selectedOptions={[String(bins)]}
              onOptionSelect={(_, { optionValue }) => optionValue && setBins(Number(optionValue))}
            >
              {SURFACE_BIN_CHOICES.map((count) => (
                <Option key={count} value={String(count)}>
                  {String(count)}
                </Option>
              ))}
            </Dropdown>
          </Chooser>
        </>
      }
    >
      <PageNodes
        page={page}
        chosen={drivers}
        label="Drivers"
        hint="pick two"
        max={2}
        showSelectAll={false}
        disabled={state.fixed}
      />
      {report && isSurface(report) && <SurfaceResult report={report} view={view} onView={setView} />}
      {report && !isSurface(report) && (
        <NoSurface report={report} disabled={state.fixed} onSample={() => run(true)} />
      )}
      {!report && !read.running && !read.error && (
        <MutedText>
          Pick a numeric target and two drivers above, then Calculate to read the target’s mean across their
          joint grid from the particle swarm.
        </MutedText>
      )}
    </ParticlePageFrame>
  );
}

interface NoSurfaceProps {
  report: ResponseSurfaceReport;
  disabled: boolean;
  onSample(): void;
}

/**
 * A report without a message gets a general one. The button calls `run(true)`, which asks for the
 * same target, drivers and bins again, this time with sampling.
 */
function NoSurface({ report, disabled, onSample }: NoSurfaceProps) {
  return (
    <>
      <MutedText>{report.message || 'No exact joint for the target and these drivers.'}</MutedText>
      {report.offer === 'sampled' && (
        <div>
          <Button size="small" disabled={disabled} onClick={onSample}>
            Draw particles from the exact laws
          </Button>
        </div>
      )}
    </>
  );
}

const useStyles = makeStyles({
  line: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: '8px',
  },
  tabs: { marginLeft: '-11px' },
});

/**
 * The page owns the view, so the chosen tab outlasts this component when a result goes away and
 * another comes.
 */
interface SurfaceResultProps {
  report: Surface;
  view: SurfaceViewName;
  onView(view: SurfaceViewName): void;
}

function SurfaceResult({ report, view, onView }: SurfaceResultProps) {
  const styles = useStyles();
  // The colour lives in the model store rather than in this component, so both views share it and
  // it survives a change of tab.
  const color = useModelStore((state) => state.responseSurfaceColor);
  return (
    <>
      {report.sampledFromExactLaw && (
        <MutedText>{sampledLabel(report)}: the recorded exact-law draws of the three nodes.</MutedText>
      )}
      <SurfaceHelp exact={!!report.exact} />
      <div className={styles.line}>
        <TabList
          size="small"
          className={styles.tabs}
          selectedValue={view}
          onTabSelect={(_, { value }) => onView(value as SurfaceViewName)}
        >
          <Tab value="chart">Response chart</Tab>
          <Tab value="surface">Response surface</Tab>
        </TabList>
        <ChartColorField
          color={color}
          defaultColor={SURFACE_COLOR}
          onChange={(chosen) => useModelStore.getState().setResponseSurfaceColor(chosen)}
          name="Surface colour"
          tip="The surface colour ramp"
        />
      </div>
      {view === 'chart' ? (
        <ChartImageMenu
          baseName={`response-surface-${report.target?.name || 'target'}`}
          maxWidth={heatMapWidth(report)}
        >
          <ResponseSurfaceHeatMap report={report} color={color} />
        </ChartImageMenu>
      ) : (
        <div style={{ maxWidth: 760 }}>
          <Suspense fallback={<MutedText>Loading the 3‑D view…</MutedText>}>
            <ResponseSurface3D report={report} color={color} />
          </Suspense>
        </div>
      )}
    </>
  );
}

/**
 * These words explain rules kept elsewhere, such as which cells `isSparse` has hatched in the heat
 * map, and must be changed along with them. The last part is added for exact reports, where the
 * means come from the laws and the particle count is mere information.
 */
function SurfaceHelp({ exact }: { exact: boolean }) {
  return (
    <HelpText>
      The surface is the <b>mean of the target</b> in each cell of the two drivers’ joint grid, read from the
      TRAVEX calculation (an exact node from its law, a sampled one from its particles), with no
      re-calculation. A continuous driver is cut into equal-frequency bins; a discrete one uses its states.
      Colour runs from the lowest cell mean to the highest. The surface is <b>observational</b> (E[target |
      drivers] as the model stands): it shows how the target co-varies with the drivers, not a causal what-if.
      Cells with too few particles to trust are hatched, and empty cells are blank. All three nodes must share
      one particle population.
      {exact &&
        ' Exact here: target and drivers are linear-Gaussian, so each continuous driver is cut into equal-probability bins at its exact quantiles and every cell holds the exact conditional mean; a cell’s n is just the particles that fall in it.'}
    </HelpText>
  );
}
