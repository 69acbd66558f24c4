/*
 * Drives the page's model file requests against real files in a user folder. The test platform
 * takes the answers to its dialogs from host.chosen, in order, and keeps what was shown in
 * host.dialogs and host.boxes. Saving to a known path comes first, then saving through the dialog,
 * then reading. The installed library is placed inside the user folder, so library rules can be
 * tried without an installation.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { testPlatform, testUserFolder } from '../testing/testPlatform';
import { registerModelFiles } from './modelFiles';

let folder: string;
let host: ReturnType<typeof testPlatform>;

beforeEach(() => {
  folder = testUserFolder();
  // The library folder is looked up in the environment at each call, so setting it here is enough
  // even though the module is already loaded.
  process.env.ZORVIK_MODEL_LIBRARY = join(folder, 'Installed Library');
  host = testPlatform(registerModelFiles);
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/**
 * Makes the folders above the file too. The default text "old" lets a test see whether a refused
 * save touched the file.
 */
function file(name: string, content: string | Uint8Array = 'old') {
  const path = join(folder, name);
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, content);
  return path;
}

/** On Windows few users may make them. */
const WITHOUT_LINKS = process.platform === 'win32';

describe('saving to a known path', () => {
  it.each([
    ['Installed Library/dam/dam.cmpx', []],
    ['item/model.cmpx', ['item/item.json']],
    ['catalogue/a/b/model.cmpx', ['catalogue/library-index.json']],
    ['report.dne', []],
    ['model.cmpx.GZ', []],
  ])('refuses %s and leaves it as it is', async (name, beside) => {
    // Each name is refused on other grounds: the installed library, an item.json beside the file,
    // an index two folders above it, another tool's format, and a compressed file whose ending is
    // in capitals.
    const path = file(name);
    for (const other of beside) file(other);
    expect(await host.invoke('file:saveModelToPath', { path, contents: 'new' })).toBe(false);
    expect(readFileSync(path, 'utf8')).toBe('old');
  });

  it.skipIf(WITHOUT_LINKS)('refuses a library file also in capitals and behind a link', async () => {
    const path = file('Installed Library/dam.cmpx');
    symlinkSync(path, join(folder, 'link.cmpx'));
    symlinkSync(dirname(path), join(folder, 'linked'));
    // The capitals are caught by comparing in lower case, the links by following them. The last
    // file does not exist yet, so only its folder can be followed.
    for (const other of [path.toUpperCase(), join(folder, 'link.cmpx'), join(folder, 'linked', 'new.cmpx')])
      expect(await host.invoke('file:isLibraryPath', { path: other })).toBe(true);
    // With empty contents, a save that went through would leave the library file empty.
    expect(await host.invoke('file:saveModelToPath', { path: join(folder, 'link.cmpx'), contents: '' })).toBe(
      false,
    );
  });

  it('writes in My Library, though that lies in a library', async () => {
    file('Zorvik vedodive/catalogue.json');
    file('Zorvik vedodive/My Library/dam/item.json');
    // Both an item.json beside it and a catalogue.json above would mark this file as a library's.
    // My Library is asked about first and wins.
    const path = join(folder, 'Zorvik vedodive/My Library/dam/dam.cmpx');
    expect(await host.invoke('file:saveModelToPath', { path, contents: 'new' })).toBe(true);
    expect(readFileSync(path, 'utf8')).toBe('new');
  });

  it.skipIf(WITHOUT_LINKS)('writes through a link and keeps the file’s permissions', async () => {
    const path = file('real/é.cmpx');
    // New files usually get 0o644, so a file put in place of the old one without its permissions
    // would show.
    chmodSync(path, 0o640);
    symlinkSync(path, join(folder, 'link.cmpx'));
    const request = { path: join(folder, 'link.cmpx'), contents: 'new' };
    expect(await host.invoke('file:saveModelToPath', request)).toBe(true);
    // Read by its real path: had the link itself been replaced by a file, this one would still
    // hold "old".
    expect(readFileSync(path, 'utf8')).toBe('new');
    expect(statSync(path).mode & 0o777).toBe(0o640);
  });

  it('leaves alone what others wrote since, unless it is to be overwritten', async () => {
    const path = file('shared.cmpx');
    const save = (contents: string, overwrite = false) =>
      host.invoke('file:saveModelToPath', { path, contents, overwrite });
    // Reading notes the file's stamp. Without one there is nothing to compare with, and the later
    // save would go through.
    await host.invoke('file:readModel', { path });
    expect(await save('mine')).toBe(true);
    // The new text has 14 bytes where "mine" had 4, so the stamp differs even if both writes fall
    // on the same time.
    writeFileSync(path, 'from elsewhere');
    expect(await save('mine again')).toBe(false);
    expect(await host.invoke('file:modelSaveFailure', { path })).toMatchObject({ changed: true });
    expect(readFileSync(path, 'utf8')).toBe('from elsewhere');
    expect(await save('mine again', true)).toBe(true);
    // The forced save noted a new stamp, so the next one needs no force.
    expect(await save('and again')).toBe(true);
    rmSync(path);
    // A file that is gone has no stamp, and so counts as unchanged.
    expect(await save('back again')).toBe(true);
  });

  it('answers false where nothing can be written, and tells why', async () => {
    const path = join(folder, 'no such folder', 'a.cmpx');
    expect(await host.invoke('file:saveModelToPath', { path, contents: 'new' })).toBe(false);
    const failure = await host.invoke('file:modelSaveFailure', { path });
    // Only a message is expected here: the "changed" mark belongs to files that others wrote.
    expect(failure).toEqual({ message: expect.stringContaining('cannot be found') });
    expect(await host.invoke('file:saveModelToPath', { path: '', contents: 'new' })).toBe(false);
  });
});

