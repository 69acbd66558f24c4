/*
 * Runs the drafting of links against the real model store: first choices, changes of source, step
 * and statistic, the refusal of a second link, and what ends up in the model. One small model
 * serves all tests, and those that add a link change the store's state. The last test is about the
 * rule that offers one-way links and uses no draft.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Model, NetworkLinkType, Node } from '../../../../common/document/documentTypes';
import { useModelStore } from '../../../model/store/modelStore';
import { mayPassForwardOnly } from '../../../rules/links/linkMechanism';
import {
  addDraftedLink,
  checkLinkDraft,
  newLinkDraft,
  receivingNodes,
  withSource,
  withStatistic,
  withStep,
  withTarget,
} from './linkDraft';
import { linkLabelText } from './linkKinds';

/**
 * Without a role the node is neither input nor output, so it can take a value only by reading
 * itself.
 */
const number = (id: string, role?: 'input' | 'output'): Node => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval', simulated: true, ...(role && { [role]: true }) },
});

/**
 * The order counts, since drafts take the first match: "year" comes before "run" and so becomes
 * the usual target.
 */
const model: Model = {
  id: 'links',
  networks: [
    { id: 'shop', name: 'Shop', nodes: [number('sales', 'output')], links: [] },
    { id: 'fit', name: 'Fit', ownedBy: 'learning', nodes: [number('rate', 'output')], links: [] },
    { id: 'year', name: 'Year', nodes: [number('income', 'input')], links: [] },
    {
      id: 'run',
      name: 'Run',
      kind: 'dynamic',
      nodes: [number('price', 'input'), number('stock')],
      links: [{ parent: 'stock', child: 'stock', lag: 1 }],
    },
  ],
  links: [],
  constructs: [{ id: 'c', kind: 'distributionFit', network: 'fit', group: '', spec: {} }],
  dataSets: [],
};

// The store outlives a test, so a link added in one would otherwise still be there in the next.
beforeEach(() => useModelStore.setState({ model, activeNetworkId: 'shop', calculating: false }));

test('a link out of a learning network starts as one-way, unless a statistic was chosen', () => {
  const draft = newLinkDraft(model, 'fit');
  expect(draft).toMatchObject({ source: 'fit', output: 'rate', target: 'year', type: 'MarginalForward' });
  expect(withSource(model, draft, 'shop')).toMatchObject({ output: 'sales', type: 'Marginals' });
  // A percentile is a choice of its own, so the new source does not replace its type with a
  // default.
  expect(withSource(model, withStatistic(draft, 'percentile', 51), 'shop').type).toBe('UpperPercentile');
});

test('the first step of a dynamic network is set in a node that reads itself', () => {
  const draft = withTarget(model, newLinkDraft(model, 'shop'), 'run');
  expect(draft.node).toBe('price');
  const first = withStep(model, draft, 0);
  expect(first.node).toBe('stock');
  expect(receivingNodes(model, 'run', 0).map(({ id }) => id)).toEqual(['stock']);
  expect(checkLinkDraft(model, first).ok).toBe(true);
  // Leaving step 0 changes the kind of receiver again, so the node goes back to the first input.
  expect(withStep(model, first, undefined).node).toBe('price');
  expect(checkLinkDraft(model, { ...draft, node: '' })).toMatchObject({ ok: false });
});

test('two nodes that are linked at one step cannot be linked at another one too', () => {
  const draft = { ...withTarget(model, newLinkDraft(model, 'shop'), 'run'), step: 2 };
  expect(checkLinkDraft(model, draft).ok).toBe(true);
  // Only the step differs, 1 instead of 2; the ends are the same, and they decide.
  addDraftedLink({ ...draft, step: 1 });
  expect(checkLinkDraft(useModelStore.getState().model, draft)).toMatchObject({ ok: false });
});

test('the new link passes what was chosen', () => {
  addDraftedLink(withStatistic(newLinkDraft(model, 'shop'), 'percentile', 90));
  // The model started without links, so the first one is the new one.
  const [link] = useModelStore.getState().model.links!;
  expect(link).toMatchObject({ sourceNode: 'sales', targetNode: 'income', percentile: 90 });
  expect(linkLabelText(link)).toBe('Percentile 90');
});

test('one-way is offered where it means something else than combined', () => {
  const combining = { ...model, settings: { particle: { crossNetwork: 'combineAll' as const } } };
  const from = (sourceNetwork: string, type?: NetworkLinkType) => ({
    ...{ sourceNetwork, targetNetwork: 'year' },
    type,
  });
  expect(mayPassForwardOnly(model, true, from('shop'))).toBe(true);
  expect(mayPassForwardOnly(model, false, from('shop'))).toBe(false);
  expect(mayPassForwardOnly(model, false, from('run'))).toBe(true);
  expect(mayPassForwardOnly(combining, true, from('shop'))).toBe(false);
  // A link that is one-way already keeps the offer, even where the setting takes it from others.
  expect(mayPassForwardOnly(combining, true, from('shop', 'MarginalForward'))).toBe(true);
});
