/** A figure on the screen has a true minus sign; what is typed, stored or copied has a hyphen. */
export function withMinusSign(text: string): string {
  return text.replace(/^-/, '−');
}

/** The same for every negative number of a formula that is only read. */
export function withMinusSigns(formula: string): string {
  return formula.replace(/(^|[(,=~]\s*)-(?=[\d.])/g, '$1−');
}
