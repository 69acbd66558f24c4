/** A short text in which "**…**" is bold. */
export function BoldText({ text }: { text: string }) {
  return text
    .split(/\*\*([^*]+)\*\*/)
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other name
    .map((piece, i) => (i % 2 ? <strong key={i}>{piece}</strong> : piece));
}
