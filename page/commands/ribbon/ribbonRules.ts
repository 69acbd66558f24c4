import type { Workspace } from '../../model/store/storeRecords';
import {
  type Command,
  RIBBON_GROUPS,
  type RibbonGroup,
  type RibbonSection,
} from '../../widgets/commands/command';

/** The tabs that belong to a workspace. */
export const WORKSPACE_TABS: Partial<Record<RibbonGroup, Workspace>> = {
  Model: 'model',
  Network: 'network',
  Data: 'data',
  Analysis: 'analyses',
  Elicitation: 'elicitation',
};

export function tabOfWorkspace(workspace: Workspace): RibbonGroup {
  return RIBBON_GROUPS.find((group) => WORKSPACE_TABS[group] === workspace) ?? 'Network';
}

/** The tabs for which there are commands; `only` leaves the others out. */
export function ribbonTabs(commands: Command[], only?: readonly string[]): RibbonGroup[] {
  const groups = new Set(commands.map(({ group }) => group));
  return RIBBON_GROUPS.filter((group) => groups.has(group) && (!only || only.includes(group)));
}

/** Sections drawn as small buttons without words, in two rows. */
export const COMPACT_SECTIONS: RibbonSection[] = [
  'History',
  'Clipboard',
  'Trace',
  'Model groups',
  'Canvas',
  'Notes',
];

/** The section that becomes two menus. */
export const LAYOUT_SECTION = 'Layout' satisfies RibbonSection;

export function sectionLabel(section: RibbonSection): string {
  return section === LAYOUT_SECTION ? 'Layout & arrange' : section;
}

/** The first to go when the ribbon is narrow. */
const EARLY_OVERFLOW_SECTIONS = new Set<RibbonSection>([
  'History',
  'Clipboard',
  'Trace',
  'Layout',
  'Canvas',
  'Notes',
  'Explorer',
  'Analyses',
  'Settings',
  'Particles',
]);

/** The higher, the longer a section stays. */
export function sectionPriority(section: RibbonSection, index: number, count: number): number {
  return (EARLY_OVERFLOW_SECTIONS.has(section) ? 0 : count) + (count - index);
}

/** Commands of one section that stand together. */
export interface SectionRun {
  section: RibbonSection;
  commands: Command[];
}

/** A section that returns after another one makes a second run. */
function sectionRuns(commands: Command[]): SectionRun[] {
  const runs: SectionRun[] = [];
  for (const command of commands) {
    const last = runs.at(-1);
    if (last?.section === command.section) last.commands.push(command);
    else runs.push({ section: command.section, commands: [command] });
  }
  return runs;
}

/** What the ribbon shows in the tab. The navigation row has the buttons that calculate. */
export function ribbonRuns(commands: Command[], tab: RibbonGroup): SectionRun[] {
  const shown = commands.filter(({ group, paletteOnly }) => group === tab && !paletteOnly);
  return sectionRuns(shown).filter(({ section }) => section !== 'Calculate');
}

export function splitLayoutCommands(commands: Command[]): { layout: Command[]; arrange: Command[] } {
  const arranges = ({ id }: Command) => /\.(align|distribute)/i.test(id);
  return {
    layout: commands.filter((command) => !arranges(command)),
    arrange: commands.filter(arranges),
  };
}

const LAYOUT_MENU_BREAKS = ['tidy', 'saveLayout', 'exportSvg', 'distributeH'];

/** Whether a line parts the command from those above it in its menu. */
export function startsMenuPart({ id }: Command): boolean {
  return LAYOUT_MENU_BREAKS.includes(id.slice(id.lastIndexOf('.') + 1));
}

/** The text on two lines as even as can be; one line when it is a single word. */
export function twoLineLabel(text: string): string[] {
  const longerSide = (space: number) => Math.max(space, text.length - space - 1);
  const spaces = [...text].flatMap((letter, i) => (letter === ' ' ? [i] : []));
  if (!spaces.length) return [text];
  const best = spaces.reduce((found, space) => (longerSide(space) < longerSide(found) ? space : found));
  return [text.slice(0, best), text.slice(best + 1)];
}
