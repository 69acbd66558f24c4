import { useEffect, useRef, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { calculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { networkUncalculated } from '../../engine/constructs/learningNetworks';
import { networkExactnessTexts } from '../../engine/constructs/posteriorSummary';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { networkById } from '../../model/document/modelLookUps';
import { seriesViewNetworkOf } from '../../model/dynamic/derivedViews';
import { useModelStore } from '../../model/store/modelStore';
import { networkCalcState } from '../../rules/networks/networkStatus';
import { isModelLocked } from '../../widgets/useModelLocked';
import { hasDependentWork, refreshNetworkWithCancel } from '../recompute/refreshNetworkAnalyses';

const store = useModelStore.getState;

interface LearnedRunBarProps {
  networkId: string;
  /** The page shows another button that calculates, and only one of them stands out. */
  isSecond?: boolean;
}

/** Calculates the network with what it reads, then what hangs off it. A network just learned starts by itself. */
export function LearnedRunBar({ networkId, isSecond }: LearnedRunBarProps) {
  const model = useModelStore((state) => state.model);
  // What hangs off the network is computed after it, also when the page was closed meanwhile.
  const calculating = useModelStore(
    ({ calculating, calcCancel, calcIsAuto }) => (calculating || !!calcCancel) && !calcIsAuto,
  );
  const { running, run, cancel } = useLearnedRun(networkId);
  const caseId = useModelStore((state) => state.activeCaseId);
  const isUncalculated =
    networkUncalculated(model, networkId) || !!uncalculatedView(model, networkId, caseId);
  const isUpToDate = !isUncalculated && !hasDependentWork(model, networkId, caseId);
  const hasResult = model.dataSets.some(({ results }) =>
    results.some(({ network }) => network === networkId),
  );
  return (
    <AnalysisRunBar
      inline
      inPlace
      hasResult={hasResult}
      running={calculating || running}
      emphasis={isUncalculated && !isSecond}
      disabled={isUpToDate}
      tip={isUpToDate && !calculating ? networkExactnessTexts(model, networkId).upToDate : undefined}
      onRun={run}
      onCancel={cancel}
    />
  );
}

/** The dynamic network as which a series is shown too, when it has no answer of its own yet. */
function uncalculatedView(model: Model, networkId: string, caseId: string) {
  const view = seriesViewNetworkOf(model, networkId);
  const shown = model.dataSets.find(({ id }) => id === caseId);
  return view && shown && networkCalcState(model, view, shown) === 'needs' ? view : undefined;
}

function useLearnedRun(networkId: string) {
  const [running, setRunning] = useState(false);
  const isCancelled = useRef(false);
  const run = async () => {
    if (running) return;
    isCancelled.current = false;
    setRunning(true);
    try {
      store().setCalcError(null);
      await calculateWithAncestors(networkId, networkById(store().model, networkId)?.name);
      if (isCancelled.current || store().calcError || networkUncalculated(store().model, networkId)) return;
      const view = uncalculatedView(store().model, networkId, store().activeCaseId);
      if (view) await calculateCommand({ only: [view.id] });
      if (isCancelled.current || store().calcError) return;
      await refreshNetworkWithCancel(networkId, () => isCancelled.current);
    } finally {
      setRunning(false);
    }
  };
  const cancel = () => {
    isCancelled.current = true;
    store().calcCancel?.();
  };
  const isAsked = useModelStore((state) => state.analyseRequest === networkId && !isModelLocked(state));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a request starts one run
  useEffect(() => {
    // A window may show the same network and have taken the request already.
    if (!isAsked || running || store().analyseRequest !== networkId) return;
    store().clearAnalyseRequest();
    run();
  }, [isAsked, running]);
  return { running, run, cancel };
}
