import { findNodeAtLocation, type ParseError, parse, parseTree } from 'jsonc-parser';
import { SERVER_NAME, type SettingsFormat } from './settingsFormat';

interface JsonSettings {
  servers: string;
  /** Whether the app reads comments and a comma behind the last member. */
  comments?: boolean;
  /** Further members of our entry. */
  entry?: object;
}

/** Settings in JSON: comments, order and numbers stay as they are. */
export function jsonSettings({ servers, comments = false, entry = {} }: JsonSettings): SettingsFormat {
  return {
    servers,
    parse(text) {
      if (!text.trim()) return {};
      const errors: ParseError[] = [];
      const settings = parse(readable(text), errors, {
        disallowComments: !comments,
        allowTrailingComma: comments,
      });
      if (errors.length > 0) throw new Error('This is no JSON.');
      return settings;
    },
    write(text, command) {
      const source = text.trim() ? text : '{}\n';
      return command === undefined
        ? cutMember(source, [servers, SERVER_NAME])
        : writeMember(source, [servers, SERVER_NAME], jsonEntry(command, entry));
    },
  };
}

export const jsonEntry = (command: string, members: object = {}) => ({ ...members, command, args: [] });

/** The mark that some editors put before a text is none of JSON's blanks. */
const readable = (text: string) => text.replace(/^\uFEFF/, ' ');

const treeOf = (text: string) => parseTree(readable(text), [], { allowTrailingComma: true });

/** Adds a member as the first of its object, or gives it another value. Nothing else moves, not even a comment. */
function writeMember(text: string, path: string[], value: unknown): string {
  const tree = treeOf(text);
  const indent = /\n([ \t]+)\S/.exec(text)?.[1] ?? '  ';
  const newline = text.includes('\r\n') ? '\r\n' : '\n';
  const written = (value: unknown, depth: number) =>
    JSON.stringify(value, null, indent).replaceAll('\n', newline + indent.repeat(depth));

  const old = tree && findNodeAtLocation(tree, path);
  if (old) return spliced(text, old.offset, old.length, written(value, path.length));

  const parent = tree && findNodeAtLocation(tree, path.slice(0, -1));
  if (!parent) return writeMember(text, path.slice(0, -1), { [path.at(-1)!]: value });
  const line = newline + indent.repeat(path.length);
  const member = `${line}${JSON.stringify(path.at(-1))}: ${written(value, path.length)}`;
  const rest = parent.children?.length ? ',' : newline + indent.repeat(path.length - 1);
  return spliced(text, parent.offset + 1, 0, member + rest);
}

/** Takes a member out, with the comma and the line that belong to it. */
function cutMember(text: string, path: string[]): string {
  const tree = treeOf(text);
  const member = tree && findNodeAtLocation(tree, path)?.parent;
  if (!member) return text;
  const before = text.slice(0, member.offset).trimEnd();
  const after = text.slice(member.offset + member.length);
  const comma = /^\s*,/.exec(after);
  return comma ? before + after.slice(comma[0].length) : before.replace(/,$/, '') + after;
}

const spliced = (text: string, offset: number, length: number, inserted: string) =>
  text.slice(0, offset) + inserted + text.slice(offset + length);
