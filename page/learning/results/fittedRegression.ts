/*
 * Summarises a learning network on the scale the reader asked for, and passes kinds other than
 * "glm" on to `describeFittedKind`. For a regression, the spec gives the equations and the ids of
 * their terms, and one shared reader looks up the figure for each id. The network's own scale has
 * to be settled before that reader is made, since it is told whether the figures are wanted on
 * another one. The finished equations then serve to tell whether anything was calculated and where
 * the classical fit disagrees. The way the posterior was obtained and a predicted new row are
 * added last, for every kind and for "glm" respectively.
 */
import type { Model } from '../../../common/document/documentTypes';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import type { LearnedNode } from '../../../common/document/resultTypes';
import { regressionLink } from '../../../common/learning/regressionKinds';
import {
  coefficientId,
  type RegressionEquation,
  type RegressionTerm,
  type RegressionTerms,
  regressionTerms,
} from '../../../common/learning/regressionTerms';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import {
  exactnessPosteriorMethod,
  learnedNodes,
  posteriorMethod,
} from '../../engine/constructs/posteriorSummary';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { networkById } from '../../model/document/modelLookUps';
import { markedScale } from './figureMarks';
import { findFitDisagreements } from './fitDisagreements';
import type { EngineAnswers, FittedFactor, FittedModelSummary, FittedTerm } from './fittedModel';
import { describeFittedKind } from './fittedParameters';
import { ciMethods, linkedText } from './learningTexts';
import { describeNewRowPrediction } from './newRowPrediction';
import { type FigureReader, figureReader } from './regressionFigures';
import { regressionWords, successLabel } from './regressionWords';

/** "original": per unit of each covariate; "standardised": per standard deviation. */
export type CoefficientScale = 'original' | 'standardised';

/** What a learning network has learned, and how its posterior was obtained; nothing without its network. */
export function regressionSummary(
  model: Model,
  construct: LearningConstruct,
  scale: CoefficientScale,
  answers: EngineAnswers = {},
): FittedModelSummary | null {
  const summary = describeFittedRegression(model, construct, scale, answers);
  if (!summary) return null;
  // The second source is asked only if the first has nothing to say.
  const posterior = posteriorMethod(model, construct) ?? exactnessPosteriorMethod(model, construct);
  const prediction = construct.kind === 'glm' ? describeNewRowPrediction(model, construct) : undefined;
  return { ...summary, ...(posterior && { posterior }), ...(prediction && { prediction }) };
}

function describeFittedRegression(
  model: Model,
  construct: LearningConstruct,
  scale: CoefficientScale,
  answers: EngineAnswers,
): FittedModelSummary | null {
  const network = networkById(model, construct.network);
  if (!network) return null;
  if (construct.kind !== 'glm') return describeFittedKind(model, construct, answers);

  const spec = construct.spec as Partial<GlmSpec>;
  const family = (spec.family ?? 'gaussian').toLowerCase();
  const link = regressionLink({ link: spec.link, family }).toLowerCase();
  const regression = regressionTerms(spec);
  const learned = regressionEntry(model, construct);
  const native = nativeScale(construct);
  const asked = scale === 'standardised' ? 'perSD' : 'raw';
  // A network that does not state its scale is not treated as being on another one; its figures
  // are shown as they are, with a flag. Without covariates there is nothing to convert.
  const isOtherScale = !!native && native !== asked && !!spec.covariates?.length;
  const { classical } = answers;
  const standardisation = standardisationRows(spec.covariates ?? [], learned, answers);
  // A `standardise` that is not given counts as on; only an explicit `false` means the covariates
  // were not centred.
  const isCentred = !regression.terms.some(({ kind }) => kind === 'intercept') && spec.standardise !== false;
  // The offset matters only for raw figures, as a standardised covariate has its average at 0. A
  // term without a covariate gets the index −1, which finds no row and so gives no offset.
  const countsFrom = ({ covariate = -1 }: RegressionTerm) =>
    isCentred && asked === 'raw' && family !== 'ordinal' ? standardisation?.[covariate]?.mean : undefined;
  const reader = figureReader({ model, construct, network, learned, asked, isOtherScale, answers });
  const equations = regression.equations.map((equation) => ({
    lhs: leftSide(spec, family, link, regression, equation),
    terms: regression.terms.flatMap((term): FittedTerm[] => {
      // Level effects are shown under their factor, so listing them here would show them twice.
      if (term.kind === 'level') return [];
      const intercept = term.kind === 'intercept';
      const figures = reader.read(coefficientId(term, equation), intercept ? 'intercept' : term.name, true);
      return [intercept ? { ...figures, intercept } : { ...figures, countsFrom: countsFrom(term) }];
    }),
    factors: fittedFactors(spec, regression, equation, reader),
  }));
  const extra = extraRows(family, regression, reader);
  // Reference levels are left out, as their 0 is set by definition and does not show that anything
  // was learned.
  const fitted = [
    ...equations.flatMap(({ terms, factors }) => [...terms, ...factors.flatMap(levelsWithEffect)]),
    ...extra,
  ];
  // Asks the results themselves and not the figures read above, so a calculated network still
  // counts as such when the asked scale has no figures. The second test covers a regression kept
  // in one node, whose parameters have no results of their own.
  const calculated = fitted.some(
    ({ id }) =>
      isFiniteNumber(meanOf(model, network.id, id)) ||
      !!learned?.summary?.parameters?.some((parameter) => parameter.id === id),
  );
  // The optional fields are spread in only when they apply, so a reader can go by their presence.
  // `terms` and `factors` repeat the first equation; the others are found only in `equations`.
  return {
    words: regressionWords(spec, { family, link, isOneNode: !!regressionNode(construct) }),
    equations,
    terms: equations[0]?.terms ?? [],
    factors: equations[0]?.factors ?? [],
    extra,
    ratio: ratioName(family, link),
    calculated,
    ...(standardisation && { standardisation }),
    ...(isOtherScale && !learned?.coefficients?.length && { scaleUnavailable: true }),
    ...(!native && regression.terms.length > 0 && { scaleUnstated: true }),
    ...(classical && { classical, ...ciMethods(classical) }),
    disagreements:
      classical && calculated ? findFitDisagreements(equations, classical, spec.rows?.length ?? 0) : [],
  };
}

