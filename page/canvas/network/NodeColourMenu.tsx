/*
 * Builds the fill colour submenu for one or several nodes. What it shows and copies comes from the
 * first id, while picking and pasting write to all ids through the same store action. The store is
 * read at render without a subscription, so a change in it doesn't redraw this menu by itself.
 */
import { MenuItem, makeStyles } from '@fluentui/react-components';
import { ClipboardPasteRegular, ColorRegular, CopyRegular, PaintBrushRegular } from '@fluentui/react-icons';
import type { Network } from '../../../common/document/documentTypes';
import { coloringGroup } from '../../inspector/node/NodeDetailsCard';
import { ColorPicker } from '../../kit/controls/ColorPicker';
import { SubMenu } from '../../kit/controls/SubMenu';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({ picker: { width: '216px', padding: '6px 6px 8px' } });

interface NodeColourMenuProps {
  /**
   * The order matters: the first id supplies the colour that is shown, copied and painted onward.
   */
  ids: string[];
  network: Network;
  onClose(): void;
}

/** The colour of the chosen nodes. The first of them shows its own. */
export function NodeColourMenu({ ids, network, onClose }: NodeColourMenuProps) {
  const styles = useStyles();
  const { model, colourClipboard, colourClipboardSet, setNodeBg, copyNodeColour, setColourPainting } =
    useModelStore.getState();
  const ownColour = (id: string) =>
    network.nodes.find((node) => node.id === id)?.graphics?.appearance?.backgroundColor;
  const group = coloringGroup(model, network.id, ids[0]);
  // The node's own colour wins over that of its group. With neither, this stays undefined, and the
  // copy commands hand on null as the default.
  const current = ownColour(ids[0]) || group?.color;
  // Closes the menu itself, because the wrapper around the picker stops clicks from reaching it.
  // Null stands for the default choice.
  const paint = (colour: string | null) => {
    setNodeBg(ids, colour);
    onClose();
  };
  // The flag is needed beside the colour, since a copied default is null too: flag unset gives
  // "(none copied)", flag set with null gives "(default)", and a real colour adds nothing.
  const copied = colourClipboardSet ? (colourClipboard ? '' : ' (default)') : ' (none copied)';
  return (
    <SubMenu label={`Fill colour${ids.length > 1 ? ` (${ids.length})` : ''}`} icon={<ColorRegular />}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the menu open while a colour is sought */}
      <div
        className={styles.picker}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
      >
        <ColorPicker
          color={current}
          onPick={paint}
          onDefault={() => paint(null)}
          isDefault={!ids.some(ownColour)}
          defaultLabel={group ? 'Match group colour' : 'Default (no colour)'}
          defaultPreview={group?.color}
        />
      </div>
      <MenuItem icon={<CopyRegular />} onClick={() => copyNodeColour(current ?? null)}>
        Copy colour{!current && ' (default)'}
      </MenuItem>
      <MenuItem
        icon={<ClipboardPasteRegular />}
        disabled={!colourClipboardSet}
        onClick={() => setNodeBg(ids, colourClipboard)}
      >
        Paste colour{copied}
      </MenuItem>
      <MenuItem
        icon={<PaintBrushRegular />}
        onClick={() => setColourPainting(true, { color: current ?? null })}
      >
        Copy &amp; paint onto other nodes
      </MenuItem>
    </SubMenu>
  );
}
