/*
 * Runs seeded random sequences of edits on a small network in which one node, "delay", has a typed
 * table, and checks after each edit that its numbers still belong to the same states. An entry of
 * `EDITS` is chosen by name and applied to the store; `changedNumbers` then compares the tables
 * before and after, as read by `columnsOf`. The same step puts the model through text and back,
 * then through undo and redo, which ends on the edited model that the next edit starts from.
 */
import { expect, test, vi } from 'vitest';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { linkedParents, parentStates, statePositions } from '../../../common/document/parentCombinations';
import { parseModelText } from '../document/readModelText';
import { randomChoices } from '../document/testing/randomModel';
import { serializeModel } from '../document/writeModelText';
import type { ModelStore } from '../store/storeActions';
import { storeWith } from '../store/testing/storeFixture';
import { nodeOf } from '../tables/testing/tableTestNetwork';

// Links that can't be drawn are among the edits.
vi.spyOn(console, 'log').mockImplementation(() => {});

const SEQUENCES = 150;
/**
 * At most seven, since edit number i takes its new state from the letters 'klmnopq'.
 */
const EDITS_EACH = 6;

interface Picks {
  /** The node with the typed table. */
  child: Node;
  parents: string[];
  /** One of all nodes, with a state that it does not have. */
  node: Node;
  fresh: string;
  /** From 0 up to, but not including, the limit. */
  below(limit: number): number;
}

/** Edits around a typed table. A renamed state is known by its first letter. */
const EDITS: Record<string, (store: ModelStore, picks: Picks) => unknown> = {
  // The place runs from 0 to 3. `toSpliced` treats a place past the end as the end, so a node with
  // two states gets the new one last for both 2 and 3.
  addState: (store, { node, fresh, below }) =>
    store.setNodeStates(node.id, statesOf(node).toSpliced(below(4), 0, fresh)),
  removeState(store, { node, below }) {
    const states = statesOf(node);
    if (states.length > 2) store.setNodeStates(node.id, states.toSpliced(below(states.length), 1));
  },
  renameState(store, { node, below }) {
    const place = below(2);
    store.setNodeStates(node.id, statesOf(node).with(place, `${statesOf(node)[place]}'`));
  },
  reorderStates: (store, { node }) => store.setNodeStates(node.id, statesOf(node).toReversed()),
  link: (store, { node, child }) => store.addLink(node.id, child.id),
  // With no parents left, the id passed here is undefined, and the checks after the edit still
  // have to hold.
  unlink: (store, { parents, child, below }) => store.deleteLink(parents[below(parents.length)], child.id),
  reorderParents: (store, { child }) => store.reorderParent(child.id, 0, 1),
  changeNodeId: (store, { node }) => store.changeNodeId(node.id, `${node.id}_`),
  cutAndPaste(store, { node }) {
    store.cutNodes([node.id]);
    store.pasteNodes({ offset: { x: 0, y: 0 } });
  },
  // The parent's states are reversed while the child is off the network, so the pasted table meets
  // an order of states that it was not cut with.
  reorderWhileCut(store, { child, parents, below }) {
    const parent = store.model.networks[0].nodes.find(({ id }) => id === parents[below(parents.length)]);
    store.cutNodes([child.id]);
    if (parent) store.setNodeStates(parent.id, statesOf(parent).toReversed());
    store.pasteNodes({ offset: { x: 0, y: 0 } });
  },
};

const seeds = Array.from({ length: SEQUENCES }, (_, i) => i + 1);

test.each(seeds)('typed numbers stay with their states, whatever is edited around them (%i)', (seed) => {
  const { whole: below, one } = randomChoices(seed);
  const store = storeWith(startModel());
  const act = () => store.getState();
  // Links both parents or "wind" alone, so the table has 2 × 3 = 6 columns or just 3.
  for (const parent of ['rain', 'wind'].slice(below(2))) act().addLink(parent, 'delay');
  // Shares run from 0.01 to 0.90 and the second row gets the rest, so no typed number is 0 and
  // each column sums to 1.
  const columns = childOf(act().model).configuration.table!.probabilities![0].map(
    () => below(90) / 100 + 0.01,
  );
  act().pasteNpt('delay', 0, 0, [columns, columns.map((share) => 1 - share)]);

  const done: string[] = [];
  for (let i = 0; i < EDITS_EACH; i++) {
    const { model: before, past } = act();
    const [{ nodes }] = before.networks;
    const child = childOf(before);
    const name = one(Object.keys(EDITS));
    EDITS[name](act(), {
      ...{ child, node: one(nodes), fresh: 'klmnopq'[i], below },
      parents: linkedParents(before.networks[0], child).map(({ id }) => id),
    });
    done.push(name);
    const { model: after } = act();
    const where = `seed ${seed}: ${done.join(', ')}`;
    expect(changedNumbers(before, after), where).toEqual([]);
    expect(parseModelText(serializeModel(after)).networks, where).toEqual(after.networks);
    // An edit may add several steps to the history, or none if it changes nothing, so they are
    // counted rather than taken to be one.
    const steps = act().past.length - past.length;
    for (let k = 0; k < steps; k++) act().undo();
    expect(act().model.networks, where).toEqual(before.networks);
    for (let k = 0; k < steps; k++) act().redo();
    expect(act().model.networks, where).toEqual(after.networks);
  }
});