/**
 * Finds the node that holds the whole regression, if there is one. Otherwise the coefficients are
 * nodes of their own.
 */
function regressionNode({ roles = {} }: LearningConstruct) {
  return Object.keys(roles).find((id) => roles[id].role === 'regression');
}

/** How the engine learned the regression as a whole. */
function regressionEntry(model: Model, construct: LearningConstruct): LearnedNode | undefined {
  // With a single regression node its own entry counts; with separate coefficients it is the entry
  // for the network as a whole.
  const node = regressionNode(construct);
  return learnedNodes(model, construct.network).find((entry) =>
    node ? entry.node === node : entry.construct === 'network',
  );
}

/** The scale on which the network holds its coefficients; nothing where it does not say. */
function nativeScale({ roles = {} }: LearningConstruct) {
  // The first role that states a scale speaks for all coefficients, so a network must not mix the
  // two.
  return markedScale(Object.values(roles).find(({ scale }) => scale));
}

function leftSide(
  spec: Partial<GlmSpec>,
  family: string,
  link: string,
  { categories }: RegressionTerms,
  { category }: RegressionEquation,
): string {
  const outcome = spec.outcome?.trim() || 'y';
  // The first category is the base of every ratio. This comes before the tests of the family
  // because only such an equation carries a category.
  if (category !== undefined) return `log P(${outcome} = ${category}) / P(${outcome} = ${categories[0]})`;
  if (family === 'ordinal') return 'η';
  if (family === 'bernoulli') return linkedText(link, `P(${outcome} = ${successLabel(spec)})`);
  return linkedText(link, family === 'binomial' ? `p(${outcome})` : `E[${outcome}]`);
}

