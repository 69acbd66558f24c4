/*
 * Checks the library's own items against what their texts claim. Each model file is parsed, put
 * into the model store, calculated with the test engine and compared with the figures in the
 * tables; the saved analyses are then answered again and compared too. Other tests look at the ids
 * and at the data sets. The model tests share one store, so each has to set its model before it
 * calculates and read the results only afterwards.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { buildLibraryIndex } from '../../../library/buildLibraryIndex';
import { answerCausal, isCausalAnalysis } from '../../analyses/causal/testing/answerCausal';
import { recomputeAnalysis } from '../../analyses/recompute/recomputeAnalysis';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { loadFunctionsMeta } from '../../model/bridge/functionsCatalogue';
import { parseModelText } from '../../model/document/readModelText';
import { repairModelAfterOpen } from '../../model/files/openRepairs';
import { useModelStore } from '../../model/store/modelStore';
import { findModelProblems } from '../../rules/problems/modelProblems';
import { libraryModelFileKeys, suggestedAnalyses } from './openLibraryItem';

/**
 * Built from the place of this test, so the tests do not depend on the folder they are started in.
 */
const LIBRARY = join(import.meta.dirname, '../../../library');
/**
 * Read while the module loads, because test.each needs the full list before the first test runs.
 */
const { items } = buildLibraryIndex(LIBRARY);
const read = (path: string, file: string) => readFileSync(join(LIBRARY, path, file), 'utf8');
/**
 * A function and not a constant: getState gives the state of that moment, and one held from before
 * a calculation would lack its results.
 */
const store = () => useModelStore.getState();

engineForTests();

/**
 * What the stories tell: item, case, node, figure, and by how much another seed may differ. The figure of a yes/no
 * node is the chance of "True", that of "node: state" the state's, that of a number its mean.
 */
