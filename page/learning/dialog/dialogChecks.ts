/*
 * Finds the first thing that keeps the dialog's analysis from running and words it for the user.
 * `dialogProblem` is the gate: it goes through the data, the prior's numbers, the prediction, the
 * name and last the size of the network. The checks answer undefined when they have nothing to
 * say, so they chain with `??` and a later one runs only when the earlier ones have passed.
 * Several are exported as well, so that parts of the dialog can show a problem before the analysis
 * is started.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { LearningSpec } from '../../../common/document/learningTypes';
import { fitFamilyEntry, SUPPORT_PHRASES, valuesFitSupport } from '../../../common/learning/fitFamilies';
import { isHeld } from '../../../common/learning/heldRows';
import {
  listMappingProblems,
  ungroupedProblem,
  unreadableCellProblem,
} from '../../model/dataTables/dataChecks';
import { columnsRead } from '../../model/dataTables/dataRoles';
import { filterRows, rowsFilterProblem } from '../../model/dataTables/dataTables';
import {
  isFailureWord,
  isSurvivalWord,
  parseTrialBound,
  trialBoundText,
} from '../../model/dataTables/roleCells';
import { openColumnsProblems } from '../data/tickedRoles';
import { type DialogState, dialogConstruct, dialogName } from './dialogData';
import { type DialogForm, type DialogKind, groupNames, hasRawValues } from './dialogForm';
import { canChooseGroup, caseSizeOf, dialogSpec, textInEffect } from './dialogSpec';
import { layoutNodesOf } from './layoutNodes';
import { priorNumberProblem } from './priorFields';

/** The engine takes no larger network. */
const MOST_NODES = 20_000;

/** The first thing that keeps the analysis from running; `meanProblem` is what the shown form says of its mean. */
export function dialogProblem(state: DialogState, model: Model, meanProblem?: string): string | undefined {
  const { form } = state;
  return (
    dialogDataProblem(state, model) ??
    meanProblem ??
    priorNumberProblem(form) ??
    spreadProblem(form) ??
    predictionSizeProblem(form) ??
    goneGroupProblem(form) ??
    dialogName(state, model).problem ??
    sizeProblem(form)
  );
}

/** What keeps the data from being learned from. */
export function dialogDataProblem(state: DialogState, model: Model): string | undefined {
  // Roles come before cells, and both before the values: a column in the wrong role would
  // otherwise be reported as bad data.
  const unread = rolesProblem(state, model) ?? cellsProblem(state, model);
  if (unread) return unread;
  // The columns read are named after the fault, because a wrong column can look like wrong values.
  const problem = checkDialogData(state.form);
  return problem && `${problem}${readColumnsText(state, model)}`;
}

/** " The columns read from “Pumps”: …", where the user chose them. */
function readColumnsText(state: DialogState, model: Model) {
  const { data, userData } = state;
  const read = data && userData ? columnsRead(dialogConstruct(state, model), data.map, true) : [];
  if (!read.length) return '';
  // Starts with a space because it is joined straight onto a finished sentence.
  return ` The columns read from “${data!.table.name}”: ${read.join(', ')}; choose another column for a role in step 2 if one is wrong.`;
}

function spreadProblem(form: DialogForm): string | undefined {
  const { kind, priorParam, priorTreatment } = form;
  if (kind !== 'betaBinomial' || priorParam !== 'meanSpread' || priorTreatment !== 'fixed') return undefined;
  return isInside(textInEffect(form, 'spread'))
    ? undefined
    : 'The spread (s) must be between 0 and 1 (not 0 or 1).';
}

/** Whether a text is a number between 0 and 1, neither of them included. */
function isInside(text: string) {
  // Number('') is 0 and a word gives NaN, so empty and unreadable texts fail without a test of
  // their own.
  return Number(text) > 0 && Number(text) < 1;
}

