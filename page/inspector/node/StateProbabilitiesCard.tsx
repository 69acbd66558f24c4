/*
 * Tabulates the probability of each state of a node, with a note on its precision beside it, and
 * copies the same figures as tab-separated text. The shown result decides which precision applies:
 * errors are used for sampled figures and for steps of a dynamic network, and are dropped where
 * the figure is exact. The note for a state is chosen by one function from the value, the error
 * and the number of particles. Table and copy both match errors to states by position, so the two
 * lists must keep the same order.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { CopyRegular } from '@fluentui/react-icons';
import type { Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { NodeResult } from '../../../common/document/resultTypes';
import { FEW_PARTICLES_SUPPORT } from '../../calculation/precision/figureErrorTexts';
import { SharpenButton } from '../../calculation/precision/SharpenButton';
import {
  type AccuracyDisplay,
  accuracyDisplayLabel,
  displayedError,
} from '../../engine/figures/figureAccuracy';
import { formatProbability } from '../../engine/figures/figureTexts';
import { wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip, TruncationTooltip } from '../../kit/controls/Tooltips';
import { copyToClipboard, tsvCell } from '../../kit/text/clipboardText';
import { MutedText } from '../../kit/text/MutedText';
import { figureExactness, isExactState } from '../../model/cases/figureExactness';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { useModelStore } from '../../model/store/modelStore';
import { ExactBadge } from './ExactBadge';
import { ResultChooser } from './ResultChooser';
import { useFigureStyles } from './useFigureStyles';
import { useShownResult } from './useShownResult';

/**
 * Shared by the table and the copied text, so that both name such a state alike.
 */
const LOGICAL_ZERO = 'logical zero';

const useStyles = makeStyles({
  table: { width: '100%', '& td': { whiteSpace: 'nowrap' } },
  muted: { color: 'var(--colorNeutralForeground3)' },
});

/** The probabilities of a node's states with their precision. */
export function StateProbabilitiesCard({ node }: { node: Node }) {
  const styles = useStyles();
  const figureStyles = useFigureStyles();
  const tableStyles = useTableStyles();
  const model = useModelStore((state) => state.model);
  const display = useModelStore((state) => state.accuracyDisplay);
  const shown = useShownResult(node);
  const { networkId, dataSet, step, result } = shown;
  // A dynamic step brings its own count of drawn particles and no replicates; other results take
  // both from the diagnostics of their network. Without diagnostics the count is 0, which turns
  // off the upper bound in statePrecision.
  const { particles = 0, replicates } = step.dynamic
    ? { particles: step.drawn }
    : (entryOf(dataSet?.diagnostics, networkId) ?? {});
  const statistics = result?.summaryStatistics;
  const isParticle = isOnParticles(dataSet, networkId) && !step.dynamic;
  // Asked only for results on particles outside dynamic steps. Elsewhere it stays undefined, so
  // the card makes no claim of exactness and shows no badge.
  const exactness = isParticle ? figureExactness(model, dataSet, networkId, node.id, statistics) : undefined;
  const exact = !!exactness && isExactState(exactness);
  // An exact state loses its errors here even when the result carries some, and with them go the ±
  // heading, the bounds for rare states and the line on sampling precision.
  const errors = (isParticle && !exact) || step.dynamic ? statistics?.stateSamplingErrors : undefined;
  const hasValues = !!result?.resultValues.length;
  // The third column also appears without errors when some state is impossible. Its heading is
  // then empty, and only the impossible states have a text in it.
  const hasNotes = !!errors || !!statistics?.impossibleStates?.length;
  return (
    <div className={figureStyles.card}>
      <div className={figureStyles.head}>
        <ResultChooser shown={shown} />
        <span className={figureStyles.end}>
          <IconButton
            name="Copy state probabilities"
            tip="Copy state probabilities (for .csv)"
            icon={<CopyRegular />}
            disabled={!hasValues}
            onClick={() => copyToClipboard(stateProbabilitiesTsv(result!, errors, display, replicates))}
          />
        </span>
      </div>
      {!hasValues && <MutedText>No results for this case yet — calculate the model.</MutedText>}
      {exact && hasValues && <ExactBadge ex={exactness} />}
      {hasValues && (
        <div className={tableStyles.frame}>
          <table className={mergeClasses(tableStyles.table, styles.table)}>
            <thead>
              <tr>
                <th scope="col">State</th>
                <th scope="col" align="right">
                  p
                </th>
                {hasNotes && (
                  <th scope="col" align="right">
                    {errors && `± ${accuracyDisplayLabel(display)}`}
                  </th>
                )}
              </tr>
            </thead>
            <tbody>
              {result.resultValues.map(({ label, value }, i) => {
                // The error is found by the index of the state, but impossibility by its label.
                const precision = statePrecision({
                  value,
                  particles,
                  replicates,
                  display,
                  error: errors?.[i],
                  sampled: !!errors,
                  impossible: !!statistics?.impossibleStates?.includes(label),
                });
                // The cell shows the formatted probability, and its title gives the number in
                // full.
                return (
                  <tr key={label}>
                    <td className={tableStyles.cut}>
                      <TruncationTooltip content={label}>
                        <div className={figureStyles.cut}>{label}</div>
                      </TruncationTooltip>
                    </td>
                    <td align="right" title={String(value)}>
                      {formatProbability(value)}
                    </td>
                    {hasNotes && (
                      <AppTooltip relationship="description" content={precision?.tip}>
                        <td align="right" className={styles.muted}>
                          {precision?.text}
                        </td>
                      </AppTooltip>
                    )}
                  </tr>
                );
              })}
            </tbody>
          </table>
        </div>
      )}
      {errors && isParticle && hasValues && (
        <div className={figureStyles.foot}>
          <AppTooltip relationship="description" content={PRECISION_TIPS[display]}>
            <span className={styles.muted}>{samplingPrecisionText(particles, replicates)}</span>
          </AppTooltip>
          <SharpenButton
            tip="These probabilities tighten with the sampled quantities this node depends on: sharpen one of those."
            preset={{ network: networkId }}
          />
        </div>
      )}
    </div>
  );
}

