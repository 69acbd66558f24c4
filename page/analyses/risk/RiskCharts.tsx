/*
 * Draws the two chart sections of the risk page: loss exceedance curves, and each node's
 * distribution with its tail. Both read the model, nodes, colours and level from the shared risk
 * view, while the parent passes the cases to show. The exceedance section turns cases into series
 * with `seriesOf` and puts them in common charts or in one chart per node. The tail section
 * collects what each case has for a node with `tailOf` and draws it through `NodeTail`. Only the
 * chosen part of the curves is state here; picked colours go up through `onColor`.
 */
import { makeStyles, Popover, PopoverSurface, PopoverTrigger } from '@fluentui/react-components';
import { useState } from 'react';
import type { PercentileGrid } from '../../../common/results/percentileGrid';
import { resultPicture } from '../../../common/results/resultPicture';
import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { ColorPicker } from '../../kit/controls/ColorPicker';
import { IconButton } from '../../kit/controls/IconButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { TipOnDemand } from '../../kit/controls/Tooltips';
import { MultilineText } from '../../kit/text/MultilineText';
import { MutedText } from '../../kit/text/MutedText';
import { useInk } from '../../widgets/charts/useInk';
import { ColorSwatch, caseIndex } from '../../widgets/pickers/ColorSwatch';
import { caseMarginal, storedMarginal } from './ddRiskFigures';
import { ExceedanceChart, type ExceedanceSeries } from './ExceedanceChart';
import { RiskCaseHead, RiskNodeName } from './RiskTables';
import { nodeColorIn, nodeColorKey, type RiskNode, riskNodeKey, riskNodeLabel } from './riskNodes';
import type { RiskCaseResult } from './riskReport';
import { formatPercentNumber } from './riskTexts';
import { type RiskView, useRiskView } from './riskView';
import { TailChart, type TailChartProps, tailRange } from './TailChart';

/**
 * The empty string is a solid line. The patterns repeat from the fifth case on, which is then
 * dashed like the first.
 */
const CASE_DASHES = ['', '6 3', '2 3', '8 3 2 3'];
/** More lines than this in one chart can't be told apart, so each node gets its own. */
const MOST_LINES = 6;
/** Three of them fill a row of the page. */
const SMALL_WIDTH = 290;

/**
 * "tail" and "full" share the linear axis and differ in its top, 0.1 or 1. "log" switches to the
 * logarithmic axis.
 */
type CurvesView = 'tail' | 'full' | 'log';

const VIEWS: readonly (readonly [CurvesView, string])[] = [
  ['tail', 'Tail (0–10%)'],
  ['full', 'Full (0–100%)'],
  ['log', 'Log'],
];

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: '12px 20px' },
  legend: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 14px' },
  entry: { display: 'inline-flex', alignItems: 'center', gap: '6px' },
  column: { display: 'flex', flexDirection: 'column', gap: '4px', width: '340px', maxWidth: '100%' },
});

interface ShownCases {
  /**
   * Used while the cases have charts of their own. The comparing chart takes all cases of the risk
   * view instead.
   */
  shown: readonly RiskCaseResult[];
  /** All cases in one chart. */
  comparing: boolean;
  /**
   * Locks the choice of the view only; the curves stay drawn.
   */
  disabled: boolean;
}

