import { spawn } from 'node:child_process';

/** Opens a web address in the user's own browser. */
export function openInBrowser(address: string): Promise<void> {
  const commands: Record<string, [string, string[]]> = {
    win32: ['rundll32.exe', ['url.dll,FileProtocolHandler', address]],
    darwin: ['open', [address]],
  };
  const [command, commandArguments] = commands[process.platform] ?? ['xdg-open', [address]];
  return new Promise((settle, fail) => {
    const child = spawn(command, commandArguments, { stdio: 'ignore', detached: true });
    child.on('spawn', () => settle());
    child.on('error', () => fail(new Error(`No browser could be started for ${address}`)));
    child.unref();
  });
}

/** The address in its normal form when it is one of the web's; anything else could start a program. */
export function webAddress(text: unknown): string | undefined {
  if (typeof text !== 'string' || !/^https?:\/\//i.test(text)) return undefined;
  return URL.canParse(text) ? new URL(text).href : undefined;
}
