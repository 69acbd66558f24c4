/*
 * Draws the card that names a learned network and offers its actions: settings, analyses, showing
 * the working nodes, comparing, and taking the result elsewhere. The exported component finds the
 * construct behind the network and hands both down; the parts below read whatever else they need
 * from the store themselves. Clicks call store actions or helpers, and the card changes when the
 * store's new state comes back through the selectors. Settings, comparing and the ways out appear
 * in build mode only, while the analyses and the working nodes do not depend on it.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { learningKindInfo, learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { outcomeStatesText } from '../../../common/learning/regressionKinds';
import { DATA_FIT_KINDS } from '../../engine/figures/dataFitNetworks';
import { HYPOTHESIS_KINDS, hypothesisNeedsParticleNote } from '../../engine/figures/hypothesisNetworks';
import { PanelBox } from '../../kit/blocks/PanelBox';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { isSpecFromTable } from '../../model/document/constructSpecs';
import { networkById } from '../../model/document/modelLookUps';
import { hasVisibleWorkingNodes, workingNodeIds } from '../../model/learning/workingNodes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { isLearningOwned } from '../../model/networks/ownedNetworks';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { hasAnalysisPage, openAnalysisOfNetwork } from '../../model/views/analysisOpeners';
import { useModelLocked } from '../../widgets/useModelLocked';
import { hasLearningForm } from '../dialog/learningForms';
import { useFittedFormSupport } from '../export/fittedFormSupport';
import { CompareWithMenu } from './CompareWithMenu';
import { confirmConvertToBayesianNetwork, revealWorkingNodes } from './revealAndConvert';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center', gap: '2px 6px' },
  kind: {
    maxWidth: '360px',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    padding: '0 4px',
    fontWeight: 600,
  },
  outcome: { color: 'var(--colorNeutralForeground2)' },
});

/** What a learned network is, and what can be done with it; over its drawing. */
export function GeneratedNetworkCard({ networkId }: { networkId: string }) {
  // The look-up is kept apart from Card so that Card can count on a construct and call its hooks
  // without conditions. A network that no construct belongs to gets no card.
  const construct = useModelStore(({ model }) => constructOfNetwork(model, networkId));
  return construct ? <Card construct={construct} networkId={networkId} /> : null;
}

/**
 * Shared by the card and its parts; the construct must be the one that belongs to networkId, as
 * the parts use the two side by side without checking.
 */
interface CardProps {
  construct: LearningConstruct;
  networkId: string;
}

function Card({ construct, networkId }: CardProps) {
  const styles = useStyles();
  // Turns off Settings here. The analysis buttons do not look at it, so they can be opened while
  // it is set.
  const calculating = useModelLocked();
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const model = useModelStore((state) => state.model);
  // Worked out again only when the model object or the network changes, not on each render. A
  // note, when there is one, both replaces the tip of "Test hypotheses" and disables that button,
  // so the user reads why it is off.
  const particleNote = useMemo(() => hypothesisNeedsParticleNote(model, networkId), [model, networkId]);
  const { kind, spec } = construct;
  // Both look-ups take the preset as well as the kind, so two constructs of the same kind can
  // carry different titles.
  const { family } = learningKindInfo(kind, learningPreset(construct));
  const title = `${family} · ${learningKindTitle(kind, learningPreset(construct))}`;
  // False for kinds other than glm, and possibly empty for a regression without outcome states; in
  // either case the "Outcome" label is left out below.
  const outcome = kind === 'glm' && outcomeStatesText(spec?.outcomeStates);
  return (
    <PanelBox>
      <div className={styles.row}>
        <AppTooltip
          content={`${title}. This network is generated: its nodes and links come from its settings, so they are not added or removed by hand.`}
          relationship="description"
        >
          <span className={styles.kind}>{title}</span>
        </AppTooltip>
        {outcome && (
          <AppTooltip
            content="The outcome's labels as the regression's yes / no nodes hold them: a positive coefficient raises the chance of the label that is True."
            relationship="description"
          >
            <span className={styles.outcome}>Outcome: {outcome}</span>
          </AppTooltip>
        )}
        {isBuilding && hasLearningForm(kind) && (
          <CardButton
            label="Settings"
            tip="Change the data and settings this network was made from; it is regenerated in place."
            disabled={calculating || isSpecFromTable(construct)}
            onClick={() => useModelStore.getState().openConstructDialog(construct.id)}
          />
        )}
        <WorkingNodes construct={construct} networkId={networkId} />
      </div>
      <div className={styles.row}>
        {HYPOTHESIS_KINDS.includes(kind) && hasAnalysisPage('hypothesis') && (
          <CardButton
            label="Test hypotheses"
            tip={
              particleNote ??
              'Ask questions of what this network learned — which group is larger and by how much, above or below a value, classical tests — in the Analyses section, for the current case.'
            }
            disabled={!!particleNote}
            onClick={() => openAnalysisOfNetwork('hypothesis', networkId)}
          />
        )}
        {DATA_FIT_KINDS.includes(kind) && hasAnalysisPage('dataFit') && (
          <CardButton
            label="Data and fit"
            tip="See the data and whether the calculated network could have produced them: Q-Q plots, a posterior predictive check, values in the far tail; for a regression, the data pair by pair (Pearson, Spearman, mutual information) and the rows that stand out."
            onClick={() => openAnalysisOfNetwork('dataFit', networkId)}
          />
        )}
        {isBuilding && (
          <>
            <CompareWithMenu networkId={networkId} />
            <WaysOut construct={construct} networkId={networkId} />
          </>
        )}
      </div>
    </PanelBox>
  );
}

