import type { LearningConstruct } from '../../../common/document/learningTypes';

/**
 * A short text that is the same as long as a network would learn the same from the same data. What is to be
 * predicted and where the data came from do not count.
 */
export function constructSpecHash({ spec = {} }: Pick<LearningConstruct, 'spec'>): string {
  const { predict: _new, output: _choice, dataSource: _origin, labelIds: _names, ...learned } = spec;
  const text = JSON.stringify(learned, inOrder);
  let hash = 5381;
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 33) ^ text.charCodeAt(i)) >>> 0;
  return `${text.length}:${hash.toString(36)}`;
}

/** Members that come from a data table stand last after the file was opened again. */
function inOrder(_: string, value: unknown) {
  if (typeof value !== 'object' || !value || Array.isArray(value)) return value;
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)));
}
