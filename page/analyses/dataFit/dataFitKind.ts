/*
 * Registers the data-and-fit analysis with the catalogue: its texts, icon, page, the networks it
 * can be asked of and the way it is calculated. The declarations below add its settings and its
 * result to the shared analysis types, which is how `recompute` gets typed access to both.
 */
import { dataFitNetworks } from '../../engine/figures/dataFitNetworks';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { DataFitIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { type DataFitData, readDataFit } from './dataFitRead';

interface DataFitSettings {
  networkId?: string;
  /** The case. */
  dataSetId?: string;
  /** The measure of the matrix of a regression's data. */
  coefficient?: 'pearson' | 'spearman' | 'mi';
  /** The rows that a classical fit finds odd are shown. */
  classicalDiagnostics?: boolean;
}

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    dataFit: DataFitSettings;
  }
  interface AnalysisData {
    dataFit: DataFitData;
  }
}

export const dataFitKind = defineAnalysis({
  kind: 'dataFit',
  title: 'Data and fit plots',
  word: 'Data and fit',
  icon: DataFitIcon,
  // Imported on demand, so the page's code is not loaded with the catalogue.
  page: async () => (await import('./DataFitPage')).DataFitPage,
  section: 'Learning networks',
  networks: {
    list: dataFitNetworks,
    verb: 'Plot',
    header: 'Plot a network’s data and fit',
    missing: {
      what: 'learning network',
      family: 'Learn from data',
      message:
        'Data and fit plots ask questions of a learning network. Choose the kind of data you have; the network opens on example data you can replace.',
    },
  },
  // The network in the settings wins over that of the scope. The last result goes along because a
  // failed check may only be stored as `fitError` when no good fit would be lost.
  async recompute(run, analysis) {
    const data = await readDataFit(run, {
      networkId: analysis.settings.networkId ?? analysis.scope.networkId,
      caseId: analysisCaseId(analysis) ?? '',
      before: analysis.data,
    });
    return { data, engine: 'tpx' };
  },
});
