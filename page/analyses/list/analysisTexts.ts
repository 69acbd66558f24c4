import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model, Network } from '../../../common/document/documentTypes';
import { networkById } from '../../model/store/storeModelHelpers';
import { WHOLE_MODEL } from '../particles/particleScope';

/** A text, and what its tip says in full. */
export interface ShortText {
  text: string;
  full: string;
}

const ENGINE_LABELS: Record<string, string> = { tpx: 'TRAVEX', 'tpx+': 'TRAVEX+' };

/** The engine on which the result was made, as its badge says it. */
export function analysisEngineLabel({ kind, engine, settings = {}, data }: Analysis): string {
  if (kind === 'modelComparison' && settings.mode === 'facts') {
    const used = Object.values((data as { engines?: Record<string, string> } | undefined)?.engines ?? {});
    const labels = new Set<string>(used.map((each) => (each === 'particle' ? 'TRAVEX' : 'DD')));
    return ['DD', 'TRAVEX'].filter((label) => labels.has(label)).join(' + ');
  }
  return engine ? (ENGINE_LABELS[engine] ?? engine.toUpperCase()) : '';
}

/** What the analysis covers. */
export function analysisScopeText(
  { settings = {}, scope }: Analysis,
  networks: readonly Network[],
): ShortText & { missing: boolean } {
  const id = (settings.networkId as string | undefined) ?? scope.networkId;
  const nameOf = (networkId: string) => networks.find((each) => each.id === networkId)?.name;
  const { scopeNetworkIds = [] } = scope;
  if (id === WHOLE_MODEL && scopeNetworkIds.length > 1) {
    const names = scopeNetworkIds.map((each) => nameOf(each) ?? `${each} (removed)`);
    const text = names.length <= 3 ? names.join(' · ') : `${names.length} networks`;
    return { text, full: names.join(', '), missing: false };
  }
  if (id === WHOLE_MODEL) return { text: 'whole model', full: 'The whole model', missing: false };
  const name = nameOf(id);
  if (name !== undefined) return { text: name || id, full: `Network: ${name || id}`, missing: false };
  return {
    text: 'network removed',
    full: `The network this analysis used (id ${id}) was deleted. Its last result is kept.`,
    missing: true,
  };
}

export interface NodeRef {
  node: string;
  network?: string;
}

/** Settings name nodes by their ids alone, or with their networks. */
export function nodeRefList(value: unknown): NodeRef[] {
  if (!Array.isArray(value)) return [];
  return value.map((item: string | NodeRef) => (typeof item === 'string' ? { node: item } : item));
}

function nodeName(model: Model, { node, network }: NodeRef): string {
  const named = network && network !== WHOLE_MODEL ? networkById(model, network) : undefined;
  const home = named ?? model.networks.find(({ nodes }) => nodes.some(({ id }) => id === node));
  return home?.nodes.find(({ id }) => id === node)?.name || node;
}

const MOST_NAMES = 6;

function shortList(names: readonly string[]): string {
  const left = names.length - MOST_NAMES;
  return names.slice(0, MOST_NAMES).join(', ') + (left > 0 ? ` +${left} others` : '');
}

/** What the texts below read of the results of the different kinds. */
interface AnyResult {
  x?: { name?: string };
  y?: { name?: string };
  target?: { name?: string };
  set?: { label?: string };
  label?: string;
  parameters?: unknown[];
  nodes?: { name?: string; node?: string }[];
  bestNetwork?: string;
  candidates?: { network?: string; posterior?: number }[];
  summary?: unknown;
  results?: { summary?: unknown };
}

/** Without the marks of bold text. */
export const plain = (text: string) => text.replaceAll('**', '');

type Subtitle = (model: Model, analysis: Analysis, result: AnyResult) => ShortText | string | undefined;

