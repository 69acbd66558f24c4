/*
 * Checks how windowsFolder reads a registry export, with the text built by hand: one value as
 * hex(2) bytes holding a variable, one as plain quoted text.
 */
import { expect, test } from 'vitest';
import { windowsFolder } from './userFolders';

const hex = (text: string) =>
  [...Buffer.from(`${text}\0`, 'utf16le')].map((byte) => byte.toString(16).padStart(2, '0'));
/**
 * Folded after 20 bytes with a backslash and an indented next line, so windowsFolder must join the
 * lines before it can match the whole value.
 */
const lines = (bytes: string[]) => `${bytes.slice(0, 20)},\\\r\n  ${bytes.slice(20)}`;

test('folders moved to a path with any letters are found in the exported registry key', () => {
  const exported = [
    'Windows Registry Editor Version 5.00',
    '',
    '[HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders]',
    `"Personal"=hex(2):${lines(hex('%USERPROFILE%\\OneDrive - Müller GmbH\\Dokumente'))}`,
    '"Desktop"="D:\\\\Schreibtisch – 机"',
  ].join('\r\n');
  const folder = (name: Parameters<typeof windowsFolder>[1]) =>
    windowsFolder(exported, name, { USERPROFILE: 'C:\\Users\\jo' });

  expect(folder('Documents')).toBe('C:\\Users\\jo\\OneDrive - Müller GmbH\\Dokumente');
  expect(folder('Desktop')).toBe('D:\\Schreibtisch – 机');
  expect(folder('Downloads')).toBeUndefined();
});
