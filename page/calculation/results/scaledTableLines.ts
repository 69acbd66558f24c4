import type { Model } from '../../../common/document/documentTypes';
import { scaledTablesText } from '../../model/cases/figureExactness';
import { networkById } from '../../model/document/modelLookUps';
import { scaledTables } from '../../model/tables/scaledTables';

/** What is said after a calculation of typed tables that did not add up to 1. */
export function scaledTableLines(model: Model, networkIds: readonly string[]): string[] {
  const nodes = networkIds.flatMap((id) => {
    const network = networkById(model, id);
    return network ? scaledTables(network) : [];
  });
  const advice = 'Problems lists them, with “Normalise”.';
  return nodes.length ? [`${scaledTablesText(nodes.map(({ id, name }) => name || id))} ${advice}`] : [];
}
