/*
 * Lays out one report on a regression's data as a dependence matrix, a scatter-plot matrix and a
 * classical screen of the rows. It keeps no state of its own: the chosen measure and the classical
 * switch come in as props, and changes go back through the callbacks. Rows marked by the
 * calculated network take precedence over the classical flags, both for the rings in the scatter
 * plots and for the note that explains them. The classical screen below follows the switch alone.
 */
import { Switch } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { ClassicalRows, PairwiseDataReport } from '../../../common/routes/learningRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { axisNumber } from '../../kit/charts/axisNumber';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import type { DependencyCoefficient } from '../../widgets/charts/chartNumbers';
import { DependencyHeatMap, matrixSize } from '../../widgets/charts/DependencyHeatMap';
import type { PairsToDraw } from '../../widgets/charts/dependencyReport';
import { ClassicalRowsTable } from './ClassicalRowsTable';
import { ScatterPlotMatrix, scatterMatrixSize } from './ScatterPlotMatrix';
import { isCategorical, type RowFlags } from './scatterPanels';

/**
 * Pairs of value and label; the value goes back through onCoefficient and picks what the heat map
 * shows.
 */
const MEASURES = [
  ['pearson', 'Pearson'],
  ['spearman', 'Spearman'],
  ['mi', 'Mutual information'],
] as const;

interface PairwiseDataViewProps {
  /**
   * Pairs in the report refer to columns by their position in its variables, so that order must
   * not change on the way to the charts.
   */
  report: PairwiseDataReport;
  coefficient: DependencyCoefficient;
  onCoefficient(coefficient: DependencyCoefficient): void;
  /** Begins the names of saved pictures. */
  fileBase: string;
  /** Rows that the calculated network finds odd. */
  marked?: RowFlags;
  /**
   * Decides by itself whether the classical rows are drawn. Without onShowClassical no switch
   * appears, so the caller has to pass true for them to show.
   */
  showClassical: boolean;
  /** Absent while there is no network yet: then the classical rows always show. */
  onShowClassical?(show: boolean): void;
}

/** A regression's data, every pair of columns, and the rows that a classical fit finds odd. */
export function PairwiseDataView({
  report,
  coefficient,
  onCoefficient,
  fileBase,
  marked,
  showClassical,
  onShowClassical,
}: PairwiseDataViewProps) {
  const { variables, cells, collinear, fit, notes } = report;
  // Built again only for another report object, so switching the measure hands the heat map the
  // same matrix.
  const matrix = useMemo(() => dependencyOf(report), [report]);
  const outcome = variables.find(({ role }) => role === 'outcome');
  // Hiding the diagnostics also takes the classical rings out of the scatter plots, since both
  // read this value.
  const shownFit = showClassical ? fit : undefined;
  // An empty map counts as no marks, which lets the classical rows supply the rings instead.
  const flags = marked?.size ? marked : undefined;
  const nameOf = (i: number) => variables[i].name;
  return (
    <>
      <AnalysisSection
        title="The data, pair by pair"
        note="Each regressor with the outcome, and the regressors with each other: Pearson (straight-line), Spearman (any steady rise or fall) and mutual information (any dependence, in bits; the matrix shows it as a share of the most the two could share). The same measures as the dependency matrix, on the data."
      >
        <SegmentedChoice ariaLabel="Show" value={coefficient} options={MEASURES} onChange={onCoefficient} />
        <ChartImageMenu
          baseName={`${fileBase}-dependence`}
          maxWidth={matrixSize(variables.map(({ name }) => name)).width}
        >
          <DependencyHeatMap report={matrix} coefficient={coefficient} />
        </ChartImageMenu>
        {outcome && isCategorical(outcome) && !outcome.ordered && (
          <div>
            {outcome.name} has categories with no order, so with it Pearson shows the correlation ratio η (how
            much of a regressor’s spread the categories account for, 0 to 1) and between two categorical
            columns Cramér’s V; Spearman is blank.
          </div>
        )}
        {collinear.length > 0 && (
          <div>
            Strongly correlated regressors:{' '}
            {collinear
              .map(({ a, b, pearson }) => `${nameOf(a)} and ${nameOf(b)} (r = ${axisNumber(pearson)})`)
              .join('; ')}
            . The network finds their joint effect well but each one’s coefficient poorly.
          </div>
        )}
      </AnalysisSection>
      <AnalysisSection title="Scatter-plot matrix" note={scatterNote(flags, shownFit)}>
        <ChartImageMenu baseName={`${fileBase}-pairs`} maxWidth={scatterMatrixSize(variables.length).size}>
          <ScatterPlotMatrix
            variables={variables}
            cells={cells}
            rows={flags ? undefined : shownFit?.rows}
            marked={flags}
          />
        </ChartImageMenu>
      </AnalysisSection>
      {fit && onShowClassical && (
        <AppTooltip
          content="The classical least-squares (or IRLS) fit's residuals, leverage and Cook's distance. The Bayesian check of each row is its tail probability under the calculated network, below."
          relationship="description"
        >
          <Switch
            label="Classical diagnostics"
            checked={showClassical}
            onChange={(_, { checked }) => onShowClassical(checked)}
            style={{ alignSelf: 'flex-start' }}
          />
        </AppTooltip>
      )}
      {shownFit && <ClassicalScreen fit={shownFit} isAll={!onShowClassical} />}
      {notes.map((note) => (
        <div key={note}>{note}</div>
      ))}
    </>
  );
}

