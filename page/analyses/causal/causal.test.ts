/*
 * Runs causal analyses with the test engine on the shared model store, and checks both their
 * figures and what they leave in the model: generated networks, observations, undo steps and
 * staleness. The main fixture is a small linear network, so the expected figures can be worked out
 * by hand. The helpers calculate a stored analysis for one case and read the answer back from the
 * store, which is why a test sets its model before it asks. Tests of questions, facts and texts
 * need no run and pass a model straight to the functions.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Case, Model, Node, Observation } from '../../../common/document/documentTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { parseModelText } from '../../model/document/readModelText';
import { generationSiblings } from '../../model/networks/generatedNetworks';
import { repairNetworkIds } from '../../model/networks/networkIdRepair';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { recomputeStaleAnalyses } from '../recompute/recomputeBatch';
import { caseDataOf, caseFacts, casesToAsk } from './causalCases';
import { effectsQuestion } from './causalEffectsQuery';
import { type CausalEffectsData, calculateEffects, effectsIn, storedEffects } from './causalEffectsRun';
import { causalNodeEntries } from './causalScope';
import { doText } from './causalTexts';
import type { CounterfactualSettings } from './counterfactualKind';
import { counterfactualQuestion, defaultTreatment, whatIsMissing } from './counterfactualQuery';
import {
  type CounterfactualCaseData,
  calculateCounterfactual,
  counterfactualRecord,
} from './counterfactualRun';
import { dropUnusedCausalNetworks, showCausalNetwork } from './generatedCausalNetworks';
import { answerCausal } from './testing/answerCausal';

engineForTests();
// Mutes these three levels. Take the spies out to see what a failing run logs.
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * A k that is given becomes a variable of the node itself, so its expression can use it. The test
 * is for undefined, so a k of 0 counts as given.
 */
const number = (id: string, expression: string, k?: number): Node => ({
  ...{ id, name: id },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true, states: [] },
    table: { type: 'Expression', expressions: [expression] },
    ...(k !== undefined && { variables: [{ name: 'k', value: k }] }),
  },
});
/**
 * The entry overrides the default value, or adds a censoring to it. With a constantName the
 * observation sets a constant of the node, such as k of bursts, and not the node.
 */
const seen = (
  node: string,
  entry: Partial<Observation['entries'][0]>,
  constantName?: string,
): Observation => ({
  ...{ network: 'pipes', node, entries: [{ value: '', ...entry }] },
  ...(constantName && { constantName }),
});
/**
 * The id serves as the uid too, so the tests can name a case by one string.
 */
const caseOf = (id: string, ...observations: Observation[]): Case => ({
  id,
  uid: id,
  observations,
  results: [],
});
/**
 * The helpers choose the case by their argument, whatever data set is named here.
 */
const scope = { networkId: 'pipes', dataSetId: 'a' };

/** Age raises pressure and bursts; pressure raises bursts k times. */
function pipes(...dataSets: Case[]): Model {
  // The order matters to setNode, where 1 is pressure and 2 is bursts. On average age is 50,
  // pressure 50 / 10 = 5 and bursts 3 * 5 + 50 / 5 = 25. One more unit of pressure adds k bursts,
  // while age acts both directly and through pressure.
  const nodes = [
    number('age', 'Normal(50, 100)'),
    number('pressure', 'Normal(age / 10, 1)'),
    number('bursts', 'Normal(k * pressure + age / 5, 4)', 3),
  ];
  const links = [
    { parent: 'age', child: 'pressure' },
    { parent: 'age', child: 'bursts' },
    { parent: 'pressure', child: 'bursts' },
  ];
  // The counterfactual forces pressure to 3. The effects compare a pressure of 4 with the
  // reference of 5, so bursts change by -k, which is -3 here.
  return {
    id: 'm',
    networks: [{ id: 'pipes', name: 'Pipes', kind: 'causal', nodes, links }],
    links: [],
    dataSets,
    settings: { engine: 'dd' },
    analyses: [
      {
        ...{ id: 'cf', kind: 'counterfactual', title: 'Less pressure', scope },
        settings: { outcomeNode: 'bursts', interventions: [{ node: 'pressure', value: 3 }] },
      },
      {
        ...{ id: 'ef', kind: 'causalEffects', title: 'Pressure', scope },
        settings: {
          ...{ outcomeNode: 'bursts', levers: ['pressure'], referenceIndex: 0 },
          policies: ['5', '4'].map((value) => [{ node: 'pressure', value }]),
        },
      },
    ],
  };
}

