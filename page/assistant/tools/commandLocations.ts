/*
 * Works out where a person finds each command. The commands that stand in the ribbon are first
 * mapped by group and label; then one walk over the list gives each command its place: its own
 * ribbon path, the path of the ribbon command it belongs to, the top row, or else the command
 * search.
 */
import { sectionLabel } from '../../commands/ribbon/ribbonRules';
import type { Command } from '../../widgets/commands/command';
import type { LocatedCommand } from '../turn/toolTypes';

const SEARCH = 'Command search (Ctrl+K)';

/** The buttons that calculate stand above every tab, and not in the ribbon. */
const CALCULATING = 'Calculate';
const ABOVE_THE_TABS = /\.(calculate|autoCalc)$/;

/** The commands with the way to each, but for the assistant's own. */
export function commandLocations(commands: Command[]): LocatedCommand[] {
  const parents = new Map(commands.filter(isInRibbon).map((command) => [parentKey(command), command]));
  const seen = new Set<string>();
  return commands.flatMap((command) => {
    const { id, label, group, section, enabled, keywords = [] } = command;
    if (group === 'Assistant' || seen.has(id)) return [];
    seen.add(id);
    const place = placeOf(command, parents);
    return { id, label, group, ...(section && { section }), ...place, enabled: enabled !== false, keywords };
  });
}

function placeOf(command: Command, parents: Map<string, Command>): Pick<LocatedCommand, 'where' | 'viaId'> {
  const { id, label, group } = command;
  if (isInRibbon(command)) return { where: ribbonPlace(command) };
  // With a ribbon command "Insert" in the same group, "Insert: Node" is placed under Insert's path
  // as "Node", and `viaId` is Insert's id. Without such a parent the colon means nothing.
  const colon = label.indexOf(': ');
  const parent = colon > 0 && parents.get(parentKey({ group, label: label.slice(0, colon) }));
  if (parent) return { where: `${ribbonPlace(parent)} > ${label.slice(colon + 2)}`, viaId: parent.id };
  if (ABOVE_THE_TABS.test(id)) return { where: `Top row > ${label}` };
  return { where: `${SEARCH} > ${label}` };
}

const isInRibbon = ({ paletteOnly, searchOnly, section }: Command) =>
  !paletteOnly && !searchOnly && section !== CALCULATING;

/**
 * The NUL keeps "A" + "BC" apart from "AB" + "C".
 */
const parentKey = ({ group, label }: Pick<Command, 'group' | 'label'>) => `${group}\0${label}`;

function ribbonPlace({ group, section, label }: Command) {
  const tab = group === 'File' ? 'File (Home)' : `${group} tab`;
  return [tab, sectionLabel(section), label].filter(Boolean).join(' > ');
}
