/*
 * Tests the sensitivity analysis without an engine: the choice of targets and inputs, the
 * requests, the fallback between engines, and the report's lists and texts. `runSensitivity` is
 * mocked, so the tests of requests queue its answers and then look at the configurations it was
 * given. Most of them share one small network, in which rain leads to level and level to alarm.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import { runSensitivity } from '../../engine/routes/analysisRoutes';
import { markedError } from '../../engine/routes/routeClient';
import { coarseStatesNotes } from './coarseStates';
import { withDistinctInputs } from './distinctInputs';
import { explainSensitivityError } from './explainSensitivityError';
import { keepTopInputs } from './keepTopInputs';
import { curveShape } from './SensitivityCurveChart';
import {
  movedChoices,
  refusalOf,
  type SensitivityChoices,
  sensitivityCandidates,
} from './sensitivityCandidates';
import { readSensitivity } from './sensitivityRequests';
import { isChanged, reportOfCase } from './sensitivityRuns';
import { parsePercentiles, sensitivityCellText } from './sensitivityTexts';
import type { SensitivitySettings } from './sensitivityTypes';
import { smoothCurvePath } from './smoothCurvePath';

// Vitest moves this above the imports, so the modules under test get the mock as well.
// `routeClient` stays real, because the errors need their marks.
vi.mock('../../engine/routes/analysisRoutes', () => ({ runSensitivity: vi.fn() }));

/**
 * Two states by default, as a node with one state would count as constant and drop out of the
 * inputs.
 */
const node = (id: string, configuration: object = { states: ['a', 'b'] }) => ({
  id,
  name: id,
  configuration,
});
/**
 * `wind` has no link and `height` has a single state, so each is left out for a reason of its own.
 * The case `known` observes `level`, which stands between rain and alarm.
 */
const model = {
  id: 'm',
  networks: [
    {
      ...{ id: 'dam', name: 'Dam' },
      nodes: ['rain', 'level', 'alarm', 'wind']
        .map((id) => node(id))
        .concat(node('height', { states: ['only'] })),
      links: [
        { parent: 'rain', child: 'level' },
        { parent: 'level', child: 'alarm' },
      ],
    },
  ],
  dataSets: [
    { id: 'open', observations: [], results: [] },
    { id: 'known', observations: [{ node: 'level', entries: [{ value: 'a' }] }], results: [] },
  ],
} as unknown as Model;
const choices: SensitivityChoices = {
  ...{ networkId: 'dam', targetNetwork: 'dam', target: 'alarm', caseId: 'open', selCases: ['open'] },
  ...{ inputs: new Set<string>(), mode: 'auto', topN: 10, manualTopN: null, sample: false },
  ...{ percentiles: '5, 95', clipFrom: 0, clipTo: 100 },
};

test('an input that reads a state without an end is told, one above it is not', () => {
  // The state from 1 to infinity holds 0.9 of the probability below, which makes the level too
  // coarse.
  const level = node('level', { type: 'ContinuousInterval', states: ['0 - 1', '1 - Infinity'] });
  const [dam] = model.networks;
  const results = [{ node: 'level', resultValues: [{ label: '1 - Infinity', value: 0.9 }] }];
  const open = {
    ...model,
    networks: [{ ...dam, nodes: dam.nodes.map((each) => (each.id === 'level' ? level : each)) }],
    dataSets: [{ id: 'open', observations: [], results }],
  } as unknown as Model;
  // The inputs of a report are taken from its mutual information, so a list of rows is all the
  // report needs.
  const notes = (...inputs: string[]) =>
    coarseStatesNotes(open, 'dam', {
      mutualInformation: inputs.map((sensitivityNode) => ({ sensitivityNode, mi: 1 })),
    } as SensitivityReport);
  // Rain is ranked too but lies above the level, so the sentence names alarm alone.
  expect(notes('rain', 'alarm')).toEqual([
    expect.stringContaining('“level” are too coarse to show what “alarm” tells'),
  ]);
  expect(notes('rain')).toEqual([]);
});

test('inputs are the nodes that can still move the target, and the others are left out with the reason', () => {
  const { eligible, leftOut } = sensitivityCandidates(model, true, choices);
  // The order is that of the nodes in the network, which the test of the automatic mode relies on.
  expect(eligible.map(({ n }) => n.id)).toEqual(['rain', 'level']);
  expect(leftOut.map(({ entry, reason }) => `${entry.n.id} ${reason}`)).toEqual([
    expect.stringMatching(/^wind can’t affect the target/),
    expect.stringMatching(/^height has a single state/),
  ]);
});

