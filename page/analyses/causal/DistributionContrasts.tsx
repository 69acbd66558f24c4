/*
 * Shows how the factual and counterfactual outcome laws of one read differ: two quantile tables, a
 * line on the spread, and the chance of exceeding a typed threshold. The typed text lives in the
 * main component and goes into the contrasts hook, which hands back the quantile rows, the
 * threshold and one engine state for each chance. The number formatters are built once, on the
 * scale of the factual standard deviation, and passed down, so the tables and the spread line
 * round alike. Figures still on their way appear as an ellipsis, while the chance has its own
 * waiting and failure texts.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { NEEDS_CURRENT_ENGINE } from '../../engine/routes/routeClient';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { useModelStore } from '../../model/store/modelStore';
import type { EvaluationState } from '../../tables/laws/engineEvaluation';
import { causalFigure, chanceText, signedFigure, signedPoints } from './causalTexts';
import type { CounterfactualRead, QuantileEffect } from './counterfactualEffects';
import { distributionOf } from './outcomeLaws';
import { useCounterfactualContrasts } from './useCounterfactualContrasts';

const useStyles = makeStyles({
  caption: { marginTop: '4px', fontWeight: 600 },
  table: { width: '100%' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '4px 8px' },
  threshold: { width: '90px', '& input': { textAlign: 'right' } },
});

const NOTE =
  'The mean is one number. These compare the whole outcome distribution between the two worlds: the shift at each quantile (a robust median effect, and whether the tails move differently from the centre), the change in spread, and the chance of crossing a threshold. A quantile effect contrasts the two distributions; it is the quantile of the individual effect only under rank preservation (that needs the twin read jointly).';

interface DistributionContrastsProps {
  read: CounterfactualRead;
  node: Node;
}

/** How the distributions of both worlds differ beyond their means. */
export function DistributionContrasts({ read, node }: DistributionContrastsProps) {
  const styles = useStyles();
  // Kept as raw text, so a half-typed number survives in the field. The hook reads it and returns
  // the threshold that the placeholder and the P(> …) line show.
  const [typed, setTyped] = useState('');
  // Must stay above the early return, because React needs the same hooks to run in each render.
  const { contrasts, pending, threshold, chances } = useCounterfactualContrasts(read, node, typed);
  const { quantiles, tail, iqr } = contrasts;
  // The factual law comes first, which fixes the order of the pair. A law without a variance
  // counts as 0, and a variance slightly below zero is lifted to 0 so that the root is not NaN.
  const [before, after] = [read.factualOutcome, read.counterfactualOutcome].map((law) =>
    Math.sqrt(Math.max(0, distributionOf(law, node)?.variance ?? 0)),
  );
  // Two numbers that are known for sure differ by their difference alone.
  if (!before && !after) return null;
  // A certain factual world has SD 0, which gives no scale to round by, so 1 takes its place: SDs
  // of 0 and 2 give scale 1, SDs of 3 and 2 give scale 3.
  const scale = before || 1;
  // A finite value stays visible while a request runs. Once nothing is pending, a value that is
  // not finite gets whatever text its formatter gave.
  const waiting = (text: string, value: number) => (pending && !Number.isFinite(value) ? '…' : text);
  const figure = (value: number) => waiting(causalFigure(value, scale), value);
  const change = (value: number) => waiting(signedFigure(value, scale), value);
  // Equal spreads differ by a rounding error.
  const sameSpread = figure(iqr.factual) === figure(iqr.counterfactual);
  // A comparison with NaN is false in both directions, so a missing spread yields neither
  // "tightens" nor "widens".
  const widens = iqr.counterfactual > iqr.factual ? ' (widens)' : '';
  // Only the copy uses this list. It joins both tables into one and leaves out the first tail row,
  // which the table on screen still shows. The values stay unrounded numbers.
  const rows = [...quantiles, ...tail.slice(1)].map((each) => [
    quantileName(each),
    each.factual,
    each.counterfactual,
    each.effect,
  ]);
  return (
    <AnalysisSection
      title="Distribution contrasts"
      note={NOTE}
      copy={{
        what: 'the contrasts',
        tsv: () => tsvFromRows(['Quantile', 'Factual', 'Counterfactual', 'Effect'], rows),
      }}
    >
      <QuantileTable
        title="Quantile treatment effects"
        heads={['Quantile', 'Effect']}
        rows={quantiles}
        {...{ figure, change }}
      />
      <QuantileTable
        title="Upper tail (value-at-risk)"
        heads={['Percentile', 'Shift']}
        rows={tail}
        {...{ figure, change }}
      />
      <div>
        Spread — SD {figure(before)} → {figure(after)}; IQR {figure(iqr.factual)} →{' '}
        {figure(iqr.counterfactual)}
        {sameSpread ? '' : iqr.counterfactual < iqr.factual ? ' (tightens)' : widens}
      </div>
      <div className={styles.line}>
        Chance the outcome exceeds
        <NumberTextInput
          className={styles.threshold}
          aria-label="Chance the outcome exceeds"
          placeholder={threshold === undefined ? 'value' : causalFigure(threshold, scale)}
          value={typed}
          onText={setTyped}
        />
      </div>
      {threshold !== undefined && (
        <div>
          P(&gt; {causalFigure(threshold, scale)}) <Exceedance chances={chances} />
        </div>
      )}
    </AnalysisSection>
  );
}

