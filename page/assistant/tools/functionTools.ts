/*
 * Tells the assistant which functions an expression may contain, from two sources: the
 * distributions in the engine's metadata, which may not have loaded, and the arithmetic functions
 * that are built into the app. One tool lists either kind, by node type or category. The other
 * looks up a single name, trying distributions, then arithmetic functions and their aliases, then
 * near names. Names are compared without regard to case, and lists are capped to keep answers
 * short.
 */
import { MATH_FUNCTIONS, type MathFunction } from '../../../common/functions/mathFunctions';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import { searchMathFunctions } from '../../tables/functions/functionSearch';
import { TIME_FUNCTIONS } from '../../tables/functions/timeFunctions';
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool, ToolResult } from '../turn/toolTypes';

// What an expression may contain: the engine's distributions, and the arithmetic functions.

const MOST_FUNCTIONS = 60;
const MOST_DISTRIBUTIONS = 80;
const MOST_SUGGESTIONS = 8;

/**
 * The order counts: categories are listed as they first appear here, and a name found in both
 * lists resolves to the one in MATH_FUNCTIONS.
 */
const ARITHMETIC = [...MATH_FUNCTIONS, ...TIME_FUNCTIONS];

export const listFunctionsTool: AssistantTool = {
  name: 'list_functions',
  description:
    'What can go in an expression. kind "distribution": the distributions a node type allows (from the engine), with their parameters. kind "math": the arithmetic functions; without a category, the categories and how many each has; with one, its functions.',
  parameters: {
    type: 'object',
    properties: {
      kind: { type: 'string', enum: ['distribution', 'math'] },
      node_type: {
        type: 'string',
        enum: ['Boolean', 'Labelled', 'Ranked', 'DiscreteReal', 'ContinuousInterval', 'IntegerInterval'],
        description: 'For distributions: the node type. Leave out for every distribution.',
      },
      category: {
        type: 'string',
        maxLength: 60,
        description: 'For math: a category, e.g. "Aggregation" or "Finance".',
      },
    },
    required: ['kind'],
  },
  permission: 'read',
  describe({ kind, node_type, category }) {
    const type = textOf(node_type);
    const within = modelText(textOf(category));
    // An empty type or category is itself the empty string, so its part of the sentence vanishes:
    // "list the math functions in Finance" has no node type.
    return `list the ${textOf(kind)} functions${type && ` for ${type} nodes`}${within && ` in ${within}`}`;
  },
  run({ kind, node_type, category }, context) {
    // Any kind but "math" is answered with distributions.
    return kind === 'math'
      ? listArithmetic(textOf(category))
      : listDistributions(context.meta(), textOf(node_type));
  },
};

export const lookupFunctionTool: AssistantTool = {
  name: 'lookup_function',
  description:
    'One function in detail, by name: a distribution’s parameters (in order: Normal’s second parameter is the variance, not the standard deviation) and the node types that allow it, or a math function’s signature and what it does. Suggests near names when there is no exact one.',
  parameters: {
    type: 'object',
    properties: {
      name: { type: 'string', maxLength: 80, description: 'The function, e.g. "TNormal" or "max".' },
    },
    required: ['name'],
  },
  permission: 'read',
  describe: ({ name }) => `look up the function ${modelText(textOf(name))}`,
  run(args, context) {
    const name = textOf(args.name);
    const meta = context.meta();
    // Each step is tried when the one before gives nothing. Missing metadata skips the
    // distributions without an error, so math functions can still be found; nearNames gives an
    // answer in any case and must come last.
    return (meta && distributionNamed(meta, name)) ?? arithmeticNamed(name) ?? nearNames(meta, name);
  },
};

const sameText = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();

