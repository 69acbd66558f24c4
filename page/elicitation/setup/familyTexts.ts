/*
 * Puts distribution families into words: the options of a chooser, a note on whether the spread
 * can change, and a summary of a fit. A list served by the engine takes precedence over the texts
 * kept here. The summary first finds out which family was fitted, from the fit's own field or from
 * its expression, then adds how it was chosen, a rival family and one message. Undefined means
 * that there is nothing to say.
 */
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type {
  ElicitationFamily,
  ElicitationFit,
  FittedPart,
} from '../../../common/routes/elicitationRouteTypes';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { isNumericKind } from '../fit/answerVerdicts';
import { FAMILY_LABELS, familiesForChildKind } from '../fit/distributionFamilies';
import { LET_ANSWERS_DECIDE } from './setupLabels';

/** How the factors act in a family, for an expert who knows no distributions. */
const FAMILY_WORDS: Readonly<Record<string, string>> = {
  Normal: 'adds a fixed amount (Normal)',
  LogNormal: 'scales the value (Lognormal)',
  Gamma: 'scales the value (Gamma)',
  Beta: 'moves a proportion (Beta)',
  Poisson: 'scales the count (Poisson)',
  NegativeBinomial: 'scales a more variable count',
  function: 'It is a fixed function of them',
};

/** What is offered while the engine's own list is not known. */
const USUAL_FAMILIES: Partial<Record<ElicitationKind, string[]>> = {
  continuous: ['Normal', 'LogNormal', 'Gamma', 'Beta'],
  integer: ['Poisson', 'NegativeBinomial'],
};

/** The families whose spread may change with factors. */
const SPREAD_FAMILIES: readonly string[] = [
  'auto',
  'Normal',
  'LogNormal',
  'Gamma',
  'Weibull',
  'Pareto',
  'LogUniform',
  'Uniform',
  'Logistic',
  'Laplace',
  'Cauchy',
  'ExtremeValue',
  'TNormal',
];

export function familyChoiceText(
  family: string | undefined,
  kind: ElicitationKind | undefined,
  served?: ElicitationFamily[],
): string {
  // "auto" is never looked up in the served list, so its text stays the one for letting the
  // answers decide.
  const entry = family !== 'auto' && served?.find((each) => each.family === family);
  if (entry) return entry.label;
  // The check for an own key keeps a name such as "constructor" from finding a member of the
  // object's prototype.
  if (family && Object.hasOwn(FAMILY_WORDS, family)) return FAMILY_WORDS[family];
  return isNumericKind(kind) ? LET_ANSWERS_DECIDE : '';
}

/** The choices of a distribution chooser. */
export function familyOptions(
  kind: ElicitationKind | undefined,
  served: ElicitationFamily[] | undefined,
): [family: string, label: string][] {
  // A served list replaces the usual one completely, even when none of its families suits the
  // kind. Without it "function" is added for any kind, so an unknown kind gets "auto" and
  // "function".
  const families = served
    ? familiesForChildKind(kind, served).map(({ family, label }): [string, string] => [family, label])
    : [...((kind && USUAL_FAMILIES[kind]) ?? []), 'function'].map((family): [string, string] => [
        family,
        familyChoiceText(family, kind),
      ]);
  return [['auto', LET_ANSWERS_DECIDE], ...families];
}

/** Why the spread can't change with the chosen factors. */
export function spreadNote(family: string | undefined, byNumber: boolean): string | undefined {
  // Must come before the general test: Gamma is in SPREAD_FAMILIES too and would get no note
  // there.
  if (family === 'Gamma' && byNumber)
    return 'The Gamma’s spread can change only with labelled or ranked factors; with a number among them it keeps one spread for every case.';
  return !family || SPREAD_FAMILIES.includes(family)
    ? undefined
    : 'This curve keeps one spread for every case: its spread cannot change with a factor.';
}

type FamilyFit = Pick<ElicitationFit, 'family' | 'expression'>;

/** The family that the fit chose. */
function fittedFamily(fit: FamilyFit | undefined): string | undefined {
  // Takes the name in front of the first parenthesis, "LogNormal" from "LogNormal(1, 2)". A
  // missing expression gives no match.
  const called = /^\s*([A-Za-z]+)\s*\(/.exec(fit?.expression ?? '')?.[1];
  // The fit's own family wins if it has a label, else the name from the expression. A name without
  // a label is passed over, so the result can be used to index FAMILY_LABELS.
  return [fit?.family, called].find((family) => family && Object.hasOwn(FAMILY_LABELS, family));
}

/** Says what the answers were fitted with, and whether something else would do better. */
export function fitFamilySummary(
  { model }: Pick<ElicitationRecord, 'model'>,
  fit: (FamilyFit & Pick<ElicitationFit, 'partitions' | 'alternatives' | 'messages'>) | undefined,
  partName: (part: Pick<FittedPart, 'key' | 'states'>) => string = ({ key }) => key.replaceAll('|', ', '),
): string | undefined {
  // With parts there is no single family to judge, so alternatives and messages are left out of
  // the text.
  if (fit?.partitions) {
    const parts = fit.partitions.map((part) => `${partName(part)}: ${partFamily(part)}`);
    return `Fitted per part: ${parts.join(' · ')}.`;
  }
  const family = fittedFamily(fit);
  if (!fit || !family) return undefined;
  // A record without a family counts as "auto".
  const byHand = !!model.family && model.family !== 'auto';
  // While the curve that was set can't be fitted, the last one is shown.
  if (byHand && family !== model.family) return undefined;
  const how = byHand ? 'as set' : 'chosen from the shape of the answers';
  // Adds the first message that speaks of the shape or the spread; the others are not repeated
  // here.
  const note = fit.messages.find((message) => /lopsided|symmetric|scales|adds|spread/i.test(message));
  return [`Fitted as ${FAMILY_LABELS[family]}, ${how}.`, otherFamily(fit.alternatives, byHand), note]
    .filter(Boolean)
    .join(' ');
}

function partFamily(part: FamilyFit) {
  // A part that always has one outcome is written as that outcome.
  if (/^\s*(Arithmetic|Comparative)\s*\(/.test(part.expression ?? '')) return 'always the same';
  const family = fittedFamily(part);
  return family ? FAMILY_LABELS[family] : 'not fitted yet';
}

function otherFamily(alternatives: ElicitationFit['alternatives'], byHand: boolean) {
  // The filter makes a new array, so sorting it leaves the fit's own list in its order. The lowest
  // score, which is the best, comes first.
  const families = alternatives
    .filter(({ axis, value }) => axis === 'family' && Object.hasOwn(FAMILY_LABELS, value))
    .sort((a, b) => a.score - b.score);
  const chosen = families.find((each) => each.chosen);
  const others = families.filter((each) => !each.chosen);
  // A near tie is named before a better score. With Normal at 1 and Gamma at 3 marked as a near
  // tie, Gamma is the one mentioned.
  const tie = others.find(({ nearTie }) => nearTie);
  if (tie) return `${FAMILY_LABELS[tie.value]} fits about as well.`;
  // A better family is suggested only against one set by hand. Without others the score is
  // undefined, the comparison is false and nothing is said.
  return byHand && chosen && others[0]?.score < chosen.score
    ? `${FAMILY_LABELS[others[0].value]} would fit these answers better.`
    : undefined;
}
