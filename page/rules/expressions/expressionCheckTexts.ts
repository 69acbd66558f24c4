/*
 * Builds the sentences that tell a user what is wrong with an expression and, mostly, what to
 * write instead. Each entry is a fixed sentence or a function that puts the names, numbers and
 * states it is given into one; nothing here examines an expression or keeps state. Finding the
 * problem and choosing the entry is left to the caller, who must pass arguments that fit the
 * sentence. Two helpers at the end write the parts that several entries share: the closing
 * suggestion and an Indicator call that may be copied as it is.
 */
import { BOOLEAN_STATE_NAMES, trueStateIndex } from '../../../common/document/booleanStates';
import type { NodeType } from '../../../common/document/documentTypes';

/** The sentences of the expression checks. Names are written as they stand in the expression. */
export const EXPRESSION_TEXTS = {
  malformedNumber: (run: string) => `"${run}" is not a number — it has more than one decimal point.`,

  comparativeBoolean: (argument: string, labels: readonly string[] = []) => {
    // Only the first two labels are used. With Dry and Flooded the second counts as true, so the
    // advice reads if(x > 2, "Flooded", "Dry"). Without labels both names are undefined and
    // placeholders take their place.
    const [first, second] = labels;
    // The state for "true" mostly comes second; who copies the suggestion must not turn the condition round.
    const [met, other] = trueStateIndex(labels) === 1 ? [second, first] : [first, second];
    const states = other === undefined ? '"<state>", "<other state>"' : `"${met}", "${other}"`;
    return `"${argument}" is a true/false condition, not a state of this node. Comparative assigns the state its body evaluates to — wrap it: Comparative(if(${argument}, ${states})).`;
  },

  nestedLaw: (name: string) =>
    `${name}(…) is a distribution: make it the node's whole expression (a node of its own), then use that node here.`,

  drawnFunction: (name: string) =>
    `${name}(…) is calculated from draws, which DD has none of: calculate this network with TRAVEX.`,

  comparisonChain:
    'The second comparison takes the answer of the first, true or false, and not its value. Write 1 < x && x < 5, not 1 < x < 5.',

  // The quotient is rounded to 12 digits to hide binary rounding, and turned back into a number to
  // lose the trailing zeros: "3" gives 0.0300000000000 and then 0.03.
  percentSign: (number: string) =>
    `"%" gives the remainder of a division. For a percentage write ${Number((Number(number) / 100).toPrecision(12))}, not ${number}%.`,

  strayComma:
    'A comma cannot stand here: it parts the arguments of a function. Decimals are written with a point, as in 3.5.',

  // The example follows the scale of the function: 0.95 where the whole is 1, and 95 where it is
  // 100.
  noShare: (name: string, given: number, whole: number) =>
    `${name} takes a number from 0 to ${whole}, such as ${0.95 * whole}, not ${given}.`,

  // The arguments come in the order of the expression, but the sentence names the later one first:
  // 1.3 and 0 give "0 comes after 1.3".
  cutpointOrder: (before: number, cutpoint: number) =>
    `The cutpoints of Probit must increase, but ${cutpoint} comes after ${before}.`,

  notAllowed: (name: string) => `"${name}" isn't available for this node type.`,

  unknownFunction: (name: string) => `Unknown function "${name}".`,

  partitionParent: (name: string) =>
    `"${name}" is a partition parent — this expression already applies to one of its states, so it can't also appear in the formula. Remove it here, or stop partitioning on it.`,

  unlinkedParent: (name: string) =>
    `"${name}" is referenced but has no edge to this node — add the link or remove it from the expression.`,

  nodeName: (name: string, id: string) =>
    `"${name}" is the name of a node. In a formula its id stands: ${id}.`,

  // The typed text and the state are separate arguments, because the text may be spelled
  // differently from the state that the advice quotes. The advice also writes "==", whichever
  // operator was typed.
  stateWithoutQuotes: (text: string, node: string, state: string) =>
    `"${text}" is a state of "${node}". States stand in quotes: ${node} == "${state}".`,

  danglingParent: (name: string) =>
    `"${name}" is not a parent, a constant, or a known value (deleted node or a typo?).`,

  // The base is the underlying name that stands for the label, since the custom label would not
  // match even when spelled correctly.
  indicatorAlias: (label: string, parent: string, base: string) =>
    `Indicator compares a Boolean parent's underlying "False"/"True", not its custom labels, so "${label}" never matches "${parent}" — write "${base}" instead.`,

  indicatorState: (label: string, parent: string, nearest?: string) =>
    nearest === undefined
      ? `"${label}" is not a state of "${parent}".`
      : `"${label}" is not a state of "${parent}" — did you mean "${nearest}"?.`,

  // The advice depends on the scale of the parent's states. Ranked and DiscreteReal parents are
  // compared by number, so the answer is a proper value; the others enter as labels, and a state
  // is named instead. Without a type the node is just called "discrete". The last sentence writes
  // the first state of a parent that is not Boolean, so the list needs at least one.
  indicatorNumber: (raw: string, parent: string, type: NodeType | undefined, states: readonly string[]) => {
    const call = `Indicator(${parent}, ${raw})`;
    if (type === 'Ranked')
      return `"${parent}" is a Ranked node — its states sit on a 0–1 scale, so ${call} never matches and the term is silently ignored. Use a value between 0 and 1, or condition on it with Partition.`;
    if (type === 'DiscreteReal')
      return `${raw} is not one of "${parent}"'s values (${states.join(', ')}), so ${call} never matches and the term is silently ignored.`;
    return `"${parent}" is a ${type ?? 'discrete'} node — its states enter an expression as labels, so ${call} never matches. Name the state instead, e.g. ${indicatorOf(parent, type, states)}.`;
  },

  noisyWrapped: (name: string) =>
    `"${name}" returns a probability, so wrapping it in if(...) discards it — the engine reads any non-zero value as true and the node becomes a certainty (measured: 0.66 becomes 1.0). Use it as the whole expression instead: Comparative(${name}(…)).`,

  // A test cuts the advised call out of this message by the words "Use" before it and "for" after
  // it, so rewording these breaks that test.
  labelArithmetic: (name: string, type: NodeType, states: readonly string[]) =>
    `"${name}" is a ${type} node — its states enter an expression as a label, not a number, so using it in arithmetic silently collapses this node to a uniform distribution. Use ${indicatorOf(name, type, states)} for a 0/1 dummy, or condition on it with Partition.`,

  // Missing labels are replaced one by one: an empty list gives "A" and "B", and a single label
  // keeps its place with "B" after it.
  noState: (isTruth: boolean, [first = 'A', second = 'B']: readonly string[]) =>
    `This node takes one of its states, not ${isTruth ? 'true or false' : 'a number'}. Name them: if(…, "${first}", "${second}").`,

  copiedState: (node: string, state: string) =>
    `"${node}" can be "${state}", which is not a state of this node.`,

  unknownState: (text: string, nearest?: string) =>
    `"${text}" is not a state of this node${didYouMean(nearest)}.`,

  orderedLabel: (operator: string, comparison: string) =>
    `"${operator}" can't order a state label — the engine throws on ${comparison} and leaves the column empty. Use == or != for a label, or compare against a number.`,

  // The sides are swapped and the operator is repeated as it stands. That keeps the meaning of ==
  // and !=, which read the same from either side.
  literalFirst: (operator: string, node: string, label: string) =>
    `A state label on the left of "${operator}" never matches — the engine's comparison is one-directional. Write the parent first: ${node} ${operator} "${label}".`,

  // With two names both are quoted and the advice is to partition on both. With one name the other
  // side is just "another node". The list must hold at least one name. For colour == shape the
  // sentence begins with "Never true"; for != it begins with "Always true".
  twoNodes: (operator: string, nodes: readonly string[]) => {
    const [which, other, partitions] =
      nodes.length > 1
        ? [`"${nodes[0]}" and "${nodes[1]}"`, 'each other', 'both']
        : [`"${nodes[0]}"`, 'another node', 'it'];
    return `${operator === '!=' ? 'Always' : 'Never'} true: the engine matches a state label against a value, never against another node, so ${which} can't be compared to ${other} this way. Partition on ${partitions} instead (a decision table).`;
  },

  stateAgainstNumber: (node: string, state: string) =>
    `"${node}" has named states, which cannot be compared with a number. Compare it with one of them: ${node} == "${state}".`,

  stateAsTruth: (node: string, state: string) =>
    `"${node}" has named states and is neither true nor false. Compare it with one of them: ${node} == "${state}".`,

  // The two interval types return early with advice to compare numerically and nothing more. Any
  // other type is also offered a partition, as for a Ranked node compared with "Low".
  labelOfNumber: (node: string, type: NodeType, label: string) => {
    const reason = `its states enter an expression as numbers, so it never equals the label "${label}"`;
    // Nothing can be partitioned on ranges.
    if (type === 'IntegerInterval')
      return `"${node}" is an Integer node — ${reason}. Compare it numerically.`;
    if (type === 'ContinuousInterval')
      return `"${node}" is a Continuous node — ${reason}. Compare it numerically.`;
    return `"${node}" is a ${type} node — ${reason}. Compare it numerically, or condition on it with Partition (a decision table) instead.`;
  },

  compareState: (label: string, node: string, nearest?: string) =>
    `"${label}" is not a state of "${node}", so this condition is never true${didYouMean(nearest)}.`,

  // The label is what was typed, and the state is the one that its position selects. The advice
  // names that state, so the corrected comparison keeps its present effect and no longer hangs on
  // the order of states.
  booleanLiteral: (label: string, node: string, state: string) =>
    `The engine resolves the literal "${label}" by state POSITION, so on "${node}" this selects "${state}" — not the state spelled "${label}". Compare by name: ${node} == "${state}".`,

  needsNode: (name: string, argument: string) =>
    `${name} needs a node here, not “${argument}”. A marginal function reads a node’s distribution one-way, so this argument must name a node in this network.`,

  emptyArgument: (name: string) =>
    `${name} has an empty argument — every parameter needs a value (fill it in, or remove a stray comma).`,
} as const;

/**
 * Without a near match nothing is added, and the sentence of the caller simply ends.
 */
function didYouMean(nearest: string | undefined) {
  return nearest === undefined ? '' : ` — did you mean "${nearest}"?`;
}

/** As it may be written: a Boolean node's own labels never match there, and what counts is that it is true. */
function indicatorOf(node: string, type: NodeType | undefined, [first]: readonly string[]) {
  // A Boolean node with the states Off and On gets the underlying name at index 1, not "On". For a
  // Labelled node the first state serves as the example: Indicator(colour, "red").
  return `Indicator(${node}, "${type === 'Boolean' ? BOOLEAN_STATE_NAMES[1] : first}")`;
}