/** The columns as the dependency matrix takes nodes. */
function dependencyOf({ variables, cells }: PairwiseDataReport): PairsToDraw {
  // The nodes keep the order of the variables, because the cells point to them by position. Column
  // names serve as node ids too.
  return {
    isOfData: true,
    nodes: variables.map((variable) => ({
      node: variable.name,
      name: variable.name,
      type: isCategorical(variable) ? 'labelled' : 'continuous',
    })),
    cells: cells.map((cell) => ({ ...cell, sameBlock: true })),
  };
}

/**
 * Must make the same choice as the props of the scatter-plot matrix, or the note would credit the
 * rings to the wrong check.
 */
function scatterNote(marked: RowFlags | undefined, fit: ClassicalRows | undefined) {
  // Ends up false or undefined when there is no fit or none of its rows is flagged; the sentence
  // about ringed points is then left out.
  const who = marked
    ? 'the calculated network finds in its far tail'
    : fit?.rows.some(standsOut) && 'the classical screen flags';
  return `Below the diagonal each pair’s scatter; above it the pair’s Pearson (r), Spearman (ρ) and mutual information (bits).${
    who ? ` Ringed points are the rows ${who} (below), in every panel.` : ''
  }`;
}

/**
 * Either flag is enough. The scatter-plot matrix applies the same test when it rings rows, so a
 * change here has to be made there as well.
 */
const standsOut = ({ outlier, influential }: ClassicalRows['rows'][number]) => outlier || influential;

/** `isAll`: there is nothing else that screens the rows yet. */
function ClassicalScreen({ fit, isAll }: { fit: ClassicalRows; isAll: boolean }) {
  // The thresholds only go into the explanation; the flags on the rows come with the report. A
  // missing residual threshold is shown as 3. As an example of the rule in the note, 4 / rows is
  // 0.02 for 200 rows.
  const { method, residualKind, thresholds, rows } = fit;
  // The table gets only these rows, while the copy command takes the whole fit.
  const found = rows.filter(standsOut);
  return (
    <AnalysisSection
      title={isAll ? 'Classical screen of the rows' : 'Rows that stand out (classical)'}
      copy={{ what: 'every row’s diagnostics', tsv: () => diagnosticsTsv(fit) }}
      note={`From the classical fit (${method.toLowerCase()}): an outlier has a ${residualKind} residual beyond ±${thresholds.residual ?? 3}; an influential row moves the fit, a Cook’s distance above ${axisNumber(thresholds.cooks)} (4 / rows).${
        isAll
          ? ' The network is not calculated yet, so this classical screen is all there is; once it is, Data and fit plots shows each row’s tail probability under it.'
          : ''
      }`}
    >
      {found.length ? <ClassicalRowsTable rows={found} /> : <div>No row stands out.</div>}
    </AnalysisSection>
  );
}

/**
 * Covers every row of the fit, flagged or not. The figures are passed on without the rounding used
 * for display, row numbers start at 1 as on screen, and an unset flag is an empty field.
 */
function diagnosticsTsv({ rows }: ClassicalRows) {
  return tsvFromRows(
    ['row', 'fitted', 'residual', 'leverage', 'Cook’s distance', 'outlier', 'influential'],
    rows.map(({ row, fitted, residual, leverage, cooks, outlier, influential }) => [
      row + 1,
      fitted,
      residual,
      leverage,
      cooks,
      outlier ? 'yes' : '',
      influential ? 'yes' : '',
    ]),
  );
}
