import { formatProbabilityAsPercent } from '../../engine/figures/figureTexts';
import { AppTooltip } from '../../kit/controls/Tooltips';

interface TailProbabilityProps {
  p: number;
  /** Where no particle lies on one side: how likely that side is all the same. */
  tail?: number;
  particles?: number;
  /** Of a probability that the particles resolve. */
  tip?: string;
}

/** A probability read from particles, which can't tell a small one from none. */
export function TailProbability({ p, tail, particles = 1, tip }: TailProbabilityProps) {
  return (
    <AppTooltip
      content={tail === undefined ? tip : tailTip(p, tail, Math.max(1, particles))}
      relationship="description"
    >
      <span>{formatProbabilityAsPercent(p)}</span>
    </AppTooltip>
  );
}

function tailTip(p: number, tail: number, particles: number) {
  const estimate = tail >= 0.5 ? `1 − ${(1 - tail).toExponential(1)}` : tail.toExponential(1);
  const side = p >= 0.5 ? 'above' : 'below';
  const bound = formatProbabilityAsPercent(p >= 0.5 ? 1 - 1 / particles : 1 / particles);
  return `About ${estimate}, estimated beyond what ${particles.toLocaleString('en-GB')} particles can resolve (a normal approximation to the posterior); the particles alone say only ${side} ${bound}.`;
}