const TOLD: [string, string, string, number, number][] = [
  ['first-diagnosis', 'Alarm', 'worn', 0.372, 0.0005],
  ['first-diagnosis', 'Alarm, oil hot', 'worn', 0.806, 0.0005],
  ['first-diagnosis', 'Alarm, oil normal', 'worn', 0.165, 0.0005],
  ['two-causes', 'Water', 'pipe', 0.135, 0.0005],
  ['two-causes', 'Water, after a dry night', 'pipe', 0.828, 0.0005],
  ['two-causes', 'Water, after heavy rain', 'pipe', 0.032, 0.0005],
  ['seeing-is-not-doing', 'Seen: took the course', 'faultless', 0.84, 0.0005],
  ['seeing-is-not-doing', 'Done: everybody is sent', 'faultless', 0.75, 0.0005],
  ['seeing-is-not-doing', 'Done: nobody is', 'faultless', 0.675, 0.0005],
  ['kidney-stones', 'Seen: open surgery', 'cured', 0.78, 0.0005],
  ['kidney-stones', 'Seen: small cut', 'cured', 0.826, 0.0005],
  ['front-door', 'Seen: smokers', 'cancer', 0.8525, 0.0005],
  ['front-door', 'Seen: others', 'cancer', 0.0975, 0.0005],
  ['will-the-money-last', 'No quotes yet', 'over', 0.68, 0.05],
  ['will-the-money-last', 'Timber quoted at 62', 'over', 0.8, 0.05],
  ['footbridge', 'As planned', 'late', 0.26, 0.05],
  ['footbridge', 'Borehole: soft', 'late', 0.35, 0.05],
  ['footbridge', 'Steel in week 8', 'late', 0.09, 0.05],
  ['cholera', 'Autumn of 1854', 'Deaths_in_100_houses_SouthwarkandVauxhall', 3.15, 0.005],
  ['cholera', 'Autumn of 1854', 'Deaths_in_100_houses_Lambeth', 0.38, 0.005],
  ['blue-cab', 'One witness says blue', 'cab: Blue', 0.414, 0.0005],
  ['blue-cab', 'Two witnesses say blue', 'cab: Blue', 0.738, 0.0005],
  ['tall-stranger', '165 cm', 'sex: Man', 0.28, 0.005],
  ['tall-stranger', '178 cm', 'sex: Man', 0.94, 0.005],
  ['tall-stranger', 'At least 185 cm', 'sex: Man', 0.996, 0.0005],
  ['two-out-of-three', 'As built', 'fails', 0.0013, 0.000005],
  ['two-out-of-three', 'No shared fault', 'fails', 0.000298, 0.000005],
  ['two-out-of-three', 'The shut-off failed', 'shared', 0.77, 0.005],
  ['triage', 'Nobody seen yet', 'colour: Red', 0.23, 0.005],
  ['triage', 'Does not walk, breathes calmly', 'colour: Yellow', 0.68, 0.0005],
  ['triage', 'And does what one says', 'colour: Yellow', 0.85, 0.0005],
  ['way-to-school', '3 km, dry', 'way: Bicycle', 0.56, 0.02],
  ['way-to-school', '3 km, rain', 'way: Bicycle', 0.22, 0.02],
  ['way-to-school', '8 km, rain', 'way: Bus', 0.92, 0.02],
  ['way-to-school', 'Came by bicycle', 'rain', 0.13, 0.02],
  ['signalman', 'Any day', 'late', 0.119, 0.0005],
  ['signalman', 'The train is late', 'snow', 0.355, 0.0005],
  ['signalman', 'The train is late', 'strike', 0.121, 0.0005],
  ['are-we-alone', 'What we know', 'alone', 0.7, 0.01],
  ['are-we-alone', 'What we know', 'size', -2.5, 0.05],
  ['wind-chill', 'Any day', 'danger', 0.136, 0.01],
  ['wind-chill', '−10 °C, wind 30', 'feels', -19.5, 0.05],
  ['wind-chill', '−10 °C, wind 60', 'feels', -22.6, 0.05],
  ['wind-chill', '−15 °C, wind 20', 'feels', -24.2, 0.05],
  ['storm-insurer', 'Any year', 'year', 10.2, 0.3],
  ['storm-insurer', 'Any year', 'covered', 2.1, 0.1],
  ['storm-insurer', 'Over 30 million', 'storms', 4.7, 0.1],
  ['one-frost', 'Nothing known', 'falls', 5.2, 0.05],
  ['one-frost', 'A jam at six', 'falls', 7.6, 0.05],
  ['one-frost', '9 falls', 'jam', 0.45, 0.005],
  ['horse-kicks', '1875 to 1894', 'Killed_in_a_year', 0.7, 0.005],
  ['horse-kicks', '1875 to 1894', 'Killed_in_a_year_XI', 1.24, 0.005],
  ['challenger', '31 °F', 'damage', 0.99, 0.01],
  ['challenger', '31 °F', 'lost', 0.15, 0.01],
  ['challenger', '45 °F', 'lost', 0.145, 0.005],
  ['challenger', '60 °F', 'damage', 0.735, 0.005],
  ['challenger', '60 °F', 'lost', 0.022, 0.002],
  ['challenger', '75 °F', 'damage', 0.097, 0.005],
  ['screening', 'Suspicious, one doctor', 'cancer', 0.092, 0.0005],
  ['screening', 'Suspicious, two doctors', 'cancer', 0.154, 0.0005],
  ['screening', 'Clear, one doctor', 'cancer', 0.001, 0.0005],
  ['screening', 'One doctor', 'scared', 6237, 5],
  ['screening', 'Two doctors', 'scared', 3465, 5],
  ['screening', 'One doctor', 'cost', 9.7, 0.05],
  ['screening', 'Two doctors', 'cost', 9.1, 0.05],
  ['nile-dam', 'Old dam, 84 promised', 'mu_1', 110, 0.6],
  ['nile-dam', 'Old dam, 84 promised', 'mu_2', 85, 0.4],
];

