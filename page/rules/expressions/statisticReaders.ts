import type { Network, Node } from '../../../common/document/documentTypes';
import {
  matchingParenthesis,
  parseExpressionCall,
  splitTopLevelArguments,
} from '../../../common/expressions/expressionCall';
import { STATISTIC_FUNCTIONS } from '../../../common/expressions/nodeReferences';
import { OFFERED_LAWS } from '../../../common/laws/lawTable';

/** A number that an expression reads from another node's distribution. */
interface StatisticRead {
  /** The id of the node read. */
  source: string;
  /** The function that reads it. */
  token: string;
}

/** In small letters, as those below. */
const LAW_CALLS = lowerCased(OFFERED_LAWS);
const NUMERIC_FUNCTIONS = lowerCased(
  'wmean wmin wmax min max sum abs exp log ln sqrt pow round floor ceil Arithmetic'.split(' '),
);

function lowerCased(names: readonly string[]): ReadonlySet<string> {
  return new Set(names.map((name) => name.toLowerCase()));
}

/** The first read of a node whose whole table only sums up other nodes; null for any other node. */
export function statisticReaderSource(network: Network, node: Node): StatisticRead | null {
  const expressions = node.configuration.table?.expressions ?? [];
  const ids = new Set(network.nodes.map(({ id }) => id));
  const reads: StatisticRead[] = [];
  for (const expression of expressions) {
    const found = readsOfSummary(expression, ids);
    if (!found) return null;
    reads.push(...found);
  }
  const sources = new Set(reads.map(({ source }) => source));
  const readsAllParents = network.links.every(
    ({ parent, child }) => child !== node.id || sources.has(parent),
  );
  return readsAllParents ? (reads[0] ?? null) : null;
}

/** The reads of an expression that holds nothing else of other nodes; null when it does, or reads none. */
function readsOfSummary(expression: string, nodeIds: ReadonlySet<string>): StatisticRead[] | null {
  const call = parseExpressionCall(expression);
  const isStatistic = STATISTIC_FUNCTIONS.includes(call?.token ?? '');
  if (!call || !(isStatistic || call.token === 'Arithmetic')) return null;
  let rest = isStatistic ? expression.trim() : call.args.join(',');
  const reads: StatisticRead[] = [];
  for (const token of STATISTIC_FUNCTIONS) {
    const calls = new RegExp(`(?<!\\w)${token}\\s*\\(`);
    for (let match = calls.exec(rest); match; match = calls.exec(rest)) {
      const open = match.index + match[0].length - 1;
      const close = matchingParenthesis(rest, open);
      if (close < 0) return null;
      const [first] = splitTopLevelArguments(rest.slice(open + 1, close));
      reads.push({ source: first.trim().replace(/^(["'])(.*)\1$/s, '$2'), token });
      rest = `${rest.slice(0, match.index)} 0 ${rest.slice(close + 1)}`;
    }
  }
  const names = rest.match(/[A-Za-z_]\w*/g) ?? [];
  const readsMore = names.some((name) => LAW_CALLS.has(name.toLowerCase()) || nodeIds.has(name));
  return reads.length && !readsMore ? reads : null;
}

/** The numeric function or law that takes the node as an argument, as written; null when none does. */
export function numericFunctionReading(expression: string, nodeId: string): string | null {
  const name = nodeId.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  for (const { index } of expression.matchAll(new RegExp(`(?<![\\w"])${name}(?![\\w"])`, 'g'))) {
    const before = expression.slice(0, index);
    const after = expression.slice(index + nodeId.length);
    if (/[=!]=\s*$/.test(before) || /^\s*[=!]=/.test(after)) continue;
    const caller = enclosingCall(before);
    if (NUMERIC_FUNCTIONS.has(caller.toLowerCase()) || LAW_CALLS.has(caller.toLowerCase())) return caller;
  }
  return null;
}

/** The name before the innermost parenthesis that is still open at the end of the text. */
function enclosingCall(text: string): string {
  let closed = 0;
  for (let at = text.length - 1; at >= 0; at--) {
    if (text[at] === ')') closed++;
    else if (text[at] === '(' && closed-- === 0)
      return /([A-Za-z_]\w*)\s*$/.exec(text.slice(0, at))?.[1] ?? '';
  }
  return '';
}
