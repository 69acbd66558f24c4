/*
 * Checks the architecture on small models written as text, such as "A>B Mean". modelOf builds
 * them, calcArchitecture works on them, and the results are compared as facts, sentences and
 * Markdown. The later tests also check that the texts for single links and the list of problems
 * agree with the same rules. Many expectations hold whole sentences, so a change of wording in the
 * text files has to be made here too.
 */
import { expect, test } from 'vitest';
import type { Model, NetworkLinkType } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { architectureProblems } from '../problems/architectureProblems';
import { calcArchitectureMarkdown } from './architectureTexts';
import { calcArchitecture } from './calcArchitecture';
import { combinedLabel, linkMechanismSentence } from './linkKindTexts';

/** "A>B" is a Combined link, "A>B Mean" one that passes a mean; each between nodes with the id x. */
function modelOf(ids: string, ...links: string[]): Model {
  // Each letter of `ids` becomes a network, so ids are one character long. All nodes share the id
  // x, which lets links follow each other as a series.
  return {
    id: 'M',
    networks: [...ids].map((id) => ({
      id,
      name: id,
      nodes: [{ id: 'x', name: 'x', configuration: { type: 'ContinuousInterval' } }],
      links: [],
    })),
    links: links.map((text) => {
      // Without a second word the type is undefined, and such a link is treated as Combined under
      // the particle engine.
      const [ends, type] = text.split(' ');
      const [sourceNetwork, targetNetwork] = ends.split('>');
      return {
        sourceNetwork,
        sourceNode: 'x',
        targetNetwork,
        targetNode: 'x',
        type: type as NetworkLinkType,
      };
    }),
    dataSets: [],
  };
}

// Two Combined links make one calculation out of three networks, so none is left alone.
test('networks joined in a row', () => {
  const architecture = calcArchitecture(modelOf('ABC', 'A>B', 'B>C'), true);
  expect(architecture.sentences).toEqual([
    'Particle engine, As linked: 1 calculation - 1 combined block (3 networks, 3 nodes) and 0 networks calculated alone.',
    '2 Combined links: one calculation - an observation anywhere informs everything in the block, and every correlation is carried.',
    '1 serial connection of 3 networks (e.g. A → … → C, carrying x) are combined: the whole series is one calculation, every stage carries the full distribution of the one before it, and an observation anywhere in it reaches every stage.',
    'Which of these is appropriate depends on what the series represents; the tool reports the mechanism, not the meaning.',
  ]);
  const markdown = calcArchitectureMarkdown(architecture, 'M');
  expect(markdown).toContain('- 3 networks, 3 nodes: A, B, C\n');
  // The first "Combined" is the label of the link type, the second that of the mechanism.
  expect(markdown).toContain('- A → B → C: Combined, Combined (carrying x)\n');
});

// Y feeds exactly three networks, the least that makes a common source.
test('common sources, series and unequal particle counts', () => {
  const model = modelOf(
    'YABCD',
    'Y>A MarginalForward',
    'Y>B MarginalForward',
    'Y>C MarginalForward',
    'C>D Mean',
  );
  // Y's 1000 particles fall short of A's 4000 but match B's 1000. C has no entry and cannot be
  // compared, so A is the only mismatch.
  const diagnostics = { Y: { particles: 1000 }, A: { particles: 4000 }, B: { particles: 1000 } };
  const { hubs, chains, mismatches, counts } = calcArchitecture(model, true, {
    id: '1',
    observations: [],
    results: [],
    diagnostics,
  });
  expect(counts).toEqual({ join: 0, feed: 3, statistic: 1 });
  expect(hubs).toMatchObject([{ networkId: 'Y', mechanism: 'feed', targets: ['A', 'B', 'C'], linkCount: 3 }]);
  // Y>C and C>D differ in type, so they do not continue each other, and two networks are too few
  // for a series.
  expect(chains).toEqual([]);
  expect(mismatches).toMatchObject([{ sourceName: 'Y', targetName: 'A' }]);
  const means = ['Y>A Mean', 'A>B Mean', 'B>C Mean'];
  // The links come in reverse, which shows that a series is found from its beginning and not from
  // the order of the list.
  expect(calcArchitecture(modelOf('ABCY', ...means.toReversed()), false).chains).toMatchObject([
    { networkNames: ['Y', 'A', 'B', 'C'], linkType: 'Mean', mechanism: 'statistic' },
  ]);
});

