/*
 * Builds the sentences that the checks show: fixed strings where nothing varies, functions where
 * names or counts go in. Whether a problem exists is for the check to decide, so a wrong argument
 * gives an untrue sentence and no error. Where one case stands for several, `others` counts the
 * rest without the one named, and 0 drops that clause. `where` is made by columnWords: empty, or
 * with a space in front, so it follows the word before it without another space.
 */
import type { Node } from '../../../common/document/documentTypes';
import { isDiscreteNode, isLabelType } from '../../../common/document/nodeTypeClasses';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { counted } from '../../../common/text/countTexts';

/** The longer sentences of the model problems. Names are those that the user sees. */
export const PROBLEM_TEXTS = {
  simulationParent:
    'This node has a simulation parent, so its table must be an Expression — a grid can’t enumerate a simulation node’s states.',

  intervalParent: (parent: string) =>
    `In a network over time the states of "${parent}" are read as numbers, so this node’s table must be an Expression.`,

  // `isOwn` tells a node that names itself from one that names a node depending on it. Only in the
  // second case can removing a link help, so only that text offers it.
  loop: (id: string, isOwn: boolean) =>
    isOwn
      ? `"${id}" is this node itself, which cannot read its own value. Remove it from the expression.`
      : `"${id}" depends on this node, which therefore cannot read it. Remove it from the expression, or a link between them.`,

  // The sum is shortened for display, which keeps a floating-point tail out of the sentence.
  unevenColumn: (where: string, sum: number, others: number) =>
    `The probabilities${where} add up to ${formatSignificant(sum, 6)}, not 1${others ? `, nor do those of ${counted(others, 'other column')}` : ''}. The calculation scales them.`,

  // checkColumns calls this and unevenColumn with the same three arguments; the sum and the count
  // of others go unused here.
  emptyColumn: (where: string) => `The probabilities${where} are all 0. At least one state must be possible.`,

  unfilledColumn: (where: string, others: number) =>
    `No numbers yet${where}${others ? `, nor in ${counted(others, 'other column')}` : ''}: all states count as alike there.`,

  unaskedState: (parent: string, state: string, others: number) =>
    `The expert was not asked about ${parent} = ${state}${others ? `, nor about ${counted(others, 'other new state')}` : ''}: the table takes it for the usual case. Ask, and accept the table again.`,

  lostParent:
    'What the expert said of a parent that is gone no longer counts: the table is that of its usual case. Ask, and accept the table again.',

  // `parent` is an id here: the node is no longer among the parents, so checkStaleTests has no
  // name to give. unknownTestedState gets the name where there is one.
  staleTestedParent: (parent: string, state: string) =>
    `A rule tests "${parent}" for "${state}", but that is no parent any more: it counts as being in another state.`,

  unknownTestedState: (parent: string, state: string) =>
    `A rule tests "${parent}" for "${state}", which is not one of its states: it counts as being in another one.`,

  // `cells` comes already put into words, so that a huge count stays readable.
  tooLarge: (cells: string) =>
    `This node’s grid would need ${cells} cells — too large to build. Define it with an expression instead; the engine factorises expressions into small tables, and a grid can’t be factorised.`,

  // Needs at least one name. One gives "that node lists", two or more give "those nodes list".
  trueFirstComparison: (parents: readonly string[]) =>
    `Comparing ${parents.join(', ')} against "True"/"False" matches the wrong state, because ${parents.length > 1 ? 'those nodes list' : 'that node lists'} True before False. The engine computes a wrong probability here with no error. Use the logical functions instead — and(…), or(…), not(…) — which are correct whatever the state order.`,

  // For parameters mean and variance, truncatable, with 1 given, the text names both parameters,
  // offers 4 arguments as the form with a window, and ends with "got 1 — variance is missing."
  argumentCount: (
    token: string,
    given: number,
    { parameters, truncatable }: { parameters: readonly string[]; truncatable: boolean },
  ) => {
    const expected = parameters.length;
    const names = expected ? ` (${parameters.join(', ')})` : '';
    const window = truncatable ? `, or ${expected + 2} with a truncation window (lower, upper)` : '';
    // Arguments fill the parameters from the left, so the missing ones are the tail. With as many
    // as expected or more, the tail is empty and the sentence ends after the count.
    const missing = parameters.slice(given);
    const rest = missing.length
      ? ` — ${missing.join(', ')} ${missing.length > 1 ? 'are' : 'is'} missing`
      : '';
    return `"${token}" expects ${counted(expected, 'argument')}${names}${window}, got ${given}${rest}.`;
  },

  unusedRankedParent: (parent: string) =>
    `Parent "${parent}" is linked but this ranked node's mean does not use it — include it in the weighted combination (wmean, wmin, wmax or mixminmax) in the expression editor, or remove the link.`,

  unusedParent: (parent: string) =>
    `Parent "${parent}" is linked but never used — reference it in the expression or remove the link.`,

  // Makes sense only where `least` is above `left`, as with 3 asked for and 2 parents remaining;
  // the caller has to see to that.
  tooFewInputs: (least: number, left: number) =>
    `The function asks for ${least} true inputs and has ${left}, so it would never be true. Choose more parents, or ask for fewer.`,

  // One name is spoken of as the last input, several as all of them, so the list must hold every
  // input that was lost and not be empty.
  lostInput: (names: readonly string[]) =>
    `This function has lost ${names.length > 1 ? 'all its inputs' : 'its last input'}, ${names.map((name) => `"${name}"`).join(', ')}, so nobody knows what it gives now. Choose a parent for it.`,

  // `isFull` is for a function that takes a single parent. Another parent can't be added there, so
  // the advice is to change the function instead of choosing the parent.
  unusedInput: (parent: string, isFull: boolean) =>
    `Parent "${parent}" is linked, but the function does not read it${isFull ? ': it takes a single parent. Choose another function' : '. Choose it among the function’s parents'}, or remove the link.`,

  // The prose uses the name that the user sees, but the sample expression uses the id. A parent
  // "Rain today" with id rain and first state Wet gives `rain == "Wet"`.
  unusedDiscreteParent: (parent: Node) => {
    const { type, states = [] } = parent.configuration;
    const name = parent.name || parent.id;
    // Starts with a comma because it is joined straight on to the advice in `use`; for a parent
    // that is not discrete it is empty.
    const partition = isDiscreteNode(parent)
      ? `, or partition the table on it (one expression per state of "${name}")`
      : '';
    // The sample quotes the first state, so it needs a label type with at least one state. Quoted
    // labels would never match where states bind as numbers, hence the other advice.
    const use =
      isLabelType(type) && states.length
        ? `test it in the expression (e.g. \`${parent.id} == "${states[0]}"\` inside if(...))`
        : 'its states bind as numbers, not labels, so a quoted label never matches: compare it numerically instead';
    return `Parent "${name}" is linked but never used, and being a ${type} node it cannot be used in arithmetic — ${use}${partition}, or remove the link.`;
  },

  labelledNumeric: (node: string, reader: string, parent: string) =>
    `"${node}": ${reader} reads "${parent}", a Labelled node - its states are names with no number, so ${reader} cannot use it: partition "${node}" on "${parent}" (or use a numeric node).`,

  passedNumber: (node: string, source: string, passed: string) =>
    `"${node}" takes ${passed} of ${source}, which is a number, but its own states are names. Let the link pass the distribution.`,

  numberForNames: (node: string, source: string) =>
    `"${node}" takes the value of ${source}, which is a number, but its own states are names. Give both nodes the same type.`,

  // Without a state the sentence says that none has been chosen yet; with one, that the source no
  // longer has it.
  lostPassedState: (node: string, source: string, state: string | undefined) =>
    `"${node}" takes the probability of a state of ${source}, which has ${state ? `no state "${state}"` : 'not been chosen'}. Choose the state in the link.`,

  lostStep: (node: string, source: string, unit: string) =>
    `"${node}" is linked with ${source} at a ${unit} whose row was deleted. Choose another ${unit} in the link, or delete it.`,

  // `state` is a state of the source and `taken` the one of this node that it counts as. Swapping
  // them would tell the user the reverse.
  statesByPlace: (node: string, source: string, state: string, taken: string) =>
    `"${node}" takes the value of ${source}, whose states are called differently: "${state}" counts as "${taken}", by its place.`,

  levelsByPlace: (node: string, source: string) =>
    `"${node}" takes the value of ${source}, which has other levels: they count by their place between the lowest and the highest, not by their names. Give both nodes the same states.`,

  // `counts` adds that the value still goes to some other state.
  missingPassedState: (node: string, source: string, state: string, counts: boolean) =>
    `"${node}" takes the value of ${source}, but has no state "${state}"${counts ? ', which then counts as another one' : ''}. Give both nodes the same states.`,

  missingDataSet: (table: string) => `The model has no data set “${table}”.`,

  missingColumn: (table: string, column: string) => `The data set “${table}” has no column “${column}”.`,

  unreadColumn: (table: string, column: string, node: string) =>
    `The column “${column}” of the data set “${table}” is read for no node. If it holds the values of “${node}”, call it “${node}” too: until then these are left to chance for each unit.`,

  // The four names are those the user sees, not ids. `cases` is empty or, like `where`, brings its
  // own space and brackets, so it can follow "observation" directly.
  evidenceBackFlow: (names: {
    reader: string;
    read: string;
    observed: string;
    cases: string;
    /** It adds up draws, and no link could take the place of that. */
    isDrawn: boolean;
  }) => {
    const { reader, read, observed, cases, isDrawn } = names;
    // A drawn reader is told only to remove the observation. The text below also offers a real
    // parent link, which can replace a statistic but not a draw.
    if (isDrawn)
      return `"${reader}" is drawn from the whole distribution of "${read}" (one-way), but "${observed}" carries an observation${cases} and depends on "${read}" through other arcs too. That observation would flow back and change the distribution it was drawn from, so the model cannot compute. Remove the observation on "${observed}".`;
    return `"${reader}" reads a statistic of "${read}" (a one-way value), but its descendant "${observed}" carries an observation${cases} and also depends on "${read}" through other arcs. That observation would flow back and change the statistic it was read from, so the model cannot compute. Remove the observation on "${observed}", or link "${read}" to "${reader}" as a real parent instead of a statistic.`;
  },

  // `caseIds` must not be empty. A and B give `cases "A", "B"`, A alone gives `case "A"`.
  observedReader: (node: string, source: string, token: string, caseIds: readonly string[]) => {
    const cases = `${caseIds.length > 1 ? 'cases' : 'case'} ${caseIds.map((id) => `"${id}"`).join(', ')}`;
    return `"${node}" is a one-way summary of "${source}" (${token}): a number read from "${source}"'s distribution, so it can't be observed. Remove the observation on "${node}" in ${cases}; to condition on it, model "${node}" as a real child of "${source}".`;
  },
} as const;
