import type { Case, Model, Node, Observation } from '../../../../common/document/documentTypes';
import type { NodeResult } from '../../../../common/document/resultTypes';
import { NOTHING_REMEMBERED, withOwnFigures } from '../../basis/ownFigures';
import { createModelStore } from '../modelStore';

export type TestStore = ReturnType<typeof createModelStore>;

/** A store that holds the linked model, with nothing to undo. */
export function linkedStore(changes: Partial<Model> = {}): TestStore {
  return storeWith(linkedModel(changes));
}

/** What the model holds was calculated from it. */
export function storeWith(given: Model): TestStore {
  const store = createModelStore();
  const { model } = withOwnFigures(given, { remembered: NOTHING_REMEMBERED });
  store.setState({
    model,
    particle: model.settings?.engine === 'particle',
    activeNetworkId: model.networks[0]?.id ?? '',
    activeCaseId: model.dataSets[0]?.id ?? '',
  });
  return store;
}

/**
 * "weather" (rain → wet) feeds "road" (wet → slip). Both are calculated in both cases, and
 * "Case 1" holds the finding that it rains.
 */
export function linkedModel(changes: Partial<Model> = {}): Model {
  return {
    id: 'model-1',
    networks: [
      {
        id: 'weather',
        name: 'Weather',
        nodes: [yesNoNode('rain', 'Rain'), yesNoNode('wet', 'Wet', 1)],
        links: [{ parent: 'rain', child: 'wet' }],
      },
      {
        id: 'road',
        name: 'Road',
        nodes: [yesNoNode('wet', 'Wet road'), yesNoNode('slip', 'Slip', 1)],
        links: [{ parent: 'wet', child: 'slip' }],
      },
    ],
    links: [{ sourceNetwork: 'weather', sourceNode: 'wet', targetNetwork: 'road', targetNode: 'wet' }],
    dataSets: [
      calculatedCase('Case 1', [{ network: 'weather', node: 'rain', entries: [{ value: 'Yes' }] }]),
      calculatedCase('Case 2'),
    ],
    settings: { engine: 'dd' },
    ...changes,
  };
}

/** A Boolean node with a table that fits its parents, each of them a Boolean node too. */
export function yesNoNode(id: string, name: string, parents = 0): Node {
  const columns = 2 ** parents;
  return {
    id,
    name,
    configuration: {
      type: 'Boolean',
      states: ['No', 'Yes'],
      table: {
        type: 'Manual',
        probabilities: [Array(columns).fill(0.75), Array(columns).fill(0.25)],
      },
    },
    graphics: { graph: { position: { x: 250 * parents, y: 0 } } },
  };
}

function calculatedCase(id: string, observations: Observation[] = []): Case {
  const results = [
    result('weather', 'rain'),
    result('weather', 'wet'),
    result('road', 'wet'),
    result('road', 'slip'),
  ];
  return { id, uid: `uid of ${id}`, observations, results, engine: 'dd' };
}

export function result(network: string, node: string): NodeResult {
  return {
    network,
    node,
    resultValues: [
      { label: 'No', value: 0.75 },
      { label: 'Yes', value: 0.25 },
    ],
  };
}
