/*
 * Finds the covariates of a glm construct that should be treated as categories, by looking at the
 * data table bound to it. A construct of another kind, or one without a table, has none.
 */
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { dataTableOfConstruct } from '../../model/dataTables/constructTables';

/** A regression's covariates that take a few values only, as their data table has them. */
export function categoricalCovariates(model: Model, construct: LearningConstruct): string[] {
  const table = dataTableOfConstruct(model, construct);
  if (construct.kind !== 'glm' || !table) return [];
  return (construct.spec.covariates ?? []).filter((name) => {
    // The map holds covariates under an "x:" prefix; an unmapped covariate is looked up by its own
    // name.
    const column = construct.dataTable?.map?.[`x:${name}`] ?? name;
    const at = table.columns.indexOf(column);
    if (at < 0) return false;
    const type = entryOf(table.types, column);
    // A stated type settles it, even for a column of 0 and 1; the values count only without one.
    if (type) return ['labelled', 'boolean', 'ranked'].includes(type);
    const values = new Set(table.rows.map((row) => (row[at] ?? '').trim()).filter(Boolean));
    return values.size === 2 && values.has('0') && values.has('1');
  });
}
