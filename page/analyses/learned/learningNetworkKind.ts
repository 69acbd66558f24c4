import { DataAnalysisIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    learningNetwork: object;
  }
}

/** A network learned from data, which is listed among the analyses and never stored as one. */
export const learningNetworkKind = defineAnalysis({
  kind: 'learningNetwork',
  title: 'Data analysis',
  word: 'Data analysis',
  icon: DataAnalysisIcon,
  page: async () => (await import('./LearningNetworkPage')).LearningNetworkPage,
});
