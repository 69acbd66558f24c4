/*
 * Summarises networks that are not regressions: a sentence on the data, then a flat list of
 * learned parameters with their classical counterparts. Each kind first gets its words and its
 * number of rows, with time series worded separately; both paths then meet in
 * `describeFittedParameters`, which reads the figures and compares them with the classical fit.
 * The result has the same shape as that of a regression, but its equations and factors stay empty
 * and the engine's own lines take their place.
 */
import type { Model } from '../../../common/document/documentTypes';
import { safeIdentifiers } from '../../../common/document/identifiers';
import type { LearningConstruct, SeriesSpec } from '../../../common/document/learningTypes';
import { learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { seriesKindEntry } from '../../../common/learning/timeSeriesCatalogue';
import type { ClassicalTerm, PriorDescription } from '../../../common/routes/learningRouteTypes';
import { countOf } from '../../../common/text/countTexts';
import { describeConstructData, hasValue } from '../../engine/constructs/constructLabels';
import { networkById } from '../../model/document/modelLookUps';
import { seriesModelLabel } from '../../rules/networks/seriesLabels';
import { classicalTermFigures, classicalTermOf, nodeOfTerm } from './classicalFigures';
import { findFitDisagreements } from './fitDisagreements';
import type { EngineAnswers, FittedModelSummary, FittedTerm } from './fittedModel';
import { ciMethods, estimatesPending, joinWithAnd } from './learningTexts';
import { credibleRows, type ParameterRow } from './parameterRows';

/** What a network that is no regression has learned. */
export function describeFittedKind(
  model: Model,
  construct: LearningConstruct,
  answers: EngineAnswers,
): FittedModelSummary {
  if (construct.kind === 'timeSeries') return describeTimeSeriesFit(model, construct, answers);
  const words = `${learningKindTitle(construct.kind, learningPreset(construct))}: ${describeConstructData(construct)}.`;
  // A table goes before the rows when the spec has one. Only its length is used, for the reasons
  // given where the two fits differ.
  const { rows = [], table = rows } = construct.spec;
  return describeFittedParameters(model, construct, answers, { words, rows: table.length });
}

interface Stated {
  words: string;
  /** How many rows the data have. */
  rows: number;
  /** Lines on how the engine solves it are told in the words. */
  skipsExactLines?: boolean;
}

function describeFittedParameters(
  model: Model,
  construct: LearningConstruct,
  { classical, priors }: EngineAnswers,
  { words, rows, skipsExactLines = false }: Stated,
): FittedModelSummary {
  // The label comes from the prior of the same node, without its ending: "σ prior, above 0"
  // becomes "σ". Without a prior, or if nothing is left of its label, the row's own name stands.
  const terms = fittedRows(model, construct).map((row): FittedTerm => {
    const { nodeId: id, name, mean, sd, median, lo, hi, se: samplingError } = row;
    const figures = classicalTermFigures(classicalTermOf(classical, id));
    return {
      id,
      label: priors?.slots.find(({ node }) => node === id)?.label.replace(/ prior(, above 0)?$/, '') || name,
      ...{ mean, sd, median, lo, hi, samplingError },
      ...(figures && { classical: figures }),
    };
  });
  // One known mean is enough. Without any, there is nothing to compare with the classical fit.
  const calculated = terms.some(({ mean }) => mean !== undefined);
  // Classical terms whose node is not among these have no row to stand in, so they are listed
  // separately as `classicalOther`.
  const shown = new Set(terms.map(({ id }) => id));
  const network = networkById(model, construct.network);
  const nameOf = (id: string) => network?.nodes.find((node) => node.id === id)?.name || id;
  const isOther = (term: ClassicalTerm) => !shown.has(nodeOfTerm(term));
  // The assertion on `priors` in the filter holds because its callback runs only for lines that
  // came from `priors`.
  return {
    words,
    lines: (priors?.model ?? []).filter((line) => !(skipsExactLines && isSolutionLine(line, priors!))),
    equations: [],
    terms,
    factors: [],
    extra: [],
    calculated,
    ...(classical && {
      classical,
      ...ciMethods(classical),
      seComing: estimatesPending(classical),
      classicalOther: classical.terms.filter(isOther).flatMap((term) => {
        // A term without usable figures gives an empty object here, and is then dropped for want
        // of an estimate.
        const { estimate, se } = classicalTermFigures(term) ?? {};
        return estimate === undefined ? [] : [{ name: nameOf(nodeOfTerm(term)), estimate, se }];
      }),
    }),
    disagreements:
      classical && calculated ? findFitDisagreements([{ terms, factors: [] }], classical, rows) : [],
  };
}

/** All that was learned about the data; of a multinomial its shares, in their order. */
function fittedRows(model: Model, construct: LearningConstruct): ParameterRow[] {
  const rows = credibleRows(model, construct);
  // Predictions are not parameters, and rows with states have no single figure to show.
  if (construct.kind !== 'multinomial')
    return rows.filter((row) => row.block !== 'predictions' && !row.states);
  const categories = (construct.spec.categories ?? []).map(String);
  const ids = safeIdentifiers(categories, construct.spec.labelIds?.category);
  // The ids are made from all categories together and matched by position, so both lists must keep
  // the same order. A share that has no row yet is skipped.
  return categories.flatMap((category, i) => {
    const row = rows.find(({ nodeId }) => nodeId === `p_${ids[i]}`);
    return row ? [{ ...row, name: `share of ${category}` }] : [];
  });
}

/** "exact: …", and the priors of what the table shows anyway. */
function isSolutionLine(line: string, { slots }: PriorDescription) {
  // The space and tilde that follow make a symbol match as a whole: "c ~ " is found, but a longer
  // name that begins with c is not.
  const symbols = ['c', 'each φ', '1/σ²', ...slots.map(({ node }) => node)];
  return /^exact\b/i.test(line) || symbols.some((symbol) => line.startsWith(`${symbol} ~ `));
}

/** Forms that say no more than the label of any model with them. */
const PLAIN_FORMS = ['local level', 'local trend'];

function describeTimeSeriesFit(
  model: Model,
  construct: LearningConstruct,
  answers: EngineAnswers,
): FittedModelSummary {
  const spec = construct.spec as Partial<SeriesSpec>;
  const { label = 'Time series', textbook = '' } = seriesKindEntry(spec.model) ?? {};
  const form = seriesModelLabel(spec);
  // Drops a part that is empty, that the label already contains in any case, or that repeats an
  // earlier part, so the brackets never say a thing twice.
  const isNew = (part: string, i: number, all: string[]) =>
    part !== '' && !label.toLowerCase().includes(part.toLowerCase()) && all.indexOf(part) === i;
  const parts = [PLAIN_FORMS.includes(form.toLowerCase()) ? '' : form, textbook].filter(isNew);
  // Gaps in the series are not counted: the values 3 and null make one.
  const rows = (spec.series ?? []).filter(hasValue).length;
  // A missing horizon counts as 5, while an explicit 0 is kept and reads "nothing is forecast".
  const { covariates = [], variables = [], horizon = 5, valueName } = spec;
  // A name made only of spaces is empty after trimming and falls through to the variables, then to
  // the general wording.
  const name = valueName?.trim() || joinWithAnd(variables) || 'the series';
  const regressors = covariates.length
    ? `, with regressor${covariates.length > 1 ? 's' : ''} ${joinWithAnd(covariates)}`
    : '';
  // For an "ar" model the second entry is `false`, and the filter below removes it.
  const sentences = [
    `${label}${parts.length ? ` (${parts.join(', ')})` : ''}: ${countOf(rows, 'value')} of ${name}${regressors}; ${horizon ? `forecasts ${horizon} step${horizon === 1 ? '' : 's'} ahead` : 'nothing is forecast'}.`,
    spec.model !== 'ar' && 'Calculated as one series node, its likelihood exact given the parameters.',
  ];
  const words = sentences.filter(Boolean).join(' ');
  // The words say how a series is calculated, so the engine's lines about it would repeat them.
  return describeFittedParameters(model, construct, answers, { words, rows, skipsExactLines: true });
}
