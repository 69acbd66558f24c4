/*
 * Tests the checks of blocked findings and of engines on small chains of networks that rowOf
 * builds from a string, one letter for each network. A test picks the letters, the place of the
 * observation and the link type, then compares the problems returned. The second argument of both
 * checks is the particle flag, which some tests switch to show that it changes the outcome for the
 * same chain.
 */
import { expect, test } from 'vitest';
import type { EngineName, Model, NetworkLinkType } from '../../../common/document/documentTypes';
import { checkBlockedFindings } from './blockedFindings';
import { checkEngines } from './engineProblems';

/**
 * A row of networks, each linked to the next: "T" on particles, "d" on dynamic discretisation, "R" one over time. In
 * each a node "in" leads to a node "out"; `observed` is the place of the network whose "out" is observed.
 */
function rowOf(engines: string, observed = -1, type: NetworkLinkType = 'Marginals'): Model {
  const node = (id: string) => ({ id, name: id, configuration: { type: 'Boolean' as const } });
  const ids = [...engines].map((_, i) => `N${i + 1}`);
  // Without an observed place the index is -1 and the network undefined, but then the case below
  // leaves this entry out.
  const found = { network: ids[observed], node: 'out', entries: [{ weight: 1, value: 'True' }] };
  // For "dT" this gives N1 on dd, N2 on particles and one link from "out" of N1 to "in" of N2. An
  // "R" network is dynamic and has the particle engine set too.
  return {
    id: 'M',
    networks: ids.map((id, i) => ({
      ...{ id, name: id, nodes: [node('in'), node('out')], links: [{ parent: 'in', child: 'out' }] },
      ...(engines[i] === 'R' && { kind: 'dynamic' as const }),
      settings: { engine: (engines[i] === 'd' ? 'dd' : 'particle') as EngineName },
    })),
    links: ids.slice(1).map((id, i) => ({
      ...{ sourceNetwork: ids[i], sourceNode: 'out', targetNetwork: id, targetNode: 'in' },
      type,
    })),
    dataSets: [{ id: 'Storm', observations: observed < 0 ? [] : [found], results: [] }],
  };
}

// An undefined type falls back to the default of rowOf, Marginals, and an undefined message means
// that no problem is expected. In "TdT" the finding sits in the first network, which has none
// before it to reach.
test.each<
  [engines: string, observed: number, type: NetworkLinkType | undefined, message: RegExp | undefined]
>([
  ['TTT', 2, undefined, undefined],
  [
    'dTT',
    2,
    undefined,
    /^The observation of “out” \(Storm\) does not reach “N1”: .* to “N2” .*, as “N1” runs on/,
  ],
  [
    'TTd',
    2,
    undefined,
    /does not reach “N2”.*“N3” runs on dynamic discretisation. Calculate both with TRAVEX/,
  ],
  ['ddT', 1, undefined, /does not reach “N1”.*“N1” and “N2” run on/],
  ['TdT', 0, undefined, undefined],
  ['dT', 1, 'MarginalForward', undefined],
  ['RT', 1, undefined, /a network over time runs by itself. Make the link One-way/],
])('a finding that a Combined link does not carry back: %s, observed at %i, %s', (row, at, type, message) => {
  const problems = checkBlockedFindings(rowOf(row, at, type), true);
  expect(problems).toHaveLength(message ? 1 : 0);
  if (message) expect(problems[0].message).toMatch(message);
});

test('a model on dynamic discretisation combines nothing, and need not say so for each finding', () => {
  // Both rows are checked with the flag off; the second still has a network set to particles, and
  // so gives a problem.
  expect(checkBlockedFindings(rowOf('dd', 1), false)).toEqual([]);
  expect(checkBlockedFindings(rowOf('dT', 1), false)).toHaveLength(1);
});

test('engines that cannot calculate what was chosen for them are errors', () => {
  // The dynamic N2 gets no error itself; its dd neighbours on either side do. The match also fixes
  // the number of problems and their order.
  expect(checkEngines(rowOf('dRd'), true)).toMatchObject([
    {
      severity: 'error',
      networkId: 'N1',
      message: expect.stringContaining('is linked to the dynamic network “N2”'),
    },
    { severity: 'error', networkId: 'N3', fix: { kind: 'use-particles', networkId: 'N3' } },
  ]);
  const combined = { ...rowOf('TT'), settings: { particle: { crossNetwork: 'combineAll' as const } } };
  expect(checkEngines(combined, true)).toEqual([]);
  expect(checkEngines(combined, false)).toMatchObject([
    { severity: 'error', message: expect.stringMatching(/Dynamic Discretisation can’t apply/) },
  ]);
});
