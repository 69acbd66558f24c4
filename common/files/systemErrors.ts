/** What the system refuses, as a sentence that says what to do about it. `what` names the file or folder. */
const SENTENCES: Record<string, (what: string) => string> = {
  EACCES: noPermission,
  EPERM: noPermission,
  EROFS: (what) => `The disk of ${what} cannot be written to. Choose another place.`,
  ENOSPC: (what) => `The disk of ${what} is full. Make room on it, or choose another place.`,
  EDQUOT: (what) => `Your part of the disk of ${what} is used up. Make room on it, or choose another place.`,
  ENAMETOOLONG: (what) => `${what} has a name too long for the disk. Choose a shorter one.`,
  ENOENT: (what) => `${what} cannot be found. It, or its folder, may have been moved, renamed or deleted.`,
  ENOTDIR: (what) => `${what} cannot be found: a part of its path is a file, not a folder.`,
  EISDIR: (what) => `${what} is a folder, not a file.`,
  EBUSY: (what) => `Another program uses ${what}. Close it there and try again.`,
  EMFILE: tooManyFiles,
  ENFILE: tooManyFiles,
  EIO: (what) => `The disk failed on ${what}. Check the disk, or choose another place.`,
  ERR_FS_FILE_TOO_LARGE: tooLarge,
  ERR_STRING_TOO_LONG: tooLarge,
};

/**
 * The error's text for the user: a sentence for what the system says in its own short way, else its own text. `path`
 * is what the error concerns, where the system does not name it.
 */
export function errorSentence(error: unknown, path?: string): string {
  if (!(error instanceof Error)) return String(error);
  const { code, syscall = '', path: named = path } = error as NodeError;
  const ofFiles = syscall !== '' && !/^(connect|listen|spawn)/.test(syscall);
  const sentence = ofFiles || /^ERR_/.test(String(code)) ? SENTENCES[String(code)] : undefined;
  return sentence?.(named ? `“${named}”` : 'the file').replace(/^the/, 'The') ?? error.message;
}

/** What the runtime tells beside an error's message. */
interface NodeError {
  code?: unknown;
  syscall?: string;
  path?: string;
}

function noPermission(what: string) {
  return `You have no permission for ${what}. Change its permissions, or choose another place.`;
}

function tooManyFiles() {
  return 'Too many files are open on this computer. Close other programs and try again.';
}

function tooLarge() {
  return 'The file is too large to be read at once.';
}
