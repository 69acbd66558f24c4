interface EngineOptions {
  home?: string;
  workingFolder?: string;
  memoryGiB?: number;
  /** Take over from the running service. */
  replace: boolean;
}

/**
 * The command line. The first value of a repeated option counts, so free options at its end cannot move the folders
 * given before them; unknown options are ignored.
 */
export function readOptions(args: readonly string[]): EngineOptions {
  const valueAfter = (option: string) => {
    const value = args[args.indexOf(option) + 1];
    return args.includes(option) && value && !value.startsWith('--') ? value : undefined;
  };
  const memory = Number(valueAfter('--memory'));
  return {
    home: valueAfter('--home'),
    workingFolder: valueAfter('--directoryWorking'),
    memoryGiB: memory > 0 && Number.isFinite(memory) ? memory : undefined,
    replace: args.includes('--replace'),
  };
}
