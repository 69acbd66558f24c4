import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { useModelStore } from '../../model/store/modelStore';

/** What the engine ended over, not what it refused. The next calculation has it tried again. */
let failed = new WeakSet<object>();

export const failedToBuild = (owed: object) => void failed.add(owed);
export const tryAllAgain = () => void (failed = new WeakSet());

const isWaiting = (owed: object | undefined) => !!owed && !failed.has(owed);

export const unbuiltConstruct = ({ constructs }: Model) => constructs?.find(({ next }) => isWaiting(next));
export const unbuiltSeries = ({ networks }: Model) =>
  networks.find(({ dbn }) => dbn?.outdatedLaws && isWaiting(dbn));

/** Why networks (all, without a list) cannot be calculated: one of them is still that of its former data. */
export function unbuiltProblem(networkIds?: readonly string[] | null): string | undefined {
  const { model } = useModelStore.getState();
  const unbuilt = [
    ...(model.constructs ?? []).flatMap(({ next, network }) => (next && failed.has(next) ? network : [])),
    ...model.networks.flatMap(({ id, dbn }) => (dbn?.outdatedLaws && failed.has(dbn) ? id : [])),
  ];
  if (!unbuilt.length) return undefined;
  const read = new Set(networkIds?.flatMap((id) => [id, ...upstreamNetworks(model, id)]) ?? unbuilt);
  const names = unbuilt.flatMap((id) =>
    id && read.has(id) ? `“${networkById(model, id)?.name ?? id}”` : [],
  );
  if (!names.length) return undefined;
  const [has, its] = names.length > 1 ? ['have', 'their'] : ['has', 'its'];
  return `The engine ended before ${names.join(', ')} could be built from ${its} changed data, so ${names.length > 1 ? 'they' : 'it'} ${has} no figures yet. Calculate again, or undo the change of the data.`;
}