/** How likely each loss is exceeded. */
export function ExceedanceSection({ shown, comparing, disabled }: ShownCases) {
  const styles = useStyles();
  const ink = useInk();
  const [view, setView] = useState<CurvesView>('tail');
  const riskView = useRiskView();
  const { model, cases, nodes } = riskView;
  // The first node's count stands for its case. The first count that is neither missing nor 0 then
  // sets the logarithmic floor for all charts of the section, so their axes start alike. If there
  // is none, the chart uses its own default.
  const counts = cases.map((each) => each.nodes[0]?.n);
  const axis = { logY: view === 'log', yMax: view === 'tail' ? 0.1 : 1, particleCount: counts.find(Boolean) };
  // Three nodes in two compared cases make 6 lines and stay together, four make 8 and are split
  // up. Without comparing, a chart holds one case, so the number of nodes decides alone.
  const isByNode = nodes.size * (comparing ? cases.length : 1) > MOST_LINES;
  const looks = cases.map(({ caseId }, i) => ({
    caseId,
    dash: CASE_DASHES[i % CASE_DASHES.length],
    // A node's colour says nothing in a chart of its own.
    color: isByNode ? paletteColor(caseIndex(model, caseId)) : undefined,
  }));
  // A node occurs once per case, so the case is added to `key` to keep it unique, while `node`
  // keeps the plain key by which `NodeCurves` sorts the lines out. The dash tells the cases apart;
  // the colour stays the node's unless the charts are split by node.
  const compared = cases.flatMap((each, i) =>
    seriesOf(each, riskView).map((series) => ({
      ...{ ...series, dash: looks[i].dash, color: looks[i].color ?? series.color },
      key: `${series.key}|${each.caseId}`,
      node: series.key,
    })),
  );
  return (
    <AnalysisSection title="Loss exceedance">
      <SegmentedChoice
        ariaLabel="Part of the curves"
        value={view}
        options={VIEWS}
        disabled={disabled}
        onChange={(chosen) => setView(chosen)}
      />
      {!isByNode && (
        <div className={styles.legend}>
          {[...nodes.values()].map((node) => (
            <TipOnDemand key={node.key} content={<MultilineText text={node.tip} />}>
              <span className={styles.entry}>
                <span style={{ width: 14, height: 3, background: ink(node.color) }} />
                {riskNodeLabel(node)}
              </span>
            </TipOnDemand>
          ))}
        </div>
      )}
      {comparing && (
        <div className={styles.legend}>
          {looks.map(({ caseId, dash, color }) => (
            <span key={caseId} className={styles.entry}>
              <svg width={22} height={4} aria-hidden>
                <line
                  x2={22}
                  y1={2}
                  y2={2}
                  stroke={color ? ink(color) : 'var(--colorNeutralForeground1)'}
                  strokeWidth={2}
                  strokeDasharray={dash || undefined}
                />
              </svg>
              {caseId}
            </span>
          ))}
        </div>
      )}
      {comparing && !isByNode && (
        <ChartImageMenu baseName="tail-risk-exceedance-compare" maxWidth={560}>
          <ExceedanceChart {...axis} width={560} series={compared} />
        </ChartImageMenu>
      )}
      {comparing && isByNode && (
        <NodeCurves baseName="tail-risk-exceedance-compare" axis={axis} series={compared} comparing />
      )}
      {!comparing && (
        <div className={styles.row}>
          {shown.map((each) => {
            const baseName = `tail-risk-exceedance-${each.caseId}`;
            // `seriesOf` uses the node's key as the key of the series, so within one case it can
            // serve as `node` directly.
            const series = seriesOf(each, riskView).map((own) => ({ ...own, node: own.key }));
            return (
              <div key={each.caseId} className={isByNode ? undefined : styles.column}>
                <RiskCaseHead of={each} />
                {isByNode ? (
                  <NodeCurves {...{ baseName, axis, series }} />
                ) : (
                  <ChartImageMenu baseName={baseName}>
                    <ExceedanceChart {...axis} series={series} />
                  </ChartImageMenu>
                )}
              </div>
            );
          })}
        </div>
      )}
    </AnalysisSection>
  );
}

interface NodeCurvesProps {
  /** Begins the names of the pictures. */
  baseName: string;
  /**
   * The same for all the small charts, so their probability axes agree even though each value axis
   * fits its own curves.
   */
  axis: Pick<Parameters<typeof ExceedanceChart>[0], 'logY' | 'yMax' | 'particleCount'>;
  /**
   * `node` must equal the key of a node in the risk view; a series with another one is not drawn.
   */
  series: readonly (ExceedanceSeries & { node: string })[];
  /** The colours are those of the cases. */
  comparing?: boolean;
}

