import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model, Network } from '../../../common/document/documentTypes';
import { engineTitle } from '../../../common/document/engineChoice';
import type { ShortText } from '../catalogue/analysisDefinition';
import { analysisDefinition } from '../catalogue/analysisKinds';
import { WHOLE_MODEL } from '../particles/particleScope';

/** The engine on which the result was made, as its badge says it; nothing before there is one. */
export function analysisEngineLabel(analysis: Analysis): string {
  if (!analysis.computedAt) return '';
  const own = analysisDefinition(analysis.kind)?.engineLabel?.(analysis);
  const { engine = '' } = analysis;
  return own ?? engineTitle(engine);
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

/** Without the marks of bold text. */
export const plain = (text: string) => text.replaceAll('**', '');

/** The nodes that the analysis is about. */
export function analysisSubtitle(model: Model, analysis: Analysis): ShortText | undefined {
  const found = analysisDefinition(analysis.kind)?.subtitle?.(model, analysis);
  if (!found) return undefined;
  return typeof found === 'string' ? { text: found, full: found } : found;
}

/** The first sentence of the result, with "**" around what is bold. */
export function analysisHeadline({ data }: Analysis): string | undefined {
  const { summary, results } = (data ?? {}) as { summary?: unknown; results?: { summary?: unknown } };
  const given = summary ?? results?.summary;
  const first = Array.isArray(given) ? given[0] : given;
  const text = typeof first === 'string' ? first : (first as { text?: unknown } | null | undefined)?.text;
  return typeof text === 'string' ? text.trim() || undefined : undefined;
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
