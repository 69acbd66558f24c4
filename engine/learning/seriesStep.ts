/*
 * Writes a time series as a dynamic network of one step, together with the table of observations
 * it runs over. The model picks a writer from STEPS, whose parts are the common source for the
 * rest: nodes, links between them, table columns and future inputs are all derived from that one
 * list. Network and table are tied by the table's id and the name of the time column, so these
 * have to agree in both halves of the result.
 */
import type { DataTable, Network, Node, ParentLink, TimeRole } from '../../common/document/documentTypes';
import { sanitizeIdentifier } from '../../common/document/identifiers';
import type { SeriesSpec } from '../../common/document/learningTypes';
import { readsOf } from '../expressions/stepText';
import { Refusal } from '../work/refusal';
import {
  changingStep,
  garchStep,
  regimeStep,
  volatilityStep,
  wanderingCountStep,
} from './series/curvedSteps';
import { averagingStep, driftingStep, sharedTrendStep, trackingStep, vectorStep } from './series/hiddenSteps';
import { matricesStep } from './series/matricesStep';
import { stepsAhead } from './series/stepsAhead';
import { autoregressiveStep, type StepPart, trendStep } from './series/trendStep';

export interface SeriesStepRequest {
  spec: SeriesSpec;
  /** Of the new network. */
  name?: string;
}

export interface SeriesStep {
  network: Network;
  dataTable: Omit<DataTable, 'rows'> & { rows: (string | number | null)[][] };
}

/** How each series is written as one step of a dynamic network. */
const STEPS: Record<SeriesSpec['model'], (spec: SeriesSpec) => StepPart[]> = {
  localLevel: trendStep,
  localTrend: trendStep,
  dampedTrend: trendStep,
  seasonal: trendStep,
  ar: autoregressiveStep,
  ma: averagingStep,
  arma: averagingStep,
  tracking: trackingStep,
  timeVaryingRegression: driftingStep,
  commonTrend: sharedTrendStep,
  stateSpace: matricesStep,
  arima: averagingStep,
  var: vectorStep,
  garch: garchStep,
  stochasticVolatility: volatilityStep,
  counts: wanderingCountStep,
  proportions: wanderingCountStep,
  changePoint: changingStep,
  changeRate: changingStep,
  hiddenMarkov: regimeStep,
  regimeSwitching: regimeStep,
};

/** A time series as a dynamic network: one step, and the time table over which it runs. */
export function seriesStep({ spec, name = 'Series' }: SeriesStepRequest): SeriesStep {
  const write = STEPS[spec?.model];
  // The lookup above tolerates an absent spec, so that too ends in this refusal and not in a type
  // error.
  if (!write) throw new Refusal(`This engine does not know the series model “${spec?.model ?? ''}”.`);
  const parts = write(spec);
  const id = sanitizeIdentifier(name, 'net_');
  const timeColumn = spec.timeName || 'step';
  const { columns, rows, futureInputs } = timeTable(spec, parts, timeColumn);
  const tableId = `dt_${id}`;
  return {
    network: {
      id,
      name,
      kind: 'dynamic',
      nodes: parts.map(nodeOf),
      links: parts.flatMap((part) => linksInto(part, parts)),
      settings: { engine: 'particle' },
      dbn: { tableId, timeColumn, horizon: horizonOf(spec), ...(futureInputs && { futureInputs }) },
      fromSeries: { model: spec.model },
    },
    dataTable: { id: tableId, name: `${name} time table`, columns, rows },
  };
}

/**
 * Both the network's horizon and the length of the future inputs come from here, which keeps them
 * equal. Without a horizon in the spec, 5 is passed on.
 */
function horizonOf({ horizon = 5 }: SeriesSpec) {
  return stepsAhead(horizon);
}

function nodeOf({ id, name, role, expression, first, whole }: StepPart): Node {
  const table = {
    type: 'Expression' as const,
    expressions: [expression],
    ...(first && { initialExpressions: [first] }),
  };
  return {
    id,
    name,
    timeRole: role as TimeRole,
    configuration: {
      type: whole ? 'IntegerInterval' : 'ContinuousInterval',
      simulated: true,
      states: [],
      table,
    },
  };
}

function linksInto({ id, expression, first = '' }: StepPart, parts: StepPart[]): ParentLink[] {
  // Links are read from the expressions themselves, the initial one included, so they cannot drift
  // from what a node uses. Names that belong to no part are dropped, and a lag is written only
  // when the read reaches back.
  return readsOf([expression, first])
    .filter((read) => parts.some((part) => part.id === read.id))
    .map(({ id: parent, lag }) => ({ parent, child: id, ...(lag > 0 && { lag }) }));
}

/** A column for each series and each input. Its name must not make it feed another node. */
function timeTable(spec: SeriesSpec, parts: StepPart[], timeColumn: string) {
  const read = parts.filter(({ column }) => column);
  const names = read.map((part) => {
    const plain = part.name.trim().toLowerCase();
    // A name is taken if it is another part's id, or another part's name apart from case and outer
    // spaces. “North” and “north ” therefore both fall back to their ids, as does a name equal to
    // the time column's.
    const isTaken = parts.some(
      (other) => other !== part && (other.id === part.name || other.name.trim().toLowerCase() === plain),
    );
    return isTaken || part.name === timeColumn ? part.id : part.name;
  });
  // Cells follow the order of the names above, after the time. A row without a time gets its
  // number, counted from 1, and a value that is not there becomes null.
  const rows = spec.series.map((row, i) => [
    spec.times?.[i] ?? i + 1,
    ...read.map(({ column }) => column!(row) ?? null),
  ]);
  const inputs = read.filter(({ role }) => role === 'input');
  // These rows carry x alone, so only the columns of inputs are applied to them. Steps for which
  // the spec gives no future still get an entry, so each list is as long as the horizon.
  const future = Array.from({ length: horizonOf(spec) }, (_, i) => ({ x: spec.future?.[i] }));
  const futureInputs = Object.fromEntries(
    inputs.map(({ id, column }) => [id, future.map((row) => column!(row) ?? null)]),
  );
  // Without inputs the key is left out altogether, and the network then has no futureInputs
  // either.
  return { columns: [timeColumn, ...names], rows, ...(inputs.length && { futureInputs }) };
}