/**
 * Reads the current state at each call. A model kept in a constant stays as it was, and the tests
 * use that to compare before and after.
 */
const store = () => useModelStore.getState();
const analysis = (id: string) => store().model.analyses!.find((each) => each.id === id)!;
/**
 * A generated network is told from the others by its derivedFrom, and the list keeps the order of
 * the model.
 */
const generated = () => store().model.networks.filter(({ derivedFrom }) => derivedFrom);
/**
 * Takes the model at the moment of the call, so it has to be called after the last change to it.
 * The signal is new each time.
 */
const run = (caseId: string) => ({
  ...{ caseId, calcId: caseId, model: store().model },
  signal: new AbortController().signal,
});

/**
 * The answer is read from the store, so this also checks that the run has written it there.
 */
async function counterfactual(caseId: string) {
  await calculateCounterfactual(run(caseId), analysis('cf') as AnalysisOf<'counterfactual'>);
  return caseDataOf<CounterfactualCaseData>(analysis('cf'), caseId)!;
}

async function effects(caseId: string) {
  await calculateEffects(run(caseId), analysis('ef') as AnalysisOf<'causalEffects'>);
  const { contrasts } = analysis('ef').data as CausalEffectsData;
  // Place 0 is the reference, so place 1 is the policy with a pressure of 4, and the value of its
  // first contrast is the effect.
  return contrasts!.byCase[caseId][1]![0].value;
}

/** Asks the counterfactual, and cancels once it has put a network into the model. */
async function cancelledAtItsNetwork() {
  const [before] = generated();
  const cancel = new AbortController();
  // Compares by identity, so it works both where there was no network before and where a run puts
  // a new one in place of the old.
  const stop = useModelStore.subscribe(() => generated()[0] !== before && cancel.abort());
  const cancelled = { ...run('a'), signal: cancel.signal };
  await expect(
    calculateCounterfactual(cancelled, analysis('cf') as AnalysisOf<'counterfactual'>),
  ).rejects.toThrow();
  stop();
  // Without this, a run that failed for another reason before it had a network would pass as
  // cancelled.
  expect(cancel.signal.aborted).toBe(true);
}

/**
 * Changes a node of the first network by its position. The array is copied, so a model read
 * earlier keeps its old node.
 */
const setNode = (index: number, node: Node) => {
  const { model, setModel } = store();
  const [network, ...others] = model.networks;
  setModel({ ...model, networks: [{ ...network, nodes: network.nodes.with(index, node) }, ...others] });
};

// The forced pressures 5, 4 and 3 all lie in the state 1 - Infinity, so an answer by state could
// not tell them apart. As numbers they give an effect of 3 * (4 - 5) = -3, and 3 * 3 + 10 = 19
// bursts at a pressure of 3.
test('a node whose states are ranges is forced to a number as well', async () => {
  store().setModel(pipes(caseOf('a')));
  const { configuration, ...pressure } = number('pressure', 'Normal(age / 10, 1)');
  const states = ['-Infinity - -1', '-1 - 1', '1 - Infinity'];
  setNode(1, { ...pressure, configuration: { ...configuration, simulated: false, states } });
  expect(await effects('a')).toBeCloseTo(-3, 6);
  expect((await counterfactual('a')).read!.meanCounterfactual).toBeCloseTo(19, 6);
});

test('a counterfactual is answered in its case, from the model as it is now', async () => {
  // In case a both values are known, so all but the pressure stays as it was: 3 * (3 - 6) = -9
  // turns 30 bursts into 21. In case b the constant k is 100 and the pressure is 5 on average,
  // which gives 100 * (3 - 5) = -200.
  const known = [seen('pressure', { value: 6 }), seen('bursts', { value: 30 })];
  store().setModel(pipes(caseOf('a', ...known), caseOf('b', seen('bursts', { value: 100 }, 'k'))));
  expect((await counterfactual('a')).read).toMatchObject({ meanFactual: 30, meanCounterfactual: 21 });
  expect((await counterfactual('b')).read!.meanEffect).toBeCloseTo(-200, 6);
  // Each case has its own twin, which other cases need not calculate.
  expect(generated().map(({ derivedFrom }) => derivedFrom!.cases)).toEqual([['a'], ['b']]);
  // Each case holds the results of one network only, although the model has two twins.
  expect(
    store().model.dataSets.map(({ results }) => new Set(results.map(({ network }) => network)).size),
  ).toEqual([1, 1]);

  // With k at 10 the effect in case a is 10 * (3 - 6) = -30. Only a is asked again, so b has to
  // stay stale.
  setNode(2, number('bursts', 'Normal(k * pressure + age / 5, 4)', 10));
  expect(isAnalysisStale(store().model, analysis('cf'), 'a')).toBe(true);
  expect((await counterfactual('a')).read!.meanEffect).toBeCloseTo(-30, 6);
  const isStale = (caseId: string) => isAnalysisStale(store().model, analysis('cf'), caseId);
  expect([isStale('a'), isStale('b')]).toEqual([false, true]);
}, 60_000);

