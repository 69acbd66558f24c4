import type { Analysis, AnalysisKind } from '../../common/document/analysisTypes';
import type { Model } from '../../common/document/documentTypes';
import { ANALYSIS_KINDS, analysisDefinition } from '../analyses/catalogue/analysisKinds';
import { WHOLE_MODEL } from '../analyses/particles/particleScope';
import { networkById } from '../model/document/modelLookUps';

/** What the menus of the analyses' commands list. */
export interface AnalysisMenuFacts {
  existing: ExistingAnalysis[];
  /** For the kinds that are only for some networks: those networks, the active one first. */
  networks: Record<string, { id: string; name: string }[]>;
}

export interface ExistingAnalysis {
  id: string;
  kind: AnalysisKind;
  title: string;
  hint: string;
}

let last: { model: Model; activeNetworkId: string; text: string } | undefined;

/** The facts as text, which stays the same while nothing in them changes. */
export function analysisMenuText(model: Model, activeNetworkId: string): string {
  if (last?.model !== model || last.activeNetworkId !== activeNetworkId)
    last = { model, activeNetworkId, text: JSON.stringify(factsOf(model, activeNetworkId)) };
  return last.text;
}

function factsOf(model: Model, activeNetworkId: string): AnalysisMenuFacts {
  const isActive = ({ id }: { id: string }) => Number(id === activeNetworkId);
  return {
    existing: (model.analyses ?? []).map((analysis) => {
      const { id, kind, title } = analysis;
      return { id, kind, title, hint: scopeHint(model, analysis) };
    }),
    networks: Object.fromEntries(
      ANALYSIS_KINDS.flatMap(({ kind, networks }) =>
        networks ? [[kind, networks.list(model).toSorted((a, b) => isActive(b) - isActive(a))]] : [],
      ),
    ),
  };
}

/** "Dam vs River · Case 2", and what the kind adds. */
function scopeHint(model: Model, analysis: Analysis): string {
  const { networkId, scopeNetworkIds = [], dataSetId } = analysis.scope;
  const nameOf = (id: string) => networkById(model, id)?.name || id;
  const several = scopeNetworkIds.map(nameOf).join(' vs ') || 'whole model';
  const covered = networkId === WHOLE_MODEL ? several : nameOf(networkId);
  const ofKind = analysisDefinition(analysis.kind)?.hint?.(model, analysis);
  return [covered, model.dataSets.length > 1 && dataSetId, ofKind].filter(Boolean).join(' · ');
}
