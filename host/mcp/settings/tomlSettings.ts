import { parse } from 'smol-toml';
import { SERVER_NAME, type SettingsFormat } from './settingsFormat';

const SERVERS = 'mcp_servers';
/** The head of our table, or of one below it. */
const OWN_HEAD = new RegExp(
  `^\\s*\\[\\s*${SERVERS}\\s*\\.\\s*(["']?)${SERVER_NAME}\\1\\s*(\\.[^\\]]*)?\\]\\s*(#.*)?$`,
);
const ANY_HEAD = /^\s*\[/;
const ASIDE = /^\s*(#.*)?$/;

/** Settings in TOML, where our server is a table of its own: its lines are added, replaced or cut. */
export const tomlSettings: SettingsFormat = {
  servers: SERVERS,
  parse: (text) => parse(text, { integersAsBigInt: 'asNeeded' }),
  write(text, command) {
    const newline = text.includes('\r\n') ? '\r\n' : '\n';
    const table = command === undefined ? [] : tomlEntry(command).split('\n');
    const lines = text.split('\n');
    const [start, end] = ownLines(lines);
    if (start === end) {
      const gap = !text.trim() ? '' : text.endsWith('\n') ? newline : newline + newline;
      return `${text}${gap}${table.join(newline)}${newline}`;
    }
    // The blank line that parts the table from the one before goes with it.
    const first = table.length === 0 && start > 0 && !lines[start - 1].trim() ? start - 1 : start;
    const carriage = newline.slice(0, -1);
    lines.splice(first, end - first, ...table.map((line) => line + carriage));
    return lines.join('\n');
  },
};

export const tomlEntry = (command: string) =>
  `[${SERVERS}.${SERVER_NAME}]\ncommand = ${command.includes("'") ? JSON.stringify(command) : `'${command}'`}`;

/** From our head to the next one of others; comments right before that are theirs. */
function ownLines(lines: string[]): [start: number, end: number] {
  const start = lines.findIndex((line) => OWN_HEAD.test(line));
  if (start < 0) return [0, 0];
  const next = lines.findIndex((line, at) => at > start && ANY_HEAD.test(line) && !OWN_HEAD.test(line));
  let end = next < 0 ? lines.length : next;
  while (end > start && ASIDE.test(lines[end - 1])) end--;
  return [start, end];
}