/** What they tell of the analyses saved with them, or of a run over time: item, where it stands, figure, tolerance. */
const TOLD_BY_ANALYSES: [string, string, number, number][] = [
  ['drill', 'analyses.0.data.byCase.Nothing known.results.recommended.figure', 20, 0.05],
  ['drill', 'analyses.0.data.byCase.Sounding: open.results.recommended.figure', 32.9, 0.05],
  ['polio', 'analyses.0.data.read.counterfactualOutcome.resultValues.1.value', 0.402, 0.0005],
  ['kidney-stones', 'analyses.0.data.outcomeLaws.byCase.All patients.0.1.value', 0.779, 0.0005],
  ['kidney-stones', 'analyses.0.data.outcomeLaws.byCase.All patients.1.1.value', 0.833, 0.0005],
  ['federalist', 'analyses.0.data.candidates.0.logPlausibility', -30.1, 0.05],
  ['federalist', 'analyses.0.data.candidates.1.logPlausibility', -9.2, 0.05],
  ['storm-insurer', 'analyses.0.data.cases.0.nodes.0.var.95', 31, 1],
  ['storm-insurer', 'analyses.0.data.cases.0.nodes.1.var.99', 30, 2.5],
  ['are-we-alone', 'analyses.0.data.tornadoGraphs.0.graphBars.3.valueMin', -7.9, 0.3],
  ['wind-chill', 'analyses.0.data.cells.0.4.mean', -32.5, 0.3],
  ['horse-kicks', 'analyses.0.data.candidates.0.logEvidence', -268.7, 0.05],
  ['horse-kicks', 'analyses.0.data.candidates.1.logEvidence', -274.1, 0.05],
  ['umbrella', 'networks.0.dbnResult.result.nodes.rain.probabilities.2.1', 0.31, 0.005],
  ['umbrella', 'networks.0.dbnResult.result.nodes.rain.filtered.2.1', 0.19, 0.005],
  ['challenger', 'analyses.0.data.candidates.1.bfBestOverThis', 15, 0.5],
];

/** What they tell of runs over time: item, case, yes/no node, step, its chance of "True" there, tolerance. */
const TOLD_OF_RUNS: [string, string, string, number, number, number][] = [
  ['nile-dam', 'Old dam, 84 promised', 'short', 30, 0.39, 0.015],
  ['nile-dam', 'High dam, 84 promised', 'short', 30, 0.06, 0.01],
  ['nile-dam', 'High dam, 84 promised', 'ever', 30, 0.37, 0.015],
  ['nile-dam', 'High dam, 80 promised', 'ever', 30, 0.07, 0.01],
  ['retirement', 'Spend 4', 'gone', 30, 0.14, 0.01],
  ['retirement', 'Spend 4', 'poor', 40, 0.05, 0.005],
  ['retirement', 'Spend 5', 'poor', 40, 0.13, 0.01],
  ['retirement', 'Spend 6', 'poor', 40, 0.25, 0.01],
];

/**
 * One row per model file, so an item with two of them is tested twice and one without any gives no
 * row. The file comes first in the pair because the test title prints the first value.
 */
const models = items.flatMap((item) =>
  libraryModelFileKeys(item).map((key) => [item.files[key], item] as const),
);

test.each(models)(
  '%s calculates without a problem, and says what its story tells',
  async (file, { id, path }) => {
    const stored = parseModelText(read(path, file));
    // Whoever opens it is told of no repair.
    expect(repairModelAfterOpen(stored, file, null).model).toEqual(stored);
    // From here on the model is read back from the store, since that is where the calculation
    // finds it and leaves its results.
    store().setModel(stored, {});
    expect(findModelProblems(store().model, await loadFunctionsMeta())).toEqual([]);
    await calculateCommand();
    const { model, calcError } = store();
    expect(calcError).toBeNull();
    // A dynamic network carries its result itself. For the others each data set must hold one
    // result per node: a network of 5 nodes with 2 data sets needs 5 results in each of them.
    for (const { id: network, kind, nodes, dbnResult } of model.networks)
      if (kind === 'dynamic') expect(dbnResult).toBeTruthy();
      else
        for (const { results } of model.dataSets)
          expect(results.filter((result) => result.network === network)).toHaveLength(nodes.length);

    // The tables leave out the first part of the id, so "cholera" stands for "zorvik/cholera".
    // Only the first member of a row is looked at, which lets the same test serve all three
    // tables; a row has to spell the item exactly to be picked up.
    const isToldHere = ([item]: readonly [string, ...unknown[]]) => id === `zorvik/${item}`;
    for (const [, caseId, told, figure, tolerance] of TOLD.filter(isToldHere)) {
      // "cab: Blue" gives the node cab and its state Blue, while a bare "worn" gives the node worn
      // and the state True.
      const [node, state = 'True'] = told.split(': ');
      // A case or node that the model lacks makes the destructuring throw, which fails the test as
      // it should.
      const { results } = model.dataSets.find((each) => each.id === caseId)!;
      const { resultValues, summaryStatistics } = results.find((result) => result.node === node)!;
      const chance = resultValues.find(({ label }) => label === state)?.value;
      // Where no state has the label, as for a number, the mean is compared instead. A chance of 0
      // still counts as a chance, because ?? passes over null and undefined only.
      expectNear(chance ?? summaryStatistics?.mean, figure, tolerance, `${caseId}, ${told}`);
    }

    for (const [, caseId, node, step, chance, tolerance] of TOLD_OF_RUNS.filter(isToldHere)) {
      const run = model.networks.find(({ kind }) => kind === 'dynamic')!.dbnCaseResults![caseId].result;
      // The table counts steps from 1 and the list from 0, so step 30 is read at position 29. The
      // second number of a step is the chance of "True".
      const told = run.nodes![node].probabilities![step - 1]![1];
      expectNear(told, chance, tolerance, `${caseId}, ${node} in step ${step}`);
    }

    // Answered one after the other and kept in the order of the model, because the paths in the
    // table name them by position, as in "analyses.0".
    const analyses = [];
    for (const analysis of model.analyses ?? [])
      analyses.push(
        isCausalAnalysis(analysis)
          ? await answerCausal(analysis)
          : await recomputeAnalysis({ model, calcId: id, signal: NEVER }, analysis),
      );
    // A path starts with "analyses" for the answers just worked out or with "networks" for the
    // results of the calculation above, so both are put into one object.
    for (const [, path, figure, tolerance] of TOLD_BY_ANALYSES.filter(isToldHere))
      expectNear(valueAt({ analyses, networks: model.networks }, path), figure, tolerance, path);
  },
);

