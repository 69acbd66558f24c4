/*
 * Compares a network before and after an edit and words what happened to its tables for the user.
 * `tellOfKeptGrids` collects pieces of news from the helpers below it, adds those its caller
 * passes in, and joins them into a single notice. The exported `otherRanges`, `otherGrades` and
 * `sharedAnswers` don't notify: they return news of the same shape, or an empty list when there is
 * nothing to say. Nodes are matched by id, and a changed node is recognised by being another
 * object, so edits must replace nodes and not alter them in place.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { nodeTypeInfo } from '../document/nodeTypes';
import { tableMatchesElicitation } from '../elicitation/elicitedTableMark';
import { lostParents, unaskedStates } from '../elicitation/unaskedStates';
import { KEPT_GRIDS_NOTE, notify } from '../notices/notifications';
import { lostInputs } from '../tables/booleanFunctions';
import { isExpressionTable } from '../tables/compiledTables';
import { isTypedGrid } from '../tables/tableStash';

/**
 * The title has no full stop at its end, since `tellOfKeptGrids` may set it inside a running text
 * and adds one there.
 */
export interface News {
  title: string;
  body: string;
}

/** Says in one notice what became of tables that somebody has filled, after nodes, links or states changed. */
export function tellOfKeptGrids(before: Network, after: Network | undefined, ...others: News[]): void {
  // Without a network after the edit there is nothing to compare, and even the news in `others` is
  // dropped.
  if (!after) return;
  const old = new Map(before.nodes.map((node) => [node.id, node]));
  const changed = after.nodes.filter((node) => node !== old.get(node.id));
  // Holds for a node whose count has grown, each count taken in its own network: from 2 to 3 is
  // news, from 3 to 2 is not. A node that is new starts from 0.
  const isMore = (count: (network: Network, node: Node) => number) => (node: Node) => {
    const was = old.get(node.id);
    return count(after, node) > (was ? count(before, was) : 0);
  };
  // Compares stashed numbers by content, so a stash that was merely copied into a new object is no
  // news. Without a stash the result is undefined.
  const stashOf = (node?: Node) => JSON.stringify(node?.configuration.table?.manualStash?.probabilities);
  const kept = changed.filter((node) => {
    const stash = stashOf(node);
    return stash && stash !== stashOf(old.get(node.id));
  });
  const unfilled = changed.filter(
    isMore((_, { configuration }) => configuration.table?.unfilled?.length ?? 0),
  );
  const lost = lostFunctions(before, after);
  // The order matters: the first piece gives the notice its title. Lost functions lead, as they
  // alone turn it into a warning. Nodes whose typed table was just put aside are left out of the
  // unfilled ones, so they aren't also said to wait for new columns.
  const news = [
    ...lost,
    ...otherTypes(changed, old),
    ...keptGrids(kept),
    ...waitingTables(
      unfilled.filter((node) => !kept.includes(node)),
      after.nodes.filter(isMore((network, node) => unaskedStates(network, node).length)),
    ),
    ...usualTables(changed.filter(isMore((network, node) => lostParents(network, node).length))),
    ...others,
  ];
  if (!news.length) return;
  // Two pieces "A"/"a" and "B"/"b" become the title "A" with the body "a B. b".
  const [{ title, body }, ...more] = news;
  notify({
    id: KEPT_GRIDS_NOTE,
    intent: lost.length ? 'warning' : 'info',
    timeout: 10_000,
    title,
    body: [body, ...more.map((each) => `${each.title}. ${each.body}`)].join(' '),
  });
}

function keptGrids(kept: Node[]): News[] {
  if (!kept.length) return [];
  // One table that is no expression is enough for the general wording.
  const now = kept.every(isExpressionTable)
    ? 'Below a simulation node a table has to be an expression.'
    : 'Where the numbers could not stay, all states are alike now.';
  return [
    {
      title: `${tablesOf(kept)} no longer fit${kept.length > 1 ? '' : 's'}`,
      body: `${now} What was typed is kept, and can come back with the same parents and states.`,
    },
  ];
}

/** `accepted`: formulas of experts, who have not heard of the state yet. */
function waitingTables(unfilled: Node[], accepted: Node[]): News[] {
  const waiting = [...unfilled, ...accepted];
  if (!waiting.length) return [];
  // Each sentence appears only if its own kind of node is there, so the body may hold one or both.
  const until = [
    ...(unfilled.length ? ['Until then all states are alike in the new columns.'] : []),
    ...(accepted.length
      ? [`What an expert accepted for ${namesOf(accepted)} takes the new state for the usual one.`]
      : []),
  ];
  return [
    { title: `${namesOf(waiting)} wait${waiting.length > 1 ? '' : 's'} for numbers`, body: until.join(' ') },
  ];
}

/** Formulas of experts, who told the states of a parent apart that went. */
function usualTables(nodes: Node[]): News[] {
  if (!nodes.length) return [];
  return [
    {
      title: `${namesOf(nodes)} lost a parent`,
      body: 'What an expert said of it no longer counts: the table is that of its usual case.',
    },
  ];
}

