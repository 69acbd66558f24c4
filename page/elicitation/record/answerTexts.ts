/*
 * Puts the cases and answers of an elicitation record into the English that the expert reads. A
 * question's text starts from the description of its case, in which each factor's value is worded
 * as a label or a number. An answer's summary goes by whichever of its values is given. Both round
 * their numbers with the same helpers, and nothing here changes the record.
 */
import { BOOLEAN_STATE_NAMES } from '../../../common/document/booleanStates';
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { ElicitationAnswer, ElicitationRecord, FactorValue } from '../../../common/document/tableTypes';
import type { ElicitationCase } from '../../../common/routes/elicitationRouteTypes';
import { type ElicitationKind, elicitationKind } from '../../model/elicitation/elicitationTypes';
import type { ElicitationQuestion } from './questionCases';
import { trueProbabilityOf } from './yesNoAnswers';

export function questionText(
  network: Network,
  node: Node,
  record: ElicitationRecord,
  { config }: Pick<ElicitationQuestion, 'config'>,
): string {
  const kind = elicitationKind(node);
  const when = caseDescription(network, record, config);
  if (!kind) return when;
  const { name } = node;
  const alone = !record.parents.length;
  const spread = `what is a typical ${name}, and the values only 1 in 10 cases fall below and above?`;
  if (kind === 'continuous' || kind === 'integer') {
    // Only the first “what” is replaced, and that is the sentence's own first word, so a node name
    // that contains it stays as it is.
    if (alone) return spread.replace('what', 'What');
    return `When ${when}: ${record.model.family === 'function' ? `what is ${name}?` : spread}`;
  }
  return alone
    ? `Out of 100 cases, how many fall in each state of ${name}?`
    : `When ${when}: out of 100 cases like this, how many fall in each state of ${name}?`;
}

/** "Rain is Yes, Speed is 50" */
export function caseDescription(
  network: Network,
  { parents }: ElicitationRecord,
  config: ElicitationCase,
  onlyChanged = false,
): string {
  // With onlyChanged, factors at their reference are left out as well: where the references are
  // False and 10, the case False and 20 tells only of the second factor.
  const told = parents.filter(
    // An older answer may say nothing about a factor.
    ({ id, reference }) =>
      entryOf(config, id) !== undefined && !(onlyChanged && entryOf(config, id) === reference),
  );
  const words = told.map(({ id }) => {
    const parent = network.nodes.find((node) => node.id === id);
    return `${parent?.name ?? id} is ${factorValueWords(parent, config[id])}`;
  });
  return words.join(', ') || (parents.length ? 'every factor at its usual case' : 'in general');
}

/** Answers name a yes/no parent's states "False" and "True" by their position; the expert reads its own labels. */
export function factorValueWords(parent: Node | undefined, value: FactorValue): string {
  if (parent?.configuration.type === 'Boolean') {
    const position = BOOLEAN_STATE_NAMES.indexOf(String(value));
    // A value that is neither name gives position -1, which finds no label, so the value itself is
    // shown.
    return parent.configuration.states?.[position] ?? String(value);
  }
  return parent && typeof value === 'number' ? formatThreeSignificant(value) : String(value);
}

/** What the expert said, in short. */
export function answerSummary(
  kind: ElicitationKind | undefined,
  node: Node,
  answer: ElicitationAnswer | undefined,
): string {
  const { probabilities, value, typical } = answer ?? {};
  // The true share goes first because a binary answer has probabilities too, which would else read
  // as a pair such as 75 / 25.
  const share = kind === 'binary' && answer ? trueProbabilityOf(node, answer) : undefined;
  if (share !== undefined) return frequencyWords(share);
  if (probabilities) return probabilities.map(outOf100).join(' / ');
  if (value !== undefined) return formatThreeSignificant(value);
  return typical !== undefined ? `typically ${formatThreeSignificant(typical)}` : 'not answered yet';
}

/** "25 in 100", and with one part in so many where that is rare. */
export function frequencyWords(probability: number): string {
  if (!Number.isFinite(probability)) return '';
  if (probability <= 0) return 'never';
  if (probability >= 1) return 'always';
  // 0.04 becomes 1 / 0.04 = 25, so 1 in 25; 0.05 itself is not below the limit and reads 5 in 100.
  if (probability < 0.05) return `1 in ${grouped(Math.round(1 / probability))}`;
  if (probability > 0.95) return `all but 1 in ${grouped(Math.round(1 / (1 - probability)))}`;
  return `${outOf100(probability)} in 100`;
}

export function formatThreeSignificant(value: number): string {
  if (!Number.isFinite(value)) return '';
  const text = formatSignificant(value, 3);
  // The limit is tested on the rounded number, so 999.9 counts as 1000 and gets its comma.
  return Math.abs(Number(text)) >= 1000 ? grouped(Number(text)) : text;
}

function outOf100(probability: number) {
  // Turning the text back into a number drops a trailing zero: 0.5 gives 50.0 and then 50, while
  // 0.123 stays 12.3.
  return String(Number((probability * 100).toFixed(1)));
}

function grouped(count: number) {
  return count.toLocaleString('en-GB');
}
