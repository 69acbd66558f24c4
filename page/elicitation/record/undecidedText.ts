import type { Network, Node } from '../../../common/document/documentTypes';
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
  const names = parents
    .filter(({ id, reference }) => config[id] !== reference)
    .map(({ id }) => {
      const parent = factorNode(network, id);
      const name = parent?.name ?? id;
      return config[id] === 'True' ? name : `${name} ${factorValueWords(parent, config[id])}`;
    });
  const { own, reinforced } = figuresOf(node, undecided);
  return `${names.join(' and ')} together were not asked about. The table has ${own}, as if each acted on its own; it would be ${reinforced} if they reinforced each other.`;
}

function figuresOf(node: Node, { own, reinforced }: { own: FittedFigures; reinforced: FittedFigures }) {
  if (!own.probabilities)
    return {
      own: `typically ${formatThreeSignificant(own.typical!)}`,
      reinforced: formatThreeSignificant(reinforced.typical!),
    };
  const { states = [] } = node.configuration;
  // What becomes more frequent is what the factors bring about.
  const gains = own.probabilities.map((share, state) => reinforced.probabilities![state] - share);
  const state = gains.indexOf(Math.max(...gains));
  const isAsked = states.length === 2 && state === trueStateRow(node);
  const share = ({ probabilities }: FittedFigures) => wholeOutOf100(probabilities![state]);
  return {
    own: `${share(own)} in 100${isAsked ? '' : ` for ${states[state]}`}`,
    reinforced: share(reinforced),
  };
}

function wholeOutOf100(share: number) {
  const count = share * 100;
  return String(count < 1 ? Number(count.toPrecision(1)) : Math.round(count));
}
