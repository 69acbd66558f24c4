/*
 * Opens a network file of another tool: its bytes are read, unzipped if needed, decoded, matched
 * to a format by how the text begins, and passed to that format's reader. The networks from the
 * reader then go to importedModel. One Reading object runs through both steps and gathers the
 * warnings, so they are complete once the model is built.
 */
import { readFile, stat } from 'node:fs/promises';
import type { Model } from '../../common/document/documentTypes';
import { gunzipBytes } from '../../common/files/decompress';
import { cmpxNameFor } from '../../common/files/modelFormats';
import { textOfBytes } from '../../common/files/textOfBytes';
import { type FileNetwork, type Reading, unreadableFile } from './fileNetwork';
import { importedModel } from './importedModel';
import { readBif } from './readBif';
import { readGenieBlocks, readGenieXml } from './readGenie';
import { readHugin } from './readHugin';
import { readNetica } from './readNetica';
import { readXmlBif } from './readXmlBif';

interface NetworkImport {
  model: Model;
  warnings: string[];
  formatTitle: string;
}

interface NetworkFormat {
  title: string;
  /** What its files begin with, behind blanks and comments. Extensions mislead, so they are not asked. */
  beginning: RegExp;
  comments: '%' | '//';
  read: (reading: Reading) => FileNetwork[];
}

/**
 * The first match wins. Behind `net`, a name means GeNIe and a `{` means Hugin.
 */
const FORMATS: NetworkFormat[] = [
  { title: 'Netica', beginning: /^bnet\b/, comments: '//', read: readNetica },
  { title: 'GeNIe', beginning: /^net\s+[^\s{]/, comments: '//', read: readGenieBlocks },
  {
    title: 'Hugin',
    beginning: /^(net\s*\{|(class|node|discrete|continuous|decision|utility)\s)/,
    comments: '%',
    read: readHugin,
  },
  { title: 'BIF', beginning: /^(network|variable|probability)\b/, comments: '//', read: readBif },
  { title: 'GeNIe', beginning: /^<smile\b/i, comments: '//', read: readGenieXml },
  { title: 'XMLBIF', beginning: /^<BIF\b/i, comments: '//', read: readXmlBif },
];

/** Longer texts do not fit into one string of the runtime with what is read from them. */
const TEXT_LIMIT = 256 * 1024 * 1024;

export async function importNetworkFile(path: string): Promise<NetworkImport> {
  return importNetwork(await bytesOf(path), path.split(/[\\/]/).at(-1)!);
}

export async function importNetwork(bytes: Uint8Array, fileName: string): Promise<NetworkImport> {
  // Gzip data begins with these two bytes. An empty input gives undefined here and counts as not
  // zipped.
  const zipped = bytes[0] === 0x1f && bytes[1] === 0x8b;
  const text = textOfBytes(zipped ? await unpacked(bytes) : bytes);
  const start = withoutPreface(text).slice(0, 1000);
  const format = FORMATS.find(({ beginning }) => beginning.test(start));
  if (!format) {
    throw unreadableFile(
      'It is in none of the formats that can be opened: Hugin, GeNIe, Netica, BIF and XMLBIF.',
    );
  }
  // The reader gets the whole text and not `start`, so positions count from the beginning of the
  // file.
  const reading: Reading = { text, comments: format.comments, warnings: [], cells: 0 };
  const networks = format.read(reading);
  if (!networks.some(({ nodes }) => nodes.length)) throw unreadableFile('It holds no nodes.');
  const model = importedModel(reading, networks, cmpxNameFor(fileName).replace(/\.cmpx$/, ''));
  return { model, warnings: reading.warnings, formatTitle: format.title };
}

async function bytesOf(path: string) {
  try {
    const facts = await stat(path);
    // A pipe or a device may never end.
    if (!facts.isFile()) throw unreadableFile('It is not a file.');
    if (facts.size > TEXT_LIMIT) throw unreadableFile(`It is larger than ${TEXT_LIMIT / 2 ** 20} MB.`);
    // Awaited here, so that a failed read reaches the catch below.
    return await readFile(path);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    // The refusals thrown above land here too; an error without a system code passes on unchanged.
    if (!code) throw error;
    throw unreadableFile(code === 'ENOENT' ? 'It is no longer there.' : message);
  }
}

async function unpacked(bytes: Uint8Array) {
  // The limit is handed on because a small archive can unpack to far more than the size that
  // bytesOf has checked.
  return gunzipBytes(bytes, TEXT_LIMIT).catch((error: Error) => {
    throw unreadableFile(error.message);
  });
}

/** The text from its first statement on, or from its first XML element. */
function withoutPreface(text: string): string {
  // The format is not known yet, so the comment signs of the different formats are skipped alike.
  const skipped = /\s+|%.*|#.*|\/\/.*|\/\*/y;
  let at = 0;
  for (let found = skipped.exec(text); found; found = skipped.exec(text)) {
    at = found[0] === '/*' ? text.indexOf('*/', at) + 2 : skipped.lastIndex;
    if (at < 2 && found[0] === '/*') return '';
    skipped.lastIndex = at;
  }
  // A letter must follow the `<`, which passes over `<?xml`, `<!DOCTYPE` and `<!--`.
  return text[at] === '<' ? text.slice(text.search(/<[a-z]/i)) : text.slice(at);
}
