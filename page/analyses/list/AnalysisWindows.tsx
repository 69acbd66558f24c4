/*
 * Renders the floating windows recorded in the store, for saved analyses and learned networks
 * alike. Each record holds an id, a pin and perhaps a position; the analysis is looked up in the
 * model at every render, so a window follows edits. Moving, pinning, docking and closing go back
 * to the store by that id.
 */
import { useEffect } from 'react';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import type { AnalysisWindow } from '../../model/store/storeRecords';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { AnalysisPage } from '../AnalysisPage';
import { analysisKindIcon } from '../catalogue/analysisKinds';
import {
  analysisNetworkId,
  analysisOrLearningNetwork,
  analysisTitleLine,
} from '../catalogue/learningNetworkAnalyses';

const SIZE = { w: 660, h: 480 };
const STEP = 34;

/** Analyses that stay in view while the user works elsewhere. */
export function AnalysisWindows() {
  const windows = useModelStore((state) => state.analysisWindows);
  const model = useModelStore((state) => state.model);
  // Closes windows whose analysis has left the model, for example after a deletion. Effects run
  // after the render, so OneWindow must itself cope with a missing analysis until then.
  useEffect(() => {
    for (const { id } of windows)
      if (!analysisOrLearningNetwork(model, id)) useModelStore.getState().closeAnalysisWindow(id);
  }, [windows, model]);
  return windows.map((window, i) => <OneWindow key={window.id} window={window} place={i} />);
}

function OneWindow({ window: { id, pinned, pos }, place }: { window: AnalysisWindow; place: number }) {
  const model = useModelStore((state) => state.model);
  const analysis = analysisOrLearningNetwork(model, id);
  if (!analysis) return null;
  const networkId = analysisNetworkId(id);
  const {
    openAnalysis,
    openAnalysePage,
    closeAnalysisWindow,
    toggleAnalysisWindowPin,
    setAnalysisWindowPos,
  } = useModelStore.getState();
  const Icon = analysisKindIcon(analysis.kind);
  // Used only while no position is stored. Windows cascade so that their title bars stay visible:
  // the first starts at 180, 120 and the third, with place 2, at 248, 188.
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
        // Docking shows the analysis in the workspace by the route that fits its kind.
        if (networkId) openAnalysePage(networkId);
        else openAnalysis(id);
        // Without this the same analysis would remain open in the window beside the page.
        closeAnalysisWindow(id);
      }}
    >
      {!networkId && (
        <div style={{ marginBottom: 10 }}>
          <MutedText>{analysisTitleLine(analysis, model)}</MutedText>
        </div>
      )}
      <AnalysisPage analysis={analysis} embedded />
    </FloatingWindow>
  );
}