const statesOf = ({ configuration: { states = [] } }: Node) => states;
/**
 * Looked up by name, because `changeNodeId` may have given the node another id.
 */
const childOf = ({ networks: [{ nodes }] }: Model) => nodes.find(({ name }) => name === 'delay')!;

function startModel(): Model {
  const nodes = ['rain', 'wind', 'day'].map((id, i) =>
    nodeOf(id, 'Labelled', ['a', 'b', 'c'].slice(0, 2 + (i % 2)), {
      type: 'Manual',
      probabilities: [[0.3], [0.7], [0]].slice(0, 2 + (i % 2)),
    }),
  );
  const delay = nodeOf('delay', 'Labelled', ['x', 'y'], { type: 'Manual', probabilities: [[0.4], [0.6]] });
  const network: Network = { id: 'net', name: 'net', nodes: [...nodes, delay], links: [] };
  return { id: 'm', networks: [network], links: [], dataSets: [{ id: 'c', observations: [], results: [] }] };
}

type Column = { at: Map<string, string>; shares: Map<string, number> };

/** The columns of the typed table, by the names of its parents and the first letters of the states. */
function columnsOf(model: Model): Column[] {
  const [network] = model.networks;
  const child = childOf(model);
  const parents = parentStates(network, child);
  const names = linkedParents(network, child).map(({ name }) => name);
  const { probabilities = [] } = child.configuration.table!;
  return probabilities[0].map((_, column) => {
    const positions = statePositions(column, parents);
    return {
      at: new Map(names.map((name, i) => [name, parents[i].states[positions[i]][0]])),
      shares: new Map(statesOf(child).map((label, row) => [label[0], probabilities[row][column]])),
    };
  });
}

/** Where the table says something else of states that were there before: as far as it could tell one thing of them. */
function changedNumbers(before: Model, after: Model): string[] {
  // What is kept aside comes back with its parents.
  if (childOf(before).configuration.table!.manualStash) return [];
  const old = columnsOf(before);
  return columnsOf(after).flatMap(({ at, shares }) => {
    // A parent that the new column lacks matches with whatever state it had: once "rain" with two
    // states is unlinked, two old columns fit. A state that an old parent has only now fits no old
    // column, so nothing is expected of it.
    const same = old.filter((column) =>
      [...column.at].every(([name, state]) => (at.get(name) ?? state) === state),
    );
    const kept = same.map((column) => {
      const left = [...column.shares].filter(([label]) => shares.has(label));
      // The states that remain are scaled up to 1: of 0.2, 0.3 and 0.5, losing the last leaves 0.4
      // and 0.6. NaN marks a column that foretells nothing, such as one whose remaining shares are
      // all 0.
      const sum = left.reduce((total, [, share]) => total + share, 0);
      // Nothing becomes certain by what went.
      const isAlone = left.length > 1 && left.filter(([, share]) => share > 0).length === 1 && sum < 0.999;
      return new Map(left.map(([label, share]) => [label, sum && !isAlone ? share / sum : Number.NaN]));
    });
    // NaN is not near anything, itself included, so one such column lifts the expectation, as do
    // old columns that disagree with each other.
    const isTold = kept.length > 0 && kept.every((each) => isNear(each, kept[0]));
    return isTold && !isNear(shares, kept[0])
      ? [`${JSON.stringify([...at])}: ${[...shares]} in place of ${[...kept[0]]}`]
      : [];
  });
}

/** States that only the first has must be impossible. */
const isNear = (one: Map<string, number>, other: Map<string, number>) =>
  [...one].every(([label, share]) => Math.abs(share - (other.get(label) ?? 0)) < 1e-9);