test('in another case the target stays while it can vary there', () => {
  // Alarm isn't observed in `known`, so it can remain the target.
  const moved = movedChoices(model, true, choices, { caseId: 'known' });
  expect(moved.target).toBe('alarm');
  // What is known of the level cuts the rain off.
  expect(moved.inputs).toEqual(new Set());
  // The level is observed there, so the target falls back to the first free node of the network,
  // which is rain.
  expect(movedChoices(model, true, { ...choices, target: 'level' }, { caseId: 'known' }).target).toBe('rain');
});

/**
 * With level as the target, rain and alarm are both eligible. Choosing rain alone makes this a
 * real selection, not a choice of all.
 */
const byHand: SensitivityChoices = {
  ...choices,
  ...{ mode: 'manual', target: 'level', inputs: new Set(['rain']) },
};

test('inputs chosen by hand stay in another case', () => {
  const other = { ...model, dataSets: [...model.dataSets, { id: 'other', observations: [], results: [] }] };
  // The new case observes nothing and one of two inputs was chosen, so the selection is kept.
  expect(movedChoices(other, true, byHand, { caseId: 'other' }).inputs).toEqual(new Set(['rain']));
  const all = { ...byHand, inputs: new Set(['rain', 'alarm']) };
  // Another target gives up the selection: alarm gets its own eligible inputs, rain and level.
  expect(movedChoices(other, true, all, { target: 'alarm' }).inputs).toEqual(new Set(['rain', 'level']));
});

// Each row changes part of `byHand` and tells whether that differs from the last run, which read
// rain for the target level.
test.each<[string, Partial<SensitivityChoices>, boolean]>([
  ['as they were', {}, false],
  // No run would read it.
  ['with an input that cannot vary', { inputs: new Set(['rain', 'height']) }, false],
  ['with another input', { inputs: new Set(['rain', 'alarm']) }, true],
  ['with all inputs, ranked', { mode: 'auto' }, true],
  ['with shorter bars', { clipTo: 90 }, true],
])('choices %s', (_, part, isOther) => {
  const now = { ...byHand, ...part };
  // No clipping is stored, and such settings open as 0 to 100; hence 90 is a change and 100 is
  // none.
  const settings: SensitivitySettings = {
    ...{ targetNode: 'level', mode: 'manual', sensitivityNodes: ['rain'] },
    reportSettings: { percentiles: [5, 95] },
  };
  expect(
    isChanged(
      model,
      true,
      { settings: { ...settings }, scope: { networkId: 'dam' } },
      now,
      sensitivityCandidates(model, true, now),
    ),
  ).toBe(isOther);
});

test('where all inputs are chosen, another case has all of its own', () => {
  // With rain observed, level is the one input left for alarm, so choosing it means choosing all.
  const dataSets = [
    { id: 'windy', observations: [{ node: 'rain', entries: [{ value: 'a' }] }], results: [] },
  ];
  const cases = { ...model, dataSets: [...model.dataSets, ...dataSets] } as unknown as Model;
  const windy: SensitivityChoices = {
    ...choices,
    mode: 'manual',
    caseId: 'windy',
    inputs: new Set(['level']),
  };
  // In `open` nothing is observed, so “all” now means rain and level.
  const now = movedChoices(cases, false, windy, { caseId: 'open' });
  expect(now.inputs).toEqual(new Set(['rain', 'level']));
  const settings: SensitivitySettings = {
    ...{ targetNode: 'alarm', mode: 'manual', dataSetId: 'windy', sensitivityNodes: ['level'] },
    reportSettings: { percentiles: [5, 95] },
  };
  const candidates = sensitivityCandidates(cases, false, now);
  // The input that came with the case is no change by the user, though the last run read one input
  // and this would read two.
  expect(
    isChanged(cases, false, { settings: { ...settings }, scope: { networkId: 'dam' } }, now, candidates),
  ).toBe(false);
});

test('discretisation refuses more than 50 inputs', () => {
  const candidates = sensitivityCandidates(model, false, choices);
  // One entry repeated 51 times will do, because the refusal looks at the number of inputs and not
  // at what they are.
  const inputs = Array(51).fill(candidates.eligible[0]);
  expect(refusalOf({ ...choices, mode: 'manual' }, candidates, inputs, false)).toMatch(
    /^51 input nodes .* 50\.$/,
  );
  // The limit holds for discretisation alone; with particles the same 51 inputs pass.
  expect(refusalOf(choices, candidates, inputs, true)).toBe('');
});