function listArithmetic(wanted: string): ToolResult {
  const categories = [...new Set(ARITHMETIC.map(({ category }) => category))];
  const within = (name: string) => ARITHMETIC.filter(({ category }) => category === name);
  // The counts are of whole categories, so they can exceed the number of functions that are listed
  // for one, which stops at MOST_FUNCTIONS.
  if (!wanted)
    return { categories: categories.map((category) => ({ category, functions: within(category).length })) };
  const category = categories.find((each) => sameText(each, wanted));
  // The known categories go with the error, so the next call can name one of them.
  if (!category) return { error: `There is no category "${wanted}".`, categories };
  const functions = within(category)
    .slice(0, MOST_FUNCTIONS)
    .map(({ name, sig }) => ({ name, signature: sig }));
  return { category, functions };
}

function listDistributions(meta: FunctionsMeta | undefined, nodeType: string): ToolResult {
  if (!meta) return { error: 'The engine’s list of distributions has not loaded, so it cannot be read now.' };
  const { functions, nodeTypes } = meta;
  // An empty node type finds no entry, which is no error: the next line refuses only a type that
  // was given, and the keys then come from the whole function table.
  const type = nodeTypes[nodeType as keyof typeof nodeTypes];
  if (nodeType && !type) return { error: `There is no node type "${nodeType}".` };
  const keys = type?.functions ?? Object.keys(functions);
  return {
    ...(type && { node_type: nodeType, table_forms: type.tableTypes }),
    distributions: keys.slice(0, MOST_DISTRIBUTIONS).map((key) => {
      // A key that the function table lacks is still listed, under the key itself and without
      // parameters.
      const { token: name = key, parameters } = functions[key] ?? {};
      return parameters ? { name, parameters } : { name };
    }),
  };
}

function distributionNamed({ functions, nodeTypes }: FunctionsMeta, wanted: string): ToolResult | undefined {
  // Matched by token, the name that is also returned to the assistant, not by the key in the
  // table.
  const found = Object.values(functions).find(({ token }) => sameText(token, wanted));
  if (!found) return undefined;
  const { token, parameters, category, truncatable } = found;
  // Node types hold keys while the wanted text is a token, so each key is translated first; one
  // without an entry is compared as it stands.
  const allowing = Object.entries(nodeTypes).filter(([, allowed]) =>
    allowed.functions.some((key) => sameText(functions[key]?.token ?? key, wanted)),
  );
  return {
    kind: 'distribution',
    name: token,
    parameters,
    category,
    ...(truncatable && { truncatable }),
    node_types: allowing.map(([type]) => type),
  };
}

function arithmeticNamed(wanted: string): ToolResult | undefined {
  // An alias finds the function too, but the answer gives its main name and lists the aliases
  // beside it.
  const isNamed = ({ name, aliases = [] }: MathFunction) =>
    [name, ...aliases].some((each) => sameText(each, wanted));
  const found = ARITHMETIC.find(isNamed);
  if (!found) return undefined;
  const { name, sig, summary, category, aliases } = found;
  return { kind: 'math', name, signature: sig, summary, category, ...(aliases?.length && { aliases }) };
}

function nearNames(meta: FunctionsMeta | undefined, wanted: string): ToolResult {
  const tokens = Object.values(meta?.functions ?? {}).map(({ token }) => token);
  // A distribution is near when its token contains the wanted text: "norm" suggests both "Normal"
  // and "TNormal". The reverse does not hold, so "Normals" finds neither here.
  const near = [
    ...tokens.filter((token) => token.toLowerCase().includes(wanted.toLowerCase())),
    ...searchMathFunctions(wanted).map(({ name }) => name),
  ];
  // Duplicates go before the cut, so they take up no places. Distributions stand first: with eight
  // or more of them, no math function is suggested.
  const names = [...new Set(near)].slice(0, MOST_SUGGESTIONS);
  return {
    error: `There is no function "${wanted}".`,
    ...(names.length && { did_you_mean: names }),
    ...(!meta && {
      note: 'The engine’s distributions have not loaded, so only math functions were searched.',
    }),
  };
}
