import type { Model } from '../../../common/document/documentTypes';
import type { EvidenceComparison, WeighedNetwork } from '../../../common/routes/learningRouteTypes';
import { networkDataText } from '../../engine/constructs/comparableNetworks';
import { describeConstructForm } from '../../engine/constructs/constructLabels';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { networkEvidence } from './comparisonRequest';
import { fnv1aHex } from './dataSignatures';

export interface ComparedNetwork extends Omit<WeighedNetwork, 'id'> {
  /** Its id; older results name the network by its label alone. */
  network?: string;
  particles?: number;
  /** What tells it from the others. */
  form?: string;
}

/** The result that the analysis stores. */
export interface ComparisonReport
  extends Pick<EvidenceComparison, 'summary' | 'warnings' | 'cautions' | 'userPriors'> {
  candidates?: ComparedNetwork[];
  bestNetwork?: string;
  /** How the networks were scored, where an engine says it. */
  scoring?: string;
  provenance?: {
    caseName?: string;
    data: { network: string; name: string; summary: string; fingerprint?: string }[];
  };
}

/** The engine's answer as it is stored. `signatures` tell each network's data. */
export function comparisonReport(
  model: Model,
  caseId: string,
  { candidates = [], best, summary, warnings, cautions, userPriors }: EvidenceComparison,
  signatures: ReadonlyMap<string, string | null>,
): ComparisonReport {
  return {
    candidates: candidates.map(({ id, ...weighed }) => {
      const particles = networkEvidence(model, caseId, id)?.particles;
      const form = describeConstructForm(constructOfNetwork(model, id));
      return { ...weighed, network: id, ...(particles && { particles }), ...(form && { form }) };
    }),
    ...(best && { bestNetwork: best }),
    ...{ summary, warnings, cautions, userPriors },
    provenance: {
      ...(caseId && { caseName: caseId }),
      data: candidates.map(({ id }) => {
        const signature = signatures.get(id);
        return {
          network: id,
          name: networkById(model, id)?.name || id,
          summary: networkDataText(model, id),
          ...(signature && { fingerprint: fnv1aHex(signature) }),
        };
      }),
    },
  };
}
