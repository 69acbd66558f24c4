/*
 * Presents a stored counterfactual result: a headline answer, a chart of the factual and the
 * counterfactual distribution, and a note on how the figures were obtained. Whether the result has
 * a mean effect decides between two layouts: numbers get means, medians and contrasts, while other
 * outcomes get the probability of one state and a table of them all. Nothing is calculated by the
 * engine here; the texts are derived from the record, whose optional parts may be absent.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { ArrowRightRegular } from '@fluentui/react-icons';
import type { ReactNode } from 'react';
import type { Node } from '../../../common/document/documentTypes';
import { grouped } from '../../../common/text/countTexts';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { NO_FIGURE } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { CausalAnswer } from './CausalAnswer';
import type { CausalScope } from './causalScope';
import {
  causalFigure,
  doText,
  percentText,
  SAMPLED_RUN,
  signedPoints,
  spokenChange,
  spokenFigure,
  twinRoutingTexts,
} from './causalTexts';
import type { CounterfactualRead } from './counterfactualEffects';
import { defaultOutcomeEvent } from './counterfactualQuery';
import type { CounterfactualCaseData, TwinFigures } from './counterfactualRun';
import { DistributionContrasts } from './DistributionContrasts';
import { GENERATED_FIGURES_NOTE } from './generatedCausalNetworks';
import { distributionOf, isExactLaw } from './outcomeLaws';
import { WorldsDistributionChart, worldSeries } from './WorldsDistributionChart';

/**
 * The main column shrinks but does not grow beyond 560px, the side column takes the remaining
 * room, and they wrap when it runs short. A minWidth of 0 lets them become narrower than their
 * content, which flex items by default do not.
 */
const useStyles = makeStyles({
  columns: { display: 'flex', flexWrap: 'wrap', gap: '30px 32px', alignItems: 'flex-start' },
  main: { display: 'flex', flexDirection: 'column', gap: '12px', flex: '0 1 560px', minWidth: 0 },
  side: { flex: '1 1 300px', minWidth: 0, marginTop: '-18px' },
  arrow: { margin: '0 4px', verticalAlign: '-2px' },
  states: { alignSelf: 'flex-start', minWidth: '320px' },
  faded: { opacity: 0.45 },
});

interface CounterfactualResultProps {
  /**
   * The result is required here though optional in the record, so the caller has to check for it
   * first.
   */
  record: CounterfactualCaseData & { read: CounterfactualRead };
  scope: CausalScope;
  /**
   * The label of the state asked about; undefined leaves the choice to a default for the outcome.
   */
  event: string | undefined;
  /** The question or the model is another one now. */
  isOld: boolean;
  /** Ends the column of the chart. */
  children: ReactNode;
}

/** What would have become of the outcome. */
export function CounterfactualResult({ record, scope, event, isOld, children }: CounterfactualResultProps) {
  const styles = useStyles();
  // The empty default for the twin lets the text functions below destructure it without checks;
  // they then simply leave out what they lack.
  const { read, twin = {}, interventions = [], generated } = record;
  // May be undefined. The chart and the contrasts are then omitted, but the figures of the record
  // still show.
  const node = scope.node(read.outcome);
  // Null and undefined are tested explicitly, because a mean effect of 0 is a valid number and
  // must not fall through to the table of states.
  const isNumber = read.meanEffect !== null && read.meanEffect !== undefined;
  const name = scope.nameOf(read.outcome);
  const asked = event ?? defaultOutcomeEvent(node);
  // Falls back to the last state if the label asked about is not among the results: for low, mid
  // and high, an unknown label gives high. An empty list gives undefined, and then no headline is
  // shown.
  const shift = read.shift.find(({ label }) => label === asked) ?? read.shift.at(-1);
  const sentence = (
    <>
      Under <b>{doText(interventions, scope)}</b>
      <ArrowRightRegular className={styles.arrow} aria-hidden />
      <b>{isNumber || !shift ? name : `${name} = ${shift.label}`}</b> would have been
      {isNumber ? ` ${changeWord(read.meanEffect!)}:` : ':'}
    </>
  );
  // Probabilities are fractions and are scaled for the headline: 0.42 against 0.3 is passed on as
  // 42 and 30, and a delta of 0.12 as 12 points. Only the chart fades when the result is outdated,
  // so the figures stay readable.
  return (
    <>
      {isNumber ? (
        <NumberAnswer {...{ read, node, sentence }} />
      ) : (
        shift && (
          <CausalAnswer sentence={sentence} figure={`${spokenFigure(100 * shift.counterfactual)}%`}>
            likely, vs factual <b>{spokenFigure(100 * shift.factual)}%</b> · {spokenChange(100 * shift.delta)}{' '}
            points
          </CausalAnswer>
        )
      )}
      <div className={styles.columns}>
        <div className={styles.main}>
          {node && (
            <div className={isOld ? styles.faded : undefined}>
              <WorldsDistributionChart
                node={node}
                series={worldSeries(read.factualOutcome, read.counterfactualOutcome)}
              />
            </div>
          )}
          {!isNumber && <StatesTable read={read} />}
          {isNumber && individualText(twin)}
          <MutedText>
            {methodText(read, twin)}
            {generated && ` ${GENERATED_FIGURES_NOTE}`}
          </MutedText>
          {children}
        </div>
        {isNumber && node && (
          <div className={styles.side}>
            <DistributionContrasts read={read} node={node} />
          </div>
        )}
      </div>
    </>
  );
}