test('cases that know the same of a question are answered once, with the shown one', async () => {
  const known = seen('pressure', { value: 6 });
  const elsewhere = { ...seen('x', { value: 1 }), network: 'others' };
  // Cases b and d know the same pressure. Case c knows something of another network only, which
  // for this question is as much as a knows, namely nothing.
  const model = pipes(caseOf('a'), caseOf('b', known), caseOf('c', elsewhere), caseOf('d', known));
  const others = { id: 'others', name: 'Others', nodes: [number('x', 'Normal(0, 1)')], links: [] };
  store().setModel({ ...model, networks: [...model.networks, others] });
  // Case d is the shown one, so its group comes first and d leads it.
  const cases = casesToAsk(store().model, 'pipes', 'd');
  expect(cases).toEqual([
    ['d', 'b'],
    ['a', 'c'],
  ]);
  const [[caseId, ...alike]] = cases;
  await calculateCounterfactual({ ...run(caseId), alike }, analysis('cf') as AnalysisOf<'counterfactual'>);
  const answers = ['d', 'b'].map((id) => caseDataOf<CounterfactualCaseData>(analysis('cf'), id));
  // The pressure is known to be 6, so the effect is 3 * (3 - 6) = -9. Case b receives the same
  // answer under its own id, and both make do with one network.
  expect(answers[0]!.read!.meanEffect).toBeCloseTo(-9, 6);
  expect(answers[1]).toEqual({ ...answers[0], caseId: 'b' });
  expect(generated()).toHaveLength(1);
  const isStale = (id: string) => isAnalysisStale(store().model, analysis('cf'), id);
  expect([isStale('b'), isStale('d')]).toEqual([false, false]);
  // Its network is shown where it was calculated.
  showCausalNetwork(generated()[0].id, 'b');
  expect(store().activeCaseId).toBe('d');
}, 60_000);

test('a generated network keeps its id when its file is opened again', async () => {
  const model = pipes(caseOf('a'), caseOf('b'));
  const [cf] = model.analyses as [AnalysisOf<'counterfactual'>];
  // The id of a generated network is built from that of its analysis, as in cn_cf. With a hyphen
  // in it the result must still be one that the repair leaves alone, or the network would be
  // renamed on opening.
  store().setModel({ ...model, analyses: [{ ...cf, id: 'd6fe-401a' }] });
  await calculateCounterfactual(run('a'), analysis('d6fe-401a') as AnalysisOf<'counterfactual'>);
  expect(generated()).toHaveLength(1);
  expect(repairNetworkIds(store().model).renames).toEqual([]);
}, 60_000);

test('a run is one undo step: networks, findings and the results of all cases', async () => {
  store().setModel(pipes(caseOf('a <', seen('pressure', { value: 6 })), caseOf('a >')));
  const { updateAnalysisSettings } = store();
  // Makes a step of its own before the run, so the model kept on the next line is the one to which
  // undoing the run must return.
  updateAnalysisSettings('cf', { event: 'x' });
  const { model: before, past } = store();
  // All answers share this signal as parts of one run, where run alone would give each a new one.
  const { signal } = run('');
  const answer = (caseId: string) =>
    calculateCounterfactual({ ...run(caseId), signal }, analysis('cf') as AnalysisOf<'counterfactual'>);
  await answer('a <');
  await answer('a >');
  // Names that differ only in signs have networks of their own too.
  expect(generated()).toHaveLength(2);
  // The list names the networks to keep, so the second one goes.
  dropUnusedCausalNetworks('cf', [generated()[0].id]);
  expect(generated()).toHaveLength(1);
  // Two answers and a removal have added a single entry, which holds the model from before the
  // first of them.
  expect(store().past).toMatchObject([...past, { model: before }]);
  // What the user does meanwhile stays a step of its own.
  updateAnalysisSettings('cf', { event: 'y' });
  await answer('a <');
  // The three steps are the run, the changed event and the answer after it. Undoing them takes
  // away the networks and the findings together.
  expect(store().past).toHaveLength(past.length + 3);
  for (let step = 0; step < 3; step++) store().undo();
  expect([generated(), analysis('cf').data]).toEqual([[], undefined]);
}, 60_000);

