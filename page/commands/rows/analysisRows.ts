import {
  DataBarHorizontalRegular,
  DataLineRegular,
  type FluentIcon,
  GridRegular,
  TableRegular,
} from '@fluentui/react-icons';
import { ANALYSIS_KIND_TITLES } from '../../../common/document/analysisTypes';
import { hasAnalysisPage } from '../../analyses/AnalysisPage';
import { ANALYSIS_KIND_ICONS } from '../../analyses/catalogue/analysisKinds';
import { useModelStore } from '../../model/store/modelStore';
import { type Command, type CommandMenuItem, type CommandRow, section } from '../../widgets/commands/command';
import { type ExistingAnalysis, openAnalysisOfKind, openOnView } from '../actions/analysisActions';
import type { CommandConditions } from '../commandConditions';

interface AnalysisCommand {
  kind: string;
  /** Begins the titles of new ones. */
  word: string;
  /** Each view has a command of its own. */
  views?: Record<string, [label: string, icon: FluentIcon]>;
}

const KINDS: AnalysisCommand[] = [
  {
    kind: 'sensitivity',
    word: 'Sensitivity',
    views: {
      tornado: ['Tornado', ANALYSIS_KIND_ICONS.sensitivity as FluentIcon],
      mi: ['Mutual information', DataBarHorizontalRegular],
      curves: ['Sensitivity charts', DataLineRegular],
      table: ['Tables', TableRegular],
    },
  },
  { kind: 'dependency', word: 'Dependency' },
  { kind: 'bivariate', word: 'Bivariate' },
  { kind: 'risk', word: 'Tail and risk' },
  {
    kind: 'responseSurface',
    word: 'Response surface',
    views: {
      chart: ['Response chart', GridRegular],
      surface: ['Response surface', ANALYSIS_KIND_ICONS.responseSurface as FluentIcon],
    },
  },
];

/** The analyses of a network. */
export function analysisRows({ idle, hasNetwork, analyses }: CommandConditions): Command[] {
  const existing: ExistingAnalysis[] = JSON.parse(analyses);
  const enabled = idle && hasNetwork;
  const rows = KINDS.filter(({ kind }) => hasAnalysisPage(kind)).flatMap((each): CommandRow[] => {
    const { kind, word, views = {} } = each;
    const icon = ANALYSIS_KIND_ICONS[kind] as FluentIcon;
    const onView = Object.entries(views).map(([view, [label, viewIcon]]) => ({
      view,
      label,
      icon: viewIcon,
      run: () => openOnView(kind, word, view),
    }));
    const menu = menuOf(
      onView,
      existing.filter((analysis) => analysis.kind === kind),
    );
    return [
      {
        id: `analysis.${kind}`,
        label: ANALYSIS_KIND_TITLES[kind],
        icon,
        enabled,
        run: () => openAnalysisOfKind(kind, word),
        ...(menu.length && { menu, menuPrimaryLabel: `New ${ANALYSIS_KIND_TITLES[kind].toLowerCase()}` }),
      },
      ...onView.map(({ view, label, icon: viewIcon, run }) => ({
        id: `analysis.${kind}.${view}`,
        label: `${word}: ${label}`,
        icon: viewIcon,
        enabled,
        paletteOnly: true,
        run,
      })),
    ];
  });
  return section('Analysis', 'Analyses', rows);
}

interface ViewItem {
  label: string;
  icon: FluentIcon;
  run(): void;
}

function menuOf(views: ViewItem[], existing: ExistingAnalysis[]): CommandMenuItem[] {
  return [
    ...(views.length ? [{ header: 'Open on a view' }] : []),
    ...views.map(({ label, icon, run }) => ({ label, icon, onClick: run })),
    ...(views.length && existing.length ? [{ divider: true as const }] : []),
    ...(existing.length ? [{ header: 'Open existing' }] : []),
    ...existing.map(({ id, title, hint }) => ({
      label: title,
      hint,
      onClick: () => useModelStore.getState().openAnalysis(id),
    })),
  ];
}
