import { crossNetworkModeOf, planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Model } from '../../../common/document/documentTypes';
import { particleCountSource } from '../../engine/client/particleCountSource';

/** What a page knows of its stored result and of the case that it reads. */
interface AnalysisFacts {
  hasReport?: boolean;
  /** The model or the case's findings changed since the result. */
  stale?: boolean;
  /** The choices on the page are not those of the result. */
  configDirty?: boolean;
  caseReady?: boolean;
  /** The case was calculated by discretisation, which leaves no particles. */
  calcedDD?: boolean;
  /** The engine has to calculate before it can answer. */
  mustCalc?: boolean;
  /** The last calculation left out a network that the analysis reads. */
  notInLastCalc?: boolean;
  locked?: boolean;
  /** Enough is chosen to run. */
  ready?: boolean;
}

export interface AnalysisRunStatus {
  /** The result is still right; only the particles behind it are gone. */
  swarmOnly: boolean;
  /** The analysis is locked: its result is the answer. */
  authoritative: boolean;
  needsAction: boolean;
  tone: 'warn' | 'neutral';
  buttonAppearance: 'primary' | 'secondary';
}

export function assessAnalysisStatus({
  hasReport = false,
  stale = false,
  configDirty = false,
  caseReady = false,
  calcedDD = false,
  mustCalc = false,
  notInLastCalc = false,
  locked = false,
  ready = true,
}: AnalysisFacts): AnalysisRunStatus {
  const isCurrent = hasReport && !stale && !configDirty;
  const swarmOnly = isCurrent && caseReady && !calcedDD && mustCalc && !notInLastCalc;
  const needsAction = !locked && (!isCurrent || (mustCalc && !swarmOnly));
  return {
    swarmOnly,
    authoritative: locked,
    needsAction,
    tone: needsAction || (!ready && !locked) ? 'warn' : 'neutral',
    buttonAppearance: needsAction ? 'primary' : 'secondary',
  };
}

/** Tells what a calculation for an analysis will do. `scoped`: it leaves out networks that the analysis does not read. */
export function describeParticleRecalc(model: Model, { scoped = false } = {}): string {
  const { source, label, count } = particleCountSource(model);
  const scope = scoped ? 'these networks for this case' : 'the whole model for this case';
  const seed = model.settings?.particle?.seed ?? 7;
  const figures = `${count.toLocaleString('en-GB')} particles, seed ${seed}, ${linkHandling(model)}`;
  const end =
    source === 'last'
      ? ' - the count it used, so its figures are as close to it as two runs of the same size can be.'
      : '.';
  return `This recalculates ${scope} to make the particles, with ${label}: ${figures}${end}`;
}

function linkHandling(model: Model) {
  const mode = crossNetworkModeOf(model);
  if (mode === 'combineAll') return 'every network combined into one calculation';
  const joined =
    mode === 'automatic' ? planCrossNetworkCalculation(model, true).groups.filter((each) => each.joined) : [];
  if (!joined.length) return 'each network calculated on its own';
  const networks = joined.reduce((count, { networkIds }) => count + networkIds.length, 0);
  const calculations = joined.length === 1 ? 'one calculation' : `${joined.length} calculations`;
  return `${networks} networks combined into ${calculations} by their Combined links`;
}