function lostFunctions(before: Network, after: Network): News[] {
  const old = new Map(before.nodes.map((node) => [node.id, node]));
  // A stored function counts only while the table is in boolean mode.
  const isReader = ({ configuration: { table } }: Node) => !!table?.boolean && table.mode === 'boolean';
  return after.nodes.filter(isReader).flatMap((node) => {
    const was = old.get(node.id);
    const lost = lostInputs(after, node);
    // Tells only of the edit that caused the loss: a node that is new, or that lacked inputs
    // before, gives no news.
    if (!was || !lost.length || lostInputs(before, was).length) return [];
    // Those deleted before have no name any more.
    const names = lost.flatMap((id) => (old.has(id) ? `“${old.get(id)!.name || id}”` : [])).join(', ');
    return {
      title: `${namesOf([node])} has lost its last input`,
      body: `Nobody knows what its function gives without ${names}. Choose another parent for it.`,
    };
  });
}

function otherTypes(changed: Node[], old: ReadonlyMap<string, Node>): News[] {
  return changed.flatMap((node) => {
    const was = old.get(node.id);
    if (!was || was.configuration.type === node.configuration.type) return [];
    const [type, now] = [was, node].map(({ configuration }) => nodeTypeInfo(configuration.type).label);
    // `isBack` looks in the old table for the type the node has now, `isKept` in the new table for
    // the type it had. Going to a type for the first time can only be `isKept`; going back can be
    // both, and then the title says "again". With neither, nothing was kept or restored and
    // nothing is told.
    const isBack = !!was.configuration.table?.formerTypes?.[node.configuration.type];
    const isKept = !!node.configuration.table?.formerTypes?.[was.configuration.type];
    if (!isBack && !isKept) return [];
    const body = [
      ...(isBack ? ['Its states and its table are there again.'] : []),
      ...(isKept ? [`What it was as ${type} is kept, and comes back with that type.`] : []),
    ];
    return {
      title: `${namesOf([node])} ${isBack ? `is ${now} again` : `begins anew as ${now}`}`,
      body: body.join(' '),
    };
  });
}

/** A node of numbers got other ranges, and what was typed for the old ones went to them by their numbers. */
export function otherRanges(before: Node, after: Network): News[] {
  const node = after.nodes.find(({ id }) => id === before.id);
  if (!node || !isContinuousNode(node)) return [];
  const isGone = (label: string) => !node.configuration.states?.includes(label);
  const children = after.links.filter(({ parent }) => parent === node.id).map(({ child }) => child);
  // The node's own table and those of its direct children are looked at, since both go by its
  // ranges. Expressions are left out, because they hold no typed grid.
  const typed = after.nodes.filter(
    (each) =>
      (each === node || children.includes(each.id)) &&
      !isExpressionTable(each) &&
      isTypedGrid(each.configuration.table ?? {}),
  );
  // Ranges that were only added are no news: at least one old label must be gone.
  if (!typed.length || !before.configuration.states?.some(isGone)) return [];
  return [
    {
      title: `${namesOf([node])} has other ranges`,
      body: `What was typed for the old ones went to those that hold the same numbers. Look at ${namesOf(typed)}.`,
    },
  ];
}

/** The law that an expert accepted goes by the order of the node's states, and can't follow where that has changed. */
export function otherGrades(before: Node, after: Network): News[] {
  const node = after.nodes.find(({ id }) => id === before.id);
  // The new order itself isn't compared here, so call this only after the states were reordered.
  if (node?.configuration.type !== 'Ranked' || !tableMatchesElicitation(node)) return [];
  const [old, law] = [before, node].map(({ configuration }) => configuration.table?.expressions?.[0]);
  // A law that differs from the one before was written anew and is not the one left behind by the
  // old order.
  if (!law || law !== old) return [];
  return [
    {
      title: `${namesOf([node])} has its states in another order`,
      body: 'What an expert accepted for it goes by their order, so it says something else now. Ask again.',
    },
  ];
}

/** What an expert gave to a state that went. */
export function sharedAnswers({ id, configuration: { states = [], table } }: Node, after: Network): News[] {
  const node = after.nodes.find((each) => each.id === id);
  const answers = table?.elicitation?.answers ?? [];
  // Places in the old list of states, which is how the old answers are indexed. If Mid goes from
  // Low, Mid, High, this is [1]: an answer of 0.2, 0.3, 0.5 is affected, while 0.2, 0, 0.8 gave
  // nothing to the lost state and makes no news.
  const gone = states.flatMap((state, i) => (node?.configuration.states?.includes(state) ? [] : [i]));
  if (!node || !answers.some(({ probabilities }) => gone.some((i) => probabilities?.[i]))) return [];
  // No answers left in the table means they were set aside; otherwise they were recalculated for
  // the remaining states.
  if (!node.configuration.table?.elicitation?.answers.length)
    return [
      {
        title: `The answers about ${namesOf([node])} no longer count`,
        body: 'An expert gave them for other states. They are kept under Elicitation.',
      },
    ];
  return [
    {
      title: `The answers about ${namesOf([node])} have changed`,
      body: 'What an expert gave to a state that is gone went to the others in proportion.',
    },
  ];
}

function tablesOf(nodes: Node[]) {
  return `The typed table${nodes.length > 1 ? 's' : ''} of ${namesOf(nodes)}`;
}

/**
 * Falls back to the id where the name is empty.
 */
function namesOf(nodes: Node[]) {
  return nodes.map(({ name, id }) => `“${name || id}”`).join(', ');
}
