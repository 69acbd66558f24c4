/*
 * Draws one of the networks that an analysis generated, with a dropdown when there are several and
 * a button to copy an owned one into the user's model. The ids come from the caller, while the
 * networks and the choice among them come from the model store. Choosing an option writes to the
 * store, which renders the view again with the other network. The picture is keyed by the
 * network's id, so a change of network mounts a new picture and carries no state over.
 */
import { Button, Dropdown, makeStyles, Option } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { NetworkPicture } from '../../canvas/network/NetworkPicture';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { distinctNetworkLabels, isAnalysisOwnedNetwork } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { ADD_TO_MY_MODEL_TIP, addGeneratedToMyModel } from './addGeneratedToMyModel';

/**
 * The canvas is positioned so that the absolute drawing inside fills it and takes its height from
 * it. The minHeight of 0 lets the view shrink below its content inside a flex parent.
 */
const useStyles = makeStyles({
  view: { display: 'flex', flex: 1, flexDirection: 'column', gap: '8px', minHeight: 0 },
  bar: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px', fontSize: '12px' },
  add: { marginLeft: 'auto' },
  canvas: {
    position: 'relative',
    flex: 1,
    minHeight: '420px',
    overflow: 'hidden',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  /** The drawing needs a height of its own. */
  drawing: { position: 'absolute', inset: 0 },
});

/** Shows networks that an analysis generated, to look at. */
export function GeneratedNetworkView({ ids }: { ids: readonly string[] }) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const chosenId = useModelStore((state) => state.ownedNetworkShown);
  // An id whose network is no longer in the model is dropped here, so the rest of the view deals
  // only with networks that exist.
  const networks = ids.flatMap((id) => networkById(model, id) ?? []);
  // The choice is kept in the store and may name a network that is not among these ids, or none.
  // The first network is shown then, without changing the stored choice.
  const shown = networks.find(({ id }) => id === chosenId) ?? networks[0];
  if (!shown) return <MutedText>This analysis has no network to show.</MutedText>;
  const labels = distinctNetworkLabels(networks);
  return (
    <div className={styles.view}>
      <div className={styles.bar}>
        {networks.length > 1 && (
          <Dropdown
            size="small"
            aria-label="Network shown"
            style={{ minWidth: 220 }}
            value={labels.get(shown.id) ?? shown.name}
            selectedOptions={[shown.id]}
            onOptionSelect={(_, { optionValue }) =>
              useModelStore.getState().setOwnedNetworkShown(optionValue ?? null)
            }
          >
            {networks.map(({ id, name }) => (
              <Option key={id} value={id}>
                {labels.get(id) ?? name}
              </Option>
            ))}
          </Dropdown>
        )}
        {isAnalysisOwnedNetwork(model, shown) && (
          <>
            <MutedText>Read-only: it belongs to the analysis and is rebuilt when it regenerates.</MutedText>
            <AppTooltip content={ADD_TO_MY_MODEL_TIP} relationship="description">
              <Button
                size="small"
                className={styles.add}
                icon={<AddRegular />}
                onClick={() => addGeneratedToMyModel(shown.id)}
              >
                Add to my model
              </Button>
            </AppTooltip>
          </>
        )}
      </div>
      <div className={styles.canvas}>
        <div className={styles.drawing}>
          <NetworkPicture key={shown.id} networkId={shown.id} />
        </div>
      </div>
    </div>
  );
}
