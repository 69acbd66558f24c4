/*
 * Gathers the definitions of the kinds of analyses into one ordered list and answers lookups by
 * kind. Loading the module also registers that list with the openers, so importing it has an
 * effect beyond its exports. An unknown kind has no definition, but still gets a title and an icon
 * that can be shown.
 */
import type { FluentIcon } from '@fluentui/react-icons';
import { registerAnalysisKinds } from '../../model/views/analysisOpeners';
import { acrossKind } from '../across/acrossKind';
import { bivariateKind } from '../bivariate/bivariateKind';
import { causalEffectsKind } from '../causal/causalEffectsKind';
import { counterfactualKind } from '../causal/counterfactualKind';
import { comparisonKind } from '../comparison/comparisonKind';
import { dataFitKind } from '../dataFit/dataFitKind';
import { dependencyKind } from '../dependency/dependencyKind';
import { hypothesisKind } from '../hypothesis/hypothesisKind';
import { learningNetworkKind } from '../learned/learningNetworkKind';
import { policyKind } from '../policy/policyKind';
import { responseSurfaceKind } from '../responseSurface/responseSurfaceKind';
import { riskKind } from '../risk/riskKind';
import { sensitivityKind } from '../sensitivity/sensitivityKind';
import { timeSeriesKind } from '../timeSeries/timeSeriesKind';
import { DataAnalysisIcon } from './AnalysisIcons';
import type { AnalysisDefinition } from './analysisDefinition';

/** The kinds of analyses, in the order of menus and commands. */
export const ANALYSIS_KINDS: readonly AnalysisDefinition[] = [
  sensitivityKind,
  dependencyKind,
  bivariateKind,
  riskKind,
  responseSurfaceKind,
  hypothesisKind,
  comparisonKind,
  dataFitKind,
  timeSeriesKind,
  acrossKind,
  learningNetworkKind,
  counterfactualKind,
  causalEffectsKind,
  policyKind,
];

// Runs on import, so whatever relies on the registered kinds needs this module to be loaded first.
registerAnalysisKinds(ANALYSIS_KINDS);

/**
 * Keyed by plain strings, so that any stored kind can be asked for. Of two definitions with the
 * same kind the later would win here, while both would stay in the list.
 */
const BY_KIND = new Map<string, AnalysisDefinition>(ANALYSIS_KINDS.map((each) => [each.kind, each]));

/** Nothing for a kind that only another version knows. */
export function analysisDefinition(kind: string): AnalysisDefinition | undefined {
  return BY_KIND.get(kind);
}

/** "Tail and risk analysis"; of a kind that this version doesn't know, its name in words. */
export function analysisKindTitle(kind: string): string {
  // "responseSurface" becomes "response surface" here, and "Response surface" once its first
  // letter is raised.
  const words = kind.replace(/([a-z])([A-Z])/g, '$1 $2').toLowerCase();
  return BY_KIND.get(kind)?.title ?? words.charAt(0).toUpperCase() + words.slice(1);
}

/**
 * Falls back to the flask, so callers need not handle an unknown kind.
 */
export function analysisKindIcon(kind: string): FluentIcon {
  return BY_KIND.get(kind)?.icon ?? DataAnalysisIcon;
}
