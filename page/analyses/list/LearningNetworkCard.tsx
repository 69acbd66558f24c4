/*
 * Draws the card of a learned network that is listed as if it were an analysis. The analysis leads
 * by its scope to the network, and the network to its learning construct, from which kind,
 * headline and data set are read. Its actions therefore work on the network or the construct:
 * renaming renames the network, calculating runs it, and deleting removes it with the networks
 * generated for it after a confirmation. No copy can be made here, so the props leave out
 * onDuplicated.
 */
import { MenuDivider, MenuItem } from '@fluentui/react-components';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { useCalculateWithAncestors } from '../../calculation/run/calculateWithAncestors';
import { networkUncalculated } from '../../engine/constructs/learningNetworks';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { formatParameterNumber } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';
import { hasLearningForm } from '../../learning/dialog/learningForms';
import { learningNetworkHeadline } from '../../learning/results/parameterRows';
import { constructsReadingTable, dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { isSpecFromTable } from '../../model/document/constructSpecs';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { generatedNetworksOf } from '../../model/networks/generatedNetworks';
import { isLearningOwned } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';
import { GeneratedNetworksOfAnalysis } from '../generated/GeneratedNetworksOfAnalysis';
import type { AnalysisCardProps } from './AnalysisCard';
import { CardBadge, CardFrame, useCardStyles } from './CardFrame';

/** A learned network among the analyses. */
export function LearningNetworkCard(props: Omit<AnalysisCardProps, 'onDuplicated'>) {
  const { a, onOpen, renaming, onRenamed } = props;
  const styles = useCardStyles();
  const model = useModelStore((state) => state.model);
  const { networkId } = a.scope;
  const construct = constructOfNetwork(model, networkId);
  // The hooks above run before this return, as React needs the same hooks at each render; a new
  // hook must not go below it.
  if (!construct) return null;
  const kind = learningKindTitle(construct.kind, learningPreset(construct));
  const uncalculated = networkUncalculated(model, networkId);
  const table = dataTableOfConstruct(model, construct);
  const headline = learningNetworkHeadline(model, construct, formatParameterNumber);
  // One is taken off for this card's own construct. With three constructs reading the table the
  // card says "shared with 2" and the tip speaks of "2 other analyses"; with two it is "1 other
  // analysis". A construct without a table gives 0.
  const others = table ? constructsReadingTable(model, table.id).length - 1 : 0;
  return (
    <CardFrame
      kind={a.kind}
      title={a.title}
      subtitle={{ text: kind, full: kind }}
      alert={
        uncalculated ? ['Needs calculation', 'Not calculated since its data or settings changed.'] : undefined
      }
      menu={<CardMenu {...props} {...{ model, construct, uncalculated }} />}
      renaming={renaming}
      onRename={(name) => useModelStore.getState().renameNetwork(networkId, name)}
      onRenamed={onRenamed}
      onOpen={onOpen}
    >
      {headline ? (
        <AppTooltip content={headline} relationship="inaccessible">
          <div className={styles.headline}>{headline}</div>
        </AppTooltip>
      ) : (
        <MutedText>No results yet</MutedText>
      )}
      {table && (
        <AppTooltip
          content={
            others > 0 &&
            `Shared with ${others} other ${others > 1 ? 'analyses' : 'analysis'}: an edit to the data set changes them too.`
          }
          relationship="description"
        >
          <div className={styles.line}>
            Data set “{table.name}”{others > 0 && ` · shared with ${others}`}
          </div>
        </AppTooltip>
      )}
      <div className={styles.meta}>
        <CardBadge tone={uncalculated ? 'warning' : 'success'}>
          {uncalculated ? 'Not calculated' : 'Calculated'}
        </CardBadge>
      </div>
      <GeneratedNetworksOfAnalysis a={a} />
    </CardFrame>
  );
}

interface CardMenuProps extends Omit<AnalysisCardProps, 'onDuplicated'> {
  model: Model;
  construct: LearningConstruct;
  /**
   * Worked out by the card and passed on, so the alert, the badge and the Calculate entry agree.
   */
  uncalculated: boolean;
}

/**
 * Calculate is enabled only when the network needs it and no calculation holds the model. Settings
 * appears for kinds that have a form, and is disabled where the specification comes from a table.
 */
function CardMenu({ a, model, construct, uncalculated, onOpen, onRename }: CardMenuProps) {
  const { networkId } = a.scope;
  const calculating = useModelLocked();
  const calculate = useCalculateWithAncestors();
  // Switches the app to the build mode with this network active. The entry is missing for a
  // network owned by learning.
  const openInBuild = () => {
    const { setAppMode, setActiveNetwork, setWorkspace } = useModelStore.getState();
    setAppMode('build');
    setActiveNetwork(networkId);
    setWorkspace('network');
  };
  return (
    <>
      <MenuItem onClick={onOpen}>Open</MenuItem>
      <MenuItem onClick={() => useModelStore.getState().openAnalysisWindow(a.id)}>Open in window</MenuItem>
      <MenuItem disabled={calculating || !uncalculated} onClick={() => calculate(networkId, a.title)}>
        Calculate
      </MenuItem>
      {hasLearningForm(construct.kind) && (
        <MenuItem
          disabled={calculating || isSpecFromTable(construct)}
          onClick={() => useModelStore.getState().openConstructDialog(construct.id)}
        >
          Settings
        </MenuItem>
      )}
      <MenuItem disabled={calculating} onClick={onRename}>
        Rename
      </MenuItem>
      {!isLearningOwned(networkById(model, networkId)) && (
        <MenuItem onClick={openInBuild}>Open in Build</MenuItem>
      )}
      <MenuDivider />
      <MenuItem data-danger disabled={calculating} onClick={() => deleteLearningNetwork(a)}>
        Delete
      </MenuItem>
    </>
  );
}

/**
 * Nothing changes unless the user confirms. The generated networks are found by the id of the
 * analysis, while the learned one comes from its scope.
 */
async function deleteLearningNetwork({ id, title, scope: { networkId } }: Analysis) {
  const { model, askConfirm, deleteNetworks } = useModelStore.getState();
  const confirmed = await askConfirm(`Delete “${title}”?`, {
    message: deletionMessage(model, networkId),
    confirmLabel: 'Delete',
    danger: true,
  });
  if (!confirmed) return;
  const owned = generatedNetworksOf(model, id).map((network) => network.id);
  // The set keeps an id from being passed twice should the learned network be among the generated
  // ones. One call takes them all.
  deleteNetworks([...new Set([networkId, ...owned])]);
}

/**
 * Builds the text of the confirmation, naming the networks that will lose a link.
 */
function deletionMessage(model: Model, networkId: string) {
  // Takes the other end of each link that touches the network, in either direction. For network A
  // with links A to B, C to A and again A to B this gives B, C, B; links from A to itself are
  // dropped.
  const linked = (model.links ?? [])
    .filter(({ sourceNetwork, targetNetwork }) => [sourceNetwork, targetNetwork].includes(networkId))
    .map(({ sourceNetwork, targetNetwork }) => (sourceNetwork === networkId ? targetNetwork : sourceNetwork))
    .filter((id) => id !== networkId);
  // Each network is named once, so B, C, B reads “B”, “C”. A network that has no name or is not
  // found is shown by its id.
  const names = [...new Set(linked)].map((id) => `“${networkById(model, id)?.name || id}”`).join(', ');
  // Without links the names are '', and && passes that on, so the sentence simply ends after
  // "deleted". With links the text has to end without a full stop, as the message adds one.
  const links = names && `, with its links into ${names}. Their links are cut`;
  return `The analysis and its network are deleted${links}. To keep the network, use Add to my model first. You can undo it (Ctrl+Z).`;
}
