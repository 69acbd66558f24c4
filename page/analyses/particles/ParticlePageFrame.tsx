import type { ComponentProps, ReactNode } from 'react';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { AnalysisBanners } from '../AnalysisBanners';
import { ChooserRow, PageColumn } from '../blocks/Choosers';
import { NodeMultiPicker } from '../pickers/NodeMultiPicker';
import { RunOutcome } from '../run/RunOutcome';
import { ParticleStatus, type ParticleStatusTexts, ScopeChoosers, ScopeNote } from './ScopeChoosers';
import type { ChosenNodes, ParticlePage, ParticlePageState } from './useParticlePage';

interface ParticlePageFrameProps {
  page: ParticlePage;
  state: ParticlePageState;
  texts: ParticleStatusTexts;
  /** What the page shows was computed: "this matrix". */
  what: string;
  scopeNote: Omit<ComponentProps<typeof ScopeNote>, 'page'>;
  /** Choosers of the page's own, after those of the case and the network. */
  choosers?: ReactNode;
  onNetworkChange?(): void;
  /** Shows the only network of a model too. */
  showOnly?: boolean;
  onRun(): void;
  /** Said after a cancel. */
  cancelledText?: string;
  /** The page's nodes and its result. */
  children: ReactNode;
}

/** What all pages on the particles of one case have above their nodes and their result. */
export function ParticlePageFrame({
  page,
  state,
  texts,
  what,
  scopeNote,
  choosers,
  onNetworkChange,
  showOnly,
  onRun,
  cancelledText,
  children,
}: ParticlePageFrameProps) {
  const { read } = page;
  return (
    <PageColumn>
      <ChooserRow>
        <ScopeChoosers
          page={page}
          disabled={state.fixed}
          onNetworkChange={onNetworkChange}
          showOnly={showOnly}
        />
        {choosers}
        <ParticleStatus page={page} state={state} texts={texts} />
        <AnalysisRunBar
          hasResult={state.hasReport}
          running={read.running}
          cancelling={read.cancelling}
          disabled={state.locked || !state.ready}
          emphasis={state.status.needsAction}
          onRun={onRun}
          onCancel={read.cancel}
        />
      </ChooserRow>
      <ScopeNote page={page} {...scopeNote} />
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running}>
        {cancelledText}
      </RunOutcome>
      <AnalysisBanners locked={state.locked} stale={state.stale} what={what} />
      {children}
    </PageColumn>
  );
}

interface PageNodesProps
  extends Pick<
    ComponentProps<typeof NodeMultiPicker>,
    'label' | 'hint' | 'max' | 'showSelectAll' | 'disabled'
  > {
  page: ParticlePage;
  chosen: ChosenNodes;
}

/** Chooses the nodes that such a page reads. */
export function PageNodes({ page, chosen, ...more }: PageNodesProps) {
  const { scope, netIds } = page;
  return (
    <NodeMultiPicker
      {...more}
      eligible={chosen.eligible}
      selected={chosen.selected}
      onChange={chosen.setSelected}
      entryKey={scope.entryKey}
      wholeModel={scope.wholeModel}
      scopeNetIds={netIds}
      netById={scope.netById}
    />
  );
}
