import type { Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';

/** The constants that the node's table reads, as often as it does. */
export function tableConstantRefs({ configuration: { table = {}, variables = [] } }: Node): string[] {
  const names = new Set(variables.map(({ name }) => name));
  const ofFunction = booleanOf(table);
  const references = [
    ...Object.values(table.cellRefs ?? {}),
    ...(asymmetricOf(table)?.fragments ?? []).flatMap(({ probRefs = [] }) => probRefs),
    ...(ofFunction ? [...Object.values(ofFunction.probs ?? {}), ofFunction.leak] : []).filter(
      (value) => !isNumberText(value),
    ),
  ];
  return references.map((each) => String(each ?? '')).filter((each) => names.has(each));
}

/** The function that wrote the grid, which one without inputs has not. An expression reads its constants itself. */
export function booleanOf(table: NodeTable): NodeTable['boolean'] {
  const isWriter = !!table.boolean?.parentIds.length && isOwnForm(table, 'boolean');
  return table.type !== 'Expression' && isWriter ? table.boolean : undefined;
}

export function asymmetricOf(table: NodeTable): NodeTable['asymmetric'] {
  return isOwnForm(table, 'asymmetric') ? table.asymmetric : undefined;
}

/** The record of a form that the table has left says nothing about its grid. */
function isOwnForm({ mode, manualEdited }: NodeTable, form: NodeTable['mode']) {
  return !manualEdited && (!mode || mode === form);
}

export function isNumberText(value: unknown): boolean {
  return value !== undefined && value !== null && !!String(value).trim() && Number.isFinite(Number(value));
}