const asked = vi.mocked(runSensitivity);
// The reset also drops answers that a test queued and didn't use. `void` matters: Vitest would
// take a returned function for a clean-up, and `mockReset` returns the mock, which is one.
beforeEach(() => void asked.mockReset());
/**
 * A new controller for each run, which nothing aborts.
 */
const run = () => ({ signal: new AbortController().signal, calcId: 'one' });
/**
 * The candidates and inputs come from the shared choices; `more` changes just the choices that are
 * passed along.
 */
const question = (more: Partial<SensitivityChoices> = {}) => {
  const candidates = sensitivityCandidates(model, true, choices);
  return {
    ...{ model, candidates, usesParticles: true },
    ...{ choices: { ...choices, ...more }, inputs: candidates.eligible },
  };
};

test('the automatic mode ranks all inputs first and then reads them in that order', async () => {
  // The reverse of the eligible order, so that the second request shows whether the ranking was
  // followed.
  const rows = ['level', 'rain'].map((sensitivityNode) => ({ sensitivityNode, mi: 1 }));
  // The first answer is the ranking and the second the full report. Both name `x` as not covered,
  // to show that the merged list has it once.
  asked.mockResolvedValueOnce({ mutualInformation: rows, reportSummary: { driversNotCovered: ['x'] } });
  asked.mockResolvedValueOnce({ tables: [], reportSummary: { driversNotCovered: ['x', 'y'] } });
  const { report } = await readSensitivity(question(), run());
  // The configuration is the second argument of `runSensitivity`, after the model.
  const configs = asked.mock.calls.map(([, config]) => config);
  expect(configs[0]).toMatchObject({
    mutualInformationOnly: true,
    engine: 'tpx',
    sensitivityNodes: ['rain', 'level'],
  });
  expect(configs[1]).toMatchObject({ sensitivityNodes: ['level', 'rain'], dataSet: 'open' });
  // The ranking comes from the first answer, as the second has none; the count is that of the
  // eligible inputs, rain and level.
  expect(report).toMatchObject({
    ...{ mutualInformation: rows, miEligibleCount: 2 },
    reportSummary: { driversNotCovered: ['x', 'y'] },
  });
});

test('discretisation stands in where the particle engine refuses, but not for lost particles or after a cancel', async () => {
  const manual = question({ mode: 'manual' });
  // The particle engine refuses and the next call, by discretisation, succeeds.
  asked.mockRejectedValueOnce(new Error('Too wide.')).mockResolvedValueOnce({ tables: [] });
  const { report, engine } = await readSensitivity(manual, run());
  // The report keeps the words of the refusal, so the page can tell why another engine stood in.
  expect({ engine, refused: report.fallback?.refused }).toEqual({ engine: 'dd', refused: 'Too wide.' });

  // Particles that are no longer loaded are a trouble to report, not a refusal of the model.
  asked.mockRejectedValueOnce(markedError('They are no longer loaded.', { reason: 'model_not_cached' }));
  await expect(readSensitivity(manual, run())).rejects.toThrow('no longer loaded');
  asked.mockRejectedValueOnce(new Error('Too wide.'));
  // The signal is aborted before the run, so the same refusal as above is passed on instead of
  // starting a second engine.
  await expect(readSensitivity(manual, { signal: AbortSignal.abort(), calcId: '' })).rejects.toThrow(
    'Too wide.',
  );
  // Two calls for the first run and one for each of the others: neither of those went on to
  // discretisation.
  expect(asked).toHaveBeenCalledTimes(4);
});

test('a result of one case is not shown for another', () => {
  const analysis = {
    id: 's',
    kind: 'sensitivity' as const,
    title: '',
    scope: { networkId: 'dam', dataSetId: 'open' },
    settings: {},
  };
  const report = { tables: [] };
  // Data without `byCase` belongs to the case of the scope, here `open`.
  expect(reportOfCase({ ...analysis, data: report }, 'open')).toBe(report);
  expect(reportOfCase({ ...analysis, data: report }, 'known')).toBeUndefined();
  // A report stored by case is found even though the scope names another one.
  expect(reportOfCase({ ...analysis, data: { byCase: { known: report } } }, 'known')).toBe(report);
});