/**
 * Applies to every parameterisation but `ab`, which has no mean to give. `dialogProblem` does not
 * call it, but takes the mean's problem as an argument.
 */
export function fixedMeanProblem(form: DialogForm): string | undefined {
  const { kind, priorParam, priorTreatment } = form;
  if (kind !== 'betaBinomial' || priorParam === 'ab' || priorTreatment !== 'fixed') return undefined;
  return isInside(textInEffect(form, 'mean'))
    ? undefined
    : 'The mean (μ) is a probability, so it must be between 0 and 1.';
}

/**
 * Zero is allowed only for `normal`. A kind without an entry, such as `lifetime`, has no limit
 * here.
 */
const SIZE_RULES: Partial<Record<DialogKind, [fits: (size: number) => boolean, problem: string]>> = {
  reliabilityGrowth: [(size) => size > 0, 'The further test time must be a number above 0.'],
  eventRate: [(size) => size > 0, 'The exposure to predict over must be a number above 0.'],
  normal: [
    (size) => size >= 0,
    'The new case’s standard error must be 0 or more (0 predicts the true value).',
  ],
  betaBinomial: [
    (size) => Number.isInteger(size) && size >= 1,
    'The new group’s trials n must be a whole number, 1 or more.',
  ],
};

export function predictionSizeProblem(form: DialogForm): string | undefined {
  const { kind, predict } = form;
  // A blank size passes, since the field shows the usual one as its placeholder, and so does a
  // size bound to `input`. For betaBinomial, “2.5” is asked about and fails as not whole.
  const isAsked = predict.on && !predict.input && caseSizeOf(form) && predict.size.trim();
  return isAsked ? caseSizeProblem(kind, Number(predict.size)) : undefined;
}

/** Why no new case of the kind can be so large. */
export function caseSizeProblem(kind: string, size: number): string | undefined {
  const [fits, problem] = SIZE_RULES[kind as DialogKind] ?? [];
  // Infinity has to be refused first, as `size > 0` alone would accept it.
  return !fits || (Number.isFinite(size) && fits(size)) ? undefined : problem;
}

/** No other group takes the place of one that has gone. */
export function goneGroupProblem(form: DialogForm): string | undefined {
  const { on, group } = form.predict;
  // An empty `group` means a new group, which cannot go missing.
  if (!on || !group || !canChooseGroup(form) || groupNames(form).includes(group)) return undefined;
  return `“${group}” is not in the data: choose another group for the prediction.`;
}

function rolesProblem(state: DialogState, model: Model): string | undefined {
  const { data, draft, userData } = state;
  if (!data || !userData) return undefined;
  const whole = draft ?? data.table;
  // The filter itself is checked first, as the role checks below look only at the rows it keeps.
  const filter = rowsFilterProblem(whole, data.rows);
  if (filter) return filter;
  const table = filterRows(whole, data.rows);
  const construct = dialogConstruct(state, model);
  const ungrouped = ungroupedProblem(construct, data.map);
  // A set, so that a fault which several checks word alike is told once.
  const problems = new Set([
    ...listMappingProblems(construct, table, data.map),
    ...(ungrouped ? [ungrouped] : []),
    ...openColumnsProblems({ ...data, table }),
  ]);
  return problems.size
    ? `Choose the data set's column for each role (step 2): ${[...problems].join(' ')}`
    : undefined;
}

function cellsProblem(state: DialogState, model: Model): string | undefined {
  const { data, draft } = state;
  // Unlike the roles, cells are checked in data that are not the user's own as well. The table
  // goes in whole, with the row filter beside it.
  if (!data) return undefined;
  return unreadableCellProblem(dialogConstruct(state, model), draft ?? data.table, data.map, data.rows);
}

