import type { Command } from '../../widgets/commands/command';

/** Several tabs carry these; the palette shows each once. */
const CALC_COMMAND_SUFFIXES = ['.calculate', '.autoCalc', '.calcAncestors'];

/** The commands that the palette lists for the query, in their order. */
export function paletteCommands(commands: Command[], query: string): Command[] {
  const isBlank = !query.trim();
  const listed = new Set<string>();
  return commands.filter((command) => {
    if (command.ribbonOnly || (command.searchOnly && isBlank) || !commandMatches(command, query))
      return false;
    const key = paletteDedupeKey(command.id);
    if (!key) return true;
    const isFirst = !listed.has(key);
    listed.add(key);
    return isFirst;
  });
}

/** Every word of the query occurs somewhere in the label, the keywords or the tab's name. */
export function commandMatches(
  { label, keywords = [], group }: Pick<Command, 'label' | 'keywords' | 'group'>,
  query: string,
): boolean {
  const text = [label, ...keywords, group].join(' ').toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}

/** The same for all commands of which one is enough. */
export function paletteDedupeKey(id: string): string | undefined {
  const suffix = CALC_COMMAND_SUFFIXES.find((each) => id.endsWith(each));
  return suffix && `calc${suffix}`;
}
