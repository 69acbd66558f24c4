import { studentQuantile } from '../../common/laws/inverseFunctions';
import type { ClassicalTerm } from '../../common/routes/learningRouteTypes';

const Z = 1.959963984540054;
/** Above that the ends of an interval on a log scale lie more than a thousand times from the estimate. */
const MOST_RELATIVE = Math.log(1000) / Z;

export interface Estimate {
  id: string;
  estimate: number;
  se?: number;
  /** Of its Student law; without it the normal law serves. */
  freedom?: number;
  /** It is above 0, and its errors are those of its logarithm. */
  positive?: boolean;
  /** It is a share, and its interval is that of its log odds. */
  share?: boolean;
}

/** An estimate with the interval that its standard error gives. */
export function waldTerm({ id, estimate, se, freedom, positive, share }: Estimate): ClassicalTerm {
  const term = { id, node: id, estimate };
  if (se === undefined) return term;
  if (positive && estimate > 0) {
    // So wide an interval says nothing.
    if (se > MOST_RELATIVE * estimate) return term;
    const factor = Math.exp((Z * se) / estimate);
    return { ...term, se, ci95: [estimate / factor, estimate * factor], ciMethod: 'Wald on a log scale' };
  }
  if (share && estimate > 0 && estimate < 1) {
    const factor = Math.exp((Z * se) / (estimate * (1 - estimate)));
    const odds = estimate / (1 - estimate);
    const ends = [odds / factor, odds * factor].map((end) => (end === Infinity ? 1 : end / (1 + end)));
    return { ...term, se, ci95: ends as [number, number], ciMethod: 'Wald on a log odds scale' };
  }
  const width = se * (freedom ? studentQuantile(freedom, 0.975) : Z);
  return { ...term, se, ci95: [estimate - width, estimate + width], ciMethod: freedom ? 't' : 'Wald' };
}

/** A correlation of so many rows. */
export function correlationTerm(id: string, correlation: number, rows: number): ClassicalTerm {
  const width = Z / Math.sqrt(rows - 3);
  const ends = [-width, width].map((by) => Math.tanh(Math.atanh(correlation) + by)) as [number, number];
  return { id, node: id, estimate: correlation, ci95: ends, ciMethod: 'Fisher z' };
}