const SUBTITLES: Record<string, Subtitle> = {
  bivariate(model, { settings }, { x, y }) {
    const [first, second] = nodeRefList(settings.nodes).map((each) => nodeName(model, each));
    const [a, b] = [x?.name ?? first, y?.name ?? second];
    return a && b && `${a} × ${b}`;
  },
  responseSurface(model, { settings }, result) {
    const [ref] = nodeRefList([settings.target].filter(Boolean));
    const target = result.target?.name ?? (ref && nodeName(model, ref));
    const inputs = nodeRefList(settings.nodes).map((each) => nodeName(model, each));
    return target && (inputs.length > 1 ? `${target} ← ${inputs[0]} × ${inputs[1]}` : target);
  },
  sensitivity(model, { settings, scope }) {
    const node = (settings.targetNode as string | undefined) ?? scope.targetNode;
    const network = (settings.targetNetwork as string | undefined) ?? scope.networkId;
    const target = node && nodeName(model, { node, network });
    const inputs = nodeRefList(settings.sensitivityNodes).map((each) =>
      nodeName(model, { network, ...each }),
    );
    return [target, shortList(inputs)].filter(Boolean).join(' ← ');
  },
  hypothesis: (_, __, { set, parameters }) =>
    set?.label && set.label + (parameters ? ` (${parameters.length})` : ''),
  acrossNetworks(model, { settings }, result) {
    const [first] = nodeRefList(settings.nodes);
    const label = result.label ?? (first && nodeName(model, first));
    const summary = firstSummary(result);
    if (!label || !summary) return label;
    return { text: `${label} · ${plain(summary)}`, full: plain(summary) };
  },
  modelComparison(model, _, { bestNetwork, candidates }) {
    const best = networkById(model, bestNetwork);
    const posterior = candidates?.find(({ network }) => network === bestNetwork)?.posterior;
    if (!best || posterior === undefined) return undefined;
    return `Favoured: ${best.name} (${posterior >= 0.9995 ? '> 99.9' : (100 * posterior).toFixed(1)}%)`;
  },
  dependency: chosenNodes,
  risk: chosenNodes,
};

function chosenNodes(model: Model, { settings }: Analysis, { nodes }: AnyResult) {
  const names =
    nodes?.map(({ name, node = '' }) => name || node) ??
    nodeRefList(settings.selNodes).map((each) => nodeName(model, each));
  if (!names.length) return undefined;
  const list = shortList(names);
  return { text: `${names.length} ${names.length > 1 ? 'nodes' : 'node'} · ${list}`, full: list };
}

/** The nodes that the analysis is about. */
export function analysisSubtitle(model: Model, analysis: Analysis): ShortText | undefined {
  const result = (analysis.data ?? {}) as AnyResult;
  const found = SUBTITLES[analysis.kind]?.(model, { ...analysis, settings: analysis.settings ?? {} }, result);
  if (!found) return undefined;
  return typeof found === 'string' ? { text: found, full: found } : found;
}

function firstSummary({ summary, results }: AnyResult): string | undefined {
  const given = summary ?? results?.summary;
  const first = Array.isArray(given) ? given[0] : given;
  const text = typeof first === 'string' ? first : (first as { text?: unknown } | null | undefined)?.text;
  return typeof text === 'string' ? text.trim() || undefined : undefined;
}

/** The first sentence of the result, with "**" around what is bold. */
export function analysisHeadline({ data }: Analysis): string | undefined {
  return firstSummary((data ?? {}) as AnyResult);
}

/** The pair of a bivariate analysis stands below its title. */
export function analysisCardTitle({ kind, title }: Analysis): string {
  return kind === 'bivariate' && /\s×\s/.test(title) ? 'Bivariate analysis' : title;
}

/** "5m ago"; empty when the time cannot be read. */
export function resultAgeText(computedAt: string | undefined, now = Date.now()): string {
  const seconds = Math.round((now - Date.parse(computedAt ?? '')) / 1000);
  if (!Number.isFinite(seconds)) return '';
  if (seconds < 60) return 'just now';
  if (seconds < 3600) return `${Math.floor(seconds / 60)}m ago`;
  if (seconds < 86_400) return `${Math.floor(seconds / 3600)}h ago`;
  return `${Math.floor(seconds / 86_400)}d ago`;
}
