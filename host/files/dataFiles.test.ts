/*
 * Runs the data file requests against real files in a test folder, with a test platform in place
 * of the dialogs. Both are set up anew before each test. A test queues the paths that the dialogs
 * will answer in host.chosen, invokes a request by its channel name, then looks at the answer, the
 * disk and the recorded dialogs.
 */
import { mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import type { DataFileInfo } from '../../common/bridge/bridgeTypes';
import { testPlatform, testUserFolder } from '../testing/testPlatform';
import { registerDataFiles } from './dataFiles';

let folder: string;
let host: ReturnType<typeof testPlatform>;

beforeEach(() => {
  folder = testUserFolder();
  host = testPlatform(registerDataFiles);
});

const read = (...candidates: string[]) => host.invoke<DataFileInfo>('file:readDataFile', { candidates });

it('answers content and fingerprint; the hash follows the bytes alone', async () => {
  const [text, packed] = [join(folder, 'é rows.json'), join(folder, 'data.TXT.GZ')];
  writeFileSync(text, 'a,é\n');
  // Plain text under a packed name: the same bytes under both names let the last check show that
  // neither name nor format enters the hash.
  writeFileSync(packed, 'a,é\n');
  // The empty and the missing candidate are passed over, and the later one that exists is left
  // alone.
  const info = await read('', join(folder, 'gone.csv'), text, packed);
  expect(info).toMatchObject({
    ok: true,
    path: text,
    name: 'é rows.json',
    format: 'csv',
    size: 5,
    text: 'a,é\n',
  });
  expect(info.hash).toMatch(/^[0-9a-f]{64}$/);

  // utimesSync counts in seconds and modified in milliseconds, so 1000 becomes 1,000,000.
  utimesSync(text, 1000, 1000);
  const touched = await read(text);
  expect([touched.hash, touched.modified]).toEqual([info.hash, 1_000_000]);
  expect(await read(packed)).toMatchObject({ format: 'tsv.gz', base64: 'YSzDqQo=', hash: info.hash });
});

it('tells a missing file from one that cannot be read', async () => {
  expect(await read()).toEqual({ ok: false, missing: true, message: 'File not found' });
  const unreadable = join(folder, 'folder.csv');
  mkdirSync(unreadable);
  // This file could be read, yet the folder before it exists and therefore decides the answer.
  writeFileSync(join(folder, 'a.csv'), 'a');
  expect(await read(unreadable, join(folder, 'a.csv'))).toEqual({
    ok: false,
    path: unreadable,
    message: `“${unreadable}” is a folder, not a file.`,
  });
  if (process.platform !== 'win32')
    expect(await read('/dev/zero')).toMatchObject({ ok: false, message: '“zero” is not a data file.' });
  if (process.platform === 'linux') {
    // It reports size 0 and is answered as empty without being read. The folder below reports 0
    // too, but is read and so fails.
    expect(await read('/proc/self/pagemap')).toMatchObject({ ok: true, size: 0 });
    expect(await read('/proc/self')).toMatchObject({ ok: false });
  }
  host.chosen.push(unreadable);
  expect(await host.invoke('file:pickDataFile')).toMatchObject({ ok: false, path: unreadable });
});

it('saves bytes before text, and answers what then stands in the file', async () => {
  const path = join(folder, 'out.parquet');
  host.chosen.push(path);
  const request = { defaultName: 'out.parquet', text: 'text', base64: 'AP8=' };
  expect(await host.invoke('file:saveDataFile', request)).toMatchObject({ path, size: 2, base64: 'AP8=' });
  expect([...readFileSync(path)]).toEqual([0, 255]);
  // The one queued path is used up, so this save counts as cancelled.
  expect(await host.invoke('file:saveDataFile', request)).toBeNull();
  expect(host.dialogs[0].filters?.[0].extensions).toEqual(['parquet']);
});

it('knows a Parquet file under the ending of a text', async () => {
  const path = join(folder, 'schools.csv');
  // The mark at both ends of the bytes outweighs the .csv ending.
  writeFileSync(path, 'PAR1\0\0PAR1');
  expect(await read(path)).toMatchObject({ format: 'parquet', base64: expect.any(String) });
});

it('offers the kind that the default name has', async () => {
  const path = join(folder, 'cases.tsv');
  host.chosen.push(path);
  expect(await host.invoke('file:saveText', { contents: 'é', defaultName: 'cases.TSV' })).toBe(path);
  expect(readFileSync(path, 'utf8')).toBe('é');
  await host.invoke('file:saveBinary', { base64: 'AP8=' });
  expect(host.dialogs.map((dialog) => dialog.filters?.[0])).toEqual([
    { name: 'TSV', extensions: ['tsv'] },
    { name: 'BIN', extensions: ['bin'] },
  ]);
  // The folder comes from the save before, the name from the default for bytes.
  expect(host.dialogs[1].defaultPath).toBe(join(folder, 'export.bin'));
});
