import type {
  Case,
  DdSettings,
  ModelSettings,
  Network,
  NetworkSettings,
  ParticleSettings,
} from '../../../common/document/documentTypes';
import { particleOnlyReason } from '../../../common/document/engineChoice';
import { isSimulationNode, NETWORK_DD_SETTING_KEYS } from '../../../common/document/nodePredicates';
import type { ArcStrength } from '../../../common/document/resultTypes';
import { networkExactness } from '../cases/figureExactness';
import { withMembers } from '../networkEdits/editedNodes';
import { invalidateAllNetworks, invalidateNetwork, invalidateNetworks } from '../store/invalidation';
import { appendModLog } from '../store/modificationLog';
import type { StoreTools } from '../store/storeActions';
import { caseById, networkById, withNetwork } from '../store/storeModelHelpers';

export interface CalculationSettingsActions {
  /** A member given as undefined is removed. Results that depend on a changed setting go. */
  setModelSettings(patch: Partial<ModelSettings>): void;
  /** As `setModelSettings` for one network, by default the active one. */
  setNetworkSettings(patch: Partial<NetworkSettings>, networkId?: string): void;
  /** For settings that last only until another model is opened: no undo step, and nothing new to save. */
  setSessionPrecision<Key extends keyof ParticleSettings>(key: Key, value?: ParticleSettings[Key]): void;
  setCaseArcStrengths(caseId: string, strengths: ArcStrength[]): void;
  invalidateAllResults(text: string): void;
  /** Clears the results of networks that are not exact throughout. */
  invalidateSampledResults(text: string): void;
}

export function calculationSettingsActions({
  get,
  guardedUpdate,
  mergingUpdate,
}: StoreTools): CalculationSettingsActions {
  return {
    setModelSettings(patch) {
      const { model, modLog } = get();
      const changed = changedKeys(model.settings, patch);
      if (!changed.length) return;
      const edited = { ...model, settings: withMembers(model.settings ?? {}, patch) };
      // Notes are written letter by letter.
      if (changed.every((key) => key === 'notes')) {
        mergingUpdate('model notes', { model: edited });
        return;
      }
      const reached = model.networks.filter((network) => changed.some((key) => reachesNetwork(key, network)));
      guardedUpdate(
        reached.length
          ? invalidateNetworks(
              modLog,
              edited,
              reached.map(({ id }) => id),
              'Model simulation settings changed',
            )
          : { model: edited },
      );
    },
    setNetworkSettings(patch, networkId) {
      const { model, modLog, activeNetworkId } = get();
      const network = networkById(model, networkId ?? activeNetworkId);
      if (!network || (patch.engine === 'dd' && particleOnlyReason(model, network))) return;
      if (!changedKeys(network.settings, patch).length) return;
      const settings = withMembers(network.settings ?? {}, patch);
      const edited = withNetwork(model, network.id, (each) =>
        withMembers(each, { settings: Object.keys(settings).length ? settings : undefined }),
      );
      const text = `Simulation settings changed for ${network.name || network.id}`;
      guardedUpdate(invalidateNetwork(modLog, edited, network.id, text));
    },
    setSessionPrecision(key, value) {
      const { model, dirty } = get();
      const { particle = {}, ...settings } = model.settings ?? {};
      if (particle[key] === value) return;
      const changed = withMembers(particle, { [key]: value });
      guardedUpdate({
        model: {
          ...model,
          settings: Object.keys(changed).length ? { ...settings, particle: changed } : settings,
        },
        dirty,
      });
    },
    setCaseArcStrengths(caseId, strengths) {
      const { model } = get();
      const shown = caseById(model, caseId);
      if (!shown || (!strengths.length && !shown.arcStrengths)) return;
      const changed = withMembers(shown, { arcStrengths: strengths.length ? strengths : undefined });
      const dataSets = model.dataSets.map((each) => (each === shown ? changed : each));
      guardedUpdate({ model: { ...model, dataSets }, dirty: true });
    },
    // Both follow a change of settings and make no undo step of their own: undoing it alone would show the old
    // results under the new settings.
    invalidateAllResults(text) {
      const { caseCalcErrors, ...cleared } = invalidateAllNetworks(get().modLog, get().model, text);
      guardedUpdate({ ...cleared, dirty: true });
    },
    invalidateSampledResults(text) {
      const { model, modLog } = get();
      const sampled = new Set<string>();
      const dataSets = model.dataSets.map((each) => {
        const networks = model.networks.filter(({ id }) => networkExactness(model, each, id) === 'sampled');
        for (const { id } of networks) sampled.add(id);
        return withoutSampledResults(each, new Set(networks.map(({ id }) => id)));
      });
      if (dataSets.every((each, i) => each === model.dataSets[i])) return;
      const lines = [...sampled].map((id): [string, string] => [id, text]);
      guardedUpdate({ model: { ...model, dataSets }, modLog: appendModLog(modLog, lines), dirty: true });
    },
  };
}

function changedKeys<Settings extends object>(settings: Settings | undefined, patch: Partial<Settings>) {
  return (Object.keys(patch) as (keyof Settings)[]).filter((key) => !Object.is(patch[key], settings?.[key]));
}

/** Whether the network is calculated with this setting of the model. */
function reachesNetwork(key: keyof ModelSettings, { nodes, settings }: Network): boolean {
  if (key === 'sampleSizeRanked') return true;
  if (!isNetworkSetting(key) || settings?.[key] !== undefined) return false;
  const simulated = nodes.filter(isSimulationNode);
  return key === 'convergence'
    ? simulated.some(({ configuration }) => configuration.simulationConvergence === undefined)
    : simulated.length > 0;
}

function isNetworkSetting(key: keyof ModelSettings): key is keyof DdSettings {
  return NETWORK_DD_SETTING_KEYS.includes(key as keyof DdSettings);
}

/** Results without a network, from older files, go too: nobody knows how they came about. */
function withoutSampledResults(each: Case, networks: ReadonlySet<string>): Case {
  const results = each.results.filter(({ network }) => network && !networks.has(network));
  if (results.length === each.results.length) return each;
  const { arcStrengths, diagnostics, ...rest } = each;
  const kept = Object.entries(diagnostics ?? {}).filter(([network]) => !networks.has(network));
  return { ...rest, results, ...(diagnostics && { diagnostics: Object.fromEntries(kept) }) };
}
