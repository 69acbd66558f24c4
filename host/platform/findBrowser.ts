/*
 * Looks for an installed browser and returns the path of its program, or throws a sentence meant
 * for the user. Candidate paths are built first, from PATH and then from the platform's usual
 * folders, and tested in that order until one is an executable file. Nothing is started or
 * remembered here.
 */
import { accessSync, constants, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

export const NO_BROWSER =
  'The modeller draws its window with Chromium, Google Chrome or Microsoft Edge, and none of them was found. ' +
  'Install one of them, or set ZORVIK_BROWSER to the path of its program, and start the modeller again.';

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
];

const WINDOWS_PROGRAMS = [
  'Chromium\\Application\\chrome.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

const MAC_PROGRAMS = [
  'Chromium.app/Contents/MacOS/Chromium',
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
];

const LINUX_PROGRAMS = [
  '/opt/google/chrome/chrome',
  '/opt/microsoft/msedge/msedge',
  '/usr/lib/chromium/chromium',
  '/snap/bin/chromium',
];

/** The browser that draws the window: the one set, else the first on PATH, else one in its usual place. */
export function findBrowser(
  environment: NodeJS.ProcessEnv = process.env,
  platform: string = process.platform,
): string {
  const asked = environment.ZORVIK_BROWSER;
  // A wrong setting fails here instead of falling back to another browser, which would hide the
  // mistake.
  if (asked) {
    if (isProgram(asked)) return asked;
    throw new Error(`ZORVIK_BROWSER names ${asked}, and there is no program there.`);
  }
  const found = [...onPath(environment), ...usualPlaces(environment, platform)].find(isProgram);
  if (!found) throw new Error(NO_BROWSER);
  return found;
}

function onPath(environment: NodeJS.ProcessEnv) {
  // Empty parts of PATH are dropped, since joining one with a command would give a bare name that
  // is looked up in the current folder.
  const folders = (environment.PATH ?? '').split(delimiter).filter(Boolean);
  // Commands form the outer loop, so folders a and b give a/chromium, b/chromium, then
  // a/chromium-browser.
  return COMMANDS.flatMap((command) => folders.map((folder) => join(folder, command)));
}

function usualPlaces(environment: NodeJS.ProcessEnv, platform: string) {
  if (platform === 'win32') {
    const { ProgramFiles, LOCALAPPDATA } = environment;
    // AI apps hand on only some variables, and Edge stands in this folder.
    const older = environment['ProgramFiles(x86)'] ?? (ProgramFiles && `${ProgramFiles} (x86)`);
    const roots = [ProgramFiles, older, LOCALAPPDATA];
    // A variable that is not set must not reach join, which throws for anything but a string.
    return WINDOWS_PROGRAMS.flatMap((program) => roots.map((root) => (root ? join(root, program) : '')));
  }
  if (platform === 'darwin') {
    return MAC_PROGRAMS.flatMap((program) => [
      join('/Applications', program),
      join(homedir(), 'Applications', program),
    ]);
  }
  return LINUX_PROGRAMS;
}

function isProgram(path: string) {
  try {
    accessSync(path, constants.X_OK);
    // Folders usually carry the execute permission too, so the check for a file is needed as well.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
