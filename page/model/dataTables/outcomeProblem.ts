/*
 * Compares the labels in a table's outcome column with those that a fitted regression knows, and
 * words a request to the user when they leave its meaning open. The cheap checks run first: kind,
 * fitted rows, column, family, known labels. Only then is the table injected into the spec, so
 * that `wantedOf` and `correctedTexts` can judge the labels the regression would really get. No
 * problem gives undefined.
 */
import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { correctedTexts } from '../../../common/learning/correctedTexts';
import { CODED_OUTCOME, isYesKnown } from '../../../common/learning/outcomeLabels';
import { columnFacts, columnTypeOf } from './columnTypes';
import { injectDataTable } from './constructTables';

/**
 * Why a regression's outcome has to be explained again: its labels are new, and taken in any order they could turn all
 * effects round.
 */
export function outcomeProblem(
  construct: LearningConstruct,
  table: DataTable,
  map: Record<string, string>,
): string | undefined {
  const { kind } = construct;
  const spec = construct.spec as GlmSpec;
  const column = table.columns.indexOf(map.y);
  if (kind !== 'glm' || !spec.rows?.length || column < 0) return undefined;
  const { family, outcomeStates = CODED_OUTCOME, categories = [] } = spec;
  if (!['bernoulli', 'categorical', 'ordinal'].includes(family)) return undefined;
  const known = family === 'bernoulli' ? Object.keys(outcomeStates) : categories;
  // Most tables are told by their labels alone.
  if (columnFacts(table.rows, column).present.every((label) => known.includes(label))) return undefined;
  const now = injectDataTable(construct, spec, table, map) as GlmSpec;
  const present = [...new Set(now.rows.map(({ y }) => String(y)))];
  const wanted = wantedOf(spec, present, table, map.y);
  // The same data with other words say it themselves.
  if (!wanted || correctedTexts(spec, now)) return undefined;
  return `Its outcome says ${present.map((label) => `“${label}”`).join(', ')} now: ${wanted} in Settings.`;
}

/**
 * A categorical outcome needs nothing here. An ordinal one passes if its column is ranked and no
 * order was chosen, or if its known levels suffice: with categories low, mid, high, the labels
 * low, mid, top pass by two known ones, but low, poor, good share just one and have to be ordered.
 */
function wantedOf(
  { family, outcomeStates, categories = [], orderChosen }: GlmSpec,
  present: readonly string[],
  table: DataTable,
  outcome: string,
): string | undefined {
  if (family === 'bernoulli')
    return isYesKnown(present, outcomeStates) ? undefined : 'choose which counts as yes';
  const known = present.filter((level) => categories.includes(level));
  const isRanked = !orderChosen && columnTypeOf(table, outcome) === 'ranked';
  const isClear = family !== 'ordinal' || isRanked || known.length === present.length || known.length > 1;
  return isClear ? undefined : 'put its levels in order';
}
