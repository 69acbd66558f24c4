import type { Command } from '../../widgets/commands/command';

/** Several tabs carry these; the palette shows each once. */
const CALC_COMMAND_SUFFIXES = ['.calculate', '.autoCalc', '.calcAncestors'];

/**
 * The commands that the palette lists for the query: in their order, after those whose label is or begins with it.
 * Of these the workspace that is shown comes first, as others have commands of the same name. Examples and kinds of
 * networks, of which there are many, follow the commands.
 */
export function paletteCommands(commands: Command[], query: string, workspace?: string): Command[] {
  const sought = query.trim().toLowerCase();
  const isBlank = !sought;
  const listed = new Set<string>();
  const found = commands.filter((command) => {
    if (command.ribbonOnly || (command.searchOnly && isBlank) || !commandMatches(command, query))
      return false;
    const key = paletteDedupeKey(command.id);
    if (!key) return true;
    const isFirst = !listed.has(key);
    listed.add(key);
    return isFirst;
  });
  if (isBlank) return found;
  const nearness = ({ label, group, searchOnly }: Command) => {
    const elsewhere = group.toLowerCase() === workspace ? 0 : 0.5;
    if (label.toLowerCase() === sought) return elsewhere;
    if (searchOnly) return 3;
    return label.toLowerCase().startsWith(sought) ? 1 + elsewhere : 2;
  };
  return found.sort((one, other) => nearness(one) - nearness(other));
}

/** Every word of the query occurs somewhere in the label, the keywords or the tab's name. */
function commandMatches(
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
function paletteDedupeKey(id: string): string | undefined {
  const suffix = CALC_COMMAND_SUFFIXES.find((each) => id.endsWith(each));
  return suffix && `calc${suffix}`;
}