test('calculating anew reads the changed network, and keeps what was asked of its causes', async () => {
  store().setModel(pipes(caseOf('a')));
  const before = await counterfactual('a');
  const [twin] = generated();
  // A made-up finding on the causes, stored beside the answer, to see whether it outlives a new
  // calculation.
  const necessity = { caseId: 'a', config: {}, results: { pn: { value: 0.6 } } };
  store().setAnalysisResult('cf', { ...before, necessity }, 'tpx', { from: store().model });
  // Bursts now rise by 4 for each unit of pressure, and the k of 10 is not used. The term 0 * age
  // has no weight, but keeps age in the expression, as the link from it requires nothing less than
  // a named parent here.
  setNode(2, number('bursts', 'Normal(4 * pressure + 0 * age, 4)', 10));
  await recomputeStaleAnalyses();
  // The network comes out equal to the one before, so neither its id nor its content has moved.
  expect(generated()).toEqual([twin]);
  const answer = await counterfactual('a');
  expect(answer).toMatchObject({
    necessity,
    generated: { networkId: twin.id },
    twin: { sampling: { exact: true } },
  });
  // Nothing is known of the pressure, so it falls from 5 on average to 3: 4 * (3 - 5) = -8.
  expect(answer.read!.meanEffect).toBeCloseTo(-8, 6);
}, 60_000);

test('a cancelled run leaves the network from which the figures are', async () => {
  store().setModel(pipes(caseOf('a', seen('pressure', { value: 6 }), seen('bursts', { value: 30 }))));
  await counterfactual('a');
  const [twin] = generated();
  // Taken after the first answer, so they include what that run has written into the case. The
  // cancelled run has to leave both as they are here.
  const { observations, interventions } = store().model.dataSets[0];
  store().updateAnalysisSettings('cf', { interventions: [{ node: 'age', value: 20 }] });
  await cancelledAtItsNetwork();
  expect(generated()).toEqual([twin]);
  expect(store().model.dataSets[0]).toMatchObject({ observations, interventions });
}, 60_000);

test('a question that is no network any more loses the one that it had', async () => {
  store().setModel(pipes(caseOf('a')));
  expect((await counterfactual('a')).generated).toBeDefined();
  // The engine has no formula for the noise of this law.
  setNode(2, number('bursts', 'Gamma(k * pressure + 0 * age, 1)', 3));
  const { generated: twin, read } = await counterfactual('a');
  // Without a twin the list holds only undefined, so no network is kept for this analysis.
  dropUnusedCausalNetworks('cf', [twin?.networkId]);
  expect([twin, generated()]).toEqual([undefined, []]);
  // The mean is still 3 * (3 - 5) = -6. With 0 digits the check allows a difference of less than
  // 0.5.
  expect(read!.meanEffect).toBeCloseTo(-6, 0);
}, 60_000);

test('effects take the constants of each case, also in a model that discretises', async () => {
  store().setModel(pipes(caseOf('a'), caseOf('b', seen('bursts', { value: 100 }, 'k'))));
  // The step from 5 to 4 is worth -k: -3 with the k of the node, -100 where case b sets it to 100.
  expect(await effects('a')).toBeCloseTo(-3, 6);
  expect(await effects('b')).toBeCloseTo(-100, 6);
  // The second run adds its case and keeps the answer of the first.
  expect(Object.keys((analysis('ef').data as CausalEffectsData).contrasts!.byCase)).toEqual(['a', 'b']);
}, 60_000);

