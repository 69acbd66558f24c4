import { createContext, useContext } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import type { AccuracyDisplay } from '../../engine/figures/figureAccuracy';
import type { LevelFigures } from './levelFigures';
import type { NodeColors, RiskNode } from './riskNodes';
import type { RiskCaseResult } from './riskReport';

export type ShownFigures = 'both' | 'var' | 'cvar';

/** What the tables and charts of a risk result share. */
export interface RiskView {
  model: Model;
  /** The figures are not those of the model as it is. */
  outdated: boolean;
  cases: readonly RiskCaseResult[];
  /** In the order in which they come first. */
  nodes: ReadonlyMap<string, RiskNode>;
  colors: NodeColors | undefined;
  /** The chosen level in per cent. */
  level: number;
  shown: ShownFigures;
  display: AccuracyDisplay;
  figuresOf(node: RiskNodeFigures, of: RiskCaseResult): LevelFigures;
}

const RiskViewContext = createContext<RiskView | null>(null);

export const RiskViewProvider = RiskViewContext.Provider;

export function useRiskView(): RiskView {
  return useContext(RiskViewContext)!;
}

/** The chosen ones of the two figures, in the order of the columns. */
export function shownColumns(shown: ShownFigures): ('var' | 'cvar')[] {
  return shown === 'both' ? ['var', 'cvar'] : [shown];
}

export const FIGURE_NAMES = { var: 'VaR', cvar: 'CVaR' };
