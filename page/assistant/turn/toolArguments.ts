/*
 * Turns the text of a tool call into a value that fits the tool's schema, or into one sentence the
 * language model can correct itself by. The check goes down through objects and lists by calling
 * itself, and lengthens the path on the way, so that an error can point to
 * arguments.operations[1].op. It stops at the first problem and never changes the value. A null
 * for an optional member stays in the value, which the text readers here turn into an empty text
 * or list.
 */
import type { ToolArguments, ToolSchema } from './toolTypes';

/**
 * Holds where a schema sets no maxLength: 2000 characters pass, 2001 do not.
 */
const LONGEST_TEXT = 2000;

/** The arguments of a call as the language model wrote them, or what is wrong with them. */
export function parseToolArguments(
  text: string,
  schema: ToolSchema,
): { value: ToolArguments; error?: undefined } | { value?: undefined; error: string } {
  let value: unknown;
  try {
    // A blank text stands for a call without arguments. Required members are still reported as
    // missing afterwards.
    value = text.trim() ? JSON.parse(text) : {};
  } catch {
    return { error: 'The arguments are not valid JSON.' };
  }
  const error = checkToolArguments(value, schema, 'arguments');
  // The cast is sound only because the check before it found nothing.
  return error === undefined ? { value: value as ToolArguments } : { error };
}

/** A text of a call's arguments, trimmed; "" when it was left out. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

/**
 * An entry that is not text becomes "" and is not dropped, so positions stay the same: ["a ", 5]
 * gives ["a", ""].
 */
export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.map(textOf) : [];
}

/** The first thing in a value that the schema does not allow, as a sentence. */
export function checkToolArguments(value: unknown, schema: ToolSchema, path: string): string | undefined {
  switch (schema.type) {
    case 'object':
      return checkRecord(value, schema, path);
    case 'string':
      if (typeof value !== 'string') return `${path} must be text.`;
      if (value.length > (schema.maxLength ?? LONGEST_TEXT)) return `${path} is too long.`;
      return checkChoice(value, schema.enum, path);
    case 'number':
    case 'integer':
      return checkNumber(value, schema, path);
    case 'boolean':
      return typeof value === 'boolean' ? undefined : `${path} must be true or false.`;
    case 'array': {
      if (!Array.isArray(value)) return `${path} must be a list.`;
      const { items, maxItems = Number.POSITIVE_INFINITY } = schema;
      // Comes before the look at the items, so a list that is too long is refused without going
      // through it.
      if (value.length > maxItems) return `${path} has more than ${maxItems} items.`;
      // Without a schema for its items a list may hold anything.
      return items && firstOf(value, (item, i) => checkToolArguments(item, items, `${path}[${i}]`));
    }
    default:
      return `${path} has a type this assistant does not accept.`;
  }
}

function checkRecord(value: unknown, schema: ToolSchema & { type: 'object' }, path: string) {
  // Null and lists have the type "object" in JavaScript too, so both are ruled out by name.
  if (!value || typeof value !== 'object' || Array.isArray(value)) return `${path} must be an object.`;
  const { properties, required = [] } = schema;
  // Asks for own members, since "constructor" in properties would be true for any plain object.
  const unknown = Object.keys(value).find((key) => !Object.hasOwn(properties, key));
  if (unknown !== undefined) return `${path} has "${unknown}", which this tool does not take.`;
  const members = value as Record<string, unknown>;
  // Language models may write null for what they leave out, so it counts as not given.
  const given = (key: string) => Object.hasOwn(members, key) && members[key] !== null;
  const missing = required.find((key) => !given(key));
  if (missing !== undefined) return `${path}.${missing} is required.`;
  // Goes through the members of the schema and not of the value, so the schema's order decides
  // which of several problems is told.
  return firstOf(Object.entries(properties), ([key, own]) =>
    given(key) ? checkToolArguments(members[key], own, `${path}.${key}`) : undefined,
  );
}

function checkNumber(value: unknown, schema: ToolSchema & { type: 'number' | 'integer' }, path: string) {
  // JSON can hold a number too large for JavaScript: 1e999 is read as Infinity and is refused
  // here.
  if (typeof value !== 'number' || !Number.isFinite(value)) return `${path} must be a number.`;
  if (schema.type === 'integer' && !Number.isInteger(value)) return `${path} must be a whole number.`;
  // A missing bound becomes the value itself, so its comparison can't fail. With a maximum of 9, a
  // 10 is told "at most 9".
  const { minimum = value, maximum = value } = schema;
  if (value < minimum) return `${path} must be at least ${minimum}.`;
  if (value > maximum) return `${path} must be at most ${maximum}.`;
  return checkChoice(value, schema.enum, path);
}

function checkChoice<Value>(value: Value, choices: readonly Value[] | undefined, path: string) {
  if (!choices || choices.includes(value)) return undefined;
  const shown = choices.map((each) => (typeof each === 'string' ? `"${each}"` : String(each)));
  return `${path} must be one of ${shown.join(', ')}.`;
}

/**
 * Runs the check in order and stops at the first sentence it gets; an empty list has no problem.
 */
function firstOf<Item>(items: Item[], check: (item: Item, i: number) => string | undefined) {
  for (const [i, item] of items.entries()) {
    const found = check(item, i);
    if (found !== undefined) return found;
  }
  return undefined;
}