describe('saving through the dialog', () => {
  it('asks again for a library folder and for another tool’s format, then remembers the folder', async () => {
    const library = join(folder, 'Installed Library', 'mine.cmpx');
    const target = join(folder, 'work', 'report.cmpx');
    // Makes the folder "work", as a save does not create the folder it writes to.
    file('work/keep.txt');
    file('ui-state.json', '{"theme":"dark"}');
    // The first two answers are turned down, each with its own message box, and the third is
    // taken.
    host.chosen.push(library, join(folder, 'work', 'report.net.gz'), target);

    expect(await host.invoke('file:saveModel', { contents: 'text', defaultName: 'mine.cmpx' })).toBe(target);
    expect(readFileSync(target, 'utf8')).toBe('text');
    expect(host.boxes.map((box) => box.title)).toEqual(['Library folder', 'Save as .cmpx']);
    // The dialog starts in Documents all three times, as a folder is remembered only after a save.
    // The third name comes from the refused one: report.net.gz becomes report.cmpx.
    expect(host.dialogs.map((dialog) => dialog.defaultPath)).toEqual([
      join(folder, 'Documents', 'mine.cmpx'),
      join(folder, 'Documents', 'mine.cmpx'),
      join(folder, 'Documents', 'report.cmpx'),
    ]);
    expect(JSON.parse(readFileSync(join(folder, 'ui-state.json'), 'utf8'))).toEqual({
      theme: 'dark',
      lastDir: join(folder, 'work'),
    });

    // No answer is left, so the dialog counts as cancelled; what matters is where it opened.
    await host.invoke('file:saveModel', { contents: 'text' });
    expect(host.dialogs.at(-1)?.defaultPath).toBe(join(folder, 'work', 'model.cmpx'));
    rmSync(join(folder, 'work'), { recursive: true });
    await host.invoke('file:saveModel', { contents: 'text' });
    // The remembered folder no longer exists, so the dialog falls back to Documents.
    expect(host.dialogs.at(-1)?.defaultPath).toBe(join(folder, 'Documents', 'model.cmpx'));
  });

  it('tells a failed write, and answers null when cancelled', async () => {
    host.chosen.push(join(folder, 'gone', 'a.cmpx'));
    // Unlike a save to a known path, which answers false, this request rejects with the system's
    // error.
    await expect(host.invoke('file:saveModel', { contents: 'text' })).rejects.toThrow('ENOENT');
    expect(await host.invoke('file:saveModel', { contents: 'text' })).toBeNull();
    expect(existsSync(join(folder, 'gone'))).toBe(false);
  });
});

describe('reading', () => {
  // The long remark pushes the root tag past 3,000 bytes, still within the 4,096 that are
  // searched.
  const bif = `<?xml version="1.0"?><!-- ${'x'.repeat(3000)} --><BIF VERSION="0.3">`;
  it.each([
    ['é.cmpx', 'Größe', { contents: 'Größe' }],
    ['OLD.AST', 'é', { base64: 'w6k=' }],
    ['a.xdsl.gz', 'x', { foreign: true }],
    ['a.xml', bif, { foreign: true }],
    ['a.xml.GZ', gzipSync(bif + 'y'.repeat(1e6)), { foreign: true }],
    ['b.xml', '<BIFOCAL>', { contents: '<BIFOCAL>' }],
  ])('answers %s by its kind', async (name, content, expected) => {
    // The letter é is the bytes C3 A9, in base64 "w6k=". The name settles a.xdsl.gz, whose content
    // is not even gzipped, while XML files are judged by their root tag.
    const path = file(name, content);
    expect(await host.invoke('file:readModel', { path })).toEqual({ name, path, ...expected });
  });

  it('answers null for what is gone or no file', async () => {
    expect(await host.invoke('file:readModel', { path: join(folder, 'gone.cmpx') })).toBeNull();
    // A folder passes the check for existence and fails only when read, which must also end in
    // null.
    expect(await host.invoke('file:readModel', { path: folder })).toBeNull();
  });

  it('gives no save target for a library model, but the path of another tool’s file', async () => {
    const [own, foreign] = [file('Installed Library/a.cmpx'), file('Installed Library/a.net')];
    host.chosen.push(own, foreign);
    expect(await host.invoke('file:openLibraryModel')).toEqual({ name: 'a.cmpx', contents: 'old' });
    expect(await host.invoke('file:openLibraryModel')).toEqual({
      name: 'a.net',
      foreign: true,
      path: foreign,
    });
    // Looking into the library must not change the folder where the next dialog opens.
    expect(existsSync(join(folder, 'ui-state.json'))).toBe(false);
  });
});
