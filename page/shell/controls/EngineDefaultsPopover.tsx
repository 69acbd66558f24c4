/*
 * Shows a small popover with the few engine settings that are changed most, and a button that
 * leads to the full settings. The engine mode picks one of two bodies, and each reads its values
 * straight from the model in the store. Edits are written back on commit, with no draft held here,
 * so the fields show what the model holds. A missing setting means that the model has no value of
 * its own, and clearing most of these fields returns to that state.
 */
import {
  Button,
  makeStyles,
  Popover,
  PopoverSurface,
  PopoverTrigger,
  Switch,
} from '@fluentui/react-components';
import { SettingsRegular } from '@fluentui/react-icons';
import type { ParticleSettings } from '../../../common/document/documentTypes';
import { fadeMotion } from '../../kit/blocks/fadeMotion';
import { NumberSettingField } from '../../kit/controls/NumberSettingField';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { typedPercent } from '../../kit/text/typedNumber';
import type { EngineMode } from '../../model/store/engineModes';
import { useModelStore } from '../../model/store/modelStore';

const useStyles = makeStyles({
  surface: { display: 'flex', flexDirection: 'column', gap: '10px', width: '264px', padding: '12px' },
  title: { fontWeight: 600 },
  more: { alignSelf: 'flex-start' },
  keep: { marginLeft: '-8px' },
  note: { color: 'var(--colorNeutralForeground3)', fontSize: '11px', lineHeight: '15px' },
});

interface EngineDefaultsPopoverProps {
  /** The engine mode of the model. */
  mode: EngineMode;
  /**
   * Lets the caller fit the gear button into its own row; the engine selector passes the style of
   * its segments.
   */
  className?: string;
}

/** The settings of the model's engine that are changed most. */
export function EngineDefaultsPopover({ mode, className }: EngineDefaultsPopoverProps) {
  const styles = useStyles();
  // Only 'dd' is told apart. Both 'tpx' and 'tpx+' get the same name and the same fields.
  const name = mode === 'dd' ? 'Dynamic Discretisation' : 'TRAVEX';
  return (
    <Popover positioning="below" trapFocus surfaceMotion={fadeMotion}>
      <PopoverTrigger disableButtonEnhancement>
        <AppTooltip content={`${name} settings — tune the model defaults`} relationship="description">
          <Button
            appearance="subtle"
            size="small"
            className={className}
            icon={<SettingsRegular fontSize={16} />}
            aria-label={mode === 'dd' ? 'DD settings' : 'TRAVEX settings'}
          />
        </AppTooltip>
      </PopoverTrigger>
      <PopoverSurface className={styles.surface}>
        <span className={styles.title}>{name} — model defaults</span>
        {mode === 'dd' ? <DdDefaults /> : <ParticleDefaults />}
        <Button
          size="small"
          className={styles.more}
          onClick={() => useModelStore.getState().setSettingsOpen('model')}
        >
          More settings…
        </Button>
      </PopoverSurface>
    </Popover>
  );
}

function DdDefaults() {
  const convergence = useModelStore(({ model }) => model.settings?.convergence);
  return (
    <NumberSettingField
      label="Simulation convergence"
      placeholder="0.01"
      value={convergence}
      onCommit={(value) => useModelStore.getState().setModelSettings({ convergence: value })}
    />
  );
}

/**
 * Percent and fraction meet here: the model stores 0.025 and the field shows round(10000 × 0.025)
 * / 100 = 2.5. Rounding to two decimals also hides long fractions, so a third shows as 33.33.
 */
function ParticleDefaults() {
  const styles = useStyles();
  // The fallback lets the destructuring work for a model without particle settings; both values
  // are then undefined.
  const { count, refineTarget } = useModelStore(({ model }) => model.settings?.particle) ?? {};
  // Absent and false both read as off. The switch writes undefined when turned off, so the model
  // keeps the flag only while it is on.
  const keeps = useModelStore(({ model }) => !!model.settings?.keepParticleSets);
  const { setSessionPrecision, setModelSettings } = useModelStore.getState();
  return (
    <>
      <NumberSettingField
        label="Particle count"
        placeholder="1000"
        least={1}
        value={count}
        onCommit={setParticleCount}
      />
      <NumberSettingField
        label="Sign-off precision (%)"
        read={typedPercent}
        placeholder="10"
        least={0}
        value={refineTarget === undefined ? undefined : Math.round(10_000 * refineTarget) / 100}
        onCommit={(value) => {
          // A committed 5 is stored as 0.05. An emptied field changes nothing here, whereas
          // emptying the particle count removes that setting.
          if (value !== undefined) setSessionPrecision('refineTarget', value / 100);
        }}
      />
      <div>
        <Switch
          className={styles.keep}
          label="Keep particle sets (save every run)"
          checked={keeps}
          onChange={(_, { checked }) => setModelSettings({ keepParticleSets: checked || undefined })}
        />
        <div className={styles.note}>
          Saves the particles for every case of each full TRAVEX calculation to the library, so you can reload
          results without recomputing. Swarms can be large — manage them from Data ▸ Load particles.
        </div>
      </div>
    </>
  );
}

/**
 * Replaces the count and keeps the other particle settings. It reads the model at the moment of
 * the commit, so settings changed since the last render aren't overwritten with older values.
 */
function setParticleCount(count: number | undefined) {
  const { model, setModelSettings } = useModelStore.getState();
  // Taking the count out first means that clearing it removes the key instead of leaving one that
  // holds undefined, which the key count below would still include.
  const { count: _replaced, ...others } = model.settings?.particle ?? {};
  const settings: ParticleSettings = count === undefined ? others : { ...others, count };
  // An object without keys becomes undefined. Clearing the count of { count: 5000 } thus removes
  // the particle settings as a whole, while { count: 5000, refineTarget: 0.05 } keeps {
  // refineTarget: 0.05 }.
  const particle = Object.keys(settings).length ? settings : undefined;
  setModelSettings({ particle }, 'Particle engine settings changed');
}
