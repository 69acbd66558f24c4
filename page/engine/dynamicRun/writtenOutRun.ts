import type { Case, Model } from '../../../common/document/documentTypes';
import type {
  DbnPaths,
  DbnStepLaw,
  WrittenOutFinding,
  WrittenOutNetwork,
} from '../../../common/document/dynamicRunTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { DbnResult } from '../../../common/document/resultTypes';
import type { NodeSamples } from '../../../common/routes/analysisRouteTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { networkById } from '../../model/document/modelLookUps';
import { resultFromWrittenOut, writtenOutClash } from '../../model/dynamic/writtenOutResult';
import { calculateStream } from '../client/calculateStream';
import { modelOrTokenBody } from '../client/modelToken';
import { endLawOutputs } from '../dynamic/dbnHandover';
import { addSmoothCurves } from '../results/addSmoothCurves';
import { askRoute } from '../routes/routeClient';

// A dynamic network that no route over time takes is written out by the engine as one ordinary network, which is
// then calculated on particles. What other networks read of it comes from the draws of its nodes' copies.

const WRITTEN_OUT_NETWORK = 'dbn_written_out';
const CASE = 'Scenario 1';

/** Calculates the network that the engine wrote out, and puts the run's answer together from it. */
export async function calculateWrittenOut(
  model: Model,
  networkId: string,
  step: DbnStepPlan,
  answer: DbnResult,
  signal: AbortSignal,
): Promise<DbnResult> {
  const { subgraph, observations, endLaws, paths } = answer;
  const clash = writtenOutClash(step);
  if (clash) throw new Error(clash);
  const name = networkById(model, networkId)?.name || networkId;
  const written = writtenOutModel(model, name, subgraph!, observations);
  let token: string | undefined;
  const [calculated] = await calculateStream(written, {
    particle: true,
    // The results of the open model stay within reach of its analyses.
    ownModel: true,
    signal,
    onCasesCalculated: (_, held) => {
      token = held;
    },
  });
  const drawsOf = (copies: string[]) => drawsOfCopies(token, calculated.id, copies, signal);
  const forecasts = endLawOutputs(model, networkId).filter((id) =>
    step.forecastNodes?.some((each) => each.id === id),
  );
  const readsEnd = endLaws?.form === 'copies' || forecasts.length > 0;
  const handedOn = {
    endLaws: readsEnd ? await endLawFromCopies(withItself(endLaws, forecasts), drawsOf) : endLaws,
    paths: paths?.form === 'copies' ? await pathsFromCopies(paths, drawsOf) : paths,
  };
  const smooth = await withCurves(written, { ...calculated, observations: [] }, token);
  const record = calculated.diagnostics?.[WRITTEN_OUT_NETWORK]?.routing;
  return {
    ...resultFromWrittenOut(step, answer, smooth),
    ...(handedOn.endLaws && { endLaws: handedOn.endLaws }),
    ...(handedOn.paths && { paths: handedOn.paths }),
    ...(record && { writtenOutRouting: { record, ...subgraph! } }),
  };
}

function writtenOutModel(
  { settings }: Model,
  name: string,
  { nodes, links }: WrittenOutNetwork,
  observations: WrittenOutFinding[] = [],
): Model {
  return {
    networks: [{ id: WRITTEN_OUT_NETWORK, name, nodes, links }],
    links: [],
    dataSets: [
      {
        id: CASE,
        observations: observations.map((each) => ({ ...each, network: WRITTEN_OUT_NETWORK })),
        results: [],
      },
    ],
    settings: { ...settings, engine: 'particle' },
  };
}

async function withCurves(model: Model, calculated: Case, token: string | undefined) {
  const dataSets: Case[] = [{ ...calculated, engine: 'particle' }];
  const smooth = await addSmoothCurves({ ...model, dataSets }, { token }).catch(() => null);
  return (smooth?.dataSets ?? dataSets)[0].results;
}

/** Forecast nodes are written once, so each is its own copy. */
function withItself(spec: DbnStepLaw = {}, ids: string[]): DbnStepLaw {
  if (!ids.length) return spec;
  return {
    ...spec,
    nodes: [...new Set([...(spec.nodes ?? []), ...ids])],
    copies: { ...spec.copies, ...Object.fromEntries(ids.map((id) => [id, id])) },
  };
}

type Draws = NodeSamples['samples'];
type DrawsOf = (copies: string[]) => Promise<Draws[] | null>;

/** The joint draws of the nodes at the end of the run. */
async function endLawFromCopies(
  { nodes = [], copies = {}, notDynamic = [], note }: DbnStepLaw,
  drawsOf: DrawsOf,
) {
  const read = nodes.filter((id) => entryOf(copies, id) && !notDynamic.includes(id));
  try {
    const draws = await drawsOf(read.map((id) => copies[id]));
    if (!draws) return { nodes, unavailable: 'the last-step copies’ particles could not be read together' };
    const values = draws[0].map((_, draw) => draws.map((own) => own[draw]));
    return {
      nodes,
      form: 'particles',
      particles: { nodes: read, values, weights: [] },
      ...(note && { note }),
    };
  } catch (error) {
    return { nodes, unavailable: (error as Error).message };
  }
}

/** The joint draws of the nodes at every step. */
async function pathsFromCopies({ nodes = [], copies = {} }: DbnPaths, drawsOf: DrawsOf) {
  const read = nodes.filter((id) => entryOf(copies, id)?.length);
  try {
    const draws = await drawsOf(read.flatMap((id) => copies[id]));
    if (!draws)
      return { nodes, unavailable: 'the copies’ particles at every step could not be read together' };
    let at = 0;
    const values = read.map((id) => {
      const steps = draws.slice(at, (at += copies[id].length));
      return [id, steps[0].map((_, draw) => steps.map((own) => own[draw]))] as const;
    });
    return {
      nodes: read,
      form: 'paths',
      steps: copies[read[0]].length,
      draws: draws[0].length,
      values: Object.fromEntries(values),
    };
  } catch (error) {
    return { nodes, unavailable: (error as Error).message };
  }
}

/** The draws of all copies; null unless there are as many of each, since only then do they belong together. */
async function drawsOfCopies(
  token: string | undefined,
  dataSet: string,
  copies: string[],
  signal: AbortSignal,
): Promise<Draws[] | null> {
  if (!token || !copies.length) return null;
  const draws = await Promise.all(
    copies.map(async (node) => {
      const body = modelOrTokenBody(null, token, { node, network: WRITTEN_OUT_NETWORK, dataSet });
      const { answer } = await askRoute('tools/samples', body, { signal });
      return answer?.samples ?? [];
    }),
  );
  const [{ length }] = draws;
  return length > 0 && draws.every((own) => own.length === length) ? draws : null;
}
