import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { correctedTexts } from '../../../common/learning/correctedTexts';
import { isYesKnown } from '../../../common/learning/outcomeLabels';
import { columnFacts, columnTypeOf, numberOrNull } from './columnTypes';
import { injectDataTable } from './constructTables';
import { filterRows } from './dataTables';

/**
 * Why a regression's outcome has to be explained again: its labels are new, and taken in any order they could turn all
 * effects round.
 */
export function outcomeProblem(
  construct: LearningConstruct,
  table: DataTable,
  map: Record<string, string>,
): string | undefined {
  const { kind, spec, dataTable } = construct;
  const column = table.columns.indexOf(map.y);
  if (kind !== 'glm' || !spec.rows?.length || column < 0) return undefined;
  const { present } = columnFacts(filterRows(table, dataTable?.rows).rows, column);
  const wanted = wantedOf(spec as GlmSpec, present, table, map.y);
  // The same data with other words say it themselves.
  if (!wanted || correctedTexts(spec, injectDataTable(construct, spec, table, map))) return undefined;
  return `Its outcome says ${present.map((label) => `“${label}”`).join(', ')} now: ${wanted} in Settings.`;
}

function wantedOf(
  { family, outcomeStates, categories = [], orderChosen }: GlmSpec,
  present: readonly string[],
  table: DataTable,
  outcome: string,
): string | undefined {
  if (family === 'bernoulli') {
    const labels = new Set(present.map((cell) => String(numberOrNull(cell) ?? cell)));
    return isYesKnown([...labels], outcomeStates) ? undefined : 'choose which counts as yes';
  }
  const known = present.filter((level) => categories.includes(level));
  const isRanked = !orderChosen && columnTypeOf(table, outcome) === 'ranked';
  const isClear = family !== 'ordinal' || isRanked || known.length === present.length || known.length > 1;
  return isClear ? undefined : 'put its levels in order';
}
