/*
 * Draws an error banner from two fields of the store, and nothing for an engine status other than
 * `down`. A failure message replaces the general sentence about what is disabled; the advice to
 * restart follows either way.
 */
import { Banner } from '../../kit/blocks/Banner';
import { useModelStore } from '../../model/store/modelStore';

/** Says that nothing can be calculated, as long as the engine is down. */
export function EngineBanner() {
  const isDown = useModelStore((state) => state.engineStatus === 'down');
  const message = useModelStore((state) => state.engineFailureMessage);
  if (!isDown) return null;
  return (
    <div role="status" style={{ flexShrink: 0, padding: '6px 10px' }}>
      <Banner intent="error">
        <strong>Calculation engine unavailable.</strong>{' '}
        {message || 'Calculations and legacy-file conversion are disabled.'} Restart the application; if the
        problem persists, reinstall Zorvik modeller.
      </Banner>
    </div>
  );
}