test('figures that a file holds only in the generated networks are read from there', async () => {
  store().setModel(pipes(caseOf('a', seen('pressure', { value: 6 }))));
  await effects('a');
  const record = await counterfactual('a');
  const { model } = store();
  const { data, settings } = analysis('ef');
  const { contrasts, generated: network } = data as CausalEffectsData;
  // Takes the figures of all cases away and leaves what was asked, which is then stored with the
  // id of the network alone.
  const { policies, byCase: _, drawnByCase: __, ...asked } = contrasts!;
  // The keys of each setting are written in the other order, so the question must be recognised by
  // content and not by its text.
  const filed = {
    ...{ ...asked, networkId: network!.networkId },
    policies: policies.map((policy) => policy.map(({ node, value }) => ({ value, node }))),
  };
  const question = effectsQuestion(model, 'pipes', settings);
  const answer = effectsIn(data as CausalEffectsData, question, 'a');
  expect(answer?.contrasts?.[1]).toBeTruthy();
  expect(effectsIn(storedEffects(model, { generated: filed }), question, 'a')).toEqual(answer);

  // Here read and twin are taken away, and the record has to be completed from the results in the
  // model. A pressure of 6 forced to 3 gives -9 again.
  const { read, twin, ...others } = record;
  expect(read!.meanEffect).toBeCloseTo(-9, 6);
  expect(counterfactualRecord(model, { data: others }, 'a')).toEqual(record);
}, 60_000);

test('the stories of the library tell what its causal analyses answer', async () => {
  // Loads the example into the store before it asks, and place picks one of the analyses in the
  // file.
  const answerOf = async (path: string, place = 0) => {
    const file = join(import.meta.dirname, '../../../library/examples', path);
    const model = parseModelText(readFileSync(file, 'utf8'));
    store().setModel(model, {});
    return (await answerCausal(model.analyses![place])).data;
  };
  // One share for each policy, in their order: the probability of the second state, rounded to
  // four digits.
  const sharesOf = async (path: string, caseId: string, place?: number) => {
    const { outcomeLaws } = (await answerOf(path, place)) as CausalEffectsData;
    return outcomeLaws!.byCase[caseId].map((law) => law![1].value.toFixed(4));
  };
  const stones = 'kidney-stones/The better treatment that looked worse.cmpx';
  expect(await sharesOf(stones, 'All patients')).toEqual(['0.7789', '0.8325']);
  const door = 'front-door/Through the front door.cmpx';
  expect(await sharesOf(door, 'All people')).toEqual(['0.5000', '0.4500']);
  expect(await sharesOf(door, 'All people', 1)).toEqual(['0.4975', '0.4525']);
  const child = await answerOf('polio/Would the vaccine have saved this child.cmpx');
  // The state True is certain in what happened, and has a probability of about 0.402 in the
  // counterfactual.
  expect((child as CounterfactualCaseData).read!.shift[1]).toMatchObject({ label: 'True', factual: 1 });
  expect((child as CounterfactualCaseData).read!.shift[1].counterfactual).toBeCloseTo(0.402, 3);
}, 60_000);

// In the first row the cure came with help at No, so No is the treatment and the forced Yes its
// control. In the second it did not come, so the forced Yes is the treatment. In the third nothing
// is known, and the treatment is the state that was not forced.
test.each([
  { known: { help: 'No', cure: 'Yes' }, forced: 'Yes', treated: 'No', control: 'Yes' },
  { known: { help: 'No', cure: 'No' }, forced: 'Yes', treated: 'Yes', control: 'No' },
  { known: {}, forced: 'No', treated: 'Yes', control: 'No' },
])('with $known known and $forced forced, $treated is the cause', ({ known, forced, treated, control }) => {
  const yesNo = (id: string): Node => ({
    id,
    name: id,
    configuration: { type: 'Boolean', states: ['No', 'Yes'] },
  });
  const model = pipes(caseOf('a', ...Object.entries(known).map(([node, value]) => seen(node, { value }))));
  const [network] = model.networks;
  const links = [{ parent: 'help', child: 'cure' }];
  model.networks = [{ ...network, nodes: ['help', 'cure'].map(yesNo), links }];
  const question = counterfactualQuestion(
    model,
    'pipes',
    { outcomeNode: 'cure', interventions: [{ node: 'help', state: forced }] },
    'a',
  );
  const asked = defaultTreatment(question, caseFacts(model, 'a', 'pipes'));
  expect(asked).toEqual({ node: 'help', treated, control });
});

