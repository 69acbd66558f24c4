/*
 * Defines the sensitivity analysis as one entry: its labels, views, page, engines and recompute
 * function. The subtitle is built from the stored settings, with the scope standing in where they
 * name no target, and the module declaration ties the kind's key to the types of its settings and
 * data.
 */
import { DataBarHorizontalRegular, DataLineRegular, TableRegular } from '@fluentui/react-icons';
import { nodeRefList, nodeRefName, shortNameList } from '../blocks/nodeRefs';
import { TornadoIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { recomputeSensitivity } from './recomputeSensitivity';
import type { SensitivityData, SensitivitySettings } from './sensitivityTypes';

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    sensitivity: SensitivitySettings;
  }
  interface AnalysisData {
    sensitivity: SensitivityData;
  }
}

export const sensitivityKind = defineAnalysis({
  kind: 'sensitivity',
  title: 'Sensitivity analysis',
  word: 'Sensitivity',
  icon: TornadoIcon,
  // The import runs when this function is called, so reading the definition alone does not load
  // the page through it.
  page: async () => (await import('./SensitivityPage')).SensitivityPage,
  section: 'Analyses',
  hasTarget: true,
  keywords: 'drivers, influence, what matters, swing, tornado',
  views: {
    tornado: { label: 'Tornado', icon: TornadoIcon, keywords: 'tornado, swing, driver, sensitivity' },
    mi: {
      label: 'Mutual information',
      icon: DataBarHorizontalRegular,
      keywords: 'mutual information, mi, entropy, influence, bits, sensitivity',
    },
    curves: {
      label: 'Sensitivity charts',
      icon: DataLineRegular,
      keywords: 'sensitivity charts, response curve, fan, uncertainty band, sensitivity',
    },
    table: {
      label: 'Tables',
      icon: TableRegular,
      keywords: 'table, tables, p(target|source), grid, sensitivity',
    },
  },
  subtitle(model, { settings, scope }) {
    const node = settings.targetNode ?? scope.targetNode;
    const network = settings.targetNetwork ?? scope.networkId;
    const target = node && nodeRefName(model, { node, network });
    // The spread comes after the default, so an input that names its own network keeps it and the
    // others are looked up in the target's network.
    const inputs = nodeRefList(settings.sensitivityNodes).map((each) =>
      nodeRefName(model, { network, ...each }),
    );
    // Empty parts are dropped before joining, so the arrow appears only when there are both a
    // target and some inputs.
    return [target, shortNameList(inputs)].filter(Boolean).join(' ← ');
  },
  // By discretisation the engine calculates each sweep itself.
  engines: { tpx: 'results', dd: 'model' },
  recompute: recomputeSensitivity,
});
