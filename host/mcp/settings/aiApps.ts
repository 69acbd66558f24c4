import { join } from 'node:path';
import { appPaths } from '../../platform/appPaths';
import { jsonSettings } from './jsonSettings';
import { SERVER_NAME, type SettingsFormat } from './settingsFormat';
import { tomlSettings } from './tomlSettings';

/** An AI app whose list of MCP servers can be found on this computer. */
export interface AiApp {
  id: string;
  name: string;
  /** Its own folder: the app is on this computer when that exists. */
  folder: string;
  /** Its settings in that folder. Absent for an app whose list only the user can change. */
  settings?: { file: string; format: SettingsFormat };
  /** How the user adds the server by hand. */
  manual?(command: string): string;
}

export function aiApps(): AiApp[] {
  const { home } = appPaths();
  const programs = programSettings(home);
  return [
    {
      id: 'claude-desktop',
      name: 'Claude Desktop',
      folder: join(programs, 'Claude'),
      settings: { file: 'claude_desktop_config.json', format: jsonSettings({ servers: 'mcpServers' }) },
    },
    {
      id: 'cursor',
      name: 'Cursor',
      folder: join(home, '.cursor'),
      settings: { file: 'mcp.json', format: jsonSettings({ servers: 'mcpServers', comments: true }) },
    },
    {
      id: 'vscode',
      name: 'VS Code',
      folder: join(programs, 'Code', 'User'),
      settings: {
        file: 'mcp.json',
        format: jsonSettings({ servers: 'servers', comments: true, entry: { type: 'stdio' } }),
      },
    },
    {
      id: 'codex',
      name: 'Codex',
      folder: join(home, '.codex'),
      settings: { file: 'config.toml', format: tomlSettings },
    },
    {
      // It rewrites its settings itself while it runs.
      id: 'claude-code',
      name: 'Claude Code',
      folder: join(home, '.claude'),
      manual: (command) =>
        `Run this in a terminal: claude mcp add --scope user ${SERVER_NAME} -- ${quoted(command)}`,
    },
  ];
}

/** Where programs keep their settings. A run on a folder of its own never leaves it. */
function programSettings(home: string): string {
  const { APPDATA, XDG_CONFIG_HOME, ZORVIK_USER_DATA } = process.env;
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support');
  const [named, usual] =
    process.platform === 'win32'
      ? [APPDATA, join(home, 'AppData', 'Roaming')]
      : [XDG_CONFIG_HOME, join(home, '.config')];
  return (!ZORVIK_USER_DATA && named) || usual;
}

const quoted = (command: string) => (/^[\w./:\\-]+$/.test(command) ? command : `"${command}"`);
