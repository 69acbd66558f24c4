/*
 * Draws the top of an opened analysis: the way back, an editable title with a line about the
 * analysis, the lock, and a button that moves it into a floating window. The analysis comes in as
 * a prop, and changes go to the store, from where they return as new props. Leaving the page is
 * left to the caller through onBack.
 */
import { Button, makeStyles, ToggleButton } from '@fluentui/react-components';
import { ChevronLeftRegular, LockClosedRegular, LockOpenRegular, OpenRegular } from '@fluentui/react-icons';
import type { Analysis } from '../../../common/document/analysisTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { generatedRemovedText } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { analysisKindIcon } from '../catalogue/analysisKinds';
import { analysisTitleLine } from '../catalogue/learningNetworkAnalyses';
import { PageTitle } from './PageTitle';

const useStyles = makeStyles({
  back: { alignSelf: 'flex-start', marginLeft: '-12px', minWidth: 0, fontWeight: 400 },
  removed: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorStatusWarningForeground1)' },
});

/** Leads back to the list and tells which analysis the page shows. */
export function AnalysisPageHeader({ a, onBack }: { a: Analysis; onBack(): void }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // True while a calculation holds the model. Renaming and locking are disabled then, but going
  // back and opening a window do not edit the analysis and stay enabled.
  const calculating = useModelLocked();
  const { renameAnalysis, setAnalysisLocked, openAnalysisWindow } = useModelStore.getState();
  const Icon = analysisKindIcon(a.kind);
  // Empty when there is nothing to tell; otherwise a warning line under the title line.
  const removed = generatedRemovedText(model, a);
  return (
    <>
      <Button
        size="small"
        appearance="transparent"
        className={styles.back}
        icon={<ChevronLeftRegular />}
        onClick={onBack}
      >
        Analyses
      </Button>
      <PageTitle
        icon={<Icon />}
        title={a.title}
        fieldLabel="Analysis title"
        disabled={calculating}
        onRename={(title) => renameAnalysis(a.id, title)}
        about={
          <>
            {analysisTitleLine(a, model)}
            {removed && <div className={styles.removed}>{removed}</div>}
          </>
        }
      >
        <AppTooltip
          content={
            a.locked
              ? 'Locked — a preserved baseline. Click to unlock and allow recompute.'
              : 'Lock as a preserved baseline — it won’t be flagged stale or recomputed until unlocked.'
          }
          relationship="description"
        >
          <ToggleButton
            size="small"
            icon={a.locked ? <LockClosedRegular /> : <LockOpenRegular />}
            checked={!!a.locked}
            disabled={calculating}
            onClick={() => setAnalysisLocked(a.id, !a.locked)}
          >
            {a.locked ? 'Locked' : 'Lock'}
          </ToggleButton>
        </AppTooltip>
        <IconButton
          tip="Open in a floating window"
          icon={<OpenRegular />}
          onClick={() => {
            // The analysis moves rather than being shown twice: the window opens and the page
            // gives way to the list. The window is found by id in the store, so it does not depend
            // on this header staying mounted.
            openAnalysisWindow(a.id);
            onBack();
          }}
        />
      </PageTitle>
    </>
  );
}
