import { makeStyles } from '@fluentui/react-components';
import { lazy, Suspense, useEffect } from 'react';
import type { Analysis } from '../../common/document/analysisTypes';
import { AnalysisOfPage, useEarlierRun } from '../calculation/run/useAnalysisCancel';
import { MutedText } from '../kit/text/MutedText';
import { useModelStore } from '../model/store/modelStore';
import { useCurrentNames } from './blocks/currentNames';
import { ANALYSIS_KINDS } from './catalogue/analysisKinds';

/** Each page is loaded when it is first shown. */
const PAGES = new Map(
  ANALYSIS_KINDS.map(({ kind, page }) => [kind, lazy(async () => ({ default: await page() }))]),
);

/** Shows an analysis on the page of its kind. */
export function AnalysisPage({ analysis, embedded }: { analysis: Analysis; embedded?: boolean }) {
  const { id, kind } = analysis;
  const isOpen = useModelStore((state) => state.openAnalysisId === id);
  const pendingView = useModelStore((state) => state.pendingAnalysisView);
  const startView = (isOpen && pendingView) || undefined;
  const starts = useEarlierRun(analysis);
  const Page = PAGES.get(kind);
  const named = useCurrentNames(analysis);
  return (
    <Suspense fallback={<PageLoading />}>
      {Page ? (
        <AnalysisOfPage value={id}>
          <Page key={`${id}/${starts}`} analysis={named} startView={startView} embedded={embedded} />
        </AnalysisOfPage>
      ) : (
        <MutedText>
          This version has no page for this kind of analysis. It stays in the file as it is, with its last
          result.
        </MutedText>
      )}
      <StartViewTaken view={startView} />
    </Suspense>
  );
}

/** Stands beside the page, so that the wish for a view waits until the page is there to take it. */
function StartViewTaken({ view }: { view?: string }) {
  useEffect(() => {
    if (view) useModelStore.getState().clearPendingAnalysisView();
  }, [view]);
  return null;
}

const useStyles = makeStyles({
  loading: {
    animationName: { from: { visibility: 'hidden' }, to: { visibility: 'hidden' } },
    animationDuration: '400ms',
  },
});

/** Seen only when loading takes long enough to be noticed. */
function PageLoading() {
  return (
    <div className={useStyles().loading}>
      <MutedText>Loading…</MutedText>
    </div>
  );
}
