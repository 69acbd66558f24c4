/*
 * Checks how linked networks are split into groups that are calculated together and passes that
 * carry results from one group to another, and which engine a network ends up with. Small models
 * are built from strings of one-letter network ids, and `planOf` shortens a plan to text. The
 * engine cases at the end use the same builder, as grouping depends on whether a network runs on
 * particles.
 */
import { describe, expect, it } from 'vitest';
import {
  findDdBetweenParticleNetworks,
  findMixedJoinPassPairs,
  planCrossNetworkCalculation,
} from './crossNetworkPlan';
import type { CrossNetworkMode, EngineName, Model, Network, NetworkLinkType } from './documentTypes';
import {
  ddLinkedToParticleOnly,
  ddTpxMismatch,
  engineMix,
  modelDefaultEngine,
  particleOnlyReason,
  resolvedNetworkEngine,
} from './engineChoice';

type Link = [source: string, target: string, type?: NetworkLinkType];

/**
 * The order of the letters is the order of the networks, which the index-based edits and
 * expectations below rely on. `own` is spread last in a network, so it can replace any default,
 * and `parts` does the same for the model.
 */
function modelOf(
  ids: string,
  links: Link[] = [],
  parts: Partial<Model> = {},
  own: Record<string, Partial<Network>> = {},
) {
  return {
    networks: [...ids].map((id) => ({ id, name: id, nodes: [], links: [], ...own[id] })),
    links: links.map(([sourceNetwork, targetNetwork, type]) => {
      return { sourceNetwork, sourceNode: 'x', targetNetwork, targetNode: 'x', type };
    }),
    dataSets: [],
    ...parts,
  } as Model;
}
const inMode = (crossNetwork: CrossNetworkMode): Partial<Model> => ({
  settings: { particle: { crossNetwork } },
});

/**
 * Numbers in a pass are positions in `groups`, not in the model: "0→1" leads from the first group
 * to the second. The arrow "→" marks a pass with `oneWay` set, "⇒" one without it.
 */
function planOf(model: Model, particle = true) {
  const { groups, passes } = planCrossNetworkCalculation(model, particle);
  return {
    groups: groups.map(({ networkIds }) => networkIds.join('')),
    passes: passes.map(
      ({ sourceGroup, targetGroup, oneWay }) => `${sourceGroup}${oneWay ? '→' : '⇒'}${targetGroup}`,
    ),
  };
}

describe('the plan across networks', () => {
  // The last link leads to a network that the model lacks, and the plans below are expected to
  // hold no trace of it.
  const chain: Link[] = [
    ['A', 'B'],
    ['B', 'C', 'Marginals'],
    ['C', 'D', 'MarginalForward'],
    ['C', 'gone'],
  ];

  it('joins what plain links connect and passes the rest', () => {
    // The Marginals link joins B and C just as the plain link joins A and B; MarginalForward
    // leaves D apart. D comes first in the model but second in the plan.
    expect(planOf(modelOf('DABC', chain))).toEqual({ groups: ['ABC', 'D'], passes: ['0→1'] });
  });

  it('joins nothing without particles and everything in "combineAll"', () => {
    // Without particles even the links that could join become passes, one for each of the three
    // links between existing networks.
    expect(planOf(modelOf('ABCD', chain), false)).toEqual({
      groups: ['A', 'B', 'C', 'D'],
      passes: ['0→1', '1→2', '2→3'],
    });
    expect(planOf(modelOf('ABCD', chain, inMode('combineAll')))).toEqual({ groups: ['ABCD'], passes: [] });
    expect(planOf(modelOf('AB', [['A', 'B']], inMode('passResults'))).groups).toEqual(['A', 'B']);
  });

  it('joins only what the particle engine calculates, whatever the model uses by default', () => {
    const on = (engine: EngineName) => ({ settings: { engine } });
    const links: Link[] = [
      ['A', 'B'],
      ['B', 'C'],
    ];
    expect(planOf(modelOf('ABC', links, {}, { C: on('dd') }))).toEqual({
      groups: ['AB', 'C'],
      passes: ['0→1'],
    });
    // With B on DD, A and C have no direct link left to join them, so all three stand alone.
    expect(planOf(modelOf('ABC', links, {}, { B: on('dd') })).groups).toEqual(['A', 'B', 'C']);
    const pinned = modelOf('ABC', links, {}, { B: on('particle'), C: on('particle') });
    // The default is DD here, but B and C are both pinned to particles and still join. A follows
    // the default and stays out.
    expect(planOf(pinned, false).groups).toEqual(['BC', 'A']);
  });

  it('lets a statistic link keep two networks apart, in either direction', () => {
    const apart = modelOf('AB', [
      ['B', 'A', 'Mean'],
      ['A', 'B'],
    ]);
    // The Mean link from B to A rules out joining, so the plain link from A to B becomes a pass
    // too. Only the latter is one-way.
    expect(planOf(apart)).toEqual({ groups: ['A', 'B'], passes: ['1⇒0', '0→1'] });
    expect(findMixedJoinPassPairs(apart, true)).toMatchObject([
      { resolution: 'separate', joinCount: 1, passCount: 1 },
    ]);
  });

  it('takes a one-way link into the group that a plain link makes', () => {
    const folded = modelOf('AB', [
      ['A', 'B'],
      ['A', 'B', 'MarginalForward'],
    ]);
    // Unlike a statistic link, a MarginalForward link beside a plain one doesn't keep the pair
    // apart: it needs no pass once both networks share a group.
    expect(planOf(folded)).toEqual({ groups: ['AB'], passes: [] });
    expect(findMixedJoinPassPairs(folded, true)).toMatchObject([
      { resolution: 'folded', unifyType: 'MarginalForward' },
    ]);
    expect(findMixedJoinPassPairs(folded, false)).toEqual([]);
  });

  it('leaves a network over time alone, but for what it reads step by step, and joins those who read one step', () => {
    const over = modelOf('ABCDEW', [
      ['A', 'D'],
      ['D', 'B'],
      ['D', 'C'],
      ['D', 'E'],
      ['W', 'D'],
    ]);
    // Index 3 is D, the network over time. The link indices below follow the list above: 3 is D to
    // E, 4 is W to D.
    over.networks[3].kind = 'dynamic';
    over.links![3].step = 2;
    over.links![4].step = 1;
    // W joins D because its link names a step. B and C, which read D without one, share a group,
    // while E reads step 2 and stays alone. The pass "1→0" appears twice, once for B and once for
    // C.
    expect(planOf(over)).toEqual({
      groups: ['BC', 'DW', 'A', 'E'],
      passes: ['2→1', '1→0', '1→0', '1→3'],
    });
  });

  it('puts the larger groups first', () => {
    const nodes = [{ id: 'x', name: 'x', configuration: { type: 'Boolean' as const } }];
    // Each group has one network, so size can't mean the number of networks: C leads by its single
    // node.
    expect(planOf(modelOf('ABC', [], {}, { C: { nodes } })).groups).toEqual(['C', 'A', 'B']);
  });

  it('finds a network on DD between two on particles', () => {
    const pinned = { B: { settings: { engine: 'dd' as const } }, D: { settings: { engine: 'dd' as const } } };
    const model = modelOf(
      'ABCD',
      [
        ['A', 'B'],
        ['A', 'B', 'Mean'],
        ['B', 'C'],
        ['C', 'D'],
      ],
      {},
      pinned,
    );
    // D is on DD as well but has nothing downstream, so it isn't reported. A is named once
    // although two links lead from it to B.
    expect(findDdBetweenParticleNetworks(model, true)).toEqual([
      { netId: 'B', netName: 'B', upstreamNames: ['A'], downstreamNames: ['C'] },
    ]);
  });
});

