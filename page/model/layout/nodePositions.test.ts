/*
 * Checks which nodes ensureNodePositions moves: those without a place, or the whole network when
 * all its cards lie on one spot. chainAt builds the models and placesOf reads the places back.
 */
import { expect, test } from 'vitest';
import type { Model, Position } from '../../../common/document/documentTypes';
import { ensureNodePositions } from './nodePositions';

/**
 * Links each node to the next, n0 to n1 to n2; an undefined position leaves its node without a
 * place.
 */
function chainAt(...positions: (Position | undefined)[]): Model {
  const nodes = positions.map((position, i) => ({
    id: `n${i}`,
    name: `N${i}`,
    configuration: { type: 'Boolean' as const },
    graphics: { visible: true, graph: { position } },
  }));
  const links = nodes.slice(1).map(({ id }, i) => ({ parent: `n${i}`, child: id }));
  return { networks: [{ id: 'net', name: 'Net', nodes, links }], dataSets: [] };
}

const placesOf = (model: Model) => model.networks[0].nodes.map(({ graphics }) => graphics!.graph!.position!);

test('only nodes without a place are placed', () => {
  const model = chainAt({ x: 900, y: 5 }, undefined, { x: 7, y: 0 });
  const [first, second, third] = placesOf(ensureNodePositions(model, 'net'));
  expect([first, third]).toEqual([
    { x: 900, y: 5 },
    { x: 7, y: 0 },
  ]);
  expect(second.x).toBeGreaterThan(184);
  const placed = chainAt({ x: 1, y: 1 }, { x: 2, y: 2 });
  // The very same object comes back when nothing needs a place, not an equal copy.
  expect(ensureNodePositions(placed, 'net')).toBe(placed);
});

test('nodes that all lie on one spot are laid out from parents to children', () => {
  const spot = { x: 0, y: 0 };
  // No network is named here, so the first one is laid out.
  const [first, second, third] = placesOf(ensureNodePositions(chainAt(spot, spot, spot), undefined));
  expect(second.x - first.x).toBe(184 + 90);
  expect(third.x - second.x).toBe(184 + 90);
});
