import { activeTrails } from '../../common/document/activeTrails';
import type {
  AcrossConfig,
  BivariateConfig,
  DependencyConfig,
  FitCheckConfig,
  HypothesisConfig,
  RiskConfig,
  SensitivityConfig,
  SurfaceConfig,
} from '../../common/routes/analysisRouteTypes';
import type { JointLawsConfig } from '../../common/routes/jointLawTypes';
import { acrossReport } from '../analyses/acrossNetworks';
import { arcStrengths } from '../analyses/arcStrength';
import { bivariateReport } from '../analyses/bivariate';
import { dependencyReport } from '../analyses/dependency';
import { discretisedSensitivity } from '../analyses/discretisedSensitivity';
import { fitReport } from '../analyses/fitCheck/fitReport';
import { hypothesisReport } from '../analyses/hypothesis/hypothesisReport';
import { jointLaws } from '../analyses/jointLaws';
import { surfaceReport } from '../analyses/responseSurface';
import { riskReport } from '../analyses/risk';
import { particleSensitivity } from '../analyses/sensitivity';
import { type AnalysisRequest, calculatedCase, settingsOf } from '../calculation/caseForAnalyses';
import { texts } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';

interface GraphQuery {
  network: string;
  node: string;
  query: string;
  /** Nodes with a finding that fixes them, and nodes with any finding. */
  hard: string[];
  evidence: string[];
}

/** The nodes that something known of a node would tell about. */
export async function graphQuery(request: AnalysisRequest<GraphQuery>, { documents }: RouteContext) {
  const { network: id, node, query = 'dConnected', ...found } = settingsOf(request);
  const [hard, evidence] = [texts(found.hard), texts(found.evidence)];
  const { model } = await documents.of(request);
  const network = model.networks.find((each) => each.id === id);
  if (!network?.nodes.some((each) => each.id === node))
    throw new Refusal(`The model has no node “${node}” in that network.`);
  if (query !== 'dConnected') throw new Refusal(`The engine knows no graph query “${query}”.`);
  const { nodes } = activeTrails(network, node!, new Set(hard), new Set([...evidence, ...hard]));
  return { results: { nodes } };
}

/** How strong the links of a calculated case are. */
export async function arcStrength(request: AnalysisRequest<object>, context: RouteContext) {
  return { results: { arcs: await arcStrengths(await calculatedCase(request, context), context) } };
}

/** How some nodes go together, where that is known without draws. */
export async function joint(request: AnalysisRequest<JointLawsConfig>, context: RouteContext) {
  return { results: await jointLaws(request, context) };
}

/** What moves a node most: read from the last calculation, or calculated anew by dynamic discretisation. */
export async function sensitivity(request: AnalysisRequest<SensitivityConfig>, context: RouteContext) {
  const analyse = settingsOf(request).engine === 'tpx' ? particleSensitivity : discretisedSensitivity;
  return { results: await analyse(request, context) };
}

/** How strongly each pair of nodes depends on one another. */
export async function dependency(request: AnalysisRequest<DependencyConfig>, context: RouteContext) {
  return { results: await dependencyReport(request, context) };
}

/** How two nodes go together. */
export async function bivariate(request: AnalysisRequest<BivariateConfig>, context: RouteContext) {
  return { results: await bivariateReport(request, context) };
}

/** What the upper tail of nodes on the number line holds. */
export async function risk(request: AnalysisRequest<RiskConfig>, context: RouteContext) {
  return { results: await riskReport(request, context) };
}

/** The mean of a target over the joint grid of two other nodes. */
export async function responseSurface(request: AnalysisRequest<SurfaceConfig>, context: RouteContext) {
  return { results: await surfaceReport(request, context) };
}

/** Compares a quantity that several networks estimate apart. */
export async function across(request: AnalysisRequest<AcrossConfig>, context: RouteContext) {
  return { results: await acrossReport(request, context) };
}

/** Questions about the parameters of one network. */
export async function hypothesis(request: AnalysisRequest<HypothesisConfig>, context: RouteContext) {
  return { results: await hypothesisReport(request, context) };
}

/** Whether a network that was fitted to data could have made them. */
export async function fitCheck(request: AnalysisRequest<FitCheckConfig>, context: RouteContext) {
  return { fit: await fitReport(request, context) };
}
