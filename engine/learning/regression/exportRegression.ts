/*
 * Turns a regression into a network of ordinary nodes with its estimates written into the
 * formulas. The estimates come from a classical fit, or from learning where priors or the model
 * would make the two differ, and in both cases are in the covariates' own units, as the input
 * nodes are. The inputs are written first, because the predictors multiply estimates by formulas
 * over their ids. The outcome comes last, with a law that depends on the family and takes one
 * predictor for each equation.
 */
import { safeIdentifier } from '../../../common/document/identifiers';
import type { GlmSpec, LearningSpec } from '../../../common/document/learningTypes';
import { quoteState } from '../../../common/expressions/quotedStates';
import { withTypedPriors } from '../../../common/learning/defaultPriors';
import { crossedLevel } from '../../../common/learning/regressionRows';
import type { ExportOptions } from '../../../common/routes/learningRouteTypes';
import { meanOf } from '../../numeric/moments';
import { Refusal } from '../../work/refusal';
import type { ExportTools, FittedNetwork, LearnedFigures } from '../exportFitted';
import { type NetworkWriter, networkWriter } from '../networkWriter';
import { digits, signed } from '../normalChain';
import { classicalRegression } from './classicalRegression';
import { suffixesOf } from './equations';
import { type ExportedInputs, writeInputs } from './exportInputs';
import { DEFAULT_SCALE } from './priors';
import { type Design, designOf, type Term } from './regressionDesign';
import { turnedTo } from './scales';

/** The regression as ordinary nodes: its covariates, and the outcome with the estimates written in. */
export async function exportRegression(
  given: LearningSpec,
  { options, label, ...tools }: ExportTools & { options: ExportOptions; label: string },
): Promise<FittedNetwork> {
  const spec = given as GlmSpec;
  const design = designOf(spec);
  const { estimates, ...fit } = await estimatesOf(spec, design, tools);
  const network = networkWriter();
  const inputs = writeInputs(spec, design, options, network);
  const factorsOf = factorReader(spec, design, inputs);
  // One sum for each equation. A term adds its estimate times its factors, such as `2.5 * x`; an
  // intercept has no factors and adds the bare number.
  const predictors = suffixesOf(design).map((suffix) => {
    const parts = design.terms.flatMap((term) => {
      const value = estimates.get(`${term.id}${suffix}`) ?? 0;
      // The effect of one standard deviation of the covariate, so that a small coefficient on a
      // wide covariate is not taken for nothing. Terms without a covariate have no entry at -1 and
      // use 1.
      const unit = design.standardisation.sd[term.covariate ?? term.slopeOf ?? -1] ?? 1;
      // What rounding leaves of no effect is not written.
      if (Math.abs(value) * unit < 1e-10 * design.deviation) return [];
      return [[`${value}`, ...factorsOf(term)].join(' * ')];
    });
    // A predictor whose terms were all dropped still needs a formula, hence the 0.
    return signed(parts.join(' + ')) || '0';
  });
  writeOutcome(spec, design, { network, predictors, estimates });
  // Spreading 0 or undefined adds no keys, so the last two appear only when there is something to
  // tell.
  return {
    ...network.finish(label),
    fit: { ...fit, family: design.family, n: design.rows.length },
    ...(inputs.families.length && { inputFamilies: inputs.families }),
    ...(inputs.dropped && { droppedDependence: inputs.dropped }),
  };
}

type Estimates = Pick<FittedNetwork['fit'], 'estimate' | 'reason' | 'method' | 'failures'> & {
  /** In the covariates' own units. */
  estimates: ReadonlyMap<string, number>;
};

/**
 * Learns when `reasonToLearn` gives a reason, and otherwise fits classically. Both ways round to
 * eight significant digits and use the same ids, so the caller need not know which was taken.
 */
async function estimatesOf(spec: GlmSpec, design: Design, { learn, stop }: ExportTools): Promise<Estimates> {
  const reason = reasonToLearn(spec, design);
  if (reason) {
    // Predictions are left out of the request, as only the coefficients are read.
    const estimates = learnedEstimates(
      design,
      await learn({ construct: 'glm', spec: { ...spec, predict: undefined } }),
    );
    return { estimates, estimate: 'posterior mean', reason, method: 'posterior mean', failures: [] };
  }
  const { terms, method, failures } = classicalRegression(spec, design, stop);
  // A classical fit can itself end in a posterior mode, with the first failure as its cause. This
  // is told from the wording of `method`, which has to stay the same as in `classicalRegression`.
  const highest = !failures.length || method !== `posterior mode - ${failures[0]}`;
  return {
    estimates: new Map(terms.map(({ id, estimate }) => [id, Number(estimate.toPrecision(8))])),
    estimate: highest ? 'maximum likelihood' : 'posterior mode',
    ...(!highest && { reason: failures[0] }),
    method,
    failures,
  };
}