/**
 * Nobody keeps the controller, so this signal is not aborted. It may stand below the test that
 * uses it, because the test body runs after the module has loaded.
 */
const NEVER = new AbortController().signal;

/**
 * A difference equal to the tolerance still passes: for 0.372 with 0.0005, 0.3724 is near enough
 * and 0.3726 is not. An undefined value turns into NaN, which fails the comparison, so a missing
 * result cannot slip through.
 */
function expectNear(value: unknown, figure: number, tolerance: number, what: string) {
  expect(Math.abs(Number(value) - figure), `${what}: ${value} for ${figure}`).toBeLessThanOrEqual(tolerance);
}

/**
 * Walks down one member per part, with list positions as keys: "analyses.0.data" takes analyses,
 * then 0, then data. Keys may hold blanks and colons but no dot, which would split them. A missing
 * member gives undefined to the end instead of throwing, so that expectNear can name the path.
 */
function valueAt(answers: object, path: string): unknown {
  const member = (value: unknown, key: string) => (value as Record<string, unknown> | undefined)?.[key];
  return path.split('.').reduce<unknown>(member, answers);
}

test('no two items share an id, by which the browser opens them', () => {
  // A set drops repeated ids, so it is smaller than the list as soon as two items share one.
  expect(new Set(items.map(({ id }) => id)).size).toBe(items.length);
});

test('the data sets hold the columns that they describe, suit what they suggest, and say where they are from', () => {
  const dataSets = items.filter(({ shelf }) => shelf === 'dataSet');
  // Without this, an index with no data sets would pass, as the loop below would check nothing.
  expect(dataSets.length).toBeGreaterThan(0);
  for (const entry of dataSets) {
    const { path, files, columns = [], real, source, storyText, summary, suggests, preview, rows } = entry;
    // Compares the names in order, so a column that has moved fails as well as one that is missing
    // or renamed.
    expect(parseDelimitedText(read(path, files.data))!.columns).toEqual(columns.map(({ name }) => name));
    // The suggestions worked out for the entry must match the listed ones in number and order too.
    expect(suggestedAnalyses(entry).map((kind) => kind.id)).toEqual(suggests);
    // Story and summary must both say "made up" for data that is not real, and neither may for
    // real data: real gives [false, false], not real gives [true, true].
    expect([storyText, summary].map((text) => /made up/.test(text!))).toEqual([!real, !real]);
    // Real data needs a citation and other data must have none. The flag has to be a true boolean,
    // since toBe would not take a missing one for false.
    expect(!!source?.citation).toBe(real);
    const counts = preview?.histogram?.counts;
    // A histogram must account for the rows exactly: counts of 3, 5 and 2 need 10 rows. The sum
    // has no starting value, so an empty list of counts would throw.
    if (counts) expect(counts.reduce((sum, count) => sum + count)).toBe(rows);
  }
});