test('a counterfactual whose outcome, or its state, has gone is asked of nothing else', () => {
  const level = (id: string, states: string[]): Node => ({
    ...{ id, name: id },
    configuration: { type: 'Labelled', states },
  });
  // The settings are spread last, so a test can override the intervention on the pump as well.
  const missing = (nodes: Node[], settings: CounterfactualSettings) => {
    const model = pipes(caseOf('a'));
    model.networks = [{ ...model.networks[0], nodes, links: [{ parent: 'pump', child: 'damage' }] }];
    const interventions = [{ node: 'pump', state: 'off' }];
    return whatIsMissing(counterfactualQuestion(model, 'pipes', { interventions, ...settings }, 'a'));
  };
  const [pump, damage] = [level('pump', ['on', 'off']), level('damage', ['none', 'some'])];
  // The event severe is no state of damage. A named outcome or event that is gone is reported,
  // while settings that name neither are complete, as the last check shows.
  const asked = { outcomeNode: 'damage', event: 'severe' };
  expect(missing([pump], asked)).toBe('Pick the outcome and an intervention.');
  expect(missing([pump, damage], asked)).toMatch(/^damage no longer has the state “severe”/);
  expect(missing([pump, damage], {})).toBeUndefined();
});

test('what is done is told in states as they are shown everywhere', () => {
  const node = (id: string, type: Node['configuration']['type'], states: string[]): Node => ({
    ...{ id, name: id },
    configuration: { type, states },
  });
  const model = pipes(caseOf('a'));
  // Both have a state written like a range. In the integer node 0 - 0 is the number 0 and is told
  // so, while in the labelled node 3 - 3 is merely a name and stays as it is.
  const nodes = [node('pumps', 'IntegerInterval', ['0 - 0', '1 - 4']), node('shift', 'Labelled', ['3 - 3'])];
  model.networks = [{ ...model.networks[0], nodes }];
  const policy = [
    { node: 'pumps', value: '0 - 0' },
    { node: 'shift', state: '3 - 3' },
  ];
  expect(doText(policy, causalNodeEntries(model, 'pipes'))).toBe('do( pumps = 0, shift = 3 - 3 )');
});

test('what is known in a case leaves out what no causal question can take', () => {
  // Two entries in one observation make it soft, so it is only counted in leftOut. The censoring
  // with a minimum of 40 is kept and becomes the state 40 - Infinity.
  const soft = { ...seen('bursts', {}), entries: [{ value: 20 }, { value: 30 }] };
  const model = pipes(
    caseOf('a', seen('age', { censoring: { min: 40 } }), soft, seen('pressure', { value: 6 })),
  );
  expect(caseFacts(model, 'a', 'pipes')).toEqual({
    caseId: 'a',
    observations: [
      { network: 'pipes', node: 'age', state: '40 - Infinity' },
      { network: 'pipes', node: 'pressure', value: 6 },
    ],
    leftOut: '1 soft observation is left out.',
  });
});