const PRECISION_TIPS: Record<AccuracyDisplay, string> = {
  se: 'The ± is the standard error of each state probability, from batch means over the particles (with the replicates’ scatter, when the run had replicates).',
  interval:
    "The ± is the half-width of a 90% interval on each state probability — precision of the ESTIMATE from batch means over the particles, not uncertainty about the state itself. A state under the sampler's resolution shows its 95% upper bound instead.",
};

/**
 * With 20000 particles and 4 replicates this reads "Sampling precision from 20,000 particles (4
 * replicates)." The part in brackets is left out when the replicates are undefined or 0.
 */
export function samplingPrecisionText(particles: number, replicates?: number): string {
  const runs = replicates ? ` (${replicates} replicates)` : '';
  return `Sampling precision from ${particles.toLocaleString('en-GB')} particles${runs}.`;
}

/**
 * What the choice of a note needs to know about one state. The flag for sampling is separate from
 * the error, because a result may carry errors and still have none for this state.
 */
interface StateFigure {
  value: number;
  error?: number;
  /** The result carries errors. */
  sampled: boolean;
  impossible: boolean;
  particles: number;
  /** Independent runs that the errors come from: few of them tell it roughly. */
  replicates?: number;
  display: AccuracyDisplay;
}

/** What stands beside a state's probability. */
export function statePrecision(figure: StateFigure) {
  const { value, error, sampled, impossible, particles, replicates, display } = figure;
  // Comes first, since an impossible state has the value 0 and would otherwise pass for one that
  // few particles support and get an upper bound.
  if (impossible)
    return {
      text: LOGICAL_ZERO,
      tip: 'A logical zero: the model itself rules this state out (a zero table row, prior or received marginal), so there is nothing to estimate.',
    };
  // The product is the number of particles behind the state: 0.0004 of 10,000 is 4, which is under
  // the limit of about ten named in the tip, so a bound replaces the ±. A count of 0 must be kept
  // out, because the product would be 0 for any value and every state would seem unsupported.
  if (sampled && particles > 0 && value * particles < FEW_PARTICLES_SUPPORT)
    return {
      text: `≤ ${formatProbability(wilsonUpperBound(value, particles))}`,
      tip: 'Fewer than ~10 particles support this state, so a sampling error means little; this is the 95% upper bound on its probability.',
    };
  // Only a missing error leaves the cell empty. An error of 0 is a figure like any other and is
  // shown.
  if (error === undefined) return null;
  return { text: `±${formatProbability(displayedError(error, display, replicates, particles))}` };
}

/** The states for a spreadsheet, their numbers in full. */
export function stateProbabilitiesTsv(
  { resultValues, summaryStatistics }: Pick<NodeResult, 'resultValues' | 'summaryStatistics'>,
  errors: readonly number[] | undefined,
  display: AccuracyDisplay,
  replicates?: number,
): string {
  // Gives the words for an impossible state, an empty cell for a missing error, and otherwise the
  // error as an unformatted number, so that a spreadsheet can calculate with it.
  const precision = (label: string, i: number) => {
    if (summaryStatistics?.impossibleStates?.includes(label)) return LOGICAL_ZERO;
    return errors?.[i] === undefined ? '' : displayedError(errors[i], display, replicates);
  };
  // Labels go through tsvCell because a raw tab or line break in one would upset the columns. The
  // third cell is added under the same condition as its heading below, which keeps rows and head
  // equally long: three cells with errors, two without.
  const rows = resultValues.map(({ label, value }, i) => [
    tsvCell(label),
    value,
    ...(errors ? [precision(label, i)] : []),
  ]);
  const head = ['State', 'Probability', ...(errors ? [`± ${accuracyDisplayLabel(display)}`] : [])];
  // Tabs part the cells and line feeds the rows, with none after the last row. With no states,
  // only the head is left.
  return [head, ...rows].map((row) => row.join('\t')).join('\n');
}