/** Why maximum likelihood would tell something else than what was learned. */
function reasonToLearn(spec: GlmSpec, { spreads, family, standardised }: Design): string | undefined {
  const { selection, coefPriors = {}, coefPrior, factors = [] } = spec;
  // The first reason that holds is the one reported, so the order of these tests decides what the
  // user reads.
  if (selection) return 'which regressors belong was learned too';
  const scale = coefPrior?.treatment === 'fixed' ? coefPrior.scale : undefined;
  // A fixed scale counts as usual only if it is the default on standardised covariates; the same
  // number on raw covariates is treated as typed.
  const isUsual = !scale || (standardised && scale === DEFAULT_SCALE);
  const hasPriors = Object.keys(coefPriors).length || factors.some(({ spreadPrior }) => spreadPrior?.trim());
  if (hasPriors || !isUsual || hasTypedResidual(spec)) return 'that leaves out the priors that were typed';
  if (spreads.some(({ factor }) => factor === undefined)) return 'the coefficients share a learned scale';
  // Spreads that are left here belong to factors, and those pass for a gaussian outcome only.
  if (spreads.length && family !== 'gaussian')
    return 'with random effects this engine has it for numeric outcomes only';
  return undefined;
}

/** What is worth a single row, as it is by default, says little beside the data. */
function hasTypedResidual(spec: GlmSpec): boolean {
  // Without a `sigmaSpread` the weight is 1, the default. The `sd` form goes by whether there is a
  // `sigmaPrior` instead.
  const { spreadForm, sigmaSpread: { weight = 1 } = {} } = spec;
  return spreadForm === 'sd' ? !!withTypedPriors('glm', spec).sigmaPrior : weight !== 1;
}

