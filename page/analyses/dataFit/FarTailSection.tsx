/*
 * Lists the values that the report flags as outliers and explains how their tail probabilities
 * were found. The kind of network picks the heading of the first column and the wording of the
 * note; the table shows the flagged values, while copying gives the full list.
 */
import type { FitCheckReport, TailValue } from '../../../common/routes/learningRouteTypes';
import { AnalysisSection } from '../../kit/blocks/AnalysisSection';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { FarTailTable, placeText, type ValuePlace } from './FarTailTable';

/** What the values of a network belong to. */
export type ValueOwner = 'dynamic' | 'regression' | 'counts' | 'groups';

/**
 * Being a Record over ValueOwner, this stops compiling when an owner is added without a place.
 */
const PLACES: Record<ValueOwner, ValuePlace> = {
  regression: 'Row',
  dynamic: 'Value at',
  counts: 'Group',
  groups: 'Group',
};

/**
 * Fragments that complete the sentence begun in the section's note, hence the lower case and the
 * missing full stop.
 */
const HOW_TAILS_ARE_FOUND = {
  closedForm:
    'under the network’s predictive distribution, computed exactly (closed form, a fixed conjugate prior)',
  givenParticles:
    'under the network’s predictive distribution, computed exactly from its distribution at each particle',
  replicates: 'among the network’s replicates of it',
};

interface FarTailSectionProps {
  fit: FitCheckReport;
  values: readonly TailValue[];
  of: ValueOwner;
}

/** The values that the network would hardly have made. */
export function FarTailSection({ fit, values, of }: FarTailSectionProps) {
  const place = PLACES[of];
  // The report's flag decides, not a comparison with the 0.01 that the notes mention, so that text
  // has to be kept in step by hand.
  const outliers = values.filter(({ outlier }) => outlier);
  // A report that doesn't name its method gets the wording for replicates.
  const how = HOW_TAILS_ARE_FOUND[fit.predictive ?? 'replicates'];
  const table = () =>
    tsvFromRows(
      [place.toLowerCase(), 'value', 'tail probability', 'in the far tail'],
      values.map((each) => [placeText(each, place), each.value, each.tail, each.outlier ? 'yes' : '']),
    );
  return (
    <AnalysisSection
      title="Values in the far tail"
      note={
        of === 'dynamic'
          ? 'A value’s two-sided tail probability under its one-step-ahead forecast (given the steps before it); below 0.01 it is in the far tail, a value the network did not see coming.'
          : `A value’s two-sided tail probability ${how}; below 0.01 it is in the far tail, a value the calculated network finds surprising.`
      }
      copy={{ what: 'every value’s tail probability', tsv: table }}
    >
      {outliers.length ? (
        <FarTailTable values={outliers} place={place} />
      ) : (
        <div>No value is in the far tail.</div>
      )}
    </AnalysisSection>
  );
}
