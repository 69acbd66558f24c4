/*
 * Draws the bar under a network that an analysis generated, and nothing for other networks. It
 * says where the network comes from, leads back to the analysis and offers a copy for the user's
 * own model. Whether the network is a learning one decides both the explanation and the action of
 * the copy button, so the two have to be changed together.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { AddRegular, ChevronLeftRegular } from '@fluentui/react-icons';
import { PanelBox } from '../../kit/blocks/PanelBox';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { networkById } from '../../model/document/modelLookUps';
import {
  generatedEditNotice,
  generatingAnalysisId,
  generationSiblings,
  isCombinedGeneratedNetwork,
  isGeneratedNetwork,
  MERGED_GENERATED_NOTE,
} from '../../model/networks/generatedNetworks';
import { isLearningNetwork } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center', gap: '2px 6px' },
  text: { whiteSpace: 'normal' },
});

/** What generated a network, the way back to it, and the way into the user's own networks. */
export function AnalysisNetworkFooter({ networkId }: { networkId: string }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const network = networkById(model, networkId);
  // The hooks stand above this return because React needs the same ones in the same order on each
  // render, also when the network is not a generated one.
  if (!isGeneratedNetwork(network)) return null;
  // The actions are read without subscribing; redrawing depends on the model selected above.
  const { openAnalysis, openExportFitted, addToMyModel } = useModelStore.getState();
  // Undefined when the model no longer holds that analysis; the way back is then not offered,
  // while the copy still is.
  const analysis = model.analyses?.find(({ id }) => id === generatingAnalysisId(network));
  const isLearning = isLearningNetwork(model, network);
  // Decides the wording alone: with 3 networks the tooltip speaks of “these 3 networks”, with 1 of
  // “this network”. The click passes the same single id in both cases.
  const count = generationSiblings(model, networkId).length;
  const copy =
    count > 1 ? `A copy of these ${count} networks, linked as they are,` : 'A copy of this network';
  return (
    <PanelBox>
      <div className={styles.row}>
        <span className={styles.text}>{generatedEditNotice(model, network)}</span>
        {isCombinedGeneratedNetwork(network) && <span className={styles.text}>{MERGED_GENERATED_NOTE}</span>}
        {analysis && (
          <Button
            size="small"
            appearance="subtle"
            icon={<ChevronLeftRegular />}
            onClick={() => openAnalysis(analysis.id)}
          >
            Back to the analysis
          </Button>
        )}
        <AppTooltip
          content={
            isLearning
              ? 'Add to my model: your own copy, either the fitted model or a learning copy that keeps learning from the data. This one stays with the analysis.'
              : `${copy} into your model: editable, linkable and analysable like any network, never changed by this analysis. This one stays with the analysis.`
          }
          relationship="description"
        >
          <Button
            size="small"
            appearance="subtle"
            icon={<AddRegular />}
            onClick={() => (isLearning ? openExportFitted(networkId) : addToMyModel(networkId))}
          >
            Add to my model
          </Button>
        </AppTooltip>
      </div>
    </PanelBox>
  );
}
