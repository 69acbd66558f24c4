/** Texts that new things start with, in lower case. */
const PLACEHOLDER_TEXTS = ['new node', 'new network', 'new model', 'new object', 'new bn', 'new risk object'];

/** The text says nothing: it is missing, a default, or repeats its owner's name. */
export function isPlaceholderName(text: unknown, ownerName?: string): boolean {
  if (typeof text !== 'string') return true;
  const trimmed = text.trim();
  return !trimmed || trimmed === ownerName?.trim() || PLACEHOLDER_TEXTS.includes(trimmed.toLowerCase());
}

/** The trimmed text, or "" when it says nothing. */
export function meaningfulName(text: string | null | undefined, ownerName?: string): string {
  return isPlaceholderName(text, ownerName) ? '' : text!.trim();
}
