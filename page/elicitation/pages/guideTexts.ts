/*
 * Writes the explanation of the method for the expert as a list of titled Markdown texts. Texts
 * that depend on the node are small functions filled from its name, parents, kind and questions;
 * the others are constants that read the same for each node. Whether the kind is numeric decides
 * both how a question is explained and whether the numeric set-up choices are put before the
 * general ones.
 */
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { isNumericKind } from '../fit/answerVerdicts';
import type { ElicitationQuestion } from '../record/questionCases';

/** What the guide is written from. */
interface GuidedNode {
  name: string;
  parents: string[];
  kind: ElicitationKind;
  /**
   * Just the role is needed, as askedCases counts the questions by it.
   */
  questions: Pick<ElicitationQuestion, 'role'>[];
  /** Absent when the table has no fixed number of them. */
  columns?: number;
}

interface GuideText {
  title: string;
  /** Markdown. */
  text: string;
}

/** What the method is, for the expert, in the terms of one node. */
export function guideTexts(node: GuidedNode): GuideText[] {
  const numeric = isNumericKind(node.kind);
  return [
    { title: 'Why we ask questions instead of filling in the table', text: whyQuestions(node) },
    { title: 'The four stages', text: stages(node) },
    { title: 'Reading a question', text: numeric ? quantileQuestion(node) : countQuestion(node) },
    { title: 'Which cases are asked', text: askedCases(node) },
    { title: 'How the answers fill the table', text: FILLING },
    { title: 'When the fit and the answers disagree', text: DISAGREEMENT },
    { title: 'The set-up choices', text: (numeric ? NUMERIC_CHOICES : '') + CHOICES },
    { title: 'Words used', text: glossary(node) },
  ];
}

function whyQuestions({ name, parents, columns }: GuidedNode) {
  // Joining no parents gives an empty string, which || replaces with a general phrase, so the
  // sentence still reads. Two parents give “wet and worn”.
  const factors = parents.join(' and ') || 'its factors';
  // Starts with its own colon, so that without a number of columns the sentence simply ends at the
  // factors.
  const count = columns === undefined ? '' : `: ${columns} columns`;
  return `${name}’s table has one column for every combination of ${factors}${count}. Filling each column by hand is slow, and hard to keep consistent.

Instead, you answer a few questions about cases that you can picture. A model fitted through the answers fills every column. Your answers are kept as you gave them; the table is the one consistent model that agrees with them as closely as it can.`;
}

function stages({ name }: GuidedNode) {
  return `1. **Set-up** (the facilitator): how the factors act, and any partitions. Every choice has a sensible default.
2. **Warm-up** (the expert): each factor’s usual case, and which way an ordered factor pushes.
3. **Questions** (the expert): one case at a time.
4. **Review and use** (the facilitator): read the flags, settle disagreements, and use the result as ${name}’s table.

Any stage can be revisited. A changed set-up choice or warm-up answer updates the questions; answers already given are kept where they still apply.`;
}

/**
 * Used by both explanations of a question, numeric and counted, so the wording has to suit a range
 * of values as well as numbers out of 100.
 */
const ROUGH_IS_FINE =
  'A rough answer is fine. The width of a range matters as much as its middle: a wide range says that you are unsure, and the table will say so too.';

function quantileQuestion({ name }: GuidedNode) {
  return `Each question describes one case. You give three values that say how ${name} varies across many such cases:

- **1 in 10 below**: only 10 out of 100 such cases are lower.
- **Typical**: the middle, with as many cases above as below.
- **1 in 10 above**: only 10 out of 100 such cases are higher.
- **1 in 100 above** (optional, on a baseline): a rarer high value, useful when large values matter.

${ROUGH_IS_FINE}`;
}

function countQuestion({ name, kind }: GuidedNode) {
  // The name follows the verb in the binary case: for slip the question reads “how many are
  // slip?”, for other kinds “how many fall in each state of slip?”.
  const asked = kind === 'binary' ? `are ${name}` : `fall in each state of ${name}`;
  return `Each question describes one case, and asks: out of 100 cases like it, how many ${asked}? The numbers must add to 100.

${ROUGH_IS_FINE}`;
}

