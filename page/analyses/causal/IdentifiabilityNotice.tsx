import type { Model } from '../../../common/document/documentTypes';
import { useCausalIdentification } from '../../widgets/useCausalIdentification';
import { Caveat } from './CausalAnswer';
import type { CausalReferenceInFull } from './causalScope';
import { notIdentifiableText } from './causalTexts';

interface IdentifiabilityNoticeProps {
  model: Model;
  treatments: readonly CausalReferenceInFull[];
  outcome: CausalReferenceInFull | undefined;
}

/** Warns above figures that an unmeasured common cause makes doubtful. Without a path there is no effect to doubt. */
export function IdentifiabilityNotice({ model, treatments, outcome }: IdentifiabilityNoticeProps) {
  const { result } = useCausalIdentification(model, treatments, outcome);
  if (!result || result.identifiable || result.noPath) return null;
  return <Caveat>{notIdentifiableText(result.reason)}</Caveat>;
}
