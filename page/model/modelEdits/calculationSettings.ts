import type {
  Model,
  ModelSettings,
  NetworkSettings,
  ParticleSettings,
} from '../../../common/document/documentTypes';
import { particleOnlyReason } from '../../../common/document/engineChoice';
import type { ArcStrength } from '../../../common/document/resultTypes';
import { caseById, networkById, withNetwork } from '../document/modelLookUps';
import { withMembers } from '../networkEdits/editedNodes';
import type { StoreUpdate } from '../store/guardedUpdate';
import type { StoreTools } from '../store/storeActions';

export interface CalculationSettingsActions {
  /** A member given as undefined is removed. Results that depend on a changed setting go. */
  setModelSettings(patch: Partial<ModelSettings>, why?: string): void;
  /** As `setModelSettings` for one network, by default the active one. */
  setNetworkSettings(patch: Partial<NetworkSettings>, networkId?: string): void;
  /** For settings that last only until another model is opened: no undo step, and nothing new to save. */
  setSessionPrecision<Key extends keyof ParticleSettings>(key: Key, value?: ParticleSettings[Key]): void;
  setCaseArcStrengths(caseId: string, strengths: ArcStrength[]): void;
  /** Takes all results away for good, though nothing that they rest on has changed. */
  forgetResults(text: string): void;
}

export function calculationSettingsActions({
  get,
  guardedUpdate,
  mergingUpdate,
  textUpdate,
  silentUpdate,
  lastingUpdate,
}: StoreTools): CalculationSettingsActions {
  return {
    setModelSettings(patch, why = 'Model simulation settings changed') {
      const { model } = get();
      const changed = changedKeys(model.settings, patch);
      if (!changed.length) return;
      const edited = { ...model, settings: withMembers(model.settings ?? {}, patch) };
      if (changed.every((key) => key === 'notes')) textUpdate('model notes', { model: edited });
      else if (isBySlider(changed)) mergingUpdate('model convergence', { model: edited, why: [[null, why]] });
      else guardedUpdate({ model: edited, why: [[null, why]] });
    },
    setNetworkSettings(patch, networkId) {
      const { model, activeNetworkId } = get();
      const network = networkById(model, networkId ?? activeNetworkId);
      if (!network || (patch.engine === 'dd' && particleOnlyReason(model, network))) return;
      const changed = changedKeys(network.settings, patch);
      if (!changed.length) return;
      const settings = withMembers(network.settings ?? {}, patch);
      const edited = withNetwork(model, network.id, (each) =>
        withMembers(each, { settings: Object.keys(settings).length ? settings : undefined }),
      );
      const text = `Simulation settings changed for ${network.name || network.id}`;
      const update: StoreUpdate = { model: edited, why: [[network.id, text]] };
      if (isBySlider(changed)) mergingUpdate(`${network.id} convergence`, update);
      else guardedUpdate(update);
    },
    setSessionPrecision(key, value) {
      if (get().model.settings?.particle?.[key] === value) return;
      const chosen = (model: Model) => {
        const particle = withMembers(model.settings?.particle ?? {}, { [key]: value });
        const kept = Object.keys(particle).length ? particle : undefined;
        return { ...model, settings: withMembers(model.settings ?? {}, { particle: kept }) };
      };
      lastingUpdate(chosen, { dirty: 'asBefore' });
    },
    setCaseArcStrengths(caseId, strengths) {
      const { model } = get();
      const shown = caseById(model, caseId);
      if (!shown || (!strengths.length && !shown.arcStrengths)) return;
      const changed = withMembers(shown, { arcStrengths: strengths.length ? strengths : undefined });
      const dataSets = model.dataSets.map((each) => (each === shown ? changed : each));
      // As results: they come by themselves, and again when they were not saved.
      silentUpdate({ model: { ...model, dataSets } }, { dirty: 'asBefore' });
    },
    forgetResults: (text) =>
      void silentUpdate(({ model }) => ({ model, why: [[null, text]], forgets: true }), { dirty: true }),
  };
}

/** A slider goes through all values up to the one chosen. */
const isBySlider = (changed: readonly string[]) => changed.every((key) => key === 'convergence');

function changedKeys<Settings extends object>(settings: Settings | undefined, patch: Partial<Settings>) {
  return (Object.keys(patch) as (keyof Settings)[]).filter((key) => !Object.is(patch[key], settings?.[key]));
}
