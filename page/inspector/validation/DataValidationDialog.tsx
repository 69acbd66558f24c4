/*
 * Shows one of two floating windows, or nothing, depending on a level kept in the store. Closing a
 * window sets that level to null, so whether it is open is not remembered here.
 */
import { ShieldCheckmarkRegular } from '@fluentui/react-icons';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { ModelValidationView } from './ModelValidationView';
import { NetworkValidationView } from './NetworkValidationView';

/** What typed values are checked against, for the whole model or node by node for the active network. */
export function DataValidationDialog() {
  const level = useModelStore((state) => state.boundsDialogLevel);
  const network = useModelStore(({ model, activeNetworkId }) => networkById(model, activeNetworkId));
  // This may only come after the hooks above, because React needs the same hooks on every render.
  if (level === null) return null;
  const frame = {
    icon: <ShieldCheckmarkRegular />,
    onClose: () => useModelStore.getState().setBoundsDialogLevel(null),
  };
  // The two windows have different keys, so a change of level mounts a new window with its own
  // starting size instead of reusing the other.
  if (level === 'model')
    return (
      <FloatingWindow
        key="model"
        {...frame}
        title="Manage data validation"
        initial={{ x: 180, y: 90, w: 820, h: 560 }}
      >
        <ModelValidationView />
      </FloatingWindow>
    );
  // The view is keyed by the network's id, so switching networks starts it afresh. Without an
  // active network the window stays open with a hint.
  return (
    <FloatingWindow
      key="network"
      {...frame}
      title={
        <>
          Validation ranges
          {network && (
            <span style={{ fontWeight: 400 }}>
              <MutedText>{`\u00A0—\u00A0${network.name}`}</MutedText>
            </span>
          )}
        </>
      }
      initial={{ x: 180, y: 90, w: 900, h: 560 }}
    >
      {network ? (
        <NetworkValidationView key={network.id} network={network} />
      ) : (
        'Open a network to view its data-entry validation ranges.'
      )}
    </FloatingWindow>
  );
}
