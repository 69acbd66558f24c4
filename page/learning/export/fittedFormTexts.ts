/*
 * Turns a fitted form into the words that the export dialog and its notices show. The functions
 * are pure and independent of each other: they name the model, tell how it was estimated, sort its
 * nodes by role, write nodes as equations and sum up a path of regimes. A flag for regression
 * changes the wording and the roles looked for. Gaps in the form lead to fallback words or to no
 * text, not to an error.
 */
import type { Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningSpec } from '../../../common/document/learningTypes';
import { parentCombinations } from '../../../common/document/parentCombinations';
import type { FittedForm } from '../../../common/routes/learningRouteTypes';

const FAMILY_WORDS: Record<string, string> = {
  gaussian: 'linear',
  bernoulli: 'binary',
  binomial: 'binomial',
  poisson: 'Poisson',
  categorical: 'multinomial',
  ordinal: 'ordinal',
};

/** "linear regression" */
export function fittedModelWords({ fit }: FittedForm, isRegression: boolean): string {
  // A family that isn't in the list is shown under its own name.
  return isRegression ? `${FAMILY_WORDS[fit.family ?? ''] ?? fit.family} regression` : 'model';
}

/** How the estimates were found. `warns`: not as one would expect. */
export function fitSentence(
  { fit: { estimate, n, reason, method, failures } }: FittedForm,
  isRegression: boolean,
): { text: string; warns: boolean } {
  // Other models report a method and a list of failures, and any failure makes it a warning. With
  // no method and no failures the text is "Maximum likelihood."
  if (!isRegression) {
    const text = [method || 'Maximum likelihood', ...failures].map((each) => `${each}.`).join(' ');
    return { text, warns: failures.length > 0 };
  }
  const rows = `${n.toLocaleString('en-GB')} rows`;
  // Any other estimate, even an absent one, counts as unexpected for a regression and gets a
  // warning with its reason.
  if (estimate === 'maximum likelihood')
    return { text: `Maximum likelihood estimates from ${rows}.`, warns: false };
  return {
    text: `The ${estimate || 'posterior mode'} from ${rows}, not maximum likelihood: ${reason || 'the maximum does not exist'}.`,
    warns: true,
  };
}

/** The nodes by what they are for: what the model tells, what it is told, and steps between. */
export function fittedNodes({ nodes, nodeRoles = {} }: FittedForm, isRegression: boolean) {
  // A node that has no role entry matches no role.
  const hasRole = (role: string) => nodes.filter(({ id }) => entryOf(nodeRoles, id)?.role === role);
  const inputs = hasRole('input');
  // A regression has outputs and transforms marked by role. In other models whatever isn't an
  // input is an output, and there are no transforms.
  return {
    inputs,
    outputs: isRegression ? hasRole('prediction') : nodes.filter((node) => !inputs.includes(node)),
    transforms: isRegression ? hasRole('transform') : [],
  };
}

/** A node as the equation that it holds; one for each state of what parts it. */
export function nodeEquations({ name, configuration: { table } }: Node, nodes: readonly Node[]): string[] {
  const { type, expressions = [], partitions = [] } = table ?? {};
  if (type === 'Manual') return [`${name}: a table of the fitted probabilities`];
  // A single expression holds whatever the state of the parents, so it is written without a
  // condition.
  if (type !== 'Partitioned' || expressions.length < 2) return [`${name} = ${expressions[0] ?? ''}`];
  const parents = partitions.map((id) => {
    const parent = nodes.find((node) => node.id === id);
    return { id, name: parent?.name || id, states: parent?.configuration.states ?? [] };
  });
  // The expressions must be in the order in which parentCombinations lists the states, as they are
  // matched by index alone.
  const given = parentCombinations(parents);
  return expressions.map((expression, i) => {
    const states = given[i]?.cells.map((cell) => `${cell.name} ${cell.state}`).join(', ');
    return `${name} given ${states} = ${expression}`;
  });
}

const MOST_SPELLS = 12;

/** Which regime held when, in spells; nothing where the model has none. */
export function regimeText({ fit }: FittedForm, spec: LearningSpec | undefined): string | undefined {
  const path = readPath(fit.notes?.regimePath);
  if (!path.length) return undefined;
  const times = (spec as { times?: unknown[] } | undefined)?.times;
  // A step without a time is told by its number from 1, so index 0 reads "1".
  const timeAt = (step: number) => String(times?.[step] ?? step + 1);
  // A spell starts at the first step and wherever the regime differs from the step before: [1, 1,
  // 2] gives the starts 0 and 2.
  const starts = path.flatMap((regime, i) => (i === 0 || regime !== path[i - 1] ? [i] : []));
  const spells = starts.map((start, k) => {
    // A spell ends just before the next one starts, and the last at the end of the path. With
    // starts 0 and 2 in a path of three, the ends are 1 and 2.
    const end = (starts[k + 1] ?? path.length) - 1;
    const until = end > start ? ` to ${timeAt(end)}` : '';
    return `${timeAt(start)}${until}: regime ${path[start]}`;
  });
  const left = spells.length - MOST_SPELLS;
  const shown = [...spells.slice(0, MOST_SPELLS), ...(left > 0 ? [`and ${left} more spells`] : [])];
  return `The most probable sequence of regimes at these estimates: ${shown.join('; ')}.`;
}

/**
 * An absent note becomes an empty string, which JSON.parse rejects, so absent and malformed notes
 * both end as an empty path. So does valid JSON that isn't an array.
 */
function readPath(text: string | undefined): (string | number)[] {
  try {
    const path: unknown = JSON.parse(text ?? '');
    return Array.isArray(path) ? path : [];
  } catch {
    return [];
  }
}
