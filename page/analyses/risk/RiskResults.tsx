/*
 * Shows stored risk figures at one level, as tables and charts, without running the analysis
 * again. One RiskView object carries nodes, colours, level and `figuresOf`, so the tables, the
 * caption and the copied text draw on the same values. Moving the percentile cursor or choosing a
 * colour writes to the analysis settings in the store, and the new level comes back as a prop from
 * the page; the choice of figures, the picked case and the compare switch are local state. `cases`
 * must not be empty, because its first entry is the last resort for the case shown.
 */
import { makeStyles, ToggleButton } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { CaseChips } from '../pickers/CaseChips';
import { riskTablesText } from './copyRiskTables';
import { figuresAtLevel } from './levelFigures';
import { PercentileCursor } from './PercentileCursor';
import { ExceedanceSection, TailSection } from './RiskCharts';
import { RiskHelp } from './RiskHelp';
import { RiskCaseTable, RiskCompareTable } from './RiskTables';
import { riskNodesOf } from './riskNodes';
import type { RiskCaseResult } from './riskReport';
import { fewBeyondNote, formatPercentNumber } from './riskTexts';
import { FIGURE_NAMES, type RiskView, RiskViewProvider, type ShownFigures, shownColumns } from './riskView';
import { useRiskLevelFill } from './useRiskLevelFill';

const useStyles = makeStyles({
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 12px' },
  end: { marginLeft: 'auto' },
  warning: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorStatusWarningForeground1)' },
});

const FIGURES: readonly (readonly [ShownFigures, string])[] = [
  ['both', 'VaR & CVaR'],
  ['var', 'VaR'],
  ['cvar', 'CVaR'],
];

interface RiskResultsProps {
  analysis: AnalysisOf<'risk'>;
  cases: readonly RiskCaseResult[];
  level: number;
  running: boolean;
}

/** Tables and charts of a risk analysis at the chosen level. */
export function RiskResults({ analysis, cases, level, running }: RiskResultsProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const display = useModelStore((state) => state.accuracyDisplay);
  const activeCaseId = useModelStore((state) => state.activeCaseId);
  const [shown, setShown] = useState<ShownFigures>('both');
  const [wantsCompare, setWantsCompare] = useState(false);
  const [pickedCase, setPickedCase] = useState<string>();
  const fillOf = useRiskLevelFill(cases, level);
  // A network that the model no longer has, or one with an empty name, goes by its id.
  const nodes = useMemo(() => riskNodesOf(cases, (id) => networkById(model, id)?.name || id), [cases, model]);
  const colors = analysis.settings.nodeColors;
  const view: RiskView = {
    ...{ model, cases, nodes, colors, level, shown, display },
    outdated: isAnalysisStale(model, analysis),
    // Works the figures out at each lookup from the node, its case, the level and the node's fill,
    // so a moved cursor changes them without a new report.
    figuresOf: (node, of) => figuresAtLevel(node, of, { level, display, fill: fillOf(node) }),
  };

  const several = cases.length > 1;
  // The wish to compare stays in state when only one case is left, but has no effect until there
  // are several again.
  const comparing = several && wantsCompare;
  const caseOf = (id: string | undefined) => cases.find(({ caseId }) => caseId === id);
  // The picked case comes first, then the model's active case, then the first one with figures.
  // With figures for a and b, nothing picked and c active, a is shown. A picked case that a new
  // result no longer holds is simply not found, so the choice falls through without a reset.
  const shownCase = caseOf(pickedCase) ?? caseOf(activeCaseId) ?? cases[0];
  const shownCases = comparing ? cases : [shownCase];
  const fewBeyond = fewBeyondNote(shownCases, level);
  // Taken from `getState` without a subscription, as the action is only called and not rendered.
  const { updateAnalysisSettings } = useModelStore.getState();
  return (
    <RiskViewProvider value={view}>
      {several && (
        <div className={styles.line}>
          Case shown
          <CaseChips
            ariaLabel="Case shown"
            caseIds={cases.map(({ caseId }) => caseId)}
            chosen={shownCases.map(({ caseId }) => caseId)}
            disabled={comparing}
            onToggle={setPickedCase}
          />
          <AppTooltip
            content="Every case at once: the exceedance curves overlaid, VaR and CVaR side by side"
            relationship="description"
          >
            <ToggleButton size="small" checked={comparing} onClick={() => setWantsCompare(!wantsCompare)}>
              Compare cases
            </ToggleButton>
          </AppTooltip>
        </div>
      )}
      <PercentileCursor
        label="Confidence / percentile"
        pct={level}
        onChange={(chosen) => updateAnalysisSettings(analysis.id, { level: chosen })}
      />
      <RiskHelp dd={cases.every(({ engine }) => engine === 'dd')} />
      <div className={styles.line}>
        <SegmentedChoice
          ariaLabel="Figures"
          value={shown}
          options={FIGURES}
          disabled={running}
          onChange={(chosen) => setShown(chosen)}
        />
        <span className={styles.end}>
          <CopyTsvButton what="tables" tsv={() => riskTablesText(view)} />
        </span>
      </div>
      <Caption view={view} shown={shownCases} comparing={comparing} />
      {fewBeyond && <div className={styles.warning}>{fewBeyond}</div>}
      {comparing ? (
        <RiskCompareTable />
      ) : (
        shownCases.map((each) => <RiskCaseTable key={each.caseId} of={each} />)
      )}
      <ExceedanceSection shown={shownCases} comparing={comparing} disabled={running} />
      <TailSection
        shown={shownCases}
        onColor={(key, color) => {
          // Takes the key out before setting it, so a missing colour removes the entry: from { a:
          // red, b: blue }, key a without a colour leaves { b: blue }. The stored object itself is
          // not changed.
          const { [key]: _, ...others } = colors ?? {};
          updateAnalysisSettings(analysis.id, { nodeColors: color ? { ...others, [key]: color } : others });
        }}
      />
    </RiskViewProvider>
  );
}

interface CaptionProps {
  view: RiskView;
  shown: readonly RiskCaseResult[];
  comparing: boolean;
}

function Caption({ view, shown, comparing }: CaptionProps) {
  const { cases, level, display, figuresOf } = view;
  const columns = shownColumns(view.shown);
  // With a single column `second` is undefined, and the "and" part of the sentence is left out.
  const [first, second] = columns.map((column) => FIGURE_NAMES[column]);
  // The ± is mentioned only if a shown case has an error in a column on display: with VaR alone
  // chosen, an error on CVaR does not count. The comparison table prints no errors, so nothing is
  // said of them there.
  const hasErrors =
    !comparing &&
    shown.some((each) =>
      each.nodes.some((node) => {
        const figures = figuresOf(node, each);
        return columns.some((column) => figures[column].error !== undefined);
      }),
    );
  const isExact = cases.some(({ nodes }) => nodes.some(({ exact }) => exact));
  return (
    <MutedText>
      <b>{first}</b>
      {second && (
        <>
          {' '}
          and <b>{second}</b>
        </>
      )}{' '}
      at the <b>{formatPercentNumber(level)}%</b> confidence,{' '}
      {comparing ? 'every case side by side' : cases.length > 1 ? 'for the case shown' : 'for the case'}
      {hasErrors &&
        (display === 'se'
          ? ', with ± the bootstrap standard error on TRAVEX cases'
          : ', with ± the 90% interval half-width (from the bootstrap error) on TRAVEX cases')}
      .
      {isExact &&
        ' ▲ = exact: computed in closed form from the node’s exact distribution, so there is no sampling error.'}
    </MutedText>
  );
}
