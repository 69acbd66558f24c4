/*
 * Checks how particle sets are saved, listed, read and deleted, through the page's requests and on
 * real files. The managed folder appears only with the first save, and the paths that saves answer
 * with feed the later requests. For reading, a small zip archive is built by hand, and damaged
 * ones are made from it.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import type { ParticleSetList, ParticleSetSaved } from '../../common/bridge/bridgeTypes';
import { testPlatform, testUserFolder } from '../testing/testPlatform';
import { registerParticleSets } from './particleSets';

let folder: string;
let dir: string;
let host: ReturnType<typeof testPlatform>;

beforeEach(() => {
  folder = testUserFolder();
  dir = join(folder, 'Zorvik vedodive', 'particle sets');
  host = testPlatform(registerParticleSets);
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

const save = (fileName?: string, text = 'x') =>
  host.invoke<ParticleSetSaved & { path: string }>('file:saveParticleSet', {
    base64: Buffer.from(text).toString('base64'),
    fileName,
  });

it('saves under a safe name that is free, also when two save at once', async () => {
  expect(await host.invoke('file:listParticleSets')).toEqual({ dir, sets: [] });
  expect(existsSync(dir)).toBe(false);
  // All three ask for one name before any has finished, so each must claim a free name for itself.
  const same = await Promise.all([save('a/b:c.QUPS', '1'), save('a/b:c.QUPS', '2'), save('a/b:c.QUPS', '3')]);
  // Slash and colon become "_" and the ending turns to lower case. The names are sorted because
  // any of the three may come first.
  expect(same.map(({ path }) => basename(path)).sort()).toEqual([
    'a_b_c (2).qups',
    'a_b_c (3).qups',
    'a_b_c.qups',
  ]);
  // Had two saves shared a path, one text would have replaced the other.
  expect(same.map(({ path }) => readFileSync(path, 'utf8'))).toEqual(['1', '2', '3']);
  const others = [await save(), await save('..'), await save('é')];
  // No name gives the default one. From ".." comes "...qups", a plain file name that no longer
  // leads to the folder above.
  expect(others.map(({ path }) => path)).toEqual(
    ['particle-set.qups', '...qups', '_.qups'].map((name) => join(dir, name)),
  );

  mkdirSync(join(dir, 'folder.qups'));
  const { sets } = await host.invoke<ParticleSetList>('file:listParticleSets');
  // Three saves of one name and three others make six; the folder does not count, though its name
  // ends in ".qups".
  expect(sets).toHaveLength(6);
});

it('deletes particle sets of its own folder only', async () => {
  const { path } = await save('a');
  const outside = join(folder, 'mine.qups');
  const other = join(dir, 'notes.txt');
  for (const file of [outside, other]) writeFileSync(file, 'keep');
  // join resolves the dots at once, so the second path equals the first; the third keeps them as
  // written. The others have the wrong ending, are the folder itself, or are empty.
  for (const refused of [
    outside,
    join(dir, '..', '..', 'mine.qups'),
    `${dir}/../../mine.qups`,
    other,
    dir,
    '',
  ]) {
    expect(await host.invoke('file:deleteParticleSet', { path: refused })).toEqual({
      ok: false,
      message: 'Refused: not a particle set in the managed library.',
    });
  }
  expect([outside, other, path].every(existsSync)).toBe(true);
  // Deleting a set that is already gone still counts as done.
  for (let time = 0; time < 2; time++)
    expect(await host.invoke('file:deleteParticleSet', { path })).toEqual({ ok: true });
  expect(existsSync(path)).toBe(false);
});

it('reads a manifest, and answers null for a damaged archive', async () => {
  const archive = zipOf('manifest.json', '{"count":7}');
  const { path } = await save('whole');
  writeFileSync(path, archive);
  expect(await host.invoke('file:readParticleSetManifest', { path })).toEqual({ count: 7 });
  expect(await host.invoke('file:readParticleSetFile', { path })).toBe(archive.toString('base64'));

  const noJson = zipOf('manifest.json', '{"count":');
  const farAway = Buffer.from(archive);
  // The end record is the last 22 bytes and holds the directory's position at byte 16, hence 6
  // from the end. The new position lies far past the file.
  farAway.writeUInt32LE(0x7fffffff, archive.length - 6);
  // Without its first 10 bytes the archive has its directory at 44, while the end record still
  // says 54. The first case is a whole archive whose text is broken JSON.
  for (const damaged of [noJson, farAway, archive.subarray(10), Buffer.from('no zip')]) {
    writeFileSync(path, damaged);
    expect(await host.invoke('file:readParticleSetManifest', { path })).toBeNull();
  }
  expect(await host.invoke('file:readParticleSetFile', { path: join(dir, 'gone.qups') })).toBeNull();
});

/** A zip archive of one stored entry. */
function zipOf(name: string, text: string): Buffer {
  // Fields left at zero have a meaning too: method 0 is stored, and the entry starts at offset 0.
  // Lengths count characters, so name and text must be plain ASCII.
  const local = Buffer.alloc(30);
  local.writeUInt16LE(name.length, 26);
  const directory = Buffer.alloc(46);
  directory.writeUInt32LE(0x02014b50, 0);
  directory.writeUInt32LE(text.length, 20);
  directory.writeUInt16LE(name.length, 28);
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(1, 10);
  // The directory follows the local header, name and text: 30 + 13 + 11 = 54 for manifest.json
  // with {"count":7}.
  end.writeUInt32LE(local.length + name.length + text.length, 16);
  return Buffer.concat([local, Buffer.from(name + text), directory, Buffer.from(name), end]);
}
