import type { EngineReply } from '../../../common/routes/calculationTypes';
import type { FailureReason } from '../../../common/routes/failureReasons';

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

/** Why the engine refused; nothing where only the user can act on it. */
export function failureReason({
  reason,
  messages = [],
  message,
}: Pick<EngineReply, 'reason' | 'messages' | 'message'>): FailureReason | undefined {
  if (reason) return reason as FailureReason;
  const text = [messages, message].flat().join(' ');
  return SENTENCES.find(([sentence]) => sentence.test(text))?.[1];
}

/** The same of the error that a request ended with. */
export function reasonOf(error: unknown): FailureReason | undefined {
  return error instanceof Error ? failureReason(error) : undefined;
}