function sizeProblem(form: DialogForm): string | undefined {
  const layout = layoutNodesOf(form);
  const mayBeHeld = form.kind === 'distributionFit' || form.kind === 'lifetime';
  // Only a network laid out row by row grows with the data. Where `layoutNodesOf` gives an answer
  // the form's own layout decides; otherwise just the two kinds that may be held count as such.
  const isRowByRow = layout ? form.layout === 'rows' : mayBeHeld;
  if (!isRowByRow) return undefined;
  const spec: LearningSpec = mayBeHeld ? dialogSpec(form) : {};
  if (isHeld(spec)) return undefined;
  // The cast is reached only without a `layout`, hence only for the two kinds whose spec was built
  // above. 20,000 rows still pass, and 20,001 are refused.
  const nodes = layout?.rowNodes ?? (spec.rows as unknown[]).length;
  if (nodes <= MOST_NODES) return undefined;
  const help = layout ? 'Choose the summary in step 4.' : 'Read fewer rows.';
  return `These data make ${nodes.toLocaleString('en-GB')} nodes, and a network can have ${MOST_NODES.toLocaleString('en-GB')}. ${help}`;
}

/** The first fault in the data themselves. */
export function checkDialogData(form: DialogForm): string | undefined {
  // The population comes first because a single group makes it impossible however good the rows
  // are.
  return populationProblem(form) ?? DATA_CHECKS[form.kind](form);
}

function populationProblem(form: DialogForm) {
  const { kind, pooling, priorTreatment } = form;
  const isPopulation = ['betaBinomial', 'normal', 'eventRate', 'lifetime'].includes(kind);
  if (!isPopulation || pooling !== 'perGroup' || priorTreatment !== 'learned') return undefined;
  const data = hasRawValues(form) ? form.groups : form.rows;
  // Blank names fall together as “all”: rows named “”, “ ” and “all” are one group, while “A” and
  // “B” are two. No rows at all give a size of 0, which is refused as well.
  const groups = new Set(data.map(({ group }) => group.trim() || 'all'));
  if (groups.size > 1) return undefined;
  return `A population learned over groups needs at least two groups; these rows are one group (${[...groups][0] ?? 'all'}). Choose the group column in step 2 (each unit its own group), or choose Shared pooling.`;
}

const isPositive = (text: string) => Number(text) > 0 && Number.isFinite(Number(text));
/**
 * Needs the trim test because Number('') is 0 and would pass as a count; in `isPositive` that 0
 * fails anyway.
 */
const isCount = (text: string) => !!text.trim() && Number.isInteger(Number(text)) && Number(text) >= 0;

/** The problem of the first row that has one, with its group's name. */
function firstRowProblem(
  { rows }: DialogForm,
  word: string,
  problemOf: (a: string, b: string) => string | false | undefined,
): string | undefined {
  for (const { group, a, b } of rows) {
    const problem = problemOf(a, b);
    // False and undefined both mean no problem, which lets the callers write `test && message`.
    // The search stops at the first row at fault.
    if (problem) return `${word} ${group.trim() || '(unnamed)'}: ${problem}`;
  }
  return undefined;
}

/**
 * The Record type asks for an entry for each kind, so a new DialogKind does not compile until its
 * check is written.
 */
