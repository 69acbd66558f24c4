/*
 * Lets the user pick a node's background colour or go back to the default one. The node's own
 * colour comes first, then that of its group, then none; picker and note both follow this order.
 */
import { makeStyles } from '@fluentui/react-components';
import type { Node } from '../../../common/document/documentTypes';
import { ColorPicker } from '../../kit/controls/ColorPicker';
import { MutedText } from '../../kit/text/MutedText';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../../widgets/NetworkContext';
import { coloringGroup } from './NodeDetailsCard';

const useStyles = makeStyles({ card: { display: 'flex', flexDirection: 'column', gap: '8px' } });

/** The node's background on the canvas. */
export function NodeColorEditor({ node }: { node: Node }) {
  const styles = useStyles();
  const networkId = useCurrentNetworkId();
  const model = useModelStore((state) => state.model);
  // The same lookup as in the details card, so both agree on which group colours the node.
  const group = coloringGroup(model, networkId, node.id);
  const own = node.graphics?.appearance?.backgroundColor;
  // Null removes the node's own colour, after which the group's shows again, if there is one.
  // Picking the very colour of the group still stores it as the node's own.
  const write = (color: string | null) => useModelStore.getState().setNodeBg([node.id], color, networkId);
  const note = own
    ? 'Custom node colour.'
    : group
      ? `Inheriting the “${group.label}” group colour.`
      : 'No colour — using the default node background.';
  return (
    <div className={styles.card}>
      <ColorPicker
        color={own ?? group?.color}
        onPick={write}
        onDefault={() => write(null)}
        isDefault={!own}
        defaultLabel={group ? 'Match group colour' : 'Default (no colour)'}
        defaultPreview={group?.color}
      />
      <MutedText>{note}</MutedText>
    </div>
  );
}
