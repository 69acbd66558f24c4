/*
 * Exports particles, drawn from the prior or taken from a calculated case, to a file of the user's
 * choice. exportParticles checks the typed count, has the engine route produce the bytes, offers
 * them for saving and then tells the outcome in a notice. It returns false for bad input, a
 * cancelled save and a failure alike.
 */
import { counted } from '../../../common/text/countTexts';
import {
  type ExportedParticles,
  exactLawNotice,
  exportParticlesCsv,
  generateParticlesCsv,
  type ParticleFile,
} from '../../engine/routes/particleRoutes';
import { networkById } from '../../model/document/modelLookUps';
import { saveBinaryFile } from '../../model/files/saveFiles';
import { useModelStore } from '../../model/store/modelStore';
import { PRIOR_CHOICE, WHOLE_MODEL_CHOICE } from './particleSetTexts';

/** What the user has chosen to export. Numbers are as typed. */
export interface ParticleExport {
  /** A case, or the prior. */
  caseId: string;
  /** A network, or the whole model. */
  networkId: string;
  /** How many to draw from the prior. */
  particles: string;
  /** How many rows a case's particles are to fill. */
  rows: string;
  format: 'csv' | 'parquet';
  /**
   * Counts for CSV only; with Parquet it has no effect.
   */
  compress: boolean;
}

/** Writes the particles to a file of the user's choice; true when the user is done with it. */
export async function exportParticles(chosen: ParticleExport): Promise<boolean> {
  const { showNotice, model } = useModelStore.getState();
  const isPrior = chosen.caseId === PRIOR_CHOICE;
  const particles = wholeNumber(chosen.particles);
  // Only the prior needs this count. For a case, `rows` may be empty or no number and is then
  // passed on as undefined.
  if (isPrior && !particles) {
    showNotice('Enter a particle count', 'Number of particles must be a positive whole number.');
    return false;
  }
  const network = chosen.networkId === WHOLE_MODEL_CHOICE ? undefined : networkById(model, chosen.networkId);
  const { format, compress } = chosen;
  const request = { network: network?.id, header: 'name', format, gzip: format === 'csv' && compress };
  try {
    const file = isPrior
      ? await generateParticlesCsv(model, { ...request, rows: particles! })
      : await exportParticlesCsv(model, {
          ...request,
          dataSet: chosen.caseId,
          count: wholeNumber(chosen.rows),
        });
    const bytes = new Uint8Array(file.bytes);
    // Each run of characters other than letters, digits, "_", "." and "-" becomes one underscore:
    // "Dam 1 / east" gives "Dam_1_east".
    const name = (network ? network.name || network.id : 'model').replace(/[^\p{L}\d_.-]+/gu, '_');
    const type = FILE_TYPES[file.ext] ?? 'text/csv';
    if (!(await saveBinaryFile(bytes, `${name}-particles.${file.ext}`, type))) return false;
    // Only plain CSV can be counted from its bytes, less one line for the header: 901 filled lines
    // are 900 particles. For a case in another format the number stays unknown and is left out of
    // the notice.
    const rows = isPrior ? particles : file.ext === 'csv' ? Math.max(0, lineCount(bytes) - 1) : undefined;
    showNotice('Particles exported', exportedText(file, rows, model.networks.length));
    return true;
  } catch (error) {
    console.error('[export particles]', error);
    showNotice('Export failed', (error as Error).message || 'Could not export particles.');
    return false;
  }
}

/** Nothing for a text that is no number above 0. */
function wholeNumber(text: string): number | undefined {
  // Rounds down, so "12.7" gives 12, while "0.5" and an empty text give 0 and hence undefined.
  // Other text gives NaN, which fails the comparison.
  const number = Math.floor(Number(text));
  return number > 0 && Number.isFinite(number) ? number : undefined;
}

const FILE_TYPES: Record<string, string> = {
  zip: 'application/zip',
  parquet: 'application/vnd.apache.parquet',
  'csv.gz': 'application/gzip',
};

const FILE_WORDS: Record<string, string> = { parquet: 'Parquet', 'csv.gz': 'a compressed CSV' };

function exportedText(
  file: ParticleFile & Partial<ExportedParticles>,
  rows: number | undefined,
  modelNetworks: number,
) {
  // Where the answer names no number of networks, that of the model is told.
  const { ext, networks = modelNetworks, exactLawColumns } = file;
  const written =
    ext === 'zip'
      ? `Written to a zip — one file per network (${counted(networks, 'network')}), with a manifest.json describing them. The networks are separate populations, not one joint.`
      : `${rows === undefined ? '' : `${rows.toLocaleString('en-GB')} `}particles written to ${FILE_WORDS[ext] ?? 'CSV'}.`;
  return written + (exactLawColumns ? exactLawNotice(exactLawColumns, ext) : '');
}

const LINE_FEED = 10;
const CARRIAGE_RETURN = 13;

/** The lines that hold something. */
function lineCount(bytes: Uint8Array) {
  // A line counts at its first byte that is no line break. Blank lines are thus skipped, and a
  // last line without a line feed still counts.
  let lines = 0;
  let isEmpty = true;
  for (const byte of bytes) {
    if (byte === LINE_FEED) isEmpty = true;
    else if (isEmpty && byte !== CARRIAGE_RETURN) {
      isEmpty = false;
      lines++;
    }
  }
  return lines;
}
