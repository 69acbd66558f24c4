import type katex from 'katex';

export type MathTypesetter = Pick<typeof katex, 'renderToString'>;

let loading: Promise<MathTypesetter> | undefined;
let loaded: MathTypesetter | undefined;

/** Loads the typesetter and its styles, once: most pages never show a formula. */
export function loadMathTypesetter(): Promise<MathTypesetter> {
  loading ??= Promise.all([import('katex'), import('katex/dist/katex.min.css')]).then(([module]) => {
    loaded = module.default;
    return loaded;
  });
  return loading;
}

export function mathTypesetter(): MathTypesetter | undefined {
  return loaded;
}

/** Markup of a formula; a malformed one shows the typesetter's own error. */
export function typesetMath(typesetter: MathTypesetter, latex: string): string {
  const tall = /\\d?(frac|binom)(?![A-Za-z])/.test(latex);
  const markup = typesetter.renderToString(tall ? `\\displaystyle ${latex}` : latex, {
    output: 'html',
    throwOnError: false,
    strict: false,
    // No formula is larger than the note it stands in.
    maxSize: 20,
  });
  return tall ? `<span class="mt-tall">${markup}</span>` : markup;
}
