/*
 * Lets one network override the DD simulation settings of its model or, if it runs on the particle
 * engine, only states which model settings apply. The network is looked up in the store by id, and
 * its effective engine picks one of the two views. In the DD view an override exists exactly when
 * the network's own settings hold a defined value for that key; there is no separate flag to keep
 * in step. Switches, editors and the reset button all send patches through the same store action.
 */
import { Button, Field, makeStyles, Switch } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import type { DdSettings, Network } from '../../../common/document/documentTypes';
import { effectiveEngine } from '../../../common/document/engineChoice';
import { NETWORK_DD_SETTING_KEYS } from '../../../common/document/nodePredicates';
import { particleRunMode, particleSettingsDescription } from '../../engine/figures/precisionLadder';
import { ConvergenceInput } from '../../kit/controls/ConvergenceInput';
import { NumberSettingField } from '../../kit/controls/NumberSettingField';
import { MutedText } from '../../kit/text/MutedText';
import { typedPercent } from '../../kit/text/typedNumber';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { SPLIT_METRICS } from './ModelSettingsPanel';
import { SettingsChoice, SettingsNote, SettingsSection } from './SettingsParts';
import { EngineSettingsNote } from './settingsTexts';

const useStyles = makeStyles({
  editor: { paddingLeft: '46px' },
  foot: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '8px' },
});

/** Settings of one network; where it has none of its own, those of the model hold. */
export function NetworkSettingsPanel({ networkId }: { networkId: string }) {
  const network = useModelStore(({ model }) => networkById(model, networkId));
  // Both hooks run before the early return because React needs the same hooks in the same order on
  // each render. effectiveEngine is therefore also called when the id matches no network, and has
  // to accept undefined.
  const engine = useModelStore(({ model, particle }) => effectiveEngine(network, particle, model));
  if (!network) return <MutedText>No network selected.</MutedText>;
  return engine === 'particle' ? <ParticleNetwork network={network} /> : <DdNetwork network={network} />;
}

function ParticleNetwork({ network: { name } }: { network: Network }) {
  // May be undefined when the model holds no particle settings; the helpers below receive it as it
  // is.
  const settings = useModelStore(({ model }) => model.settings?.particle);
  return (
    <SettingsSection title="TRAVEX engine">
      <EngineSettingsNote engine="particle" scope="network" networkName={name} />
      <div>
        <b>{name}</b> runs with the model's particle settings —{' '}
        {particleRunMode(settings) === 'adaptive' ? 'adaptive' : 'single shot'}:{' '}
        {particleSettingsDescription(settings)}
      </div>
      <SettingsNote>
        Run mode, particle count and seed are set once for the whole model (Model settings). Networks joined
        by one-way links share a particle count and combined networks share one budget, so a per-network value
        could never hold — only the engine choice is per network.
      </SettingsNote>
    </SettingsSection>
  );
}

/**
 * Used where neither the network nor the model has a value. Tolerance is in percent, so 1 means
 * 1%. Required makes a new member of DdSettings fail the type check until it has a default here.
 */
const DD_SETTING_DEFAULTS: Required<DdSettings> = {
  iterations: 50,
  convergence: 0.01,
  tolerance: 1,
  splitMetric: 'entropy',
};

