/*
 * Writes a learned analysis as a network of plain nodes with the numbers put in. Regressions go to
 * `exportRegression`; kinds with `writeFitted` write their own nodes, at first without figures
 * and, if that gives nothing, with learned ones; the others hand their laws to `writeLaw` after
 * `estimatesOf` has chosen between maximum likelihood and learned averages. The way chosen is told
 * in `fit.method`, with the reason where averages were taken. Learning goes through `tools.learn`,
 * so this code does not calculate the network itself.
 */
import type { LearningKind, LearningSpec } from '../../common/document/learningTypes';
import { hasTypedPriors } from '../../common/learning/defaultPriors';
import { learningKindTitle, learningPreset } from '../../common/learning/learningKinds';
import type {
  ClassicalTerm,
  ConstructRequest,
  ExportRequest,
  FittedForm,
} from '../../common/routes/learningRouteTypes';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import type { FittedLaw, KindRules } from './kinds/kindRules';
import { kindRules, specOf } from './kinds/kindTable';
import { isLearned, isShared } from './kinds/rowGroups';
import { type BuiltNetwork, type NetworkWriter, networkWriter } from './networkWriter';
import { exportRegression } from './regression/exportRegression';

export type FittedNetwork = BuiltNetwork & FittedForm;

/** What a network has learned, by node id. */
export type LearnedFigures = ReadonlyMap<string, { mean: number; sd: number }>;

export interface ExportTools {
  /** Calculates the network of an analysis with its data. */
  learn(request: ConstructRequest): Promise<LearnedFigures>;
  stop: Stop;
}

/** What was learned as ordinary nodes with the estimates written in, which learn no more. */
export async function exportFitted(
  { construct, spec, options = {} }: ExportRequest,
  tools: ExportTools,
): Promise<FittedNetwork> {
  // Comes before the regression branch, so that an unknown kind meets `kindRules` first.
  const rules = await kindRules(construct);
  // Names that people gave to parameters are not part of what is written.
  const own = { ...specOf(spec), parameter: undefined };
  const kind = construct === 'dirichletMultinomial' ? 'multinomial' : construct!;
  const label = `Fitted: ${learningKindTitle(kind, learningPreset({ kind, spec: own }))}`;
  if (construct === 'glm') return exportRegression(own, { options, label, ...tools });
  if (rules.writeFitted) {
    let network = networkWriter();
    let written = rules.writeFitted(own, network);
    if (!written) {
      // A fresh writer, so that nothing the first attempt may have written ends up in the network.
      network = networkWriter();
      const { figures, method } = await learnedFigures({ construct, spec: own }, NEVER, tools);
      // With figures given, `writeFitted` has to return a result. Its own method text is replaced,
      // because the figures now come from learning.
      written = { ...rules.writeFitted(own, network, figures)!, method };
    }
    const { method, failures, ...fit } = written;
    return {
      ...network.finish(label),
      fit: { ...fit, method: sentence(method), failures: failures.map(sentence) },
    };
  }
  if (!rules.fittedLaws || !rules.classical)
    throw new Refusal(
      'This engine cannot write this kind of model as ordinary nodes yet. A learning copy keeps it as it is.',
    );
  const { figures, method, failures } = await estimatesOf({ construct, spec: own }, rules, tools);
  const network = networkWriter();
  // Called first with the figure and then with the id. A standard error that maximum likelihood
  // lacks arrives as NaN, and is refused only if a law asks for it. Eight significant digits are
  // written: 0.123456789 becomes 0.12345679.
  const read = (figure: 'mean' | 'sd') => (id: string) => {
    const found = figures.get(id)?.[figure];
    if (found === undefined || !Number.isFinite(found))
      throw new Refusal('The data give no estimate for every part of this model.');
    return Number(found.toPrecision(8));
  };
  for (const law of rules.fittedLaws(own, read('mean'), read('sd'))) writeLaw(network, law);
  // The count of whichever of these the kind keeps its data in; `n` is 0 where it uses none of
  // them.
  const { rows, table, systems } = own;
  const data = (rows ?? table ?? systems) as unknown[] | undefined;
  return {
    ...network.finish(label),
    fit: { n: data?.length ?? 0, method: sentence(method), failures: failures.map(sentence) },
  };
}

