import type { Model } from '../../../common/document/documentTypes';
import { atPlaces, reportAtPlaces } from '../../learning/pairwise/rowPlaces';
import { readRows } from '../../model/dataTables/readRows';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import type { DataFitData } from './dataFitRead';

/** The answer with every row at its place in the user's data, of which the network may read only some. */
export function withDataRows(data: DataFitData, model: Model, networkId: string): DataFitData {
  const places = placesRead(model, networkId);
  if (!places) return data;
  const { fit, pairwise } = data;
  return {
    ...data,
    ...(fit && {
      fit: {
        ...fit,
        ...(fit.values && { values: fit.values.map((each) => ({ ...each, row: places[each.row] })) }),
        ...(fit.membership && {
          membership: { ...fit.membership, rows: atPlaces(fit.membership.rows, places, []) },
        }),
      },
    }),
    ...(pairwise && { pairwise: reportAtPlaces(pairwise, places) }),
  };
}

/** Where each row that a network learned from stands in its data set; nothing when that cannot be told. */
function placesRead(model: Model, networkId: string): number[] | undefined {
  const construct = constructOfNetwork(model, networkId);
  const { id, map = {}, rows } = construct?.dataTable ?? {};
  const table = model.dataTables?.find((each) => each.id === id);
  if (!construct || !table) return undefined;
  const { positions } = readRows(construct, construct.spec, table, map, rows);
  return positions.length && positions.length === construct.spec.rows?.length ? positions : undefined;
}
