import { type ComponentType, useEffect } from 'react';
import type { Analysis, AnalysisKind } from '../../common/document/analysisTypes';
import { ANALYSIS_KIND_TITLES } from '../../common/document/analysisTypes';
import { MutedText } from '../kit/text/MutedText';
import { useModelStore } from '../model/store/modelStore';
import { BivariatePage } from './bivariate/BivariatePage';
import { DependencyPage } from './dependency/DependencyPage';
import { ResponseSurfacePage } from './responseSurface/ResponseSurfacePage';
import { RiskPage } from './risk/RiskPage';
import { SensitivityPage } from './sensitivity/SensitivityPage';

export interface AnalysisPageProps {
  analysis: Analysis;
  /** The view that the analysis is opened on; only for the page's start. */
  startView?: string;
}

/** Who brings the page of a kind adds its line here. The menus offer the kinds that have one. */
const PAGES: Partial<Record<AnalysisKind, ComponentType<AnalysisPageProps>>> = {
  sensitivity: SensitivityPage,
  dependency: DependencyPage,
  bivariate: BivariatePage,
  risk: RiskPage,
  responseSurface: ResponseSurfacePage,
};

export function hasAnalysisPage(kind: AnalysisKind): boolean {
  return Object.hasOwn(PAGES, kind);
}

/** Shows an analysis on the page of its kind. */
export function AnalysisPage({ analysis }: { analysis: Analysis }) {
  const { id, kind } = analysis;
  const isOpen = useModelStore((state) => state.openAnalysisId === id);
  const pendingView = useModelStore((state) => state.pendingAnalysisView);
  const startView = (isOpen && pendingView) || undefined;
  useEffect(() => {
    if (startView) useModelStore.getState().clearPendingAnalysisView();
  }, [startView]);
  const Page = PAGES[kind];
  if (Page) return <Page key={id} analysis={analysis} startView={startView} />;
  return (
    <MutedText>
      {ANALYSIS_KIND_TITLES[kind]} rendering is coming in a later stage. The artefact is saved and will
      calculate here once its endpoint lands.
    </MutedText>
  );
}
