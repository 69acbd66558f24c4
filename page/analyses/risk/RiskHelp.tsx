/*
 * Explains VaR, CVaR and the charts in prose whose wording follows how the result was made.
 * RiskResults passes `dd` as true only if each case has the engine 'dd', so a mix of engines gets
 * the TRAVEX text.
 */
import { useModelStore } from '../../model/store/modelStore';
import { HelpText } from '../blocks/HelpText';

/** `dd`: no case was read from particles. */
export function RiskHelp({ dd }: { dd: boolean }) {
  // Decides how the ± is worded: as a standard error for 'se', otherwise as the half-width of a
  // 90% interval. The DD text has no ± and so does not depend on it.
  const display = useModelStore((state) => state.accuracyDisplay);
  return (
    <HelpText>
      The figures are read from each node’s loss distribution,{' '}
      {dd
        ? 'from the DD (dynamically discretised) posterior'
        : 'from the TRAVEX calculation (an exact node from its law, a sampled one from its particles)'}{' '}
      (no re-calculation), for every selected case. <b>VaR@α</b> is the loss not expected to be exceeded with
      probability α, the α-th percentile (VaR95 is the 1-in-20 loss). <b>CVaR@α</b> (conditional VaR /
      expected shortfall) is the average loss in the worst (100−α)% of cases, always at least VaR.{' '}
      {dd
        ? 'DD is deterministic, so there is no sampling error: the values are read off the discretised density.'
        : `Each sampled TRAVEX figure shows its sampling precision (none for an exact one) as ± ${
            display === 'se'
              ? 'its standard error'
              : '90% interval: the half-width of a 90% interval on the estimate'
          }, bootstrapped from the particles; it shrinks with more particles and widens where the tail is sparse.`}{' '}
      The exceedance curve is P(loss &gt; x) across x, with a line per node (colour) and case (dash). Each
      tail distribution shows the node’s density per case, with the tail beyond the cursor shaded.
    </HelpText>
  );
}