/** The averages of what the network shows, standardised or not. */
function learnedEstimates(design: Design, figures: LearnedFigures): Map<string, number> {
  const { terms, standardised, categories, family } = design;
  // Coefficients equation by equation, then the cuts. `turnedTo` is asked by place in this list,
  // so its order must match the one used there.
  const ids = [
    ...suffixesOf(design).flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`)),
    ...(family === 'ordinal' ? categories.slice(1).map((_, k) => `cut_${k + 1}`) : []),
  ];
  // A missing figure is refused here, since the caller would read a missing estimate as 0 and drop
  // the term without a word.
  const shown = ids.map((id) => {
    const found = figures.get(id);
    if (found) return found.mean;
    throw new Refusal('Not every coefficient could be learned. A learning copy keeps what was learned.');
  });
  // Each raw coefficient is a weighted sum of the standardised ones, so the averages can be turned
  // without the draws. An intercept of 2 and a slope of 3 on a covariate with mean 4 and sd 2
  // become 2 - 3 * 4 / 2 = -4 and 3 / 2 = 1.5.
  const inOwnUnits = (at: number) =>
    turnedTo(design, ['standardised', 'raw'], at, ids.length).reduce(
      (sum, each, k) => sum + each * shown[k],
      0,
    );
  const found = new Map(ids.map((id, at) => [id, standardised ? inOwnUnits(at) : shown[at]]));
  // Taken over as learned: it is not among the ids that are turned.
  const sigma = figures.get('sigma');
  if (sigma) found.set('sigma', sigma.mean);
  return new Map([...found].map(([id, value]) => [id, Number(value.toPrecision(8))]));
}

/** What a term's estimate is multiplied by, as formulas over the nodes of covariates and factors. */
function factorReader(
  spec: GlmSpec,
  { levels, centre, terms, family }: Design,
  { covariates, factors }: ExportedInputs,
) {
  // For each interaction, its two factors and a way back from a crossed level to the pair it was
  // made of. Factors with levels A, B and x, y give four entries. Looking the pair up avoids
  // splitting the text, which could go wrong where a level contains the separator.
  const crossed = new Map(
    (spec.factors ?? []).flatMap(({ name, interaction }) => {
      const [first, second] = interaction ?? [];
      const pairs = (interaction ? levels.get(first)! : []).flatMap((a) =>
        levels.get(second)!.map((b) => [crossedLevel(a, b), [a, b]] as const),
      );
      return interaction ? [[name, { names: interaction, pairs: new Map(pairs) }] as const] : [];
    }),
  );
  // An intercept, or the cuts of an ordinal outcome, can take up a shift of a covariate, so the
  // slope may then multiply the covariate as it stands.
  const hasIntercept = family === 'ordinal' || terms.some(({ kind }) => kind === 'intercept');
  /** What a level does to a slope counts from the place where its own effect holds, as a slope without an intercept does. */
  const fromCentre = (k: number) =>
    centre[k] ? `(${signed(`${covariates[k]} + ${digits(-centre[k])}`)})` : covariates[k];
  return ({ kind, covariate, factor, level, slopeOf }: Term): string[] => {
    if (kind === 'intercept') return [];
    if (kind === 'slope') return [hasIntercept ? covariates[covariate!] : fromCentre(covariate!)];
    // A plain factor gives one indicator. An interaction gives two, whose product is 1 only where
    // both levels hold, as the crossed factor has no node of its own.
    const { names, pairs } = crossed.get(factor!) ?? { names: [factor!] };
    const own = pairs?.get(level!) ?? [level!];
    return [
      ...names.map((name, k) => `Indicator(${factors.get(name)}, ${quoteState(own[k])})`),
      ...(slopeOf === undefined ? [] : [fromCentre(slopeOf)]),
    ];
  };
}

interface Outcome {
  network: NetworkWriter;
  predictors: string[];
  estimates: ReadonlyMap<string, number>;
}

function writeOutcome(spec: GlmSpec, design: Design, { network, predictors, estimates }: Outcome) {
  const { family, link, categories, outcomeStates } = design;
  const name = spec.outcome || 'Outcome';
  const text = { id: network.id(safeIdentifier(name)), name };
  const role = { role: 'prediction' };
  const [predictor] = predictors;
  // A node with a fixed value for the user to change; the result is what formulas refer to it by.
  const input = (id: string, own: string, value: number) =>
    network.numeric({ id: network.id(id), name: own }, `Arithmetic(${value})`, { role: 'input' });
  if (family === 'gaussian') {
    // The test below is negated so that a NaN or missing sigma is refused along with one that is
    // too small.
    const sigma = estimates.get('sigma')!;
    // What rounding leaves of a perfect fit is no spread.
    if (!(sigma > 1e-12 * Math.max(Math.abs(design.average), design.deviation)))
      throw new Refusal(
        'The terms foretell every value of the outcome, which leaves no spread for a node. A learning copy keeps what was learned.',
      );
    // The law takes a variance: a sigma of 3 is written as 9.
    network.numeric(text, `Normal(${predictor}, ${digits(sigma ** 2)})`, role);
    return;
  }
  if (family === 'poisson') {
    // Multiplying by the exposure equals adding its logarithm to the predictor. Exposures that are
    // all 1 have offsets of 0 and need no node; otherwise it starts at 1, which gives the count
    // for one unit.
    const exposure = design.offset.some(Boolean) ? `${input('exposure', 'Exposure', 1)} * ` : '';
    network.numeric(text, `Poisson(${exposure}exp(${predictor}))`, role, 'IntegerInterval');
    return;
  }
  if (family === 'binomial') {
    // Rounded, as a number of trials is whole: 10, 11 and 14 average 11.67 and give 12.
    const trials = input('trials', 'Trials', Math.round(meanOf(design.trials)));
    network.numeric(
      text,
      `Binomial(${trials}, ${link === 'probit' ? 'phi' : 'expit'}(${predictor}))`,
      role,
      'IntegerInterval',
    );
    return;
  }
  // The remaining families get their predictors as nodes of their own, numbered only if there are
  // several.
  const scores = predictors.map((formula, k) =>
    network.numeric(
      {
        id: network.id(`score${predictors.length > 1 ? `_${k + 1}` : ''}`),
        name: `Score of ${categories.length > 2 && predictors.length > 1 ? categories[k + 1] : name}`,
      },
      `Arithmetic(${formula})`,
      { role: 'transform' },
    ),
  );
  if (family === 'bernoulli') {
    const labels = Object.entries(outcomeStates ?? {});
    // The data's own label for a state, or the state's name where the outcome was 0 and 1 or only
    // one label occurred.
    const stateOf = (state: string) => labels.find(([, each]) => each === state)?.[0] ?? state;
    const law = link === 'probit' ? `Probit(${scores[0]}, 1, 0)` : `MultinomialLogit(${scores[0]})`;
    // False stands first, so a higher score makes True more likely.
    network.states(text, 'Boolean', [stateOf('False'), stateOf('True')], law, role);
    return;
  }
  // One cut fewer than categories: four categories have three. An ordinal outcome uses them with a
  // single score, a nominal one has a score for each category but the first.
  const cuts = categories.slice(1).map((_, k) => estimates.get(`cut_${k + 1}`));
  const law =
    family === 'ordinal'
      ? `Probit(${scores[0]}, 1, ${cuts.join(', ')})`
      : `MultinomialLogit(${scores.join(', ')})`;
  network.states(text, 'Labelled', categories, law, role);
}
