/*
 * Answers a group that holds a learning construct by trying routes in order: the posterior that
 * the spec's kind offers, then parts solved around the posterior mode, then particles. The first
 * two give way by returning undefined, so control falls through to the next. Sampling and plan are
 * made once and handed down, and every random stream used here starts from the seed and the place
 * of the group. Whichever of the last two routes answers, its evidence is then corrected by the
 * layout and design terms, and a summary is added for each construct.
 */
import { createHash } from 'node:crypto';
import { entryOf } from '../../common/document/entryOf';
import type { LearningConstruct } from '../../common/document/learningTypes';
import type { ExactForm, LearnedNode } from '../../common/document/resultTypes';
import type { GroupAnswer, GroupTask, SolverContext } from '../document/groupAnswer';
import { nodeKey } from '../document/networkModel';
import { type Plan, planOf } from '../particles/particlePlan';
import { calculate, emptyPopulation } from '../particles/population';
import { drawGroup, sizesOf } from '../particles/replicates';
import { aboveFindings, isFound, type Sampling, samplingOf } from '../particles/sampling';
import { solveParticles } from '../particles/solveParticles';
import type { Step } from '../particles/steps';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import { neverStop } from '../work/stop';
import { answersOf } from './answers';
import { constructInNodes } from './dataTokens';
import { differentDraws, effectiveSample } from './effectiveSample';
import { heldFit } from './heldFit';
import type { KindRules } from './kinds/kindRules';
import { isLearnable, kindRules } from './kinds/kindTable';
import { type SolvedPart, solvedPart } from './solvedPart';
import { finiteText, isGenerated, solveFromSpec } from './solveFromSpec';

/**
 * Solves the network of a learning construct: parameters with conjugate priors in closed form, others together around
 * the place where the data leave them. Everything else follows from their draws. What cannot be solved so is sampled as
 * any other network.
 */
export async function solveLearning(
  task: GroupTask,
  named: readonly LearningConstruct[],
  context: SolverContext,
): Promise<GroupAnswer> {
  // The nodes are searched for a construct only when the caller names none, so named constructs
  // take precedence.
  const own = named.length ? undefined : await constructInNodes(task.group);
  const constructs = own ? [own] : named;
  if (!constructs.length)
    throw new Refusal(
      'This network holds its data in a node that only its learning analysis can read. Calculate that analysis instead.',
    );
  const sampling = samplingOf(task);
  const { known } = sampling;
  // What is fed or set by hand may stand beside what is learned, as the inputs of a prediction do, not among it.
  const above = aboveFindings(sampling);
  // Index by index, this asks whether anything above the findings is fed from another group or set
  // by hand.
  const moved = [...above].some((index) => task.feeds.has(index) || known[index].set !== undefined);
  // Both cases return the sampler's answer as it stands, with neither the layout term nor an entry
  // on learning.
  if (moved || known.some(({ impossible }) => impossible)) return solveParticles(task, context);
  // The sampled mode switches off the solved parts below, but a network with generated nodes still
  // goes by its spec.
  const closed = task.group.model.settings.particle.calculationMode !== 'sampled';
  const [construct] = constructs;
  // With two or more constructs the rules stay undefined, which skips the spec route altogether.
  const rules =
    constructs.length === 1 && isLearnable(construct.kind) ? await kindRules(construct.kind) : undefined;
  // Kinds without hasPosterior count as having one for every spec.
  if (
    rules?.posterior &&
    (rules.hasPosterior?.(construct.spec) ?? true) &&
    (closed || task.group.variables.some(isGenerated))
  ) {
    // An undefined answer means that the network can still be handled below, whereas a Refusal
    // thrown inside ends the calculation.
    const answer = await solveFromSpec(task, sampling, construct, rules, context);
    if (answer) return answer;
  }
  const plan = planOf(sampling, keyOf(task));
  const laws = await lawsOf(sampling, constructs);
  // Layouts hold the same data with different constants; their evidence is that of the data.
  const layout = laws.reduce((sum, { term }) => sum + term, 0);
  // This is undefined both in sampled mode and where the parts cannot be solved, and the particles
  // take over in either case.
  const solved = closed ? await solvedParts(task, sampling, plan, laws, context) : undefined;
  const answer = solved?.answer ?? (await solveParticles(task, context));
  const { draws } = answer;
  // An answer may come without draws, and then the number asked for stands in as the count.
  const how = { exact: answer.exactEvidence, solved: !!solved, count: draws?.count ?? task.count };
  const sizesIn = ({ network, roles }: LearningConstruct) =>
    new Map(
      task.group.variables.flatMap(({ node, index }): [string, number][] => {
        const { role = '', working } = entryOf(roles, node.id) ?? {};
        // Ids are looked up without their network, so nodes of other networks must be dropped
        // first or they could take a role that is not theirs. Working nodes are not reported.
        if (task.group.model.networks[node.network].id !== network || working) return [];
        const sampled = !node.states && ['parameter', 'hyperparameter'].includes(role);
        // Columns are measured only after sampling. A solved answer brings its own sizes, and its
        // exact parts have none.
        const column = sampled && !solved ? draws?.columns[index] : undefined;
        const size = column ? differentDraws(column, draws?.weights) : solved?.sizes.get(index);
        return size === undefined ? [] : [[node.id, size]];
      }),
    );
  // The layout term applies to both routes. The design term is taken off only after sampling,
  // because learnedParts leaves the design steps out of its parts and so never counts them.
  return {
    ...answer,
    logEvidence: answer.logEvidence + layout - (solved ? 0 : designTerm(sampling, plan)),
    learning: constructs.map((each) => learnedNetwork(each, sizesIn(each), how)),
  };
}