interface AnswerProps {
  read: CounterfactualRead;
  node: Node | undefined;
  sentence: ReactNode;
}

function NumberAnswer({ read, node, sentence }: AnswerProps) {
  // Medians of the two worlds, or NaN where there is no node or no distribution for it. NaN
  // carries through the subtraction and fails the isFinite test, which drops the median part.
  // Medians of 40 and 46 give a change of 6: a difference of medians, not the median of individual
  // differences.
  const [before, after] = [read.factualOutcome, read.counterfactualOutcome].map(
    (law) => (node && distributionOf(law, node)?.quantile(0.5)) ?? Number.NaN,
  );
  return (
    <CausalAnswer sentence={sentence} figure={spokenChange(read.meanEffect)}>
      counterfactual mean <b>{spokenFigure(read.meanCounterfactual)}</b> vs factual{' '}
      <b>{spokenFigure(read.meanFactual)}</b>
      {Number.isFinite(after - before) && ` · median effect ${spokenChange(after - before)}`}
    </CausalAnswer>
  );
}

function changeWord(effect: number): string {
  // Only an effect of exactly zero reads as the same; one of 0.001 already counts as higher,
  // whatever the rounded figure beside it shows.
  if (!effect) return 'the same';
  return effect > 0 ? 'higher' : 'lower';
}

/**
 * Rows are keyed by label, so the labels of the states have to be unique.
 */
function StatesTable({ read: { shift } }: { read: CounterfactualRead }) {
  const styles = useStyles();
  const table = useTableStyles();
  return (
    <table className={mergeClasses(table.table, styles.states)} aria-label="Change of each state">
      <thead>
        <tr>
          <th>State</th>
          <th align="right">Factual</th>
          <th align="right">Counterfactual</th>
          <th align="right">Change</th>
        </tr>
      </thead>
      <tbody>
        {shift.map(({ label, factual, counterfactual, delta }) => (
          <tr key={label}>
            <td>{label}</td>
            <td align="right">{percentText(factual)}</td>
            <td align="right">{percentText(counterfactual)}</td>
            <td align="right">
              <b>{signedPoints(delta)}%</b>
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/** What the change does to the one that the case is about, which no difference of distributions tells. */
function individualText({ ite }: TwinFigures): string | undefined {
  // Without a spread, be it missing or 0, the effect has no variation between individuals to
  // describe, and the line is left out.
  if (!ite?.sd) return undefined;
  const { mean, sd, quantiles } = ite;
  const [low, high] = [quantiles?.[25], quantiles?.[75]].map((value) => causalFigure(value, sd));
  // Both quartiles are needed, since half a range would mislead. With 2 and 5 as the 25th and 75th
  // percentile, the text ends in "middle half 2 to 5", number format aside.
  const middle = low === NO_FIGURE || high === NO_FIGURE ? '' : `, middle half ${low} to ${high}`;
  return `Individual effect: mean ${causalFigure(mean, sd)}, sd ${causalFigure(sd, sd)}${middle}.`;
}

/** How the figures came about, and how far they can be trusted. */
function methodText(
  { factualOutcome, counterfactualOutcome }: CounterfactualRead,
  { sampling, routing, ite }: TwinFigures,
): string {
  // One sampled distribution is enough for the run not to count as exact, since the comparison
  // uses both.
  const exact = isExactLaw(factualOutcome) && isExactLaw(counterfactualOutcome);
  // Empty when there are no replicates, and the texts below test it as a flag. With 4 replicates
  // and seed 7 it ends in "× 4 replicates, seed 7."
  const drawn = sampling?.replicates
    ? `${grouped(sampling.particleCount)} particles × ${sampling.replicates} replicates, seed ${sampling.seed}.`
    : '';
  // Exact distributions do not make the individual effect exact, as it depends on both worlds
  // jointly. This mixed case needs sampling details and a spread to report, and an effect not
  // marked as exact.
  const isEffectDrawn = exact && !!drawn && !!ite?.sd && !ite.exact;
  const routes = twinRoutingTexts(routing?.ite);
  // The mixed case is tested first, because its distributions are exact too and it would otherwise
  // be described as an exact run throughout. The sentence on routes is added only if there are
  // any.
  return [
    "Computed on a twin network: the factual world carries the case's observations; the counterfactual world shares its background and applies the intervention.",
    isEffectDrawn
      ? `The two distributions are exact; the individual effect is sampled: ${drawn}`
      : exact
        ? 'This run is exact (closed form).'
        : SAMPLED_RUN + (drawn && ` Sampled: ${drawn}`),
    ...(routes.length ? [`How the twin was calculated: ${routes.join('; ')}.`] : []),
  ].join(' ');
}