function DdNetwork({ network }: { network: Network }) {
  const styles = useStyles();
  const { id, name, settings = {} } = network;
  const modelSettings = useModelStore(({ model }) => model.settings);
  // True when a link leads from this network to a different one; a link back to itself does not
  // count. It decides whether the warning about affecting other networks appears above the reset
  // button.
  const isRead = useModelStore(({ model }) =>
    model.links?.some(({ sourceNetwork, targetNetwork }) => sourceNetwork === id && targetNetwork !== id),
  );
  const { setNetworkSettings } = useModelStore.getState();
  // Copied because the loop below writes into it. Filling the shared constant instead would carry
  // one model's values over into the defaults of other networks.
  const inherited: Required<DdSettings> = { ...DD_SETTING_DEFAULTS };
  // Lays the model's values over the defaults key by key and skips undefined ones, which a plain
  // spread would copy over the default. A model with 80 iterations and no convergence yields 80
  // and 0.01.
  for (const key of NETWORK_DD_SETTING_KEYS)
    if (modelSettings?.[key] !== undefined) Object.assign(inherited, { [key]: modelSettings[key] });
  // A member patched to undefined means that the network has no value of its own, so the model's
  // value holds again.
  const change = (patch: DdSettings) => setNetworkSettings(patch, id);
  // Compares with undefined instead of testing for truth, so an own tolerance of 0 still counts as
  // an override.
  const own = NETWORK_DD_SETTING_KEYS.filter((key) => settings[key] !== undefined);
  // Switching on copies the inherited value into the network, so the figure in force stays the
  // same until it is edited, but it stops following the model. With the model at 80 iterations the
  // network stores 80 and keeps it if the model later goes to 100. Switching off stores undefined,
  // as does an editor that commits undefined, and the network then follows the model again.
  const override = (key: keyof DdSettings, label: string, inheritedText: string, editor: ReactNode) => {
    const isOwn = own.includes(key);
    return (
      <div>
        <Switch
          size="small"
          label={label}
          checked={isOwn}
          onChange={(_, { checked }) => change({ [key]: checked ? inherited[key] : undefined })}
        />
        <div className={styles.editor}>
          {isOwn ? editor : <MutedText>Inherits {inheritedText} from the model.</MutedText>}
        </div>
      </div>
    );
  };
  // The reset button clears the overrides in a single patch: own keys iterations and tolerance
  // give { iterations: undefined, tolerance: undefined }. With no own keys it is disabled.
  return (
    <>
      <SettingsSection title="Simulation overrides">
        <EngineSettingsNote engine="dd" scope="network" networkName={name} />
        <SettingsNote>
          Switch a setting on to give <b>{name}</b> its own value; leave it off and the network uses the model
          setting. Node-level settings still win over both.
        </SettingsNote>
        {override(
          'iterations',
          'Maximum iterations',
          `${inherited.iterations} iterations`,
          <NumberSettingField
            unlabelled
            label="Maximum iterations"
            hint="Cap on dynamic-discretisation iterations for simulation nodes in this network."
            placeholder={String(inherited.iterations)}
            least={1}
            value={settings.iterations}
            onCommit={(iterations) => change({ iterations })}
          />,
        )}
        {override(
          'convergence',
          'Simulation convergence',
          String(inherited.convergence),
          <Field hint="Relative-entropy tolerance for stopping, in this network.">
            <ConvergenceInput
              value={settings.convergence ?? inherited.convergence}
              onChange={(convergence) => change({ convergence })}
            />
          </Field>,
        )}
        {override(
          'tolerance',
          'Evidence tolerance (%)',
          `${inherited.tolerance}%`,
          <NumberSettingField
            unlabelled
            label="Evidence tolerance (%)"
            read={typedPercent}
            hint="Percent; values below 1% are allowed."
            placeholder={String(inherited.tolerance)}
            least={0}
            value={settings.tolerance}
            onCommit={(tolerance) => change({ tolerance })}
          />,
        )}
        {override(
          'splitMetric',
          'Split metric',
          inherited.splitMetric === 'entropy' ? 'the classic metric' : 'the variance-weighted metric',
          <SettingsChoice
            unlabelled
            label="Split metric"
            value={settings.splitMetric ?? inherited.splitMetric}
            options={SPLIT_METRICS}
            onChange={(splitMetric) => change({ splitMetric })}
          />,
        )}
      </SettingsSection>
      <SettingsSection>
        <div className={styles.foot}>
          {isRead && (
            <span>Other networks read this one's results, so a coarser setting here also affects them.</span>
          )}
          <Button
            size="small"
            disabled={!own.length}
            onClick={() => change(Object.fromEntries(own.map((key) => [key, undefined])))}
          >
            Use model settings for everything
          </Button>
          <SettingsNote>
            {own.length
              ? `${own.length} of 4 settings overridden. Saved in the model file; older Vedodive versions ignore them and calculate with the model settings.`
              : 'This network inherits every simulation setting from the model.'}
          </SettingsNote>
        </div>
      </SettingsSection>
    </>
  );
}
