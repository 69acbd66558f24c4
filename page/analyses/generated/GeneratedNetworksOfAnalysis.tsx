/*
 * Lists an analysis's generated networks on its card, each with a button that opens it and one
 * that copies it into the user's model. The hook reads just the ids and names from the store, so
 * that other edits of the model don't draw the card again. The labels are then made from these
 * names and from the analysis's title.
 */
import { makeStyles } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Network } from '../../../common/document/documentTypes';
import { IconButton } from '../../kit/controls/IconButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { generatedLabel, generatedNetworksOf } from '../../model/networks/generatedNetworks';
import { distinctNetworkLabels } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { Disclosure } from '../blocks/Disclosure';
import { ADD_TO_MY_MODEL_TIP, addGeneratedToMyModel } from './addGeneratedToMyModel';

/**
 * A flex item does not shrink below its text by default. The minWidth of 0 on the row and the name
 * allows it, so a long name ends in an ellipsis and the add button stays in view.
 */
const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'center', gap: '4px', minWidth: 0 },
  name: {
    flex: 1,
    minWidth: 0,
    padding: '4px 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    textAlign: 'left',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-2px' },
  },
  note: { fontSize: '11px', lineHeight: '15px', color: 'var(--colorNeutralForeground3)' },
});

const OPEN_GENERATED_TIP =
  'Open the network this analysis generated to do its work on the canvas, read-only, for checking or explaining a result. It stays with the analysis.';

/** The networks that an analysis generated; drawn again only when one comes, goes or is renamed. */
function useGeneratedNetworks({ id }: Pick<Analysis, 'id'>): Pick<Network, 'id' | 'name'>[] {
  // The ids and names go into one flat list of strings because useShallow compares item by item.
  // Objects built anew in the selector would differ each time, and every change of the store would
  // cause a render.
  const parts = useModelStore(
    useShallow(({ model }) =>
      generatedNetworksOf(model, id).flatMap((network) => [network.id, network.name]),
    ),
  );
  // Puts the flat list together again: even places hold ids and the place after each holds its
  // name. ["n1", "Net", "n2", "Grid"] becomes n1 with Net and n2 with Grid. The list keeps its
  // identity while its items are equal, so the memo holds as well.
  return useMemo(() => parts.flatMap((part, i) => (i % 2 ? [] : { id: part, name: parts[i + 1] })), [parts]);
}

/** The list of them on the analysis's card. */
export function GeneratedNetworksOfAnalysis({ a }: { a: Analysis }) {
  const styles = useStyles();
  const networks = useGeneratedNetworks(a);
  if (!networks.length) return null;
  const count = networks.length;
  const short = distinctNetworkLabels(networks);
  // Read without subscribing, as only an action is needed and not a value that changes.
  const { showOwnedNetwork } = useModelStore.getState();
  return (
    <Disclosure closed={count > 1 ? `Generated (${count})` : 'Generated'}>
      {networks.map((network) => {
        const { id, name } = network;
        // Names the add button for screen readers in every case, but is the visible text only for
        // a single network. With several, the short label that tells them apart is shown instead.
        const label = generatedLabel(a.title, network, count);
        return (
          <div key={id} className={styles.row}>
            <AppTooltip content={`${name}. ${OPEN_GENERATED_TIP}`} relationship="description">
              <button type="button" className={styles.name} onClick={() => showOwnedNetwork(id)}>
                {count > 1 ? (short.get(id) ?? name) : label}
              </button>
            </AppTooltip>
            <IconButton
              name={`Add ${label} to my model`}
              tip={ADD_TO_MY_MODEL_TIP}
              icon={<AddRegular />}
              onClick={() => addGeneratedToMyModel(id)}
            />
          </div>
        );
      })}
      <div className={styles.note}>
        These networks belong to the analysis: read-only, rebuilt when it regenerates.
      </div>
    </Disclosure>
  );
}