const DATA_CHECKS: Record<DialogKind, (form: DialogForm) => string | undefined> = {
  multinomial: ({ rows }) => (rows.length < 2 ? 'A multinomial needs at least two categories.' : undefined),
  // Raw values carry no standard error, so only summary rows are tested.
  normal: (form) =>
    hasRawValues(form)
      ? undefined
      : firstRowProblem(form, 'Group', (_, se) => !isPositive(se) && 'the standard error must be above 0.'),
  // Rows are tested one by one first, then all together for a failure among them. `every` is true
  // of an empty list, so a form without rows is also asked for failures.
  reliabilityGrowth: (form) =>
    firstRowProblem(form, 'System', (time, status) => {
      if (!isPositive(time)) return 'each event needs its cumulative test time, a number above 0.';
      const isKnown = !status.trim() || isSurvivalWord(status) || isFailureWord(status);
      return !isKnown && `the status “${status}” should be 1 (a failure) or 0 (the end of the test).`;
    }) ??
    (form.rows.every(({ b }) => isSurvivalWord(b))
      ? 'Add the failures: at least one row with status 1.'
      : undefined),
  // A blank status or typical life passes, and unlike reliabilityGrowth no failure is demanded.
  lifetime: (form) =>
    firstRowProblem(form, 'Group', (time, status) => {
      if (!isPositive(time)) return 'each unit needs its time, a number above 0.';
      const isKnown = !status.trim() || isSurvivalWord(status) || isFailureWord(status);
      return !isKnown && `the status “${status}” should be 1 (failed) or 0 (still working).`;
    }) ??
    (!form.texts.typicalLife?.trim() || isPositive(form.texts.typicalLife)
      ? undefined
      : 'The typical life must be a number above 0.'),
  eventRate: (form) =>
    firstRowProblem(form, 'Group', (events, exposure) => {
      if (!isCount(events)) return 'events must be a whole number, 0 or more.';
      // A blank exposure is made NaN so that it is refused; Number('') would turn it into 0. An
      // exposure of 0 is allowed with 0 events, but 3 events over 0 are not.
      const time = exposure.trim() ? Number(exposure) : Number.NaN;
      if (!(time >= 0 && Number.isFinite(time))) return 'exposure must be a number, 0 or more.';
      const isOverNothing = time === 0 && Number(events) > 0;
      return isOverNothing && `${events} events over no exposure is impossible — give its exposure.`;
    }),
  betaBinomial: (form) =>
    firstRowProblem(form, 'Group', (trials, successes) => {
      const { n, nBound } = parseTrialBound(trials);
      const { n: x, nBound: xBound } = parseTrialBound(successes);
      // Either cell may hold a bound, so a row is refused only when it is impossible for certain:
      // the fewest successes exceed the most trials. Exact cells of 12 successes in 10 trials
      // fail, while trials with no upper limit count as infinite and cannot be exceeded.
      const most = nBound ? (nBound.max ?? Number.POSITIVE_INFINITY) : n;
      const [counted, all] =
        form.preset === 'failureOnDemand' ? ['failures', 'demands'] : ['successes', 'trials'];
      return (
        (xBound?.min ?? x) > most &&
        `${counted} (${trialBoundText(x, xBound)}) cannot exceed ${all} (${trialBoundText(n, nBound)}).`
      );
    }),
  distributionFit: fitProblem,
};

function fitProblem(form: DialogForm): string | undefined {
  const { family, groups } = form;
  // Each value keeps its group's name, so that the first bad one can be traced to its place.
  const values = groups.flatMap((each) => each.values.map((value) => ({ group: each.group, value })));
  if (!values.length) return 'Add the values to fit: paste or upload them in the Data section.';
  const r = Number(form.r);
  // r is looked at for this family alone. Number('') is 0, so an empty field fails like 2.5 does.
  if (family === 'negbinr' && !(Number.isInteger(r) && r >= 1))
    return 'The number of successes r must be a whole number, 1 or more.';
  // Tested one at a time, because a single answer for the whole list would not give the count and
  // the first offender that the message needs.
  const outside = values.filter(({ value }) => !valuesFitSupport(family, [value]));
  if (!outside.length) return undefined;
  const { label, support } = fitFamilyEntry(family);
  const [first] = outside;
  // With a single group its name would not help to find the value, so it is left out.
  const where = groups.length > 1 ? `, group ${first.group.trim() || '(unnamed)'}` : '';
  const [count, all] = [outside, values].map(({ length }) => length.toLocaleString('en-GB'));
  return `The ${label} family needs ${SUPPORT_PHRASES[support]}: ${count} of ${all} values are not (the first: ${first.value}${where}). Correct the values, leave those rows out with a row filter, or fit a distribution that allows them.`;
}