describe('the engine of a network', () => {
  const own = { A: { kind: 'dynamic' as const, settings: { engine: 'dd' as const } } };
  const construct = (kind: string) =>
    ({ constructs: [{ id: 'construct1', network: 'B', kind, spec: {} }] }) as Partial<Model>;

  it('is the particle engine for dynamic and learning networks, whatever they are pinned to', () => {
    const model = modelOf('AB', [], construct('timeSeries'), own);
    // A is pinned to DD and the default is DD too, yet both networks resolve to particles.
    // `pinned` still tells that A has a setting of its own.
    expect(engineMix(model, false).perNetwork).toMatchObject([
      { engine: 'particle', pinned: true },
      { engine: 'particle', pinned: false },
    ]);
    expect(particleOnlyReason(model, model.networks[1])).toMatch('“B” is a time series');
    // The network comes from the other model, which is built from the same letters, so its id
    // still matches the construct's "B".
    expect(particleOnlyReason(modelOf('AB', [], construct('glm')), model.networks[1])).toMatch(
      '“B” learns from data',
    );
  });

  it('is the particle engine for all networks of a combined model', () => {
    const model = modelOf('AB', [['A', 'B']], inMode('combineAll'), own);
    expect(resolvedNetworkEngine(model, model.networks[1], false)).toBe('particle');
    // Combining overrides A's pin to DD as well, which leaves no network on DD and hence no mix.
    expect(engineMix(model, false)).toMatchObject({ combineAll: true, mixed: false, dd: 0, particle: 2 });
    expect(ddTpxMismatch(model, false)).toBe(true);
    expect(ddLinkedToParticleOnly(model, false)).toBeUndefined();
  });

  it('refuses DD beside a dynamic network', () => {
    const model = modelOf('AB', [['A', 'B']], {}, own);
    expect(ddLinkedToParticleOnly(model, false)).toBe(
      '“B” is calculated with DD and is linked from the dynamic network “A”, which only the particle engine calculates. DD cannot take part in a link with a dynamic network.',
    );
    // B has no pin, so with particles as the default it leaves DD and the conflict with A is gone.
    expect(ddLinkedToParticleOnly(model, true)).toBeUndefined();
  });

  it('defaults to particles when a network is pinned to them', () => {
    // One pinned network is enough to turn the default from DD to particles.
    expect(modelDefaultEngine(modelOf('A', [], {}, { A: { settings: { engine: 'particle' } } }))).toBe(
      'particle',
    );
    expect(modelDefaultEngine(modelOf('A'))).toBe('dd');
  });
});
