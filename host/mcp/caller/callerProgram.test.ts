/*
 * Checks how a caller is named from a chain of programs, and when naming it must fail. Both tables
 * hand made-up chains to callerAmong, with isFile in place of the disk, so paths of every system
 * can be tried on any one. The last test goes through identifyCaller and so reads real processes.
 */
import { expect, test } from 'vitest';
import { callerAmong, identifyCaller } from './callerProgram';

/**
 * Judges by the path alone. "missing" counts anywhere in it, so "missing.js bot.js", tried as one
 * path with a blank, is no file either.
 */
const isFile = (path: string) => /\.(js|py|ts|sh)$/.test(path) && !path.includes('missing');
const app = { file: '/opt/Writer/writer', args: [] };
const FOLDER = '/home/a';

// In the node case --conditions takes a.js as its value, -x is passed over, and bot.js becomes
// /home/a/bot.js; c.js is left to the script.
test.each([
  ['a program', [app], { name: 'writer', path: '/opt/Writer/writer' }],
  [
    'a shell that passes on',
    [{ file: '/usr/bin/dash', args: ['-c', 'zorvik-mcp'] }, app],
    { name: 'writer' },
  ],
  [
    'the outermost app of macOS',
    [
      {
        file: '/Applications/Chat.app/Contents/Frameworks/Chat Helper.app/Contents/MacOS/Chat Helper',
        args: [],
      },
    ],
    { name: 'Chat' },
  ],
  [
    'a signed program of Windows, through its command line',
    [
      {
        file: 'C:\\Windows\\System32\\cmd.exe',
        args: ['/d', '/s', '/c', 'zorvik-mcp.exe'],
        publisher: 'Microsoft',
      },
      { file: 'C:\\Chat\\chat.exe', args: [], description: 'Chat', publisher: 'Chat Inc.' },
    ],
    { name: 'Chat', publisher: 'Chat Inc.', path: 'C:\\Chat\\chat.exe' },
  ],
  [
    'a script, whoever signed its interpreter',
    [
      {
        file: '/usr/bin/node',
        args: ['--conditions', 'a.js', '-x', 'bot.js', 'c.js'],
        folder: FOLDER,
        publisher: 'Node',
      },
    ],
    { name: 'bot.js', path: '/usr/bin/node', script: '/home/a/bot.js', runtime: 'Node.js' },
  ],
  [
    'a script on a path with blanks that came as one line',
    [
      {
        file: '/usr/local/bin/python3.12',
        args: ['-X', 'dev', '/My', 'Tools/bot.py', '--fast'],
        folder: '/',
      },
    ],
    { script: '/My Tools/bot.py', runtime: 'Python' },
  ],
  [
    'a script behind a command',
    [{ file: '/bin/deno', args: ['run', '-A', 'bot.ts'], folder: FOLDER }],
    { name: 'bot.ts' },
  ],
  [
    'a program whose file is its version',
    [{ file: '/a/writer/versions/2.1.0', args: [] }],
    { name: 'writer' },
  ],
  ['a name that would turn the question round', [{ file: '/opt/a\u202E\nb', args: [] }], { name: 'a b' }],
])('the caller is %s', (_, programs, caller) => {
  expect(callerAmong(programs, isFile)).toMatchObject(caller);
  // toMatchObject lets extra properties pass, so a signer of the interpreter that leaked into the
  // result would go unnoticed without this.
  if (!('publisher' in caller)) expect(callerAmong(programs, isFile)).not.toHaveProperty('publisher');
});

// Each row ends without a script: an option brings code, the first file does not exist, or no
// argument is left.
test.each([
  ['/usr/bin/node', ['-e', 'evil()', 'bot.js']],
  ['/usr/bin/node', ['--require', 'other.js', 'bot.js']],
  ['/usr/bin/node', ['missing.js', 'bot.js']],
  ['/usr/bin/python3', ['-m', 'bot.py']],
  ['/usr/bin/bash', []],
  ['/usr/bin/bash', ['-s', 'bot.sh']],
])('%s %s is no program that a user could allow', (file, args) => {
  expect(() => callerAmong([{ file, args, folder: FOLDER }], isFile)).toThrow('cannot be allowed');
});

// No process has so high a number: reading it fails, the chain stays empty and callerAmong throws.
test.skipIf(process.platform === 'win32')('a caller that nobody can find is refused', async () => {
  await expect(identifyCaller(2 ** 30)).rejects.toThrow('could not be found out');
});