/** How likely the outcome is greater, in both worlds. */
function Exceedance({ chances }: { chances: readonly EvaluationState[] }) {
  const display = useModelStore((state) => state.accuracyDisplay);
  // The order follows the chances, factual before counterfactual. An engine state that is not
  // done, or has no exceed result, leaves undefined in its place.
  const found = chances.map((state) => (state.status === 'done' ? state.results.exceed?.[0] : undefined));
  const [before, after] = found.map((chance) => chance?.value);
  // The type is tested, not the truth of the value, because a chance of 0 is a valid answer. Both
  // must be there, since the shift in points is the second minus the first.
  if (typeof before === 'number' && typeof after === 'number')
    return (
      <>
        <b>{found.map((chance) => chanceText(chance!, display)).join(' → ')}</b> (
        {signedPoints(after - before)} pts)
      </>
    );
  // Waiting goes before failure: while one of the two is pending, an error of the other is not
  // shown yet.
  if (chances.some(({ status }) => status === 'pending')) return 'asking the engine…';
  const failed = chances.find((state) => state.status === 'error');
  // An engine that cannot answer outranks an error. The last case has no second element, so the
  // tip is undefined there.
  const [text, tip] = chances.some(({ status }) => status === 'unavailable')
    ? [`${NO_FIGURE} (needs the current engine)`, NEEDS_CURRENT_ENGINE]
    : failed
      ? ['the engine could not read it', failed.message]
      : [NO_FIGURE];
  return (
    <AppTooltip content={tip} relationship="description">
      <span>{text}</span>
    </AppTooltip>
  );
}

/**
 * Percent 50 reads "Median", percent 95 reads "P95".
 */
function quantileName({ percent }: Pick<QuantileEffect, 'percent'>) {
  return percent === 50 ? 'Median' : `P${percent}`;
}

interface QuantileTableProps {
  title: string;
  heads: [first: string, last: string];
  /**
   * Each percent may occur once in a table, because it is the React key of its row.
   */
  rows: readonly QuantileEffect[];
  figure(value: number): string;
  change(value: number): string;
}

function QuantileTable({ title, heads: [first, last], rows, figure, change }: QuantileTableProps) {
  const styles = useStyles();
  const table = useTableStyles();
  return (
    <>
      <div className={styles.caption}>{title}</div>
      <table ref={alignFigures} className={mergeClasses(table.table, styles.table)} aria-label={title}>
        <thead>
          <tr>
            <th>{first}</th>
            <th align="right">Factual</th>
            <th align="right">Counterfactual</th>
            <th align="right">{last}</th>
          </tr>
        </thead>
        <tbody>
          {rows.map((each) => (
            <tr key={each.percent}>
              <td>{quantileName(each)}</td>
              <td align="right">{figure(each.factual)}</td>
              <td align="right">{figure(each.counterfactual)}</td>
              <td align="right">
                <b>{change(each.effect)}</b>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}
