import { isDeepStrictEqual } from 'node:util';

/** The name of the modeller's server in the list of an AI app. */
export const SERVER_NAME = 'zorvik';

/** How an AI app writes down its MCP servers. */
export interface SettingsFormat {
  /** The member that holds the servers by their names. */
  servers: string;
  /** Fails when the text cannot be read. */
  parse(text: string): Record<string, unknown>;
  /** The text with our server running this command, or without it; all else stays as it was written. */
  write(text: string, command: string | undefined): string;
}

/** A text that must not be changed, with a sentence for the user. */
export class SettingsProblem extends Error {}

/** The command that our server runs in these settings; undefined when it is not in the list. */
export function commandIn(format: SettingsFormat, text: string): string | undefined {
  return split(format, text).command;
}

/** Changes our server alone: whatever else the settings hold must read the same afterwards. */
export function changeSettings(format: SettingsFormat, text: string, command: string | undefined): string {
  const before = split(format, text);
  if (before.command === command) return text;
  const changed = format.write(text, command);
  const after = (() => {
    try {
      return split(format, changed);
    } catch {
      return undefined;
    }
  })();
  if (after?.command !== command || !isDeepStrictEqual(after?.others, before.others)) {
    throw new SettingsProblem('Its settings are written in a way that cannot be changed safely.');
  }
  return changed;
}

function split(format: SettingsFormat, text: string) {
  const { [format.servers]: servers = {}, ...settings } = parsed(format, text);
  if (!isRecord(servers))
    throw new SettingsProblem(`Its settings hold no list of servers in "${format.servers}".`);
  const { [SERVER_NAME]: entry, ...otherServers } = servers;
  if (entry !== undefined && !(isRecord(entry) && typeof entry.command === 'string')) {
    throw new SettingsProblem(
      `Its settings name another server "${SERVER_NAME}". Remove or rename that first.`,
    );
  }
  return { command: entry?.command as string | undefined, others: { settings, otherServers } };
}

function parsed(format: SettingsFormat, text: string) {
  let settings: unknown;
  try {
    settings = format.parse(text);
  } catch {
    // Below.
  }
  if (isRecord(settings)) return settings;
  throw new SettingsProblem('Its settings file has a mistake. Put that right first.');
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