test('a cause in one network has its effect in another that is calculated with it', async () => {
  const own = (id: string, expression: string) => ({
    ...{ id, name: id, kind: 'causal' as const, links: [{ parent: 'x', child: 'y' }] },
    nodes: [number('x', 'Normal(0, 1)'), number('y', expression)],
  });
  // In a question about the whole model a node is named by its network and its id with the
  // character U+0001 between them, since both networks have an x and a y.
  const asked = {
    ...{ id: 'cf', kind: 'counterfactual' as const, title: 'CF', scope: { networkId: 'a', dataSetId: 'a' } },
    settings: {
      ...{ wholeModel: true, outcomeNode: 'b\u0001y' },
      interventions: [{ node: 'a\u0001x', value: 3 }],
    },
  };
  store().setModel({
    id: 'joined',
    networks: [own('a', 'Normal(2 * x, 1)'), own('b', 'Normal(5 * x, 1)')],
    links: [{ sourceNetwork: 'a', sourceNode: 'y', targetNetwork: 'b', targetNode: 'x' }],
    dataSets: [caseOf('a', { network: 'a', node: 'x', entries: [{ value: 1 }] })],
    settings: { engine: 'particle' },
    analyses: [asked],
  });
  const { read, generated: twin } = await counterfactual('a');
  // Forcing x from 1 to 3 adds 2 * 2 = 4 to y in a, which feeds x in b, where 5 * 4 = 20. The
  // network with the outcome gets the plain id, the other one a suffix.
  expect([read!.meanEffect, twin!.networkId]).toEqual([expect.closeTo(20, 6), 'cn_cf']);
  // Each network has one of its own, with what was seen and forced there, and they are linked as their sources are.
  expect(generated().map(({ id, name }) => [id, name])).toEqual([
    ['cn_cf', 'CF: b'],
    ['cn_cf__a', 'CF: a'],
  ]);
  const { dataSets, links } = store().model;
  expect(dataSets[0].observations.map(({ network, node }) => [network, node])).toEqual([
    ['a', 'x'],
    ['cn_cf__a', 'x'],
  ]);
  // The forced value goes to a counterfactual node of its own, so the x that was seen keeps its
  // observation beside it.
  expect(dataSets[0].interventions).toEqual([{ network: 'cn_cf__a', node: 'x_counterfactual', value: 3 }]);
  // The first link is the one of the model itself and is skipped.
  expect(links!.slice(1).map(({ sourceNetwork, targetNetwork }) => [sourceNetwork, targetNetwork])).toEqual([
    ['cn_cf__a', 'cn_cf'],
    ['cn_cf__a', 'cn_cf'],
  ]);
  expect(generationSiblings(store().model, 'cn_cf')).toHaveLength(2);

  // A question about one of them needs one network only.
  store().updateAnalysisSettings('cf', {
    wholeModel: false,
    outcomeNode: 'y',
    interventions: [{ node: 'x', value: 3 }],
  });
  // The question now needs one network instead of two. Cancelling midway has to leave both old
  // ones in place, with their links.
  const split = generated();
  await cancelledAtItsNetwork();
  expect(generated()).toEqual(split);
  expect(store().model.links).toEqual(links);
  // Within network a the effect is 2 * (3 - 1) = 4, and the suffixed network is gone afterwards.
  expect((await counterfactual('a')).read!.meanEffect).toBeCloseTo(4, 6);
  expect(generated().map(({ id }) => id)).toEqual(['cn_cf']);
}, 60_000);

test('a question about joined networks names a node once, and only those of causal networks', () => {
  const plain = (id: string, kind?: 'causal') => ({
    ...{ id, name: id.toUpperCase(), kind, links: [] },
    nodes: [number('x', 'Normal(0, 1)'), number('y', 'Normal(0, 1)')],
  });
  const joins = (sourceNetwork: string, targetNetwork: string) => ({
    ...{ sourceNetwork, sourceNode: 'y', targetNetwork, targetNode: 'x' },
  });
  const model: Model = {
    networks: [plain('a', 'causal'), plain('b', 'causal'), plain('c')],
    links: [joins('a', 'b'), joins('b', 'c')],
    dataSets: [],
  };
  // The x of b is fed by the y of a, so it is no entry of its own but listed under that y in
  // alsoInputs. Network c is joined too, but not causal, so it is only named among the others.
  // Without the last argument just the two nodes of a remain.
  const { entries, entryKey, nameOf, refOf, otherNetworks } = causalNodeEntries(model, 'a', true);
  expect(entries.map((entry) => nameOf(entryKey(entry)))).toEqual(['x (A)', 'y (A)', 'y (B)']);
  expect(entries[1].alsoInputs).toEqual([{ network: 'b', node: 'x' }]);
  expect(refOf(entryKey(entries[2]))).toEqual({ network: 'b', node: 'y' });
  expect(otherNetworks.map(({ id }) => id)).toEqual(['c']);
  expect(causalNodeEntries(model, 'a').entries).toHaveLength(2);
});

test('answers stay with their questions when the identifiers of their nodes change', async () => {
  store().setModel(pipes(caseOf('a')));
  await effects('a');
  await counterfactual('a');
  const { changeNodeId } = store();
  changeNodeId('bursts', 'leaks', 'pipes');
  changeNodeId('pressure', 'load', 'pipes');
  const { model } = store();
  // The question is built from the renamed settings, so it finds its answer only if the stored
  // data was renamed as well. A new identifier alone must not make an analysis stale.
  const asked = effectsQuestion(model, 'pipes', analysis('ef').settings);
  expect(effectsIn(analysis('ef').data as CausalEffectsData, asked, 'a')?.contrasts?.[1]).toBeTruthy();
  expect(caseDataOf<CounterfactualCaseData>(analysis('cf'), 'a')).toMatchObject({
    read: { outcome: 'leaks' },
    interventions: [{ node: 'load' }],
  });
  expect(['ef', 'cf'].map((id) => isAnalysisStale(model, analysis(id)))).toEqual([false, false]);
});
