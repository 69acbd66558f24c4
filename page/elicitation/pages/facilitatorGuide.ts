/*
 * Writes the facilitator's guide for one node as a single Markdown string: fixed prose into which
 * the node's name, its factors, the counts of questions and columns and the wording for its kind
 * are set. The exported function joins five sections; the session steps take their numbers from
 * the record, and the account of how the table is built is looked up by kind. The functions keep
 * no state, so the text is put together anew on each call.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { nodeParents } from '../../../common/document/parentCombinations';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import { type ElicitationKind, elicitationKind } from '../../model/elicitation/elicitationTypes';
import { checksEnabled, requiredAnswers } from '../record/questionCounts';

/** How to run the session with the expert, as Markdown. */
export function facilitatorGuideMarkdown(network: Network, node: Node, record: ElicitationRecord): string {
  // The kind can be missing. The heading about building the table then stands with nothing below
  // it, and the confidence section takes the wording for kinds other than binary.
  const kind = elicitationKind(node);
  return [
    `## Running the session\n\n${sessionSteps(network, node, record)}`,
    `## How the table is built from the answers\n\n${kind ? howBuilt(network, node, kind) : ''}`,
    `## Confidence\n\n${kind === 'binary' ? RANGE_CONFIDENCE : SURENESS}\n\n${CONFIDENCE}`,
    DETAILS,
    PRACTICE,
  ].join('\n\n');
}

function sessionSteps(network: Network, node: Node, record: ElicitationRecord) {
  const { minimum, columns } = requiredAnswers(network, node, record);
  // With a minimum of 3 and 4 columns this reads “3 questions fill all 4 columns”; without a
  // column count it reads “3 questions pin the table down”.
  const lead =
    columns === undefined
      ? `${minimum} questions pin the table down`
      : `${minimum} questions fill all ${columns} columns`;
  // Each step begins at the left edge because the template keeps every space, and indented lines
  // would change the Markdown list. The hint about interacting factors needs at least two parents
  // in the record, since a single factor has nothing to interact with.
  return `1. **Set up before the expert arrives.** In Set-up, give each factor its usual case: the first question is that case, and every later one changes one factor from it. Say for an ordered factor whether its steps are roughly equal, which takes fewer questions. Note whether a factor raises or lowers the node, and whether its effect changes with another factor. The expert’s warm-up asks the usual cases and directions again, in their words.
2. **Explain the method.** Each question is one described case, answered as “out of 100 cases like this, how many…”. The first is the baseline; each later one changes a single factor, highlighted above the question. Any answer can be revised.
3. **Run it in the Expert view.** One question at a time, the table filling in as they answer. Bars on the table show the shape of each column.
4. **${lead}.** ${checksEnabled(network, node, record) ? CHECKS_ON : CHECKS_OFF}
5. **If a check disagrees with the table, talk it through.** The expert may revise an answer${record.parents.length > 1 ? ', or two factors may interact (Set-up → Its effect changes with another factor), which adds the questions that measure it' : ''}.
6. **Accept when the table is coherent** and the expert is happy. If the network later changes in a way that touches the table, ${node.name} shows as needing review, with the reason; the answers are never thrown away.`;
}

const CHECKS_ON =
  'The check questions, asked where every factor differs from the baseline, test whether the factors really act independently. Ask them before the expert sees the table, so that the answer is not anchored on it.';
const CHECKS_OFF =
  'Checks are off for this node, because they would cost nearly as much as the table. They can be turned on in the Expert view, at the top, when the expert has time.';

function howBuilt(network: Network, node: Node, kind: ElicitationKind) {
  const parents = nodeParents(network, node);
  // An empty list passes every(), so the length is tested too: without it a binary node with no
  // parents would be told about causes that it does not have.
  const canCause =
    kind === 'binary' &&
    parents.length > 0 &&
    parents.every(({ configuration }) => configuration.type === 'Boolean');
  // Spreading an empty array leaves the paragraph out altogether; an empty string in its place
  // would add extra blank lines to the joined text.
  return [
    BUILT[kind](parents, node.name),
    ...(canCause ? [NOISY_OR] : []),
    'The table is stored as one expression, with the filled-in grid beside it. The node shows the grid; the engine reads it too, but still uses the expression to keep the calculation small.',
  ].join('\n\n');
}

