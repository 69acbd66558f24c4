import { useModelStore } from '../../model/store/modelStore';

/** Shows a data table among the data sets. */
export function openDataTable(tableId: string): void {
  useModelStore.setState({
    ...{ workspace: 'data', dataTableMode: 'data', dataSide: 'dataSets' },
    focusDataTableId: tableId,
  });
}
