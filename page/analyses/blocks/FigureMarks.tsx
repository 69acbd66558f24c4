import type { QuotientFigures } from '../../../common/routes/hypothesisRouteTypes';
import { ExactMark, SampledTag } from '../../kit/blocks/ExactnessTags';
import { AppTooltip } from '../../kit/controls/Tooltips';

const EXACT_TIP = "Exact: read from the parameters' exact laws, so it has no sampling error.";
const SAMPLED_TIP = 'Read from draws: it carries sampling error.';

/** Tells an exact figure from one read from draws; nothing where neither is known. */
export function exactnessMark(exact: boolean | null | undefined, tip?: string) {
  if (exact === true) return <ExactMark tip={EXACT_TIP} />;
  return exact === false ? <SampledTag tip={tip || SAMPLED_TIP} /> : null;
}

const MEAN_NOTES: Record<string, string> = { infinite: '· mean ∞', unresolved: '· mean unresolved' };

/** Says that a mean could not be given as a number, and why. */
export function MeanStatusNote({
  summary: { mean, meanWhy },
}: {
  summary: Pick<QuotientFigures, 'mean' | 'meanWhy'>;
}) {
  const note = typeof mean === 'string' ? MEAN_NOTES[mean] : undefined;
  if (!note) return null;
  return (
    <AppTooltip content={meanWhy} relationship="description">
      <span style={{ marginLeft: 6, cursor: 'help', color: 'var(--colorNeutralForeground3)' }}>{note}</span>
    </AppTooltip>
  );
}
