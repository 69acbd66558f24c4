/*
 * Draws the card of one saved analysis, with its scope, headline, engine, case and state, inside
 * the frame shared by the cards of the list. Texts and staleness are worked out from the model at
 * each render, so a change of the model shows without any call from outside. The menu acts on the
 * store directly, except for opening and renaming, which the owner of the card handles through
 * callbacks. Duplicating does both: the store makes the copy and the owner is told its id.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import { LockClosedRegular } from '@fluentui/react-icons';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { SubMenu } from '../../kit/controls/SubMenu';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { ownCases } from '../../model/networks/ownedNetworks';
import {
  analysisCaseId,
  analysisCaseMissing,
  analysisNeedsRecompute,
  isAnalysisStale,
} from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { CaseSwatch } from '../../widgets/pickers/ColorSwatch';
import { useModelLocked } from '../../widgets/useModelLocked';
import { deleteAnalysesConfirmed } from '../generated/deleteAnalysesConfirmed';
import { GeneratedNetworksOfAnalysis } from '../generated/GeneratedNetworksOfAnalysis';
import {
  analysisCardTitle,
  analysisEngineLabel,
  analysisHeadline,
  analysisScopeText,
  analysisSubtitle,
  plain,
  resultAgeText,
} from './analysisTexts';
import { CardBadge, CardFrame, useCardStyles } from './CardFrame';

export interface AnalysisCardProps {
  a: Analysis;
  onOpen(): void;
  /**
   * Held by the parent, not by the card: onRename asks for it to become true, onRenamed for it to
   * end.
   */
  renaming: boolean;
  /** Asks for the title to be changed here. */
  onRename(): void;
  onRenamed(): void;
  /** Gets the id of the copy. */
  onDuplicated(id: string): void;
}

const STALE_TIP =
  'The data this analysis relies on changed — recompute to refresh (or lock it to keep as a baseline).';

/**
 * Takes the whole model from the store, since scope, subtitle and staleness depend on more than
 * the analysis itself.
 */
export function AnalysisCard(props: AnalysisCardProps) {
  const { a, onOpen, renaming, onRenamed } = props;
  const styles = useCardStyles();
  const model = useModelStore((state) => state.model);
  const scope = analysisScopeText(a, model.networks);
  // A missing headline becomes '', which is falsy, so the line is left out below. While renaming,
  // the frame gets the raw a.title instead of the card title, so that the field edits the stored
  // text and not a text made for display.
  const headline = plain(analysisHeadline(a) ?? '');
  const engine = analysisEngineLabel(a);
  return (
    <CardFrame
      kind={a.kind}
      title={renaming ? a.title : analysisCardTitle(a)}
      subtitle={analysisSubtitle(model, a)}
      alert={analysisNeedsRecompute(model, a) ? ['Needs recompute', STALE_TIP] : undefined}
      menu={<CardMenu {...props} model={model} />}
      renaming={renaming}
      onRename={(title) => useModelStore.getState().renameAnalysis(a.id, title)}
      onRenamed={onRenamed}
      onOpen={onOpen}
    >
      <AppTooltip content={scope.full} relationship="description">
        <div className={styles.line}>
          {scope.missing ? <CardBadge tone="danger">{scope.text}</CardBadge> : <strong>{scope.text}</strong>}
        </div>
      </AppTooltip>
      {headline && (
        <AppTooltip content={headline} relationship="inaccessible">
          <div className={styles.headline}>{headline}</div>
        </AppTooltip>
      )}
      <div className={styles.meta}>
        {engine && <CardBadge>{engine}</CardBadge>}
        <CaseOfAnalysis model={model} analysis={a} />
        <StateOfAnalysis model={model} analysis={a} />
      </div>
      <GeneratedNetworksOfAnalysis a={a} />
    </CardFrame>
  );
}

/**
 * Entries that change the analysis are disabled while the model is locked for a calculation;
 * opening it, on the page or in a window, stays possible.
 */