function askedCases({ name, questions, columns }: GuidedNode) {
  // Returns the number beside the text because the sentence below needs both for the checks. The
  // plural is a plain s, so a noun given here must form its plural that way; 0 takes the plural
  // too.
  const count = (role: ElicitationQuestion['role'], noun: string) => {
    const number = questions.filter((question) => question.role === role).length;
    return { number, text: `${number} ${noun}${number === 1 ? '' : 's'}` };
  };
  const checks = count('check', 'check');
  // With 1 baseline, 2 effects, 1 check and 4 columns the last line reads “1 baseline, 2
  // one-change questions and 1 check, for 4 columns.” With no checks their part is dropped rather
  // than shown as 0.
  return `The questions start from the **baseline**: every factor at its usual case. Each further question changes **one factor**, so that you judge one effect at a time; the rest of the table follows from combining the effects. **Checks** ask about a case that the table could already predict, to test that the answers agree.

For ${name}: ${count('baseline', 'baseline').text}, ${count('effect', 'one-change question').text}${
    checks.number ? ` and ${checks.text}` : ''
  }${columns === undefined ? '' : `, for ${columns} columns`}.`;
}

const FILLING = `One shape is chosen for the node, and each factor’s effect is estimated from the answers. Together they give every column, including the cases that nobody was asked about.

One consistent model must agree with all the answers, so a column can differ a little from what was said. The table marks each column: the answer as given, adjusted by the fit, or inferred from the other answers.`;

const DISAGREEMENT = `A flag means that the model could not honour an answer. It is not your mistake, but a disagreement that someone should settle.

- **The table’s value moved from the answer**: the other answers pull it. Ask again, or consider whether these cases behave differently: a partition.
- **The 1 in 100 above was stated higher than the fit**: rare high values are more likely than the shape allows. Try another shape, or confirm the answer.
- **A check disagrees**: two effects together do not give what was said. The factors may interact, which the set-up can say.`;

/**
 * Ends in a blank line because CHOICES is appended directly; without it the two would run together
 * into one Markdown paragraph.
 */
const NUMERIC_CHOICES = `**By a proportion, or by an amount?** A factor that makes the node about twice as large acts by a proportion: values stay positive, and larger ones vary more. One that adds a fixed amount acts by an amount. When unsure, let the answers decide; the fit shows which shape it used.

**Is the uncertainty the same in every case?** Usually yes. Say no when some cases are much better known than others, and choose the factor that makes the difference.

`;

const CHOICES = `**Does a factor’s effect change with another factor?** Normally not. If it does, the two interact, and you are also asked about their combinations.

**Partitions.** When some cases behave so differently that one shape cannot cover them, partition by that factor. Each partition has its own baseline and shape, and can be one fixed value with no questions. The other factors’ effects can be asked once, in the partition you know best, or separately in each.`;

function glossary({ name }: GuidedNode) {
  // A bare | would end the cell and break the row, so the name a|b is written a\|b. The other rows
  // hold fixed text without that sign.
  const words = [
    ['Factor', `A parent of ${name.replaceAll('|', '\\|')}.`],
    ['Case', 'One combination of the factors: one column of the table.'],
    ['Usual case', 'A factor’s case that the questions start from.'],
    ['Baseline', 'The question with every factor at its usual case.'],
    ['Effect', 'How changing one factor moves the answer.'],
    ['Check', 'A question the table can already answer, asked to test agreement.'],
    ['Partition', 'A group of cases with its own baseline and shape.'],
    ['Fit', 'The one consistent model through all the answers, which fills the table.'],
  ];
  // Joined by single line breaks, since a blank line would end a Markdown table; the row of dashes
  // must come right after the header.
  return [
    '| Word | Meaning |',
    '|---|---|',
    ...words.map(([word, text]) => `| **${word}** | ${text} |`),
  ].join('\n');
}
