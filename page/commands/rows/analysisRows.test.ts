/*
 * Follows one kind of analysis, limited to networks with nodes, through the real model store:
 * first with no suitable network, then with one, then with an analysis made. The command is
 * rebuilt from the store before each check, as a row describes the model as it was when the row
 * was built.
 */
import { beforeEach, expect, test } from 'vitest';
import type { AnalysisDefinition } from '../../analyses/catalogue/analysisDefinition';
import { riskKind } from '../../analyses/risk/riskKind';
import { useModelStore } from '../../model/store/modelStore';
import type { CommandConditions } from '../commandConditions';
import { analysisRows } from './analysisRows';

const store = useModelStore.getState;

/** A kind that is only for networks with a node. */
const kind: AnalysisDefinition = {
  ...riskKind,
  title: 'Tests',
  section: 'Learning networks',
  networks: {
    // An empty network is not offered, so a new model starts without a candidate.
    list: ({ networks }) => networks.filter(({ nodes }) => nodes.length),
    verb: 'Test',
    header: 'Test a network',
    missing: { what: 'learning network', family: 'Learn from data', message: 'There is none yet.' },
  },
};

/**
 * Gathers the same facts that the rows expect as JSON, from the present model, and returns the row
 * with the labels of its menu. Dividers and headers have no label and are skipped.
 */
function command() {
  const { model } = store();
  const existing = (model.analyses ?? []).map(({ id, title }) => ({ id, title, kind: kind.kind, hint: '' }));
  const analyses = JSON.stringify({ existing, networks: { [kind.kind]: kind.networks!.list(model) } });
  const [row] = analysisRows({ idle: true, analyses } as CommandConditions, [kind]);
  return { ...row, labels: row.menu!.flatMap((item) => ('label' in item ? [item.label] : [])) };
}

beforeEach(() => store().newModel());

test('a kind that is for some networks only leads to where one is made, then opens its one analysis of it', () => {
  expect(command()).toMatchObject({
    menuPrimaryLabel: 'Create a learning network to test',
    labels: ['Create a learning network…'],
  });
  // Without a network, running the command opens the dialog with the kind's `missing` message.
  command().run();
  expect(store().appDialog).toMatchObject({ title: 'Tests', message: 'There is none yet.' });

  // Adding a node makes the network pass the kind's filter, and the command now names it.
  store().addNode({ name: 'Rain' });
  const [{ name }] = store().model.networks;
  expect(command()).toMatchObject({
    menuPrimaryLabel: `Test ${name}`,
    labels: [name, 'Create a learning network…'],
  });
  // Two runs on the same network must leave one analysis, which is the open one.
  command().run();
  command().run();
  expect(store().model.analyses).toMatchObject([{ title: 'Tests', id: store().openAnalysisId }]);
  expect(command().labels).toEqual([name, 'Create a learning network…', 'Tests']);
});
