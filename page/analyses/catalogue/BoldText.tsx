/** A short text in which "**…**" is bold. */
export function BoldText({ text }: { text: string }) {
  return text.split(/\*\*([^*]+)\*\*/).map((piece, i) => (i % 2 ? <strong key={i}>{piece}</strong> : piece));
}