/** Shows or hides the nodes that only hold the data and the working. */
function WorkingNodes({ construct, networkId }: CardProps) {
  // Read from the model rather than kept as local state, so the label also follows changes made
  // elsewhere, such as an undo.
  const isVisible = useModelStore(({ model }) => hasVisibleWorkingNodes(model, networkId));
  // Counts the working nodes of the construct whether they are shown or hidden. With none there is
  // nothing to toggle, so the button is dropped; with 5 hidden ones it reads "Show working (5)".
  const count = workingNodeIds(construct).length;
  if (!count) return null;
  // Hiding is a plain store action, while showing goes through revealWorkingNodes, whose result is
  // not waited for.
  return isVisible ? (
    <CardButton
      label="Hide working"
      tip="Hide the nodes that hold the data and the working."
      onClick={() => useModelStore.getState().setShowWorkingNodes(networkId, false)}
    />
  ) : (
    <CardButton
      label={`Show working (${count})`}
      tip="Show the nodes that hold the data and the working."
      onClick={() => void revealWorkingNodes(networkId, 'working')}
    />
  );
}

/** How what was learned gets into networks that the user draws. */
function WaysOut({ construct, networkId }: CardProps) {
  const calculating = useModelLocked();
  // Decides which set of buttons appears. An owned network offers just the copy into the user's
  // own networks; one that is not owned can be converted where it stands, and exported if its form
  // allows.
  const isOwned = useModelStore(({ model }) => isLearningOwned(networkById(model, networkId)));
  // Called before the early return below, although an owned network does not use the answer,
  // because hooks must run in the same order each time.
  const canExport = useFittedFormSupport(construct);
  // Both branches open the same export dialog; only the label and the tip differ.
  const openExport = () => useModelStore.getState().openExportFitted(networkId);
  if (isOwned)
    return (
      <CardButton
        label="Add to my model…"
        tip="Copy it into your own networks: the fitted model (the learned values written in), or a learning copy that keeps learning from its data. This analysis keeps its network."
        onClick={openExport}
      />
    );
  // Convert waits for the calculation lock because it changes this network itself, whereas the
  // export button stays available and only opens a dialog.
  return (
    <>
      {canExport && (
        <CardButton
          label="Export fitted model…"
          tip="The fitted model as ordinary nodes for use in another network: the covariates as nodes and the outcome as the fitted equation, with the maximum likelihood estimates written in."
          onClick={openExport}
        />
      )}
      <CardButton
        label="Convert"
        tip="Keep the nodes and edit the structure by hand. You can undo it (Ctrl+Z)."
        disabled={calculating}
        onClick={() => void confirmConvertToBayesianNetwork(construct)}
      />
    </>
  );
}

/**
 * Leaving out disabled means the button is enabled.
 */
interface CardButtonProps {
  label: string;
  tip: string;
  disabled?: boolean;
  onClick(): void;
}

/**
 * Uses disabledFocusable in place of disabled, so that a button that is off can still take the
 * focus and show its tip, which may hold the reason.
 */
function CardButton({ label, tip, disabled, onClick }: CardButtonProps) {
  return (
    <AppTooltip content={tip} relationship="description">
      <Button size="small" appearance="subtle" disabledFocusable={disabled} onClick={onClick}>
        {label}
      </Button>
    </AppTooltip>
  );
}
