const NOT_CONVERTED =
  'The engine could not run this sensitivity analysis on this case (a known limit of Dynamic Discretisation for some models). Try the TRAVEX engine in Model settings → Engine, then recalculate.';

/** What the engine calls things, and what the user knows them as. */
const WORDS: [RegExp, string][] = [
  [/\s*\((?:it )?may be rao[- ]?blackwellised\s*\/?\s*marginal[- ]?only\)/gi, ''],
  [/rao[- ]?blackwellised\s*\/?\s*marginal[- ]?only/gi, 'computed exactly'],
  [/(?:warm (?:tpx|particle) |particle )population/gi, 'particle-engine results'],
  [/per-particle samples/gi, 'particle-engine results'],
];

/** Says a failure of the engine in words that lead on. */
export function explainSensitivityError(message: string): string {
  if (/static conversion|precalculate/i.test(message)) return NOT_CONVERTED;
  if (
    /expression errors discovered|contains negative values or is all zero|contains no probability/i.test(
      message,
    )
  )
    return unfinishedModel(message);
  return WORDS.reduce((text, [engineWord, word]) => text.replace(engineWord, word), message);
}

function unfinishedModel(message: string) {
  const network = /discovered in network:\s*(.+?)(?= The NPT|[\r\n.]|$)/i.exec(message)?.[1].trim();
  const node = /node\s+["“'‘]([^"”'’]+)["”'’]/i.exec(message)?.[1];
  const place = (network ? ` — network “${network}”` : '') + (node ? `, node “${node}”` : '');
  return `The model didn't finish calculating${place} produced an empty probability table — so there's nothing for sensitivity to read. Recalculate the model, then run the analysis again; if it keeps happening, the model needs a look.`;
}
