import type { NodeTable } from '../../../common/document/tableTypes';
import { changeInSteps, changePlaces } from '../document/changePlaces';
import { renameKey } from '../networks/idRenames';
import { EXPRESSION_PLACES } from './expressionPlaces';
import { renameIdentifiers } from './identifierRenames';

/** Where a table names the node's parents. */
const PARENT_PLACES = [
  'partitions.*',
  'partitionStash.partitions.*',
  'initialParents.*',
  'manualStash.parents.*.id',
  'formerTypes.*.frame.parents.*.id',
  'boolean.parentIds.*',
  'asymmetric.rules.*.conditions.*.parentId',
  'rules.rules.*.condition.**.parentId',
  'rules.rules.*.conds.*.parentId',
  'elicitation.parents.*.id',
  'elicitation.former.parents.*.id',
  'elicitation.interactions.*.*',
  'elicitation.constraints.*.parent',
  'elicitation.partitionBy.*',
  'elicitation.model.spreadParents.*',
  'elicitation.model.nParent',
];

const TEXT_PLACES = [
  ...EXPRESSION_PLACES,
  'rules.rules.*.condition.**.lhs',
  'rules.rules.*.condition.**.rhs',
  'elicitation.signOff.fingerprint.compiled',
];

/** Maps whose keys are parents. */
const PARENT_MAPS = [
  'boolean.probs',
  'elicitation.answers.*.config',
  'elicitation.outdated.*.config',
  'elicitation.signOff.fingerprint.parents',
];

const ANSWER_FINGERPRINTS = ['elicitation.lastFit.answers', 'elicitation.signOff.fingerprint.answers'];

/** The table with another node's new id in its expressions and in the records of all its forms. */
export function renameNodeInTable(table: NodeTable, from: string, to: string): NodeTable {
  if (!mayName(table, from)) return table;
  const inExpression = (text: unknown) =>
    typeof text === 'string' ? renameIdentifiers(text, new Map([[from, to]])) : text;
  return changeInSteps(table, [
    [PARENT_PLACES, (id) => (id === from ? to : id)],
    [TEXT_PLACES, inExpression],
    [PARENT_MAPS, (map) => renameKey(map, from, to)],
    [ANSWER_FINGERPRINTS, (text) => renameInAnswers(text, from, to)],
    [['elicitation.compiled'], (mark) => renameInCompiledMark(mark, from, to, inExpression)],
    [
      ['formerTypes.*.table', 'elicitation.former.table'],
      (former) => renameNodeInTable(former as NodeTable, from, to),
    ],
  ]);
}

/** Few tables of a large network name the node; a look at their texts is much quicker than a look at every place. */
function mayName({ probabilities, initialProbabilities, manualStash, ...texts }: NodeTable, nodeId: string) {
  return JSON.stringify([texts, manualStash?.parents]).includes(JSON.stringify(nodeId).slice(1, -1));
}

/** The mark of the table last written from the answers: a grid, a partitioned table as JSON, or an expression. */
function renameInCompiledMark(
  mark: unknown,
  from: string,
  to: string,
  inExpression: (text: unknown) => unknown,
) {
  const prefix = 'partitioned:';
  if (typeof mark !== 'string' || mark.startsWith('manual:')) return mark;
  if (!mark.startsWith(prefix)) return inExpression(mark);
  const written = JSON.parse(mark.slice(prefix.length));
  const renamed = changePlaces(written, ['partitions.*'], (id) => (id === from ? to : id));
  return prefix + JSON.stringify(changePlaces(renamed, ['expressions.*'], inExpression));
}

/** The answers' content as text: a sorted list of texts, each with its case as pairs sorted by parent. */
function renameInAnswers(text: unknown, from: string, to: string) {
  if (typeof text !== 'string' || !text.includes(from)) return text;
  const answers = (JSON.parse(text) as string[]).map((each) => {
    const answer = JSON.parse(each) as { config: [string, unknown][] };
    const config = answer.config.map(([id, value]) => [id === from ? to : id, value] as const);
    return JSON.stringify({ ...answer, config: config.sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0)) });
  });
  return JSON.stringify(answers.sort());
}
