import type { FiguresByLevel, RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import { type AccuracyDisplay, ownErrorForDisplay } from '../../engine/figures/figureAccuracy';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { exactLawOf, percentilesLaw, RISK_LEVELS, riskValueAt } from './riskLevels';
import type { RiskCaseResult } from './riskReport';
import type { LevelFill } from './useRiskLevelFill';

/** One figure at the chosen level. */
export interface LevelFigure {
  value?: number | null;
  /** In place of a number. */
  text?: string;
  /** As the user wants errors shown. */
  error?: number;
  pending?: boolean;
  /** Why the figure is missing. */
  failure?: string;
}

export interface LevelFigures {
  var: LevelFigure;
  cvar: LevelFigure;
}

interface Level {
  level: number;
  display: AccuracyDisplay;
  fill?: LevelFill;
}

/** A node's figures at a level: as stored, else from its own percentiles, else as the engine reads its exact law. */
export function figuresAtLevel(
  node: RiskNodeFigures,
  { engine }: Pick<RiskCaseResult, 'engine'>,
  { level, display, fill }: Level,
): LevelFigures {
  const isDd = engine === 'dd';
  const law = exactLawOf(node) ? undefined : percentilesLaw(node);
  // Null where the mean beyond the level is not finite.
  const beyond = node.cvar?.[String(level)];
  const isStored = RISK_LEVELS.some((each) => each === level);
  const errorOf = (errors?: FiguresByLevel) => {
    const error = errors?.[String(level)];
    return isStored && !isDd && !node.exact && typeof error === 'number'
      ? ownErrorForDisplay(error, display)
      : undefined;
  };
  const figure = (
    value: number | null | undefined,
    filled: number | string | null | undefined,
    error?: number,
  ) => {
    const found: LevelFigure = { value: value ?? (typeof filled === 'string' ? undefined : filled), error };
    if (isFiniteNumber(found.value)) return found;
    if (typeof filled === 'string') found.text = filled;
    return { ...found, pending: fill?.pending, failure: fill?.error };
  };
  return {
    var: figure(riskValueAt(node, level) ?? law?.quantile(level / 100), fill?.var, errorOf(node.varSe)),
    cvar: figure(
      beyond === undefined ? law?.tailMean(level / 100) : beyond,
      fill?.cvar,
      errorOf(node.cvarSe),
    ),
  };
}
