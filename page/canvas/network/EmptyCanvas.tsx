/*
 * Shows a hint and a button over the middle of the canvas when the active network holds neither
 * nodes nor notes and its structure may be edited. Two store selectors decide whether the hint can
 * appear and which wording it takes. The button calls addNodeAt without a position; once the store
 * holds a node, the hint goes away by itself.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { NothingYet } from '../../kit/blocks/NothingYet';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { AddNodeIcon } from '../controls/CommandIcons';
import { addNodeAt } from './useConnectTool';
import { useEditGates } from './useEditGates';

const useStyles = makeStyles({
  // The canvas below it is dragged and right-clicked as ever.
  place: {
    position: 'absolute',
    inset: 0,
    zIndex: 4,
    display: 'grid',
    placeItems: 'center',
    pointerEvents: 'none',
  },
  button: { pointerEvents: 'auto' },
});

/** What to do first, on the canvas of a network without nodes. */
export function EmptyCanvas() {
  const styles = useStyles();
  // Notes lie where it would stand.
  const isEmpty = useModelStore(({ model, activeNetworkId }) => {
    const network = networkById(model, activeNetworkId);
    // With no active network the length is undefined, not 0, so nothing is shown; a missing list
    // of notes counts as an empty one.
    return network?.nodes.length === 0 && !network.annotations?.length;
  });
  const isDynamic = useModelStore(({ model, activeNetworkId }) =>
    isDynamicNetwork(networkById(model, activeNetworkId)),
  );
  const { canEditStructure, calculating } = useEditGates();
  // The return must stay below the hooks, which React needs in the same order on each render.
  if (!isEmpty || !canEditStructure) return null;
  return (
    <div className={styles.place}>
      <NothingYet
        icon={<AddNodeIcon />}
        title="This network is empty"
        action={
          <Button
            size="small"
            className={styles.button}
            disabled={calculating}
            onClick={() => addNodeAt('node')}
          >
            Add the first node
          </Button>
        }
      >
        {isDynamic
          ? 'Draw one step: add each uncertain thing as a node (N), then link causes to effects (Alt and drag). Dragged onto itself, a node depends on its own value at the step before.'
          : 'Add each uncertain thing as a node (N), then link causes to effects (Alt and drag).'}
      </NothingYet>
    </div>
  );
}
