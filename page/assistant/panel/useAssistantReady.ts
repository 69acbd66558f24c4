/*
 * Reads the chosen model and asks the bridge for the key status, on mount and again when the
 * settings close, since both may have changed there.
 */
import { useEffect, useState } from 'react';
import { readAppSettings } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';

/** Whether a key is stored (undefined while that is not known) and which model was chosen. */
export function useAssistantReady() {
  const settingsOpen = useModelStore((state) => state.settingsOpen !== null);
  const [hasKey, setHasKey] = useState<boolean>();
  const [model, setModel] = useState('');
  useEffect(() => {
    setModel(readAppSettings().assistantModel);
    const bridge = window.desktop?.assistant;
    if (settingsOpen || !bridge) return;
    // Drops an answer that arrives after the settings opened or the panel closed. A failed request
    // counts as no key.
    let asked = true;
    bridge.keyStatus().then(
      ({ saved }) => asked && setHasKey(saved),
      () => asked && setHasKey(false),
    );
    return () => {
      asked = false;
    };
  }, [settingsOpen]);
  return { hasKey, setHasKey, model };
}
