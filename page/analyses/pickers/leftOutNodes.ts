/** A node that an answer of the engine leaves out. */
export interface LeftOutNode {
  node: string;
  name?: string;
  reason?: string;
}

/** Names the nodes that an answer leaves out; null when there are none. */
export function describeLeftOutNodes(
  names: readonly string[] | undefined,
  details: readonly LeftOutNode[] | undefined = [],
): string | null {
  const nameOf = ({ node, name }: LeftOutNode) => name || node;
  const all = [...new Set([...(names ?? []), ...details.map(nameOf)])];
  if (!all.length) return null;
  if (details.some(({ reason }) => reason)) {
    const reasonOf = (name: string) =>
      details.find((each) => nameOf(each) === name)?.reason ?? 'no particles in this case';
    return `Left out by the engine: ${all.map((name) => `${name} (${reasonOf(name)})`).join('; ')}.`;
  }
  const [has, it] = all.length === 1 ? ['it has', 'it'] : ['they have', 'they'];
  return `Left out by the engine: ${all.join(', ')} - ${has} no particles in this case (computed exactly, or in a separate calculation), so ${it} cannot be read here.`;
}