function keyOf({ group, address }: GroupTask) {
  return { seed: group.model.settings.particle.seed, group: address.place };
}

/**
 * Turns the learned columns into a full answer: constants and learned variables are given as
 * columns, and drawGroup is asked for the group with these in place.
 */
async function solvedParts(
  task: GroupTask,
  sampling: Sampling,
  plan: Plan,
  laws: { forms: [number, ExactForm][] }[],
  context: SolverContext,
): Promise<{ answer: GroupAnswer; sizes: LearnedParts['sizes'] } | undefined> {
  // A tolerant plan, a plan without blocks or a single step set apart rules this route out, and
  // the caller samples instead.
  if (plan.tolerant || !plan.blocks.length || plan.blocks.flat().some(({ apart }) => apart)) return undefined;
  // Kept as a function so that nothing is solved before it is called, directly or through heldFit.
  const make = () => learnedParts(task, sampling, plan, context);
  // What other groups pass on is too much to compare.
  const learned = task.feeds.size ? make() : await heldFit(task, basisOf(task, sampling), context, make);
  if (!learned) return undefined;
  // learnedParts splits the count in the same way, so its columns have exactly this many rows.
  const { replicates, size } = sizesOf(task.count);
  const count = replicates * size;
  const columns: (Float64Array | undefined)[] = [];
  const alike = new Map<number, Float64Array>();
  for (const { variable, value } of plan.constants) {
    // Constants of equal value share one column: three of them at 0 need a single array. Writing
    // into one in place would therefore change them all.
    if (!alike.has(value)) alike.set(value, sharedColumn(count).fill(value));
    columns[variable.index] = alike.get(value);
  }
  // These come after the constants, so a learned column wins where an index has both.
  for (const [index, values] of learned.columns) columns[index] = values;

  // The array has holes, and keys() visits holes too, hence the filter.
  const variables = new Set([...columns.keys()].filter((index) => columns[index]));
  const draws = { ...drawGroup(task, count, { variables, columns }, context.stop), replicates };
  const { sizes, logEvidence, variance, exact } = learned;
  const answer: GroupAnswer = {
    variables: answersOf(sampling, draws, {
      forms: new Map(laws.flatMap(({ forms }) => forms)),
      closed: learned.forms,
      learned: new Set(learned.columns.keys()),
      averaged: learned.averaged,
    }),
    logEvidence,
    exactEvidence: exact,
    draws,
    mode: 'islands',
    route: exact ? 'conjugate learning' : 'learning around the posterior mode',
    diagnostics: exact ? {} : { evidence: { se: Math.sqrt(variance) } },
  };
  return { answer, sizes };
}