function CardMenu({ a, model, onOpen, onRename, onDuplicated }: AnalysisCardProps & { model: Model }) {
  const calculating = useModelLocked();
  const { openAnalysisWindow, setAnalysisLocked, reassignAnalysisCase, duplicateAnalysis } =
    useModelStore.getState();
  // Moving to another case is offered only after the case of the analysis was deleted. An empty
  // list hides the submenu, also when the model has no case left to move to.
  const cases = analysisCaseMissing(model, a) ? ownCases(model) : [];
  return (
    <>
      <MenuItem onClick={onOpen}>Open</MenuItem>
      <MenuItem onClick={() => openAnalysisWindow(a.id)}>Open in window</MenuItem>
      <MenuItem disabled={calculating} onClick={() => setAnalysisLocked(a.id, !a.locked)}>
        {a.locked ? 'Unlock' : 'Lock'}
      </MenuItem>
      {cases.length > 0 && (
        <SubMenu label="Move to case (its case was deleted)">
          {cases.map(({ id }) => (
            <MenuItem
              key={id}
              disabled={calculating || id === analysisCaseId(a)}
              onClick={() => reassignAnalysisCase(a.id, id)}
            >
              {id}
            </MenuItem>
          ))}
        </SubMenu>
      )}
      <MenuItem disabled={calculating} onClick={onRename}>
        Rename
      </MenuItem>
      <MenuItem disabled={calculating} onClick={() => onDuplicated(duplicateAnalysis(a.id))}>
        Duplicate
      </MenuItem>
      <MenuDivider />
      <MenuItem data-danger disabled={calculating} onClick={() => deleteAnalysesConfirmed([a.id])}>
        Delete
      </MenuItem>
    </>
  );
}

interface OfAnalysisProps {
  model: Model;
  analysis: Analysis;
}

/** Only where there is more than one case to be read. */
function CaseOfAnalysis({ model, analysis }: OfAnalysisProps) {
  const caseId = analysisCaseId(analysis);
  // With a single case the name would tell nothing, so it takes at least two. A deleted case is
  // left out here because StateOfAnalysis reports it.
  if (!caseId || analysisCaseMissing(model, analysis) || ownCases(model).length < 2) return null;
  return (
    <>
      <CaseSwatch caseId={caseId} />
      <span>{caseId}</span>
    </>
  );
}

/**
 * Shows one state, the first that applies: case removed, locked, stale, then the age of the
 * result. The order matters, as several can hold at once: a locked analysis whose data changed
 * reads "locked", not "stale".
 */
function StateOfAnalysis({ model, analysis }: OfAnalysisProps) {
  // Taken before the branches because two of them use it: a locked analysis keeps its badge either
  // way, but the tip tells whether the model has moved on since.
  const stale = isAnalysisStale(model, analysis);
  if (analysisCaseMissing(model, analysis))
    return (
      <CardBadge
        tone="danger"
        tip={`The case “${analysisCaseId(analysis)}” this analysis used was deleted. Its last result is kept — move it to another case (⋯ menu) to recompute, or delete it.`}
      >
        case removed
      </CardBadge>
    );
  if (analysis.locked)
    return (
      <CardBadge
        tip={
          stale
            ? 'Locked baseline — kept as-is even though the model has changed. Unlock to allow recompute.'
            : 'Locked baseline — excluded from recompute until unlocked.'
        }
      >
        <LockClosedRegular /> locked
      </CardBadge>
    );
  if (stale)
    return (
      <CardBadge tone="danger" tip="The data this analysis relies on changed — recompute to refresh.">
        stale
      </CardBadge>
    );
  // Reached only with the case present, no lock and nothing stale. Without a computedAt there is
  // no age to tell.
  return <span>{analysis.computedAt ? resultAgeText(analysis.computedAt) : 'not computed'}</span>;
}
