/** A text with its line breaks. */
export function MultilineText({ text }: { text: string }) {
  return <span style={{ whiteSpace: 'pre-line' }}>{text}</span>;
}