/** All that the parts of a group have learned. */
interface LearnedParts {
  /** Draws by variable. */
  columns: Map<number, Float64Array>;
  /** How many independent draws these are worth, where they are not exact. */
  sizes: Map<number, number>;
  /**
   * Filled only by parts without free dimensions, whose laws are exact.
   */
  forms: Map<number, ExactForm>;
  /**
   * Variables of the parts with free dimensions whose law is known once those parameters are
   * drawn.
   */
  averaged: Set<number>;
  logEvidence: number;
  /**
   * The squared errors of the parts' log evidence, added up; exact parts add 0.
   */
  variance: number;
  exact: boolean;
}

/**
 * Solves each block on its own and draws from it once per replicate. The evidence of the blocks
 * multiplies, so their logarithms are added.
 */
function learnedParts(
  task: GroupTask,
  sampling: Sampling,
  plan: Plan,
  { stop }: SolverContext,
): LearnedParts | undefined {
  const { replicates, size } = sizesOf(task.count);
  const parts: SolvedPart[] = [];
  for (const steps of plan.blocks) {
    const own = steps.filter((step) => !isDesign(sampling, step));
    // A block made up of design steps alone has nothing to learn.
    if (!own.length) continue;
    const part = solvedPart(sampling, own, plan.constants, stop);
    // One part that cannot be solved gives up the whole group. All parts are solved before any is
    // drawn from, so no draws are wasted.
    if (!part) return undefined;
    parts.push(part);
  }

  const columns = new Map<number, Float64Array>();
  const sizes = new Map<number, number>();
  let logEvidence = 0;
  let variance = 0;
  for (const part of parts) {
    const evidence: number[] = [];
    for (let replicate = 0; replicate < replicates; replicate++) {
      const drawn = part.draw(size, { ...keyOf(task), replicate });
      // Evidence of zero leaves this route too. It also keeps logMean from subtracting -Infinity
      // from itself, which would give NaN.
      if (drawn.logEvidence === -Infinity) return undefined;
      evidence.push(drawn.logEvidence);
      for (const [index, values] of drawn.columns) {
        if (!columns.has(index)) columns.set(index, sharedColumn(replicates * size));
        // Each replicate fills its own stretch: with a size of 1000, replicate 2 begins at row
        // 2000.
        columns.get(index)!.set(values, replicate * size);
        if (part.dimensions) sizes.set(index, (sizes.get(index) ?? 0) + drawn.effective);
      }
    }
    const { mean, error } = logMean(evidence);
    logEvidence += mean;
    variance += part.dimensions ? error ** 2 : 0;
  }
  return {
    ...{ columns, sizes, logEvidence, variance },
    forms: new Map(parts.flatMap((part) => [...part.forms])),
    averaged: new Set(parts.flatMap((part) => (part.dimensions ? part.learned : []))),
    exact: parts.every(({ dimensions }) => !dimensions),
  };
}

/** The document, and all that the case says of the group itself. */
function basisOf({ group, setting, address }: GroupTask, { known }: Sampling) {
  const { token, particle, without } = address;
  // A variable without constants leaves an empty list, so the position in the outer list still
  // tells which variable is meant.
  const constants = group.variables.map(({ node }) => [...(setting.constants.get(nodeKey(node)) ?? [])]);
  // Plain JSON writes infinite numbers as null, so an open range would read the same towards
  // either end without finiteText.
  const said = JSON.stringify([known, constants, without], finiteText);
  return {
    network: group.model.networks[group.group.networks[0]].id,
    of: `${token} ${particle}`,
    known: createHash('sha256').update(said).digest('hex'),
  };
}

/** The trials of a count are no outcome: they are known because someone chose them. */
function isDesign({ known }: Sampling, { variable: { index, parents, node } }: Step) {
  // The value is compared with undefined, so a known count of 0 is a design too.
  return known[index].value !== undefined && !parents.length && node.type === 'IntegerInterval';
}

