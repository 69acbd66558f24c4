/*
 * Checks the sentences built from routing records: alerts and their order, verdicts on routes,
 * headline and decision lines, and fitted nodes. The headline test runs the real layout first, so
 * it also covers how nodes are divided into boxes.
 */
import { expect, test } from 'vitest';
import type { Case } from '../../../common/document/documentTypes';
import type { RoutingDeviation } from '../../../common/document/resultTypes';
import { routingMapLayout } from './routingMapLayout';
import {
  learnedNodeText,
  learnedParametersText,
  routeVerdictText,
  routingDecisionLines,
  routingHeadline,
  verifierAlert,
  verifierText,
} from './routingTexts';

/**
 * The smallest case with deviations of the given kinds, filed under network "n", which the lookups
 * must name.
 */
const withDeviations = (...kinds: string[]): Case => ({
  id: 'Base',
  observations: [],
  results: [],
  diagnostics: { n: { routing: { verifier: { deviations: kinds.map((kind) => ({ kind })) } } } },
});

test('what went otherwise than expected is told, the worst first', () => {
  // Flattens an alert to its level followed by the kinds of its details.
  const alertOf = (...kinds: string[]) => {
    const alert = verifierAlert(withDeviations(...kinds), 'n');
    return alert && [alert.level, ...alert.details.map(({ kind }) => kind)];
  };
  expect(alertOf('unlawed')).toBeNull();
  // A cost alert leaves out the "unlawed" deviation, which raises no alert alone either.
  expect(alertOf('cost', 'unlawed')).toEqual(['cost', 'cost']);
  // Once there is a failure, the cost deviation disappears from the details.
  expect(alertOf('cost', 'failure', 'silent')).toEqual(['failure', 'failure', 'silent']);
  expect(verifierText({ expected: 'sampled: no law claims 1 node' })).toBe(
    'Verifier: expected sampled by design: 1 node no law calls exact; actual —',
  );
  expect(verifierText({ deviations: [{ kind: 'failure' }] })).toBeNull();
});

// Seven nodes are one more than a verdict names, which brings out the "and 1 more" ending.
test.each<[RoutingDeviation, string]>([
  [
    { kind: 'refused', lawId: 'L7', why: 'no memory', nodes: ['a', 'b', 'c', 'd', 'e', 'f', 'g'] },
    'Law L7 says exact; every route refused: no memory. Nodes: a, b, c, d, e, f and 1 more.',
  ],
  [
    { kind: 'cost', route: 'function axes', law: 'sum', why: 'too slow' },
    'function axes declined on cost (law sum): too slow',
  ],
])('%j in words', (deviation, text) => {
  expect(routeVerdictText(deviation)).toBe(text);
});

test('a network solved in parts is told by its parts, then by the decisions, each once', () => {
  const ids = ['a', 'b', 'c', 'd', 'e'];
  const nodes = ids.map((id) => ({ id, name: id, configuration: { type: 'Boolean' as const } }));
  // Only a and b belong to components, so c, d and e become the three readers. The repeated
  // decision must show up once.
  const record = {
    mode: 'islands',
    components: [
      { kind: 'island', route: 'junction tree', nodes: ['a'] },
      { kind: 'sampled', nodes: ['b'] },
    ],
    decisions: ['tree taken', 'tree taken', 'rest sampled'],
  };
  const layout = routingMapLayout({ id: 'n', nodes, links: [] }, record);
  expect(routingHeadline(record, layout)).toBe('1 exact island, 1 sampled component, 3 readers given them.');
  expect(routingDecisionLines(layout, record)).toEqual([
    'Island, exact by junction tree — 1 node',
    'Sampled — 1 node',
    'Readers: no observation informs them (prediction only) — 3 nodes',
    'tree taken',
    'rest sampled',
  ]);
});

test('learned nodes are described without the names that the engine uses itself', () => {
  const nameOf = (id: string) => id.toUpperCase();
  // The model is written as a call with a quoted argument, so the text must omit it.
  const learned = {
    node: 'y',
    model: 'fit("lm")',
    rows: 1200,
    method: 'conjugate update',
    exact: 'closed form',
  };
  expect(learnedNodeText(learned, nameOf)).toBe(', 1,200 rows. Conjugate update (closed form).');
  // Nine parameters exceed the full listing and are grouped. Only the first has no method and is
  // counted as "learned".
  const parameters = Array.from({ length: 9 }, (_, i) => ({ node: `b${i}`, how: i ? 'grid' : undefined }));
  expect(learnedParametersText(parameters, nameOf)).toBe(
    '9 parameters (1 by learned, 8 by grid), among them B0, B1, B2, B3',
  );
});
