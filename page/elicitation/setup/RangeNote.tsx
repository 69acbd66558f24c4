/*
 * Warns when the values a factor is asked at do not match the values it usually takes. The
 * component memoizes rangeNote, which finds the asked span and looks for usual values beyond it,
 * then, for a range that counts as unknown, for values that stay clear of one end.
 */
import { useMemo } from 'react';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { ElicitationFactor } from '../../../common/document/tableTypes';
import { WarningText } from '../../kit/text/MutedText';
import { isRangeUnknown } from '../../model/elicitation/elicitationRecord';
import { useModelStore } from '../../model/store/modelStore';
import { usualValues, usualValuesBeyond } from '../../rules/entries/usualValues';
import { formatThreeSignificant } from '../record/answerTexts';
import { factorNode } from '../record/questionCases';

type NumberFactor = Extract<ElicitationFactor, { kind: 'continuous' }>;

interface RangeNoteProps {
  network: Network;
  factor: NumberFactor;
  /** Where the range is set, unless its fields stand beside. */
  hint?: string;
}

/** Says where the expert is not asked about the values that a factor really has. */
export function RangeNote({ network, factor, hint = '' }: RangeNoteProps) {
  const model = useModelStore((state) => state.model);
  const note = useMemo(() => rangeNote(model, network, factor), [model, network, factor]);
  return note ? (
    <WarningText>
      {note}
      {hint}
    </WarningText>
  ) : null;
}

export function rangeNote(
  model: Model,
  network: Network,
  { id, reference, range, values }: NumberFactor,
): string | undefined {
  const parent = factorNode(network, id);
  // Listed values take the place of the range, and the usual value always counts: values 20 and 40
  // with a usual value of 45 give a span of 20 to 45. A lone usual value is no span, so there is
  // no note.
  const asked = [...(values?.length ? values : (range ?? [])), reference];
  if (!parent || asked.length < 2) return undefined;
  const ends: [number, number] = [Math.min(...asked), Math.max(...asked)];
  const usual =
    usualValuesBeyond(model, network, parent, ends) ??
    (isRangeUnknown(parent, range) ? valuesWithin(model, network, parent, ends) : undefined);
  // The 0 just fills in for missing usual values; that text is never shown, because the return
  // below then gives undefined.
  const [from, to, low, high] = [...ends, usual?.low, usual?.high].map((end = 0) =>
    formatThreeSignificant(end),
  );
  return (
    usual &&
    `${parent.name} mostly lies between ${low} and ${high}, and is asked about from ${from} to ${to}.`
  );
}

/** Where the factor lies if it never comes near one of the ends. */
function valuesWithin(model: Model, network: Network, parent: Node, [from, to]: [number, number]) {
  const known = usualValues(model, network, parent);
  // All known entries must agree on the same end. With a span of 0 to 100, a single entry from 5
  // to 30 qualifies, one from 0 to 100 does not. An empty list passes every, but known[0] is then
  // undefined, so no note results.
  const isFar = known.every(({ least }) => least > from) || known.every(({ most }) => most < to);
  return isFar ? known[0] : undefined;
}
