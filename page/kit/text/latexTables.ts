/** What a command stands for in plain text. */
export const LATEX_SYMBOLS: Record<string, string> = {
  alpha: 'α',
  beta: 'β',
  gamma: 'γ',
  delta: 'δ',
  epsilon: 'ε',
  varepsilon: 'ε',
  zeta: 'ζ',
  eta: 'η',
  theta: 'θ',
  kappa: 'κ',
  lambda: 'λ',
  mu: 'μ',
  nu: 'ν',
  xi: 'ξ',
  pi: 'π',
  rho: 'ρ',
  sigma: 'σ',
  tau: 'τ',
  phi: 'φ',
  chi: 'χ',
  psi: 'ψ',
  omega: 'ω',
  Gamma: 'Γ',
  Delta: 'Δ',
  Theta: 'Θ',
  Lambda: 'Λ',
  Pi: 'Π',
  Sigma: 'Σ',
  Phi: 'Φ',
  Omega: 'Ω',
  cdot: '·',
  times: '×',
  le: '≤',
  leq: '≤',
  ge: '≥',
  geq: '≥',
  ne: '≠',
  neq: '≠',
  approx: '≈',
  propto: '∝',
  to: '→',
  rightarrow: '→',
  infty: '∞',
  sum: 'Σ',
  prod: '∏',
  ldots: '…',
  dots: '…',
  cdots: '…',
  pm: '±',
  mid: '|',
  vert: '|',
  lvert: '|',
  rvert: '|',
  prime: '′',
  partial: '∂',
};

const pairs = (plain: string, raised: string) =>
  Object.fromEntries([...plain].map((character, i) => [character, [...raised][i]]));

export const LATEX_SUPERSCRIPTS = pairs('0123456789-−+nki′', '⁰¹²³⁴⁵⁶⁷⁸⁹⁻⁻⁺ⁿᵏⁱ′');
export const LATEX_SUBSCRIPTS = pairs('0123456789ijmnkt', '₀₁₂₃₄₅₆₇₈₉ᵢⱼₘₙₖₜ');

/** The argument at a place of the text, without its braces, and where the text goes on. */
export function readLatexArgument(text: string, position: number): [argument: string, next: number] {
  let at = position;
  while (/\s/.test(text[at] ?? '')) at++;
  if (text[at] === '{') return readGroup(text, at);
  const command = /^\\[A-Za-z]+/.exec(text.slice(at))?.[0];
  return command ? [command, at + command.length] : [text[at] ?? '', Math.min(at + 1, text.length)];
}

function readGroup(text: string, start: number): [string, number] {
  let depth = 0;
  for (let at = start; at < text.length; at++) {
    if (text[at] === '{') depth++;
    if (text[at] === '}' && --depth === 0) return [text.slice(start + 1, at), at + 1];
  }
  return [text.slice(start + 1), text.length];
}

/** Plain text as raised or lowered characters, or behind its mark where one of them has no such form. */
export function scriptText(plain: string, forms: Record<string, string>, mark: '^' | '_'): string {
  const characters = [...plain];
  if (characters.every((character) => character in forms))
    return characters.map((character) => forms[character]).join('');
  return mark + (characters.length === 1 ? plain : `(${plain})`);
}
