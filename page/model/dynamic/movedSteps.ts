import type {
  DataTable,
  DbnSettings,
  Model,
  Network,
  NetworkLink,
} from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { movedRows } from '../dataTables/movedRows';
import { isUnread } from '../document/constructSpecs';
import { networkById, withNetwork } from '../document/modelLookUps';
import { isStepLink } from '../links/stepLinks';

/**
 * The model after rows of a time table came, went or moved. What belongs to a step belongs to its time: links follow their
 * rows, and what was set for steps ahead goes to the steps that these times are now.
 */
export function withMovedSteps(model: Model, before: DataTable, now: DataTable): Model {
  // Before a linked file was read, nothing tells which rows it had.
  if (before.rows === now.rows || isUnread(before)) return model;
  const runs = model.networks.filter(({ dbn }) => dbn?.tableId === now.id);
  return runs.reduce((changed, run) => {
    const places = movedRows(before, now, run.dbn!.timeColumn);
    return withRunMoved(changed, run, places, now.rows.length);
  }, model);
}

/** `places`: of the rows before, in the table of now. */
function withRunMoved(model: Model, run: Network, places: readonly number[], rows: number): Model {
  const last = places.findLastIndex((place) => place >= 0);
  const end = places.reduce((most, place) => Math.max(most, place), -1);
  const isOther = last < 0 && places.length > 0;
  /** Steps count from 1; those ahead follow the table. Nothing for one whose row was deleted. */
  const stepNow = (step: number) => {
    const place = step <= places.length ? places[step - 1] : isOther ? -1 : end + step - last - 1;
    return place < 0 ? undefined : place + 1;
  };
  const isOfRun = ({ sourceNetwork, targetNetwork }: NetworkLink) =>
    targetNetwork === run.id ||
    (sourceNetwork === run.id && !isDynamicNetwork(networkById(model, targetNetwork)));
  const links = model.links?.map((link) => {
    const step = isStepLink(link) && isOfRun(link) ? (stepNow(link.step!) ?? -link.step!) : link.step;
    return step === link.step ? link : { ...link, step };
  });
  const isMoved = links?.some((link, i) => link !== model.links![i]);
  const moved = isMoved ? { ...model, links } : model;
  const { futureInputs } = run.dbn!;
  const stepAhead = (i: number) => (stepNow(places.length + i + 1) ?? 0) - rows - 1;
  if (!futureInputs || stepAhead(0) === 0) return moved;
  return withNetwork(moved, run.id, (network) => ({
    ...network,
    dbn: { ...network.dbn, futureInputs: inputsAhead(futureInputs, stepAhead) },
  }));
}

/** `stepAhead`: the place that a value has now, below 0 when its time has passed. */
function inputsAhead(
  inputs: NonNullable<DbnSettings['futureInputs']>,
  stepAhead: (place: number) => number,
): DbnSettings['futureInputs'] {
  const moved = Object.entries(inputs).map(([node, values]) => {
    const byPlace = new Map(values.map((value, i) => [stepAhead(i), value]));
    const length = Math.max(0, ...[...byPlace.keys()].map((place) => place + 1));
    return [node, Array.from({ length }, (_, place) => byPlace.get(place) ?? null)] as const;
  });
  return Object.fromEntries(moved);
}
