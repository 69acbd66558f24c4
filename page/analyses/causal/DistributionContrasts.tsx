import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useState } from 'react';
import { NEEDS_CURRENT_ENGINE } from '../../engine/routes/routeClient';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { causalFigure, percentText, signedFigure, signedPoints } from './causalTexts';
import type { CounterfactualRead, QuantileEffect } from './counterfactualEffects';
import { summariseMarginal } from './outcomeLaws';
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
  integer: boolean;
}

/** How the distributions of both worlds differ beyond their means. */
export function DistributionContrasts({ read, integer }: DistributionContrastsProps) {
  const styles = useStyles();
  const [typed, setTyped] = useState('');
  const { contrasts, threshold, ...exceedance } = useCounterfactualContrasts(read, integer, typed);
  const { quantiles, tail, spread } = contrasts;
  // Two numbers that are known for sure differ by their difference alone.
  if (!spread || (!spread.sd.factual && !spread.sd.counterfactual)) return null;
  const scale = summariseMarginal(read.factualOutcome, integer)?.std || 1;
  const figure = (value: number) =>
    exceedance.pending && !Number.isFinite(value) ? '…' : causalFigure(value, scale);
  const change = (value: number) =>
    exceedance.pending && !Number.isFinite(value) ? '…' : signedFigure(value, scale);
  const { sd, iqr } = spread;
  const widens = iqr.counterfactual > iqr.factual ? ' (widens)' : '';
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
        Spread — SD {figure(sd.factual)} → {figure(sd.counterfactual)}; IQR {figure(iqr.factual)} →{' '}
        {figure(iqr.counterfactual)}
        {iqr.counterfactual < iqr.factual ? ' (tightens)' : widens}
      </div>
      <div className={styles.line}>
        Chance the outcome exceeds
        <Input
          size="small"
          className={styles.threshold}
          aria-label="Chance the outcome exceeds"
          inputMode="decimal"
          placeholder={threshold === undefined ? 'value' : causalFigure(threshold, scale)}
          value={typed}
          onChange={(_, { value }) => setTyped(value)}
        />
      </div>
      {threshold !== undefined && (
        <div>
          P(&gt; {causalFigure(threshold, scale)}) <Exceedance {...exceedance} />
        </div>
      )}
    </AnalysisSection>
  );
}

function Exceedance({
  exceedance,
  pending,
  unavailable,
  error,
}: Omit<ReturnType<typeof useCounterfactualContrasts>, 'contrasts' | 'threshold'>) {
  if (exceedance && Number.isFinite(exceedance.delta))
    return (
      <>
        <b>
          {percentText(exceedance.factual)} → {percentText(exceedance.counterfactual)}
        </b>{' '}
        ({signedPoints(exceedance.delta)} pts)
      </>
    );
  if (pending) return 'asking the engine…';
  const [text, tip] = unavailable
    ? [`${NO_FIGURE} (needs the current engine)`, NEEDS_CURRENT_ENGINE]
    : error
      ? ['the engine could not read it', error]
      : [NO_FIGURE];
  return (
    <AppTooltip content={tip} relationship="description">
      <span>{text}</span>
    </AppTooltip>
  );
}

function quantileName({ tau }: Pick<QuantileEffect, 'tau'>) {
  return tau === 0.5 ? 'Median' : `P${Math.round(100 * tau)}`;
}

interface QuantileTableProps {
  title: string;
  heads: [first: string, last: string];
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
      <table className={mergeClasses(table.table, styles.table)} aria-label={title}>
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
            <tr key={each.tau}>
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
