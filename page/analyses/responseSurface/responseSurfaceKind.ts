/*
 * Registers the response surface analysis: its settings and report types are merged into the
 * shared document types, and one definition supplies the page, the two views, the subtitle and the
 * recompute. A recompute picks only the target, the drivers and the bins out of the settings.
 */
import { GridRegular } from '@fluentui/react-icons';
import type { ResponseSurfaceReport } from '../../../common/routes/surfaceReportTypes';
import { runResponseSurface } from '../../engine/routes/analysisRoutes';
import { type NodeRef, nodeRefList, nodeRefName } from '../blocks/nodeRefs';
import { SurfaceIcon } from '../catalogue/AnalysisIcons';
import { defineAnalysis } from '../catalogue/analysisDefinition';
import { readAnew } from '../recompute/readAnew';

/**
 * These names are also the keys of `views` in the definition and the values `defaultView` can
 * hold, so they must change together.
 */
export type SurfaceViewName = 'chart' | 'surface';

declare module '../../../common/document/analysisTypes' {
  interface AnalysisSettings {
    responseSurface: {
      target?: NodeRef;
      /** The two drivers. */
      nodes?: NodeRef[];
      /** Parts of a numeric driver. */
      bins?: number;
      /** The case. */
      dataSetId?: string;
      /** The last read drew particles from exact laws. */
      sample?: boolean;
      defaultView?: SurfaceViewName;
    };
  }
  interface AnalysisData {
    responseSurface: ResponseSurfaceReport;
  }
}

export const responseSurfaceKind = defineAnalysis({
  kind: 'responseSurface',
  title: 'Response surface analysis',
  word: 'Response surface',
  icon: SurfaceIcon,
  // The page's module is loaded when this function is called, not with the definition.
  page: async () => (await import('./ResponseSurfacePage')).ResponseSurfacePage,
  section: 'Analyses',
  keywords: 'response, two drivers, heat map, heatmap, 3d',
  views: {
    chart: {
      label: 'Response chart',
      icon: GridRegular,
      keywords: 'response chart, heatmap, grid, 2d, response surface',
    },
    surface: {
      label: 'Response surface',
      icon: SurfaceIcon,
      keywords: 'response surface, 3d, surface, rotate',
    },
  },
  // The target's name in the report wins over the one in the model. Two drivers give "Cost ← Rain
  // × Soil", fewer give "Cost" alone, and without a target there is no subtitle.
  subtitle(model, { settings, data }) {
    const [ref] = nodeRefList([settings.target].filter(Boolean));
    const target = data?.target?.name ?? (ref && nodeRefName(model, ref));
    const inputs = nodeRefList(settings.nodes).map((each) => nodeRefName(model, each));
    return target && (inputs.length > 1 ? `${target} ← ${inputs[0]} × ${inputs[1]}` : target);
  },
  recompute: readAnew(runResponseSurface, ({ target, nodes, bins }) => ({ target, nodes, bins })),
});