/** A small chart for each node, each with a scale of its own. */
function NodeCurves({ baseName, axis, series, comparing }: NodeCurvesProps) {
  const styles = useStyles();
  const { nodes } = useRiskView();
  return (
    <div className={styles.row}>
      {[...nodes.values()].map((node) => {
        // A node without any series gets neither a heading nor an empty chart.
        const own = series.filter((each) => each.node === node.key);
        return (
          own.length > 0 && (
            <div key={node.key} className={styles.column} style={{ width: SMALL_WIDTH }}>
              <RiskNodeName node={node} color={comparing ? undefined : node.color} />
              <ChartImageMenu baseName={`${baseName}-${node.name}`}>
                <ExceedanceChart {...axis} width={SMALL_WIDTH} series={own} />
              </ChartImageMenu>
            </div>
          )
        );
      })}
    </div>
  );
}

/**
 * Each node among the case's figures must be in the view's `nodes`, because the lookup is asserted
 * and a missing one would throw at `node.key`. The colour is looked up for this node in this case,
 * so one node can differ in colour between cases.
 */
function seriesOf({ caseId, nodes: own }: RiskCaseResult, { nodes, colors }: RiskView): ExceedanceSeries[] {
  return own.map((figures) => {
    const node = nodes.get(riskNodeKey(figures))!;
    return { key: node.key, color: nodeColorIn(colors, node, caseId), points: exceedancePoints(figures) };
  });
}

/**
 * Stored exceedance points are preferred. Otherwise the percentiles are turned round: the 95th
 * percentile with the value 200 becomes the point [200, 0.05]. With neither, the list is empty and
 * the chart leaves the line out.
 */
function exceedancePoints({ exceedance, percentiles = [] }: RiskNodeFigures) {
  if (exceedance?.length) return exceedance;
  return percentiles.map(([percent, value]) => [value, Math.min(1, Math.max(0, 1 - percent / 100))] as const);
}

interface TailSectionProps extends Pick<ShownCases, 'shown'> {
  /** Nothing when the node is to have its own colour again. */
  onColor(key: string, color: string | undefined): void;
}

/** Each node's distribution with the tail beyond the level, its cases side by side. */
export function TailSection({ shown, onColor }: TailSectionProps) {
  const styles = useStyles();
  const view = useRiskView();
  const { nodes, level } = view;
  return (
    <AnalysisSection
      title="Tail distributions"
      note={`the ${formatPercentNumber(level)}% cursor reads P(loss > value); cases side by side per node`}
    >
      <div className={styles.row}>
        {[...nodes.values()].map((node) => {
          // A case without figures of the node vanishes here. One with figures but no distribution
          // stays, so that `NodeTail` can say so.
          const tails = shown.flatMap((each) => tailOf(node, each, view) ?? []);
          // Tails without a chart have no range and must not take part in the common one.
          const ranges = tails.flatMap(({ chart }) => (chart ? [tailRange(chart)] : []));
          // Curves in charts of their own can only be compared on the same axis.
          const range = ranges.length > 1 ? rangeOver(ranges) : undefined;
          return (
            <div key={node.key}>
              <RiskNodeName node={node} color={shown.length > 1 ? undefined : node.color} />
              <div className={styles.row}>
                {tails.map((tail) => (
                  <NodeTail key={tail.caseId} {...{ node, tail, range, onColor }} />
                ))}
              </div>
            </div>
          );
        })}
      </div>
    </AnalysisSection>
  );
}

interface NodeTailProps extends Pick<TailSectionProps, 'onColor'>, Pick<TailChartProps, 'range'> {
  node: RiskNode;
  /**
   * Derived from `tailOf`, so a change of what that returns is checked here too. The cases without
   * figures are already gone.
   */
  tail: NonNullable<ReturnType<typeof tailOf>>;
}

