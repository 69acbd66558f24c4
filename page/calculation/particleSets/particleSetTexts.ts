import { dateTimeText } from '../../../common/text/dateTexts';
import { formatByteSize } from './particleArchive';
import type { ParticleSetEntry, ParticleSetMatch } from './particleSetTypes';

/** What can be exported beside cases and networks. */
export const PRIOR_CHOICE = '__prior__';
export const WHOLE_MODEL_CHOICE = '__all__';

/** How a network's particles came to be as many as they are. */
export const ACCURACY_WORDS: Record<string, string> = {
  met: 'as requested',
  ceiling: 'at the maximum set',
  raised: 'run at the maximum to serve the networks it feeds',
  fixed: 'as calculated',
  exact: 'exact',
};

/** A saved set in the words of the lists; what is unknown is empty or absent. */
export function particleSetSummary({ match, manifest }: ParticleSetEntry) {
  const { particles, diagnostics } = manifest?.networks?.[0] ?? {};
  const count = diagnostics?.particles ?? particles;
  return {
    when: dateTimeText(manifest?.createdAt ?? match.modified),
    engine: manifest?.how?.engine ?? 'TRAVEX',
    particles: count === undefined ? '' : `${count.toLocaleString('en-GB')} particles`,
    accuracy: diagnostics?.accuracy,
    note: manifest?.note,
    where: match.source === 'cloud' ? 'Cloud' : 'This computer',
    size: formatByteSize(match.size),
    model: manifest?.model?.modelName,
  };
}

export function particleSetSummaryLine(entry: ParticleSetEntry): string {
  const { when, particles, where } = particleSetSummary(entry);
  return [when, particles, where].filter(Boolean).join(' · ');
}

export function particleSetKey({ path, setId, name, source, dataSet, modified }: ParticleSetMatch): string {
  return path || setId || name || `${source}:${dataSet}:${modified}`;
}
