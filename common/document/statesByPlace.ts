/**
 * Whether a node with other labels than the one whose value it takes has its states in the same places: as many, and no
 * label of both stands elsewhere.
 */
export function agreeByPlace(from: readonly string[], to: readonly string[]): boolean {
  const [own, others] = [from, to].map((labels) => labels.map((label) => label.trim()));
  return (
    own.length === others.length &&
    own.every((label, i) => label === others[i] || (!others.includes(label) && !own.includes(others[i])))
  );
}
