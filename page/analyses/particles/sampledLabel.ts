/** How figures were drawn from exact laws, as the start of a sentence. */
export function sampledLabel({ label }: { label?: string }): string {
  const text = label || 'sampled from the exact law';
  return text[0].toUpperCase() + text.slice(1);
}
