/*
 * Turns the settings, figures and calculation records of causal results into the words shown for
 * them. Settings arrive with node keys, which the scope translates into names and state labels.
 * Figures are first formatted as unsigned or negative text, and a plus sign is added to that text
 * afterwards, so rounding is already settled when the sign is chosen. Values that are not finite
 * numbers become the common placeholder instead of reaching a formatter.
 */
import type { Contrast, RoutingRecord } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { EvaluationResults } from '../../../common/routes/analysisRouteTypes';
import type { NodeSetting } from '../../../common/routes/causalRouteTypes';
import { counted } from '../../../common/text/countTexts';
import { withMinusSign } from '../../../common/text/minusSign';
import { kindTexts } from '../../calculation/routing/computationKinds';
import { type AccuracyDisplay, ownErrorForDisplay } from '../../engine/figures/figureAccuracy';
import { numberFormatter } from '../../engine/figures/figureTexts';
import { isFiniteNumber, NO_FIGURE, threeSignificant } from '../../kit/text/displayNumbers';
import type { CaseFacts } from './causalCases';
import type { CausalScope } from './causalScope';

/** Charts of an outcome on the causal pages. */
export const CAUSAL_CHART_SIZE = { width: 560, height: 210 };

/**
 * A value may be typed text as well as a number, which is why settingText tests its type before
 * formatting.
 */
type Named = Pick<NodeSetting, 'node' | 'state'> & { value?: number | string };

/** "do( Dose = High, Age = 50 )" */
export function doText(interventions: readonly Named[], scope: CausalScope): string {
  if (!interventions.length) return 'do( nothing )';
  const settings = interventions.map((each) => `${scope.nameOf(each.node)} = ${settingText(each, scope)}`);
  return `do( ${settings.join(', ')} )`;
}

/** What a node, named by its key, is set to. */
export function settingText({ node, state, value = '' }: Named, scope: CausalScope): string {
  // A state wins over a value, and since ?? passes over only null and undefined, a value of 0 is
  // kept and formatted as a number.
  const set = state ?? value;
  return typeof set === 'number' ? withMinusSign(formatSignificant(set, 5)) : scope.stateText(node, set);
}

interface FactualWorld extends Pick<CaseFacts, 'caseId' | 'leftOut'> {
  /**
   * Only the length is read, so the element type can stay open.
   */
  observations: readonly unknown[];
}

/** Says what of a case is known; `kept` names observed nodes that policies set. */
export function factualWorldText(
  { caseId, observations, leftOut }: FactualWorld,
  kept: readonly string[] = [],
): string {
  // The parts are joined with spaces, so an absent leftOut is dropped rather than joined as a gap.
  return [
    `Given ${caseId}: ${counted(observations.length, 'observation')} (counterfactual).`,
    ...(leftOut ? [leftOut] : []),
    ...kept.map(
      (name) => `${name}'s observation stays in the factual world; each policy sets ${name} in its own.`,
    ),
  ].join(' ');
}

/**
 * Keyed by the contrast's name, so a name added to that type fails the type check until it has a
 * label here.
 */
const CONTRAST_LABELS: Record<Contrast['name'], (level?: number) => string> = {
  ace: () => 'Mean (average causal effect)',
  quantileShift: (level) => `P${level} shift`,
  spreadSD: () => 'Standard deviation',
  spreadIQR: () => 'Interquartile range',
  exceedanceShift: (level) => `P(outcome > ${level})`,
};

export function contrastLabel({ name, level }: Pick<Contrast, 'name' | 'level'>): string {
  // The optional call covers names that results carry but this table lacks: they are shown as they
  // are.
  return CONTRAST_LABELS[name]?.(level) ?? name;
}

/** How each part of a twin was calculated: "exact law for 3 nodes". */
export function twinRoutingTexts(routing: Pick<RoutingRecord, 'components'> | undefined): string[] {
  const sizes = new Map<string, number>();
  for (const { kind, nodes, note } of routing?.components ?? []) {
    // The text doubles as the grouping key, with # holding the place of a count not yet known. Two
    // parts of the same kind and note with 2 and 1 nodes thus become one entry for 3 nodes, while
    // a different note keeps them apart. As replace changes only the first #, the kind's short
    // text must not contain one.
    const how = `${(kind && kindTexts(kind).short) || 'a route'} for #${note ? ` (${note})` : ''}`;
    sizes.set(how, (sizes.get(how) ?? 0) + nodes.length);
  }
  return [...sizes].map(([how, size]) => how.replace('#', counted(size, 'node')));
}

/** A figure in the digits of others of its size. */
export function causalFigure(value: number | null | undefined, scale = 1): string {
  return isFiniteNumber(value) ? numberFormatter(scale)(value) : NO_FIGURE;
}

/** "+4.2", "−0.004" */
export function signedFigure(value: number | null | undefined, scale = 1): string {
  return withPlus(causalFigure(value, scale));
}

function withPlus(text: string): string {
  // Works on the rounded text, so a tiny change shown as 0 gets no plus. The test is for the
  // typographic minus sign, not the ASCII hyphen, so incoming text must already use it.
  return [NO_FIGURE, '0'].includes(text) || text.startsWith('−') ? text : `+${text}`;
}

export const SAMPLED_RUN = 'This run is sampled: its figures carry sampling error.';

/** Above figures of an effect that the observed data cannot tell. */
export function notIdentifiableText(reason: string | undefined): string {
  // The reason's final full stop is removed because the sentence supplies its own.
  return `Not identifiable by the back-door criterion: ${reason?.replace(/\.$/, '') || 'an unmeasured common cause'}. These figures take the tables as cause and effect and leave that common cause out.`;
}

/** As one would say it: three digits. */
export function spokenFigure(value: number | null | undefined): string {
  return isFiniteNumber(value) ? threeSignificant(value) : NO_FIGURE;
}

export function spokenChange(value: number | null | undefined): string {
  return withPlus(spokenFigure(value));
}

/** "74%" */
export function percentText(share: number | null | undefined): string {
  return isFiniteNumber(share) ? `${causalFigure(100 * share, 100)}%` : NO_FIGURE;
}

/** A chance with its sampling error; "< 0.3%" where no draw lies. */
export function chanceText(
  { value, error = 0 }: NonNullable<EvaluationResults['exceed']>[number],
  display: AccuracyDisplay,
): string {
  // With sampling error, 0 or 1 means that the draws all fell on one side, not that the outcome is
  // certain, so a bound is shown: an error of 0.003 gives "< 0.3%" or "> 99.7%".
  if (value === 0 && error) return `< ${percentText(error)}`;
  if (value === 1 && error) return `> ${percentText(1 - error)}`;
  const text = percentText(Number(value));
  // The error is multiplied by 100 to match the percentage before it; without an error the figure
  // stands alone.
  return error ? `${text} ± ${spokenFigure(100 * ownErrorForDisplay(error, display))}` : text;
}

/** A change between two shares, in percentage points: "−70". */
export function signedPoints(change: number): string {
  // A rise from 0.30 to 0.45 gives "+15", without a percent sign, since it is a difference of
  // shares and not a relative change.
  return signedFigure(100 * change, 100);
}