/** The grouping factors, then the interactions, whose first levels have no effect of their own either. */
function fittedFactors(
  { factors = [], covariates = [] }: Partial<GlmSpec>,
  { terms, references, spreads }: RegressionTerms,
  equation: RegressionEquation,
  reader: FigureReader,
): FittedFactor[] {
  // Slope terms carry the name of the same factor, so without the second test they would be listed
  // among its plain effects.
  const ofFactor = (name: string) => (term: RegressionTerm) =>
    term.factor === name && term.slopeOf === undefined;
  // Filtering twice moves the interactions to the end and keeps the order of the spec within both
  // groups.
  const ordered = [
    ...factors.filter(({ interaction }) => !interaction),
    ...factors.filter(({ interaction }) => interaction),
  ];
  return ordered.flatMap(({ name, effect, interaction, slopes = [] }) => {
    // A factor that does not say its effect counts as random, but an interaction never does.
    const random = !interaction && effect !== 'fixed';
    const spread = spreads.find(({ factor, slopeOf }) => factor === name && slopeOf === undefined);
    const read = (term: RegressionTerm, isSlope: boolean) => {
      const level = term.level ?? '';
      return { ...reader.read(coefficientId(term, equation), level, isSlope), level };
    };
    // A slope on a column that is not a covariate is dropped; it would have no index to be matched
    // by below.
    const ofSlopes = interaction ? [] : slopes.filter((slope) => covariates.includes(slope));
    const varying = ofSlopes.map((slope): FittedFactor => {
      // Terms and spreads refer to a covariate by its position, while the factor names it, so the
      // name is looked up first.
      const isOwn = (each: { factor?: string; slopeOf?: number }) =>
        each.factor === name && each.slopeOf === covariates.indexOf(slope);
      const slopeSpread = spreads.find(isOwn);
      return {
        ...{ name, random, slopeOf: slope },
        levels: terms
          .filter((term) => isOwn(term) && reader.has(coefficientId(term, equation)))
          .map((term) => read(term, true)),
        ...(slopeSpread && { spread: reader.read(slopeSpread.id, `τ (${name}, ${slope})`, true) }),
      };
    });
    // The reference levels come first with a mean of 0 and no spread, then the levels that the
    // reader knows. `at` is present only where slopes vary, because only then do the effects
    // depend on where the covariates stand.
    const own: FittedFactor = {
      name,
      random,
      ...(ofSlopes.length && { at: ofSlopes }),
      levels: [
        ...references.filter(ofFactor(name)).map((term) => {
          const level = term.level ?? '';
          return {
            id: coefficientId(term, equation),
            label: level,
            level,
            reference: true as const,
            mean: 0,
          };
        }),
        ...terms
          .filter(ofFactor(name))
          .filter((term) => reader.has(coefficientId(term, equation)))
          .map((term) => read(term, false)),
      ],
      ...(random && spread && { spread: reader.read(spread.id, `τ (${name})`) }),
    };
    // The factor's own effects go before its slopes: "subject, at average days", then "subject:
    // slope of days".
    return [own, ...varying];
  });
}

function levelsWithEffect({ levels }: FittedFactor) {
  return levels.filter(({ reference }) => !reference);
}

function extraRows(family: string, { categories }: RegressionTerms, reader: FigureReader): FittedTerm[] {
  if (family === 'gaussian') return reader.has('sigma') ? [reader.read('sigma', 'σ (residual sd)')] : [];
  if (family !== 'ordinal') return [];
  // Leaving out the first category shifts the list by one, so index 0 pairs the first category
  // with the second and belongs to `cut_1`. With A, B and C this gives "cut A | B" and "cut B |
  // C".
  return categories
    .slice(1)
    .map((category, i) => reader.read(`cut_${i + 1}`, `cut ${categories[i]} | ${category}`, true));
}

/**
 * For two outcomes or counts the exponential is such a ratio only under the matching link; with
 * any other link no name is given.
 */
function ratioName(family: string, link: string): FittedModelSummary['ratio'] {
  if (family === 'categorical') return 'odds ratio';
  if ((family === 'bernoulli' || family === 'binomial') && link === 'logit') return 'odds ratio';
  return family === 'poisson' && link === 'log' ? 'rate ratio' : undefined;
}

function meanOf(model: Model, networkId: string, nodeId: string) {
  return nodeResult(firstCase(model), networkId, nodeId)?.summaryStatistics?.mean;
}

/** Mean and spread of each covariate, from the calculation before the description. */
function standardisationRows(
  covariates: readonly string[],
  learned: LearnedNode | undefined,
  { standardisation: described }: EngineAnswers,
) {
  const own = learned?.standardisation;
  // Nothing at all is returned when neither source exists, so that the defaults below do not pass
  // for known figures.
  if (!own && !described) return undefined;
  return covariates.map((name, i) => {
    // The calculation's figures are found by name, those of the description by position. A name
    // that is not found gives −1, which reads as missing and falls through to the description,
    // then to mean 0 and spread 1, which leave a covariate as it is.
    const at = own?.covariates.indexOf(name) ?? -1;
    return { name, mean: own?.mean[at] ?? described?.mean[i] ?? 0, sd: own?.sd[at] ?? described?.sd[i] ?? 1 };
  });
}