test('the strongest inputs are those with the widest bars, in all parts of the report', () => {
  const inputs = ['a', 'b', 'c'].map((sensitivityNode) => ({ sensitivityNode }));
  // The widths rank the inputs b, c, a, while the mutual information lists them a, b, c.
  const diffs = [1, 3, 2];
  const report: SensitivityReport = {
    mutualInformation: inputs.map((input) => ({ ...input, mi: 1 })),
    tornadoGraphs: [{ graphBars: inputs.map((input, i) => ({ ...input, diff: diffs[i] })) }],
    tables: inputs.map((input) => ({ ...input, headerRow: [], rows: [] })),
  };
  const top = keepTopInputs(report, 2);
  const ids = (list: { sensitivityNode?: string }[] = []) =>
    list.map((each) => each.sensitivityNode).join('');
  // The ranking is cut to its own first two, a and b. The bars and tables keep the two widest, b
  // and c.
  expect([ids(top.mutualInformation), ids(top.tornadoGraphs![0].graphBars), ids(top.tables)]).toEqual([
    'ab',
    'bc',
    'bc',
  ]);
  // With nothing to cut, the very same report comes back and not a copy.
  expect(keepTopInputs(report, 3)).toBe(report);
});

test('inputs of one name tell their network', () => {
  const input = (name: string, network: string) => ({
    sensitivityNode: name,
    sensitivityName: name,
    sensitivityNetwork: network,
  });
  const ranked = [input('Weeks', 'site'), input('Rain', 'site')];
  const report = { mutualInformation: ranked.map((each) => ({ ...each, mi: 1 })) };
  const network = (id: string, names: string[]) => ({
    id,
    name: id.toUpperCase(),
    nodes: names.map((name) => node(name)),
  });
  // The other one is not among the strongest inputs, but in the model.
  const networks = [network('site', ['Weeks', 'Rain']), network('costs', ['Weeks'])];
  // `Weeks` is in both networks and gets the name of its own; `Rain` is in one and stays as it is.
  const { mutualInformation } = withDistinctInputs(report, { ...model, networks } as unknown as Model);
  expect(mutualInformation!.map(({ sensitivityName }) => sensitivityName)).toEqual(['Weeks · SITE', 'Rain']);
});

test('percentiles pair into bands from the outside, and a curve that says nothing is not drawn', () => {
  // At x = 1 the values run from 0 to 2 for 5 and 95, and from 0.5 to 1.5 for 25 and 75.
  const points = [1, 10, 100].map((x) => ({
    ...{ x, mean: x },
    percentiles: { 5: x - 1, 25: x - 0.5, 50: x, 75: x + 0.5, 95: x + 1 },
  }));
  const shape = curveShape({ points }, [5, 25, 50, 75, 95])!;
  // 5 pairs with 95 and 25 with 75, the outer band first; 50 has no partner and gives no band.
  expect(shape.bands.map(({ lower, upper }) => [lower[0], upper[0]])).toEqual([
    [0, 2],
    [0.5, 1.5],
  ]);
  // A mean of 4 at each point and no percentiles leave nothing to show.
  expect(curveShape({ points: points.map(({ x }) => ({ x, mean: 4 })) }, [5, 95])).toBeUndefined();
  // Between two points the curve is a straight line: its control points lie on it, one sixth of
  // the way in from each end.
  expect(
    smoothCurvePath(
      [
        [0, 0],
        [6, 12],
      ],
      true,
    ),
  ).toBe(' C 1 2 5 10 6 12');
});

test('texts of the user and of the engine', () => {
  // Commas and spaces both separate; 5 is kept once, 101 and -1 are out of range, and the rest is
  // sorted.
  expect(parsePercentiles('95, 5 50,5,101, -1,')).toEqual([5, 50, 95]);
  // Very small and very large numbers turn to powers of ten, but 0 doesn't. Texts for no finite
  // number become a dash, whatever their case or leading space, and other words stay.
  expect([0.0005, 2.5e6, 0, 2.5, 'NaN', ' -infinity', 'High'].map(sensitivityCellText)).toEqual([
    ...['5.00e-4', '2.50e+6', '0', '2.5'],
    ...['—', '—', 'High'],
  ]);
  // The network's name must end before “ The NPT”, though no punctuation parts them.
  expect(
    explainSensitivityError(
      markedError(
        'Expression errors discovered in network: Dam The NPT of node "Level" contains no probability',
        { reason: 'empty_table' },
      ),
    ),
  ).toMatch(/^The model didn't finish calculating — network “Dam”, node “Level” produced/);
});