function NodeTail({ node, tail: { caseId, name, chart }, range, onColor }: NodeTailProps) {
  const styles = useStyles();
  const { colors } = useRiskView();
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (!chart) return <MutedText>{caseId}: no marginal.</MutedText>;
  const label = riskNodeLabel(node);
  // Names the node together with the case, so that a picked colour applies to this chart.
  const key = nodeColorKey(node, caseId);
  // Kept apart from `color`, since the picker must know whether a colour was picked or the node's
  // own one is showing.
  const own = colors?.[key];
  const color = own ?? node.color;
  return (
    <div className={styles.column}>
      <TailChart
        {...chart}
        range={range}
        color={color}
        caption={caseId}
        baseName={`tail-${name}-${caseId}`}
        actions={
          <Popover trapFocus>
            <PopoverTrigger disableButtonEnhancement>
              <IconButton
                name={`Chart colour for ${label} in ${caseId}`}
                tip={`Chart colour — ${label} · ${caseId}`}
                icon={<ColorSwatch color={color} size={14} />}
              />
            </PopoverTrigger>
            <PopoverSurface style={{ width: 220, padding: 12 }}>
              <ColorPicker
                color={own}
                onPick={(picked) => onColor(key, picked)}
                onDefault={() => onColor(key, undefined)}
                isDefault={!own}
                defaultLabel="Auto colour"
                defaultPreview={node.color}
              />
            </PopoverSurface>
          </Popover>
        }
      />
    </div>
  );
}

/** A node's distribution in a case that has figures of it. */
function tailOf({ key }: RiskNode, of: RiskCaseResult, { model, outdated, level, figuresOf }: RiskView) {
  const { caseId } = of;
  // Figures are matched by the derived key and not by their place in the list, which may differ
  // between cases.
  const figures = of.nodes.find((own) => riskNodeKey(own) === key);
  if (!figures) return undefined;
  // For an outdated report the model is not asked, so the chart is built from what is stored with
  // the figures. The same happens when the model has no marginal for the case.
  const found = outdated ? undefined : caseMarginal(model, caseId, figures);
  const bins = found?.marginal ?? storedMarginal(figures);
  // False when nothing was found in the model, so stored bins are drawn as not integer.
  const isInteger = found?.node.configuration.type === 'IntegerInterval';
  // Gives the bins the form of result values, with the mass as the value, so that `resultPicture`
  // can work from them when there is no result from the model.
  const told = bins?.bins.map(({ label, mass }) => ({ label, value: mass }));
  const picture = told && resultPicture(found?.result ?? { resultValues: told }, isInteger);
  // Needs both the bins and a picture. Otherwise `chart` is empty and the reader gets a message in
  // its place.
  const chart = bins &&
    picture && {
      picture,
      bins,
      statistics: found?.result.summaryStatistics,
      integer: isInteger,
      pctGrid: gridWith(figures.percentiles, level, figuresOf(figures, of).var.value),
      pct: level,
    };
  // An empty name falls back to the node's identifier; the name also goes into the file name of
  // the picture.
  return { caseId, name: figures.name || figures.node, chart };
}

/**
 * Spans all the ranges: [0, 10] and [5, 20] give [0, 20]. An empty list would give infinite ends,
 * but the caller asks only with two or more.
 */
function rangeOver(ranges: readonly (readonly [number, number])[]): [low: number, high: number] {
  return [Math.min(...ranges.map(([low]) => low)), Math.max(...ranges.map(([, high]) => high))];
}

/** So that the chart reads the very value that the table shows. */
function gridWith(
  grid: PercentileGrid = [],
  level: number,
  value: number | null | undefined,
): PercentileGrid {
  // Without a number or a grid there is nothing to put in. Otherwise an entry at the level is
  // replaced, or a new one is sorted in: 97.5 lands between 95 and 99. `filter` and the spread
  // make a new array, so sorting leaves the stored percentiles alone.
  if (typeof value !== 'number' || !grid.length) return grid;
  return [...grid.filter(([percent]) => percent !== level), [level, value] as const].sort(
    (a, b) => a[0] - b[0],
  );
}
