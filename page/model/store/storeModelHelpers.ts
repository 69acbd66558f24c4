import type { Model, NetworkLink, ParticleSettings } from '../../../common/document/documentTypes';
import { caseById, networkById } from '../document/modelLookUps';
import { assignCaseUids, newModelTemplate } from '../document/modelTemplate';
import { ensureNodePositions } from '../layout/nodePositions';
import type { UsageMode } from '../storage/appSettings';
import type { StoreState } from './storeState';

/** The most steps that can be undone, and the most that can be redone. */
export const UNDO_LIMIT = 50;

/** What a new simulation node is calculated from. */
export const SIMULATION_NODE_EXPRESSION = 'Normal(0, 1000000)';

/** The kinds of node sections that float as windows, with the store flag of each. */
export const FLOATING_SECTION_FLAGS = {
  node: 'nodeFloating',
  io: 'ioFloating',
  evidence: 'evidenceFloating',
  states: 'statesFloating',
  npt: 'nptFloating',
  constants: 'constantsFloating',
  chart: 'chartFloating',
  statistics: 'statisticsFloating',
  marginals: 'marginalsFloating',
  appearance: 'appearanceFloating',
} as const;

export type FloatingSectionKind = keyof typeof FLOATING_SECTION_FLAGS;
export type FloatingFlag = (typeof FLOATING_SECTION_FLAGS)[FloatingSectionKind];

/** A new model as the store shows it. */
export function startingModel(): Model {
  return assignCaseUids(ensureNodePositions(newModelTemplate(), 'net'));
}

/** The model before any other is opened. */
export const EMPTY_MODEL: Model = startingModel();

type Selection = Pick<StoreState, 'activeNetworkId' | 'activeCaseId' | 'selectedNodeId' | 'selectedNodeIds'>;

/** The fields for a changed model put in place at once, keeping what is selected and still there. */
export function keepSelectionOnNewModel(
  state: Selection & Pick<StoreState, 'model'>,
  model: Model,
): Selection & Pick<StoreState, 'model'> {
  const { activeNetworkId } = state;
  const series = networkById(state.model, activeNetworkId)?.seriesViewOf?.network;
  const network = networkById(model, activeNetworkId) ?? networkById(model, series) ?? model.networks[0];
  const shown = caseById(model, state.activeCaseId) ?? model.dataSets[0];
  const selected = network?.nodes.some(({ id }) => id === state.selectedNodeId);
  return {
    model,
    activeNetworkId: network?.id ?? '',
    activeCaseId: shown?.id ?? '',
    selectedNodeId: selected ? state.selectedNodeId : null,
    selectedNodeIds: selected ? state.selectedNodeIds : [],
  };
}

/** Particle seeds are set for the whole model; the same model when no network has one. */
export function withoutNetworkSeeds(model: Model): Model {
  const networks = model.networks.map((network) => {
    const { particle, ...settings } = network.settings ?? {};
    if (particle?.seed === undefined) return network;
    const { seed, ...others } = particle satisfies ParticleSettings;
    return {
      ...network,
      settings: Object.keys(others).length ? { ...settings, particle: others } : settings,
    };
  });
  return networks.every((each, i) => each === model.networks[i]) ? model : { ...model, networks };
}

/** The active case's id, else the first case's. */
export function activeOrFirstCaseId(model: Model, activeCaseId: string | null | undefined): string {
  return (caseById(model, activeCaseId) ?? model.dataSets[0])?.id ?? '';
}

/** The working mode shown to the user. */
export function usageModeOf(usageMode: UsageMode, model: Model): 'use' | 'build' | 'analyse' {
  if (usageMode !== 'build') return 'use';
  return model.view?.home === 'analyse' ? 'analyse' : 'build';
}

/** The same link between networks; the step counts only when the second names one. */
export function sameNetworkLink(link: NetworkLink, sought: NetworkLink): boolean {
  return (
    link.sourceNetwork === sought.sourceNetwork &&
    link.sourceNode === sought.sourceNode &&
    link.targetNetwork === sought.targetNetwork &&
    link.targetNode === sought.targetNode &&
    (sought.step === undefined || link.step === sought.step)
  );
}
