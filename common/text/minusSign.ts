/** A figure on the screen has a true minus sign; what is typed, stored or copied has a hyphen. */
export function withMinusSign(text: string): string {
  return text.replace(/^-/, '−');
}
