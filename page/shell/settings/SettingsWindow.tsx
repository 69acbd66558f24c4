/*
 * Shows one settings page at a time in a floating window. The store's `settingsOpen` names the
 * page and null closes the window, which is what both the window's own close control and the Done
 * button set. The network page follows the network asked for, or else the active one.
 */
import { Button } from '@fluentui/react-components';
import { OptionsRegular, SettingsRegular } from '@fluentui/react-icons';
import { useEffect, useState } from 'react';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { FloatingWindow } from '../../widgets/FloatingWindow';
import { useModelLocked } from '../../widgets/useModelLocked';
import { ApplicationSettingsPanel } from './ApplicationSettingsPanel';
import { ModelSettingsPanel } from './ModelSettingsPanel';
import { NetworkSettingsPanel } from './NetworkSettingsPanel';

/** The settings of the application, of the model or of a network. */
export function SettingsWindow() {
  const page = useModelStore((state) => state.settingsOpen);
  const networkId = useModelStore((state) => state.settingsNetworkId ?? state.activeNetworkId);
  const networkName = useModelStore(({ model }) => networkById(model, networkId)?.name) ?? 'no network';
  const zoom = usePageZoom();
  const isLocked = useModelLocked();
  // This return stands below the hooks, since React needs them to run in the same order on each
  // render.
  if (!page) return null;
  const close = () => useModelStore.getState().setSettingsOpen(null);
  const titles = {
    app: 'Application settings',
    model: 'Model settings',
    network: `Network settings — ${networkName}`,
  };
  // In a view 1000px wide and 600px high the window starts at x = 300 and is min(560, 496) = 496px
  // high; a narrow view keeps x at 16. A new zoom key also remounts the panel inside. `inert`
  // blocks the model and network pages while the model is locked, but leaves the application page
  // usable.
  return (
    <FloatingWindow
      // At another scale the view has room for less: the window is placed anew.
      key={zoom}
      title={titles[page]}
      icon={page === 'network' ? <OptionsRegular /> : <SettingsRegular />}
      initial={{
        x: Math.max(16, window.innerWidth - 700),
        y: 88,
        w: 680,
        h: Math.min(560, window.innerHeight - 88 - 16),
      }}
      onClose={close}
      headerAction={
        <Button size="small" appearance="primary" onClick={close}>
          Done
        </Button>
      }
    >
      <div
        inert={isLocked && page !== 'app'}
        style={{ padding: '4px 4px 0', fontSize: 12, lineHeight: '16px' }}
      >
        {page === 'app' && <ApplicationSettingsPanel />}
        {page === 'model' && <ModelSettingsPanel />}
        {page === 'network' && networkId && <NetworkSettingsPanel key={networkId} networkId={networkId} />}
      </div>
    </FloatingWindow>
  );
}

function usePageZoom() {
  const [zoom, setZoom] = useState(window.devicePixelRatio);
  // Zooming changes the size of the view in CSS pixels, so it fires `resize`. A resize at the same
  // scale sets an equal number and leaves the window where it is.
  useEffect(() => {
    const read = () => setZoom(window.devicePixelRatio);
    window.addEventListener('resize', read);
    return () => window.removeEventListener('resize', read);
  }, []);
  return zoom;
}
