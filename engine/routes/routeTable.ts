import type { RouteHandler, StateHandler } from '../work/routeContext';

/** Lengths in a damaged file are believed by the package that reads it. */
const TABLE_PATIENCE: WorkerRoute['patience'] = {
  ms: (bytes) => 15_000 + bytes / 500,
  sentence: 'This file cannot be read: it seems to be damaged.',
};

/**
 * Every route that the service answers, one row each; its file is loaded with the first request.
 *
 * A route that calculates runs in a worker:
 *
 *     'tools/npt': { worker: async () => (await import('./reads')).nodeTable },
 *
 *     export async function nodeTable(body: NptRequest, context: RouteContext) {
 *       const { token, model } = await context.documents.of(body);      // `model` or `modelToken`
 *       const tables = await spread(context, 'nodeTable', inputs);      // tasks on the other workers (work/tasks.ts)
 *       context.stop.check();                                           // in every loop that can last
 *       context.run.expect(1e9); context.run.done(1e6);                 // progress, in operations
 *       await context.held.put(model.id, 'case 1', { mean: column });   // stays for later requests
 *       if (!tables.length) throw new Refusal('There is no table.');    // a failure in words, {reason, …} beside it
 *       return { modelToken: token, results: tables };
 *     }
 *
 * `progress` sends the run's progress to the client and marks answers and failures with the `type` that a listener
 * needs. The body's `calcId` and `runId` name the run, so that other requests can cancel it or ask for its progress.
 *
 * A route that only reads the state of the service has `state` in place of `worker` and answers on the main thread.
 * A route without a row is answered "not served", and clients do without it: leave unfinished ones out.
 */
export const ROUTES: RouteTable = {
  version: { state: async () => (await import('./state')).version },
  threads: { state: async () => (await import('./state')).threads },
  'tools/functions': { state: async () => (await import('./functionTable')).functions },
  'tools/npt': { worker: async () => (await import('./reads')).nodeTable },
  'tools/marginal': { worker: async () => (await import('./resultReads')).nodeMarginal },
  'tools/samples': { worker: async () => (await import('./resultReads')).nodeSamples },
  'tools/import': { worker: async () => (await import('./files')).importFile },
  'tools/modeljson': { worker: async () => (await import('./files')).convertOlderModel },
  'tools/table': { worker: async () => (await import('./files')).dataTable, patience: TABLE_PATIENCE },
  'tools/graph': { worker: async () => (await import('./analyses')).graphQuery },
  'tools/arcstrength': { worker: async () => (await import('./analyses')).arcStrength },
  'tools/sensitivity': { worker: async () => (await import('./analyses')).sensitivity },
  'tools/dependency': { worker: async () => (await import('./analyses')).dependency },
  'tools/joint': { worker: async () => (await import('./analyses')).joint },
  'tools/bivariate': { worker: async () => (await import('./analyses')).bivariate },
  'tools/risk': { worker: async () => (await import('./analyses')).risk },
  'tools/response-surface': { worker: async () => (await import('./analyses')).responseSurface },
  'tools/hypothesis': { worker: async () => (await import('./analyses')).hypothesis },
  'tools/fitcheck': { worker: async () => (await import('./analyses')).fitCheck },
  'tools/across': { worker: async () => (await import('./analyses')).across },
  'tools/particles/generate': { worker: async () => (await import('./particles')).generate },
  'tools/particles/export': { worker: async () => (await import('./particles')).exportDraws },
  'tools/particles/save': { worker: async () => (await import('./particles')).save },
  'tools/particles/load': { worker: async () => (await import('./particles')).load },
  'tools/particles/signature': { worker: async () => (await import('./particles')).signature },
  'tools/particles/sets': { state: async () => (await import('./state')).particleSets },
  'results/evaluate': { worker: async () => (await import('./resultReads')).evaluate },
  'calculate/stream': { worker: async () => (await import('./calculation')).calculateStream, progress: true },
  calculate: { worker: async () => (await import('./calculation')).calculate },
  'junctiontree/inspect': { worker: async () => (await import('./calculation')).inspectTrees },
  precisionTable: { worker: async () => (await import('./calculation')).precisionTable },
  'constructs/build': { worker: async () => (await import('./learning')).build },
  'constructs/describe': { worker: async () => (await import('./learning')).describe },
  'constructs/classical': { worker: async () => (await import('./learning')).classical },
  'constructs/pairwise': { worker: async () => (await import('./learning')).pairwise },
  'constructs/compare': { worker: async () => (await import('./learning')).compare },
  'constructs/seriesstep': { worker: async () => (await import('./learning')).step },
  'constructs/export': { worker: async () => (await import('./learning')).fitted },
  'constructs/data': { worker: async () => (await import('./learning')).data },
  'constructs/read': { worker: async () => (await import('./learning')).read },
  'causal/identify': { worker: async () => (await import('./causal')).identify },
  'causal/effects': { worker: async () => (await import('./causal')).effects },
  'causal/policy': { worker: async () => (await import('./causal')).policy },
  'causal/counterfactual': { worker: async () => (await import('./causal')).counterfactual },
  'causal/generate': { worker: async () => (await import('./causal')).generate },
  'compare/plan': { worker: async () => (await import('./comparison')).plan },
  'compare/evidence': { worker: async () => (await import('./comparison')).evidence },
  'elicitation/families': { worker: async () => (await import('./elicitation')).families },
  'elicitation/fit': { worker: async () => (await import('./elicitation')).fit },
  'elicitation/next': { worker: async () => (await import('./elicitation')).next },
  'elicitation/decompose': { worker: async () => (await import('./elicitation')).decompose },
  'elicitation/priors': { worker: async () => (await import('./elicitation')).priors },
  'dbn/classify': { worker: async () => (await import('./dynamic')).classify },
  'dbn/standins': { worker: async () => (await import('./dynamic')).standIns },
  'dbn/calculate': { worker: async () => (await import('./dynamic')).calculateDynamic },
  'dbn/shared': { worker: async () => (await import('./dynamic')).shared },
  'dbn/rollup': { worker: async () => (await import('./dynamic')).rollUp },
  'dbn/hypothesis': { worker: async () => (await import('./dynamic')).hypothesis },
  'dbn/fitcheck': { worker: async () => (await import('./dynamic')).fitCheck },
  'dbn/progress': { state: async () => (await import('./dynamic')).progress },
  'dbn/cancel': { state: async () => (await import('./dynamic')).cancel },
  'calculate/cancel': { state: async () => (await import('./state')).cancelCalculation },
};

export type RouteTable = Record<string, StateRoute | WorkerRoute>;
export interface StateRoute {
  state: () => Promise<StateHandler>;
}
export interface WorkerRoute {
  worker: () => Promise<RouteHandler<never>>;
  progress?: true;
  /** For what outside input could make endless: the work is ended after so long, and the request fails with this sentence. */
  patience?: { ms(messageBytes: number): number; sentence: string };
}
