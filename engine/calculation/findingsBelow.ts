import { sameValues } from '../document/calculationGroup';
import type { GroupAnswer, JointDraws, SolverContext } from '../document/groupAnswer';
import { isLearning } from '../document/learningGroups';
import type { CaseSetting, EngineModel, Finding, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { settingOfNumbers } from '../document/numberSetting';
import { preparedGroup } from '../document/preparedGroup';
import { type RandomKey, randomStream } from '../numeric/random';
import { effectiveSize } from '../results/errors';
import { unlessRefused } from '../work/refusal';
import type { Doubts } from './doubts';
import { isRelated, meetsAgain } from './feeds';
import { takenDraws } from './passedDraws';
import { type Solved, solveInStages } from './solveInStages';
import type { Source } from './sources';

/**
 * What a group finds of a node that it takes from an earlier one also tells of all else that it takes from there, and few draws
 * of the source may agree with it. So the source is solved again with the finding, for this reader alone. `withEvidence`: the
 * reader's answer also says how likely the findings were there.
 */
export async function sourcesAsFound(
  model: EngineModel,
  place: number,
  sources: Map<ModelNode, Source>,
  setting: CaseSetting,
  context: SolverContext,
): Promise<{ sources: Map<ModelNode, Source>; withEvidence(answer: GroupAnswer): GroupAnswer }> {
  const found = new Map<Solved, Map<string, Finding>>();
  const { group, fed } = preparedGroup(model, place);
  if (group.group.engine === 'dd') return { sources, withEvidence: (answer) => answer };
  for (const { variable, source } of fed) {
    const { solved } = sources.get(source)!;
    const key = nodeKey(source);
    if (!solved?.answer.variables.length || isLearning(solved.task)) continue;
    if (setting.findings.has(key) || setting.interventions.has(key)) continue;
    const { children, as } = group.variables[variable];
    const takers = children.flatMap((child) =>
      group.variables[child].copies ? group.variables[child].as : [],
    );
    const finding = [...as, ...takers]
      .filter((node) => sameValues(node, source) && !setting.interventions.has(nodeKey(node)))
      .map((node) => setting.findings.get(nodeKey(node)))
      .find((each) => each && isCertain(each));
    if (finding && !isCommon(solved, key, finding))
      found.set(solved, new Map(found.get(solved)).set(key, finding));
  }
  const known = new Map(sources);
  const changes: [before: GroupAnswer, again: GroupAnswer][] = [];
  for (const [solved, findings] of found) {
    const { task, answer } = solved;
    const read = fed.map(({ source }) => source).filter((node) => sources.get(node)!.solved === solved);
    const isDrawn = (node: ModelNode) =>
      answer.variables[task.group.positions.get(nodeKey(node))!].marginal.kind === 'draws';
    const from = task.address.place;
    // The law of a single node can be cut to what was found, and its number may be known.
    const isKnown = !read.some(isDrawn) || [...findings.values()].every(isNumberFound);
    if (read.length < 2 && isKnown && !meetsAgain(model, from, place)) continue;
    // Its draws stand beside those of other sources, or the finding would change a figure that the source reads of itself.
    const readsItself = preparedGroup(model, from).numbers.some((number) => number.variable !== undefined);
    if (readsItself || isRelated(model, place, from)) continue;
    const again = await unlessRefused(() => solvedWith(model, solved, findings, context));
    if (!again) continue;
    changes.push([answer, again.answer]);
    for (const node of read) known.set(node, { ...sources.get(node)!, solved: again });
  }
  return { sources: known, withEvidence: (answer) => changes.reduce(withChange, answer) };
}

function withChange(answer: GroupAnswer, [before, again]: [before: GroupAnswer, again: GroupAnswer]) {
  const all = [answer, before, again];
  const errors = all.map(({ diagnostics }) => diagnostics?.evidence?.se ?? 0);
  const evidence = { ...answer.diagnostics?.evidence, se: Math.hypot(...errors) };
  const { sourceDraws = Infinity } = answer;
  return {
    ...answer,
    // What its source rests on now, the answer rests on as well.
    ...(again.sourceDraws !== undefined &&
      !again.sourcesFound && { sourceDraws: Math.min(sourceDraws, again.sourceDraws) }),
    logEvidence: answer.logEvidence + again.logEvidence - before.logEvidence,
    exactEvidence: all.every(({ exactEvidence }) => exactEvidence),
    diagnostics: { ...answer.diagnostics, evidence },
  };
}

/** Whether so large a share of the draws tells all that there is to say. */
export function isEnough(share: number, count: number): boolean {
  return share * count >= Math.min(0.1 * count, ENOUGH);
}

const ENOUGH = 1000;

function isCommon({ task, answer: { draws } }: Solved, key: string, finding: Finding): boolean {
  const { group, setting } = task;
  const { findings } = settingOfNumbers(group, { ...setting, findings: new Map([[key, finding]]) });
  const [[found, told]] = findings;
  // Hardly a draw has the very number that was found.
  if (!draws || told.kind === 'value' || isNumberFound(finding)) return false;
  const column = draws.columns[group.positions.get(found)!];
  const agrees = (value: number) =>
    told.kind === 'state'
      ? value === told.state
      : told.kind === 'likelihood'
        ? told.weights[value] > 0
        : told.ranges.some(({ lower, upper }) => lower <= value && value <= upper);
  const { count, weights } = draws;
  const counting = column.map((value, i) => (agrees(value) ? (weights?.[i] ?? 1) : 0));
  return isEnough(effectiveSize({ count, weights: counting }) / count, count);
}

function isNumberFound(finding: Finding) {
  return finding.kind === 'state' && finding.value !== undefined;
}

/** It rules out all else, and says nothing of what is left: so it can be told twice. */
function isCertain(finding: Finding): boolean {
  if (finding.kind === 'state' || finding.kind === 'value') return finding.kind === 'state';
  return !!finding.ranges?.every(({ weight }) => weight === 1);
}

/** The last answer of each source: many readers may have found the same. */
const lastAnswers = new WeakMap<Solved, { found: string; again: Solved }>();

async function solvedWith(
  model: EngineModel,
  source: Solved,
  findings: ReadonlyMap<string, Finding>,
  context: SolverContext,
): Promise<Solved> {
  const found = JSON.stringify([...findings]);
  const last = lastAnswers.get(source);
  if (last?.found === found) return last.again;
  const solved = await solveAgain(model, source, findings, context);
  const trace = Array.from(found).reduce((sum, letter) => Math.imul(31, sum) + letter.charCodeAt(0), 0);
  const key = { seed: model.settings.particle.seed, group: source.task.address.place, node: trace };
  const again = { ...solved, answer: withDraws(solved.answer, (draws) => shuffled(draws, key)) };
  lastAnswers.set(source, { found, again });
  return again;
}

const ORDER = 106;

/** The answer with all draws changed, also those that it has yet to make. */
function withDraws(answer: GroupAnswer, changed: (draws: JointDraws) => JointDraws): GroupAnswer {
  const { draws, drawJointly, drawWeighed, drawRoughly } = answer;
  return {
    ...answer,
    ...(draws && { draws: changed(draws) }),
    ...(drawJointly && { drawJointly: (count: number) => changed(drawJointly(count)) }),
    ...(drawWeighed && { drawWeighed: (count: number) => changed(drawWeighed(count)) }),
    ...(drawRoughly && { drawRoughly: (count: number) => changed(drawRoughly(count)) }),
  };
}

/**
 * The draws in an order of their own. The same random numbers would tie them to those without the finding, or with another one,
 * beside which a later group may read them by their positions.
 */
function shuffled(draws: JointDraws, key: RandomKey): JointDraws {
  const { count, replicates, weights } = draws;
  const random = randomStream({ ...key, purpose: ORDER });
  const size = count / replicates;
  const index = Int32Array.from({ length: count }, (_, i) => i);
  for (let i = count - 1; i > 0; i--) {
    const first = i - (i % size);
    const other = first + Math.floor(random.uniform() * (i - first + 1));
    [index[i], index[other]] = [index[other], index[i]];
  }
  return {
    ...draws,
    columns: takenDraws(draws, index).columns,
    ...(weights && { weights: weights.map((_, i) => weights[index[i]]) }),
  };
}

function solveAgain(
  model: EngineModel,
  { task: { address }, doubts }: Solved,
  found: ReadonlyMap<string, Finding>,
  context: SolverContext,
): Promise<Solved> {
  const told = (setting: CaseSetting) => ({ ...setting, findings: new Map([...setting.findings, ...found]) });
  const asked = { ...address, setting: told(address.setting) };
  if (!doubts) return solveInStages(model, asked, context);
  const moved: Doubts = {
    settings: doubts.without.map(({ task }) => told(task.address.setting)),
    isMoved: true,
    feeds: { whole: doubts.whole.task.address, without: doubts.without.map(({ task }) => task.address) },
  };
  return solveInStages(model, asked, context, moved);
}
