/*
 * Summarises how the model is calculated and leads to the windows with the details. The settings
 * part appears in build mode only, and its rows depend on the engine: particle count and run to
 * precision, or the convergence threshold. The diagnostics window is driven through the store's
 * diagnosticsDialogNetwork, which this card both reads and sets. The calculation plan comes last
 * and is shown in either mode.
 */
import { Button, makeStyles } from '@fluentui/react-components';
import { PulseRegular } from '@fluentui/react-icons';
import { DEFAULT_PARTICLE_COUNT } from '../../../common/document/particleSettings';
import { PropertyRow } from '../../kit/blocks/PropertyRow';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { PopOutHeader } from '../../widgets/PopOutHeader';
import { CalculationPlanCard } from '../architecture/CalculationPlanCard';
import { RunToPrecisionCard } from './RunToPrecisionCard';

const useStyles = makeStyles({
  card: { display: 'flex', flexDirection: 'column', gap: '10px' },
  part: {
    display: 'flex',
    flexDirection: 'column',
    gap: '4px',
    ':not(:first-child)': { paddingTop: '10px', borderTop: '1px solid var(--colorNeutralStroke2)' },
  },
  head: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', fontWeight: 600 },
});

/**
 * Handlers call this to read the state at the moment of the click, so the card need not subscribe
 * to what only they use.
 */
const store = useModelStore.getState;

/** How the whole model is calculated. Its window shows the same for one network at a time. */
export function CalculationSettingsCard() {
  const styles = useStyles();
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const particle = useModelStore((state) => state.particle);
  const settings = useModelStore(({ model }) => model.settings);
  // Just the comparison with null is selected, so moving the open window from one network to
  // another does not render this card again.
  const isOpen = useModelStore((state) => state.diagnosticsDialogNetwork !== null);
  // Shared by the header and the Open button. The header toggles, closing the window if it is
  // open; the button always asks for the first network, even when the window already shows
  // another.
  const openDiagnostics = () => {
    const { model, setDiagnosticsDialogNetwork } = store();
    // A model without networks gives null, which is the closed state, so the window does not open.
    setDiagnosticsDialogNetwork(model.networks[0]?.id ?? null);
  };
  // The default applies when no count is set at all; a stored 0 would be shown as 0. The count is
  // displayed with British grouping, so 10000 reads "10,000".
  const count = settings?.particle?.count ?? DEFAULT_PARTICLE_COUNT;
  // A convergence that is not set is shown as 0.01, which toExponential writes as "1e-2".
  return (
    <PopOutHeader
      title="Calculation"
      icon={<PulseRegular />}
      onPopOut={() => (isOpen ? store().setDiagnosticsDialogNetwork(null) : openDiagnostics())}
    >
      <div className={styles.card}>
        {isBuilding && (
          <section className={styles.part} aria-label="Settings">
            <div className={styles.head}>
              Settings
              <AppTooltip relationship="description" content="Open the full model & per-network settings">
                <Button size="small" onClick={() => store().setSettingsOpen('model')}>
                  Advanced
                </Button>
              </AppTooltip>
            </div>
            <PropertyRow label="Engine" value={particle ? 'TRAVEX' : 'Dynamic discretisation'} />
            {particle ? (
              <>
                <PropertyRow label="Particles" value={count.toLocaleString('en-GB')} />
                <RunToPrecisionCard />
              </>
            ) : (
              <PropertyRow label="Convergence" value={(settings?.convergence ?? 0.01).toExponential()} />
            )}
          </section>
        )}
        <section className={styles.part} aria-label="Diagnostics">
          <div className={styles.head}>
            Diagnostics
            <AppTooltip relationship="description" content="Open the model-wide calculation diagnostics">
              <Button size="small" onClick={openDiagnostics}>
                Open
              </Button>
            </AppTooltip>
          </div>
          <MutedText>Per-network convergence and sampling accuracy across the whole model.</MutedText>
        </section>
        <CalculationPlanCard />
      </div>
    </PopOutHeader>
  );
}
