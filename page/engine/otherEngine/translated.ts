import type { EngineReply } from '../../../common/routes/calculationTypes';
import type { FailureReason } from '../../../common/routes/failureReasons';

type Told = Pick<EngineReply, 'reason' | 'messages' | 'message'>;

const ENGINE_ENDED =
  'The engine stopped during the calculation and is starting again. Nothing in your model has changed: calculate again once it is ready.';

/** What other engines say where ours gives a reason. */
const SENTENCES: [RegExp, FailureReason][] = [
  [/no longer held by the engine/i, 'model_not_cached'],
  [/last calculation of this case did not include/i, 'networks_not_calculated'],
  [
    /not been calculated|no longer loaded|particle engine was not used|(recalculate|calculate) (this case |it |the case )?with (the particle|tpx|travex)/i,
    'not_calculated',
  ],
  [/tpx network-join validation failed/i, 'networks_do_not_join'],
  [/junction-tree size|exceeds available heap/i, 'out_of_memory'],
  [/inconsisten/i, 'inconsistent_findings'],
  [/'treatment' needs 'treated' and 'control'/i, 'needs_treatment'],
  [/static conversion|precalculate/i, 'not_convertible'],
  [
    /expression errors discovered|contains negative values or is all zero|contains no probability/i,
    'empty_table',
  ],
];

/** What other engines call things, and what the user knows them as. */
const WORDS: [RegExp, string][] = [
  [/^\s*(?:[\w$]+\.)+[\w$]*(?:Exception|Error):\s*/, ''],
  [/\s*\((?:it )?may be rao[- ]?blackwellised\s*\/?\s*marginal[- ]?only\)/gi, ''],
  [/rao[- ]?blackwellised\s*\/?\s*marginal[- ]?only/gi, 'computed exactly'],
  [/(?:warm (?:tpx|particle) |particle )population/gi, 'particle-engine results'],
  [/per-particle samples/gi, 'particle-engine results'],
  [/^The engine service closed the connection$/, ENGINE_ENDED],
];

/** A refusal of any engine as ours would put it: with a reason for the page, in words that the user knows. */
export function translated<Refusal extends Told>(refusal: Refusal): Refusal {
  const { messages, message } = refusal;
  const text = [messages, message].flat().join(' ');
  const reason = refusal.reason || SENTENCES.find(([sentence]) => sentence.test(text))?.[1];
  return {
    ...refusal,
    ...(reason && { reason }),
    ...(messages && { messages: messages.map(plainWords) }),
    ...(message && { message: plainWords(message) }),
  };
}

/** Some engines send an error's text also where it has none. */
function plainWords(message: string | null) {
  return WORDS.reduce((text, [engineWord, word]) => text.replace(engineWord, word), message ?? '').trim();
}