/** What sampling counts for them all the same. */
function designTerm(sampling: Sampling, { blocks }: Plan): number {
  const steps = blocks.flat().filter((step) => isDesign(sampling, step));
  if (!steps.length) return 0;
  // The steps have no parents and known values, so no shared columns are needed and a population
  // of one shows their weight.
  const around = { sampling, shared: [], key: { seed: 0 }, stop: neverStop, first: 0 };
  const population = emptyPopulation(steps, 1, around);
  calculate(population, steps);
  return population.draws.weight[0];
}

/** What the constructs know of their own nodes in closed form, and what makes their evidence comparable. */
async function lawsOf({ group, known }: Sampling, constructs: readonly LearningConstruct[]) {
  const { variables, model } = group;
  return Promise.all(
    constructs
      .filter(({ kind }) => isLearnable(kind))
      .map(async ({ kind, network, spec, roles }) => {
        const rules: KindRules = await kindRules(kind);
        const own = variables.filter(({ node }) => model.networks[node.network].id === network);
        const places = new Map(own.map(({ node, index }) => [node.id, index]));
        // What is known beside the data changes more than the data's own laws say.
        const plain = own.every(
          ({ node, index }) => !isFound(known[index]) || entryOf(roles, node.id)?.working,
        );
        // An id outside this network looks up index -1, which yields undefined rather than another
        // node's finding.
        const knownOf = (node: string) => known[places.get(node) ?? -1];
        const leastOf = (node: string) => {
          const [range, ...others] = knownOf(node)?.ranges ?? [];
          // Only a single range open at the top has a least value: from 3 to Infinity gives 3,
          // while 3 to 10, or two ranges, gives undefined.
          return range?.upper === Infinity && !others.length ? range.lower : undefined;
        };
        // Without plain findings this is false, and no laws are taken from the kind; the layout
        // term below is still returned.
        const closed = plain && rules.closedLaws?.(spec, (node) => knownOf(node)?.value, leastOf);
        const forms = [...(closed || [])].flatMap(([node, form]): [number, ExactForm][] => {
          const index = places.get(node);
          return index === undefined ? [] : [[index, form]];
        });
        return { forms, term: rules.layoutTerm?.(spec) ?? 0 };
      }),
  );
}

function learnedNetwork(
  { network, kind }: LearningConstruct,
  sizes: ReadonlyMap<string, number>,
  { exact, solved, count }: { exact: boolean; solved: boolean; count: number },
): LearnedNode {
  const method = exact
    ? 'conjugate updates'
    : solved
      ? 'weighted draws around the posterior mode, the rest in closed form'
      : 'particles led to the data step by step';
  // An exact answer passes no sizes, since its draws come straight from the laws.
  const effective = effectiveSample(exact ? new Map() : sizes, count);
  return {
    node: String(network),
    construct: 'network',
    model: kind,
    method,
    ...(exact && { exact: 'exact: conjugate priors updated in closed form' }),
    particles: count,
    ess: effective.effectiveSampleSize,
    summary: { method, ...effective },
  };
}

/**
 * Averages the evidence itself, not its logarithms. The highest is taken out first so that the
 * exponentials don't all vanish. For -1000 and -1000.693 they become 1 and 0.5, the mean is 0.75
 * and the result about -1000.288.
 */
function logMean(logarithms: number[]): { mean: number; error: number } {
  const highest = Math.max(...logarithms);
  const each = logarithms.map((logarithm) => Math.exp(logarithm - highest));
  const mean = each.reduce((sum, value) => sum + value, 0) / each.length;
  const squares = each.reduce((sum, value) => sum + (value - mean) ** 2, 0);
  // The error is relative to the mean, which is about the error of its logarithm: 0.25 / 0.75 =
  // 0.33 for the values 1 and 0.5. A single value gives 0, as the divisor is held at 1 or more.
  const error = Math.sqrt(squares / Math.max(1, each.length - 1) / each.length) / mean;
  return { mean: highest + Math.log(mean), error };
}
