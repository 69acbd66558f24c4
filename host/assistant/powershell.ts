import { spawn } from 'node:child_process';

const TIME_LIMIT = 30_000;
const ARGUMENTS = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-EncodedCommand'];

/** Runs a script of Windows PowerShell and answers what it wrote. Secrets go in as input, never in the script. */
export function powershell(script: string, input: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const encoded = Buffer.from(script, 'utf16le').toString('base64');
    const child = spawn('powershell.exe', [...ARGUMENTS, encoded], {
      // A newer PowerShell above this process names modules there that this one cannot load.
      env: { ...process.env, PSModulePath: undefined },
      windowsHide: true,
      timeout: TIME_LIMIT,
    });
    let output = '';
    let errors = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text;
    });
    child.on('error', reject);
    child.on('close', (code) => {
      if (code === 0) resolve(output);
      else reject(new Error(`PowerShell failed (exit ${code}): ${errors.slice(0, 300)}`));
    });
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}
