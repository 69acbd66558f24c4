/*
 * Builds the sentence that tells the expert what the table now claims for an untested combination
 * of factors, and what the answers would equally permit. The factors come from the question's
 * config, the two figures from its undecided part. Without that part there is no sentence.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { FittedFigures, NextQuestion } from '../../../common/routes/elicitationRouteTypes';
import { factorValueWords, formatThreeSignificant } from './answerTexts';
import { factorNode } from './questionCases';
import { trueStateRow } from './yesNoAnswers';

/** Says what the table has as long as nobody was asked about two factors together, and what it might have. */
export function undecidedText(
  network: Network,
  node: Node,
  { parents }: ElicitationRecord,
  { config, undecided }: NextQuestion,
): string | undefined {
  if (!undecided) return undefined;
  // Only factors away from their reference are named, as the others are not part of the
  // combination.
  const names = parents
    .filter(({ id, reference }) => entryOf(config, id) !== reference)
    .map(({ id }) => {
      const parent = factorNode(network, id);
      const name = parent?.name ?? id;
      // Just the exact value "True" is dropped; any other value follows the name.
      return entryOf(config, id) === 'True' ? name : `${name} ${factorValueWords(parent, config[id])}`;
    });
  const { fitted, possible } = figuresOf(node, undecided);
  return `${names.join(' and ')} together were not asked about. The table has ${fitted}; the answers would allow ${possible} as well.`;
}

/**
 * Shares count when the fitted figures have them; otherwise both sides must have a typical value.
 * Both figures speak of the same state, so they can be compared.
 */
function figuresOf(node: Node, { fitted, possible }: { fitted: FittedFigures; possible: FittedFigures }) {
  if (!fitted.probabilities)
    return {
      fitted: `typically ${formatThreeSignificant(fitted.typical!)}`,
      possible: formatThreeSignificant(possible.typical!),
    };
  const { states = [] } = node.configuration;
  const isYesNo = states.length === 2;
  // What becomes more frequent is what the factors bring about.
  const gains = fitted.probabilities.map((share, state) => possible.probabilities![state] - share);
  // A two-state node is read at its asked row even if that share falls. Otherwise the largest gain
  // decides, and the earlier state wins a tie.
  const state = isYesNo ? trueStateRow(node) : gains.indexOf(Math.max(...gains));
  const share = ({ probabilities }: FittedFigures) => wholeOutOf100(probabilities![state]);
  return {
    fitted: `${share(fitted)} in 100${isYesNo ? '' : ` for ${states[state]}`}`,
    possible: share(possible),
  };
}

/**
 * Gives cases out of 100: 0.126 becomes "13". Below one case a digit is kept, so 0.00234 becomes
 * "0.2" instead of "0".
 */
function wholeOutOf100(share: number) {
  const count = share * 100;
  return String(count < 1 ? Number(count.toPrecision(1)) : Math.round(count));
}
