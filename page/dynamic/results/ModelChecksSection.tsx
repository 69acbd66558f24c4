/*
 * Draws the checks of how well the model fits its data, one chart per residual and one for all the
 * readings together. collectResidualChecks derives both from the result, including the steps that
 * lie outside the lines; the components here choose what to show and put it into words. Both chart
 * components give ResidualChart one value per step, with arrays running parallel to the labels,
 * and both build their summary sentence with countText.
 */
import { makeStyles } from '@fluentui/react-components';
import type { Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { counted } from '../../../common/text/countTexts';
import { numberFormatter } from '../../engine/figures/figureTexts';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { ResidualChart } from '../charts/ResidualChart';
import { RESIDUAL_BOUND } from '../charts/seriesCharts';
import { collectResidualChecks, type NisCheck, type ResidualCheck } from './residualChecks';

const useStyles = makeStyles({
  section: { display: 'flex', flexDirection: 'column', gap: '12px' },
  heading: {
    alignSelf: 'flex-start',
    margin: 0,
    fontSize: '15px',
    lineHeight: '20px',
    color: 'var(--colorNeutralForeground1)',
  },
  title: { fontWeight: 600, marginRight: 'auto', color: 'var(--colorNeutralForeground1)' },
});

/**
 * Begins with a space because it is appended straight after another sentence. It is shown when
 * exact is false, not when it is undefined, so a result that says nothing about exactness makes no
 * claim of sampling.
 */
const SAMPLED = " Sampled: from the calculation's particles, so it carries sampling error.";

/**
 * Keyed by the kind of a residual check. The word goes into the title, the chart's label and the
 * picture's file name, the detail into the hover text, and the text into the paragraph above the
 * chart.
 */
const KINDS = {
  reading: {
    word: 'reading residual',
    detail: 'residual',
    text: "The reading minus the model's value for it given all the data, in standard deviations: a step outside the lines is a reading the model does not explain (an outlier).",
  },
  state: {
    word: 'state disturbance',
    detail: 'disturbance',
    text: 'The change entering the variable at each step beyond what the model expects, given all the data, in standard deviations: a step outside the lines is a break in the variable.',
  },
} as const;

interface ModelChecksSectionProps {
  network: Network;
  result: DbnResult;
  labels: readonly string[];
  /** The nodes whose residuals are drawn. */
  shownIds: readonly string[];
}

/** Shows whether the network fits its time table, step by step. */
export function ModelChecksSection({ network, result, labels, shownIds }: ModelChecksSectionProps) {
  const styles = useStyles();
  const { residuals, nis } = collectResidualChecks(result, network);
  // The choice of nodes narrows the residuals alone. The NIS covers all the readings at once, so
  // it stays on view even when no chosen node has a residual, and the section disappears when
  // neither is left.
  const shown = residuals.filter(({ node }) => shownIds.includes(node));
  if (!shown.length && !nis) return null;
  return (
    <section className={styles.section} aria-label="Model checks">
      <AppTooltip
        relationship="description"
        content="Is the model right for this data? Each check is near zero (or within its lines) when the model fits; a step outside the 95% lines is marked."
      >
        <h3 className={styles.heading}>Model checks</h3>
      </AppTooltip>
      {shown.map((check) => (
        <ResidualOverTime
          key={`${check.node} ${check.kind}`}
          check={check}
          labels={labels}
          networkName={network.name}
        />
      ))}
      {nis && <NisOverTime nis={nis} labels={labels} networkName={network.name} />}
    </section>
  );
}

/**
 * The total counts finite values, not steps, so gaps are not taken for steps that passed. With
 * values 1.96, -1.97, null and 3 and the steps 1 and 3 outside, the sentence speaks of 2 out of 3.
 */
function countText(outside: readonly number[], values: readonly unknown[]) {
  if (!outside.length) return 'Every step inside the 95% lines.';
  return `${outside.length} of ${counted(values.filter(isFiniteNumber).length, 'step')} outside the 95% lines.`;
}

interface ResidualOverTimeProps {
  check: ResidualCheck;
  labels: readonly string[];
  networkName: string;
}

function ResidualOverTime({ check, labels, networkName }: ResidualOverTimeProps) {
  const styles = useStyles();
  const { name, kind, residual, outside } = check;
  const { word, text, detail } = KINDS[kind];
  // The chart draws the standardised values, while mean and sd serve the hover text, which gives
  // the same residual before it is standardised.
  const { standardised, mean, sd, exact } = residual;
  // The bound is the same at every step but is repeated for each, as the chart takes its lines as
  // arrays; the lower line is this one negated.
  const lines = standardised.map(() => RESIDUAL_BOUND);
  // Returns null at a step without a finite mean, so there is no detail to show there.
  const read = (step: number) => {
    const [value, spread] = [mean?.[step], sd?.[step]];
    if (!isFiniteNumber(value)) return null;
    // The spread sets the scale for rounding, so value and SD are written to matching precision.
    // Without a spread the size of the value does so, and a scale of zero is replaced by 1: a mean
    // of 0 with no SD is formatted at scale 1.
    const format = numberFormatter((isFiniteNumber(spread) ? spread : Math.abs(value)) || 1);
    return `${detail} ${format(value)}${isFiniteNumber(spread) ? ` (SD ${format(spread)})` : ''}`;
  };
  return (
    <ChartImageMenu
      baseName={`${networkName} - ${name} - ${word}`}
      before={
        <span className={styles.title}>
          {name}: {word}
        </span>
      }
    >
      <MutedText>
        {text} {countText(outside, standardised)}
        {exact === false && SAMPLED}
      </MutedText>
      <ResidualChart
        times={labels}
        values={standardised}
        lower={lines.map((bound) => -bound)}
        upper={lines}
        zero
        outside={outside}
        label={`${name}: ${word}, standardised, with its 95% lines`}
        yTitle="standardised"
        detail={read}
      />
    </ChartImageMenu>
  );
}

/**
 * Takes the props of the residual chart with the check swapped for the NIS. The NIS belongs to no
 * single node, so its title and file name are fixed.
 */
function NisOverTime({ nis, labels, networkName }: Omit<ResidualOverTimeProps, 'check'> & { nis: NisCheck }) {
  const styles = useStyles();
  const { value, dof, lower, upper, exact, outside, approximateBounds } = nis;
  // One finite upper bound is enough for the count to be given. Without any, countText would
  // report every step inside lines that are not there, so the sentence says that none were sent.
  // The remark on approximate bounds follows the count and depends on it being shown.
  const bounds = upper?.some(isFiniteNumber)
    ? countText(outside, value) +
      (approximateBounds
        ? " With several readings at a step, this calculation adds each reading's own surprise, so the bounds are approximate."
        : '')
    : 'The engine sent no 95% bounds for it, so none are drawn.';
  return (
    <ChartImageMenu
      baseName={`${networkName} - NIS`}
      before={<span className={styles.title}>All the readings together: normalised innovation squared</span>}
    >
      <MutedText>
        At each step, how surprising that step's readings were given the data before it, summed over the
        readings (chi-square under the model, its degrees of freedom the number of readings). {bounds}
        {exact === false && SAMPLED}
      </MutedText>
      <ResidualChart
        times={labels}
        values={value}
        lower={lower}
        upper={upper}
        outside={outside}
        label="All the readings: normalised innovation squared per step"
        yTitle="NIS"
        detail={(step) => (isFiniteNumber(dof[step]) ? `${counted(dof[step], 'degree')} of freedom` : null)}
      />
    </ChartImageMenu>
  );
}