test('a Combined link between networks on different engines acts as One-way in all texts', () => {
  const model = modelOf('ABC', 'A>B', 'B>C');
  // Only A leaves the default engine, so A>B turns into a feed while B>C still joins.
  model.networks[0].settings = { engine: 'dd' };
  const [link, joining] = model.links!;
  const { counts, plan, chains, sentences } = calcArchitecture(model, true);
  expect(counts).toEqual({ join: 1, feed: 1, statistic: 0 });
  // The group of B and C, then A by itself.
  expect(plan.groups.map(({ networkIds }) => networkIds.join(''))).toEqual(['BC', 'A']);
  // One feed and one join in the same series make it "partly".
  expect(chains).toMatchObject([{ mechanism: 'partly' }]);
  expect(sentences).toContainEqual(
    expect.stringMatching(/^1 link from or to .* discretisation \(A\): One-way/),
  );
  expect(linkMechanismSentence(link, model, true)).toMatch(
    /^This Combined link acts as One-way, as “A” runs on dynamic discretisation\. .* with no shared draw/,
  );
  expect(linkMechanismSentence(joining, model, true)).toMatch(/^Combined: one calculation/);
  expect(model.links!.map((each) => combinedLabel(model, true, each))).toEqual([
    'Combined: acts as One-way here',
    'Combined: one calculation',
  ]);
  // The engine combines what runs on particles also where the others don't.
  for (const { id } of model.networks)
    if (id !== 'A') networkById(model, id)!.settings = { engine: 'particle' };
  expect(linkMechanismSentence(joining, model, false)).toMatch(/^Combined: one calculation/);
  // The default is now dynamic discretisation, yet the sentence names the particle engine, because
  // B and C are still combined.
  expect(calcArchitecture(model, false).sentences[0]).toMatch(/^Particle engine, As linked: 2 calculations/);
});

test('links that cannot be calculated, or mislead', () => {
  // A>C and C>B put all three networks into one block, so the mean from A to B would have to leave
  // and enter the same calculation.
  const around = modelOf('ABC', 'A>B Mean', 'A>C', 'C>B');
  expect(architectureProblems(around, true)).toMatchObject([
    { code: 'arch.link-inside-combined-block', severity: 'error', networkId: 'B', nodeId: 'x' },
  ]);
  // Under dynamic discretisation nothing is combined, so the same links are no problem.
  expect(architectureProblems(around, false)).toEqual([]);
  // B and C are combined; A takes from one of them and feeds the other.
  expect(architectureProblems(modelOf('ABC', 'B>A Mean', 'A>C Mean', 'B>C'), true)).toMatchObject([
    { message: expect.stringContaining('(B, C), and A itself takes values from them'), networkId: 'C' },
  ]);

  // Four means in a row lead to E, whose expression reads the 99th percentile of x.
  const series = modelOf('ABCDE', 'A>B Mean', 'B>C Mean', 'C>D Mean', 'D>E Mean');
  series.networks[4].nodes[0].configuration.table = {
    type: 'Expression',
    expressions: ['percentile(x, 99)'],
  };
  expect(architectureProblems(series, true)).toMatchObject([
    { code: 'arch.statistic-chain-to-tail', severity: 'warning', networkId: 'E' },
  ]);
  // Without A>B three statistic links remain, which is not reported.
  expect(architectureProblems({ ...series, links: series.links?.slice(1) }, true)).toEqual([]);
});
