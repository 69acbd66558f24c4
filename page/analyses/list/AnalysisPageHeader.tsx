import { Button, makeStyles, ToggleButton } from '@fluentui/react-components';
import {
  ChevronLeftRegular,
  EditRegular,
  LockClosedRegular,
  LockOpenRegular,
  OpenRegular,
} from '@fluentui/react-icons';
import { useState } from 'react';
import type { Analysis } from '../../../common/document/analysisTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { InlineNameField } from '../../kit/controls/InlineNameField';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { generatedRemovedText } from '../../model/networks/generatedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { ANALYSIS_KIND_ICONS } from '../catalogue/analysisKinds';
import { analysisTitleLine } from '../catalogue/learningNetworkAnalyses';

const useStyles = makeStyles({
  back: { alignSelf: 'flex-start', marginLeft: '-6px', minWidth: 0, fontWeight: 400 },
  head: { display: 'flex', alignItems: 'center', gap: '12px', minWidth: 0 },
  icon: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '36px',
    height: '36px',
    borderRadius: '6px',
    background: 'var(--colorBrandBackground2)',
    color: 'var(--colorBrandForeground1)',
    fontSize: '20px',
  },
  titles: { display: 'flex', flex: 1, flexDirection: 'column', minWidth: 0 },
  line: { display: 'flex', alignItems: 'center', gap: '4px', minWidth: 0 },
  title: {
    minWidth: 0,
    padding: 0,
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'inherit',
    fontFamily: 'inherit',
    fontSize: '18px',
    lineHeight: '24px',
    fontWeight: 600,
    textAlign: 'left',
    overflowWrap: 'anywhere',
    cursor: 'text',
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  field: { maxWidth: '460px', '& input': { fontSize: '18px', fontWeight: 600 } },
  about: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
  removed: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorStatusWarningForeground1)' },
});

/** Leads back to the list and tells which analysis the page shows. */
export function AnalysisPageHeader({ a, onBack }: { a: Analysis; onBack(): void }) {
  const styles = useStyles();
  const [renaming, setRenaming] = useState(false);
  const model = useModelStore((state) => state.model);
  const calculating = useModelStore((state) => state.calculating);
  const { renameAnalysis, setAnalysisLocked, openAnalysisWindow } = useModelStore.getState();
  const Icon = ANALYSIS_KIND_ICONS[a.kind] ?? ANALYSIS_KIND_ICONS.learningNetwork;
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
      <div className={styles.head}>
        <span className={styles.icon}>
          <Icon />
        </span>
        <div className={styles.titles}>
          {renaming ? (
            <div className={styles.field}>
              <InlineNameField
                name={a.title}
                ariaLabel="Analysis title"
                onCommit={(title) => renameAnalysis(a.id, title)}
                onClose={() => setRenaming(false)}
              />
            </div>
          ) : (
            <div className={styles.line}>
              <AppTooltip content="Rename" relationship="description">
                <button
                  type="button"
                  className={styles.title}
                  disabled={calculating}
                  onClick={() => setRenaming(true)}
                >
                  {a.title}
                </button>
              </AppTooltip>
              <IconButton
                name="Rename analysis"
                tip="Rename"
                icon={<EditRegular />}
                disabled={calculating}
                onClick={() => setRenaming(true)}
              />
            </div>
          )}
          <div className={styles.about}>{analysisTitleLine(a, model.networks)}</div>
          {removed && <div className={styles.removed}>{removed}</div>}
        </div>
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
            openAnalysisWindow(a.id);
            onBack();
          }}
        />
      </div>
    </>
  );
}
