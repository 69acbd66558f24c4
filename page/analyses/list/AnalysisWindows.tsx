import { useEffect } from 'react';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import type { AnalysisWindow } from '../../model/store/storeRecords';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { AnalysisPage } from '../AnalysisPage';
import { ANALYSIS_KIND_ICONS } from '../catalogue/analysisKinds';
import { analysisTitleLine } from '../catalogue/learningNetworkAnalyses';

const SIZE = { w: 660, h: 480 };
const STEP = 34;

/** Analyses that stay in view while the user works elsewhere. */
export function AnalysisWindows() {
  const windows = useModelStore((state) => state.analysisWindows);
  const analyses = useModelStore(({ model }) => model.analyses);
  useEffect(() => {
    for (const { id } of windows)
      if (!analyses?.some((each) => each.id === id)) useModelStore.getState().closeAnalysisWindow(id);
  }, [windows, analyses]);
  return windows.map((window, i) => <OneWindow key={window.id} window={window} place={i} />);
}

function OneWindow({ window: { id, pinned, pos }, place }: { window: AnalysisWindow; place: number }) {
  const analysis = useModelStore(({ model }) => model.analyses?.find((each) => each.id === id));
  const networks = useModelStore(({ model }) => model.networks);
  if (!analysis) return null;
  const { openAnalysis, closeAnalysisWindow, toggleAnalysisWindowPin, setAnalysisWindowPos } =
    useModelStore.getState();
  const Icon = ANALYSIS_KIND_ICONS[analysis.kind] ?? ANALYSIS_KIND_ICONS.learningNetwork;
  const start = { x: 180 + STEP * place, y: 120 + STEP * place };
  return (
    <FloatingWindow
      icon={<Icon />}
      title={analysis.title}
      titleSize={18}
      initial={{ ...SIZE, ...(pos ?? start) }}
      pinned={pinned}
      pinTitle="Pin this window — keep it open to compare with another analysis"
      unpinTitle="Unpin — opening another analysis will replace this window"
      onTogglePin={() => toggleAnalysisWindowPin(id)}
      onPosChange={(position) => setAnalysisWindowPos(id, position)}
      onClose={() => closeAnalysisWindow(id)}
      onDock={() => {
        openAnalysis(id);
        closeAnalysisWindow(id);
      }}
    >
      <div style={{ marginBottom: 10 }}>
        <MutedText>{analysisTitleLine(analysis, networks)}</MutedText>
      </div>
      <AnalysisPage analysis={analysis} />
    </FloatingWindow>
  );
}