/**
 * Begins with a space because it is appended straight after a full stop. For no factor or one it
 * is empty, as there is nothing to combine.
 */
const ownEffects = ({ length }: Node[]) =>
  length > 1
    ? ' Each factor acts on its own there: what raises the node adds to it, what lowers it scales it down. Only an answer about two factors together can show that they reinforce each other.'
    : '';

/**
 * Takes the phrase first and returns a function of the shape that BUILT stores. With “each state
 * of ”, factors wet and worn and the name slip, the text begins “Each factor (wet, worn) changes
 * the odds of each state of slip”. Without factors the brackets are dropped.
 */
const oddsModel = (what: string) => (factors: Node[], name: string) =>
  `Each factor${factors.length ? ` (${factors.map((each) => each.name).join(', ')})` : ''} changes the odds of ${what}${name} by its own multiple. The answers fix those multiples, and every column that nobody was asked about is worked out from them.${ownEffects(factors)} That is why a few questions fill a large table, and why the checks matter.`;

const curveModel = (factors: Node[]) =>
  `The expert gives a typical value, and the values that only 1 in 10 cases fall below and above. Each factor changes it by an amount or by a proportion (Set-up → How the factors act), and the cases that nobody was asked about follow.${ownEffects(factors)} The uncertainty is the same in every case unless set to change with a factor. The 1-in-100 value, asked once at the baseline, fixes how long the tail is; without it the tail is a guess.`;

/**
 * Keyed by the whole union, so a new kind does not compile until it has a text. oddsModel and
 * curveModel must stay above this line, because they are read while the object is being built;
 * howBuilt can stand earlier, as it reads BUILT only when called.
 */
const BUILT: Record<ElicitationKind, (factors: Node[], name: string) => string> = {
  binary: oddsModel(''),
  discrete: oddsModel('each state of '),
  // The corners described come to the number of factors plus two: for three factors, 1 at the
  // lowest, 3 raised alone and 1 with all raised make 5.
  ranked: () =>
    'The node’s table is a weighted function of its factors: a weighted average, pulled down by the weakest, lifted by the strongest, or a mix of the two. The questions are the corners: every factor at its lowest, each factor raised to its top grade alone, then all raised together. The last is what tells the functions apart, and is always asked when the function is left to the answers.',
  continuous: curveModel,
  integer: curveModel,
};

const NOISY_OR =
  'With yes/no factors there is a second way to combine them: each cause can bring it about on its own (noisy-OR), with a small chance of it happening with no cause. See Set-up → How the factors combine; “Let the answers decide” fits both and keeps the one that the answers support.';

const RANGE_CONFIDENCE =
  'The expert can give a plausible range (“between … and …”, in the Questions list). A narrow range gives the answer more weight.';
const SURENESS =
  'How sure weighs an answer as if the expert had seen that many cases: Unsure about 10, Fairly sure about 40, Sure about 160.';
const CONFIDENCE =
  'Confidence changes nothing while there are only as many answers as the table needs: each is matched exactly. Once there are more (checks, extra columns), confident answers pull the table towards them and unsure ones give way. It also decides when an answer is flagged as out of line, and how strong the priors are if the table later seeds a regression.';

/**
 * Brings its own heading, as PRACTICE does, so both are joined as they are, while the first three
 * sections get theirs in facilitatorGuideMarkdown.
 */
const DETAILS = `## Reading the details

- **Effects**: each factor’s effect, as a multiple of the odds such as ×2.5, a weight, or a change in the typical value.
- **Not yet pinned down**: an effect that no answer has measured yet. *Show the question* goes to the question that would.
- **Answers that cannot all hold**: two answers contradict each other under the model.
- **Suggestions**: for example an interaction that would explain a check that did not fit.
- **Also fits**: another way of combining the factors that the answers support nearly as well. Choosing it changes the table.
- **Every effect is fixed by the answers** means that the table follows the answers exactly; **fitted to more answers than it needs** means that it is the best compromise between them.`;

const PRACTICE = `## Good practice

- Ask in counts (“out of 100 cases like this”), not percentages or odds.
- Keep the baseline in view: every question is the baseline with something changed.
- Do not show the fitted table before the expert answers a check.
- Record who answered (Record), and keep the expert’s own words in the notes.`;