/**
 * Maximum likelihood, unless it tells something else than what was learned: it knows neither typed priors nor a population
 * that draws its groups together, and what has not happened yet could never happen.
 */
async function estimatesOf(
  { construct, spec }: { construct?: string; spec: LearningSpec },
  { classical }: KindRules,
  { learn, stop }: ExportTools,
): Promise<{ figures: LearnedFigures; method: string; failures: string[] }> {
  // This first reason stands where no priors were typed but the groups are learned and not shared;
  // maximum likelihood is then not even tried.
  let reason = 'maximum likelihood knows no population behind the groups';
  if (hasTypedPriors(construct as LearningKind, spec))
    reason = 'maximum likelihood leaves out the priors that were typed';
  else if (!isLearned(spec) || isShared(spec)) {
    // `exportFitted` has already refused kinds without `classical`, which is why the `!` holds.
    const { terms, method, failures } = classical!(spec, stop);
    // A single failure or a single term at its end discards the whole fit, so figures from the two
    // methods are never mixed.
    if (!failures.length && !terms.some(isAtEnd)) {
      const figures = terms.map(
        ({ id, estimate, se }) => [id, { mean: estimate, sd: se ?? Number.NaN }] as const,
      );
      return { figures: new Map(figures), method, failures };
    }
    // Without a failure, a term at its end must have brought it here, and `NEVER` says what is
    // wrong with that.
    reason = failures[0] ?? NEVER;
  }
  // Failures of the discarded fit are not passed on, since the first one is already told as the
  // reason.
  return { ...(await learnedFigures({ construct, spec }, reason, { learn })), failures: [] };
}

const NEVER = 'maximum likelihood would make impossible whatever the data don’t show';

async function learnedFigures(
  { construct, spec }: { construct?: string; spec: LearningSpec },
  reason: string,
  { learn }: Pick<ExportTools, 'learn'>,
): Promise<{ figures: LearnedFigures; method: string }> {
  // `predict` is cleared in a copy, so the caller's spec keeps it.
  return {
    figures: await learn({ construct, spec: { ...spec, predict: undefined } }),
    method: `averages of what was learned: ${reason}`,
  };
}

/** A rate, a share or a spread beyond which there is nothing. */
function isAtEnd({ estimate, se }: ClassicalTerm): boolean {
  // An estimate of 0 with a standard error, such as that of a slope, is ordinary; without one it
  // is a rate or share at its limit.
  return se === 0 || (estimate === 0 && se === undefined);
}

/** Kinds whose fitted form can be written. */
export async function hasFittedForm(construct: LearningKind | string): Promise<boolean> {
  // Answered before the rules are loaded, as regressions are exported without `fittedLaws` or
  // `writeFitted`.
  if (construct === 'glm') return true;
  const { fittedLaws, writeFitted } = await kindRules(construct);
  return !!(fittedLaws || writeFitted);
}

/** A law for each group, chosen by a labelled node where there are several. */
function writeLaw(
  network: NetworkWriter,
  { id, name, type, inputs = [], groups, chances, laws, shares: states }: FittedLaw,
) {
  // Inputs are written before the node whose law may refer to them.
  for (const input of inputs)
    network.numeric(
      { id: network.id(input.id), name: input.name },
      `Arithmetic(${input.value})`,
      { role: 'input' },
      input.type,
    );
  const text = { id: network.id(id), name };
  if (states) {
    // Shares need not add up to 1: 2 and 6 are written as 0.25 and 0.75.
    const sum = Object.values(states).reduce((all, share) => all + share, 0);
    const whole = Object.values(states).map((share) => share / sum);
    network.labelled(text, Object.keys(states), whole, { role: 'prediction' });
    return;
  }
  // With a single law there is nothing to choose, so no group node is made.
  if (laws.length === 1) {
    network.numeric(text, laws[0], { role: 'prediction' }, type);
    return;
  }
  const group = network.labelled({ id: network.id('group'), name: 'Group' }, groups, chances, {
    role: 'input',
  });
  // The laws have to stand in the same order as `groups`, whose states select them.
  network.partitioned(text, [group], laws, { role: 'prediction' }, type);
}

function sentence(text: string) {
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}`;
}
