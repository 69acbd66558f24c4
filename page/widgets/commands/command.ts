import type { FluentIcon } from '@fluentui/react-icons';

/** The tabs of the ribbon, in order. */
export const RIBBON_GROUPS = [
  'File',
  'Model',
  'Network',
  'Data',
  'Analysis',
  'Elicitation',
  'View',
  'Help',
  'Assistant',
] as const;

export type RibbonGroup = (typeof RIBBON_GROUPS)[number];

/** The headings within the tabs. How the ribbon treats some of them stands in `ribbonRules.ts`. */
export type RibbonSection =
  | 'About'
  | 'Analyses'
  | 'Appearance'
  | 'Application'
  | 'Assistant'
  | 'Calculate'
  | 'Canvas'
  | 'Cases'
  | 'Causal'
  | 'Checklist'
  | 'Clipboard'
  | 'Create network'
  | 'Create node'
  | 'Data'
  | 'Data sets'
  | 'Define network'
  | 'Define node'
  | 'Explorer'
  | 'Favourites'
  | 'Generated network'
  | 'Groups'
  | 'History'
  | 'Layout'
  | 'Learning networks'
  | 'Library'
  | 'Mode'
  | 'Model'
  | 'Model groups'
  | 'Node results'
  | 'Node view'
  | 'Notes'
  | 'Panels'
  | 'Particles'
  | 'Resources'
  | 'Selected node'
  | 'Settings'
  | 'Trace'
  | 'Validation'
  | 'View'
  | 'Workspace';

/** Something the user can do, written once for the ribbon, the palette, the keys, the backstage and the assistant. */
export interface Command {
  /** An area and a name: "file.open". */
  id: string;
  label: string;
  group: RibbonGroup;
  /** Neighbours of the same section stand together in the ribbon. */
  section: RibbonSection;
  icon: FluentIcon;
  /** Lower-case words that also find it. */
  keywords?: string[];
  run(): unknown;
  /** As `keyCombination` writes it: "Ctrl+Shift+S". */
  keybinding?: string;
  /** Its key also acts in a dialog, where what is typed may be meant too. */
  overDialogs?: boolean;
  /** Only false disables. */
  enabled?: boolean;
  /** Why it is disabled, in a few words. */
  why?: string;
  checked?: boolean;
  danger?: boolean;
  /** Drawn with a tint while enabled. */
  emphasis?: boolean;
  paletteOnly?: boolean;
  ribbonOnly?: boolean;
  /** In the palette only once something is typed. */
  searchOnly?: boolean;
  /** The ribbon's button opens this menu instead of running. */
  menu?: CommandMenuItem[];
  /** The menu's first item, which runs the command; "Open" when absent. */
  menuPrimaryLabel?: string;
  menuNoPrimary?: boolean;
}

export type CommandMenuItem =
  | { label: string; icon?: FluentIcon; onClick(): void; hint?: string; checked?: boolean }
  | { header: string }
  | { divider: true };

/** A command before its section gives it a place. */
export type CommandRow = Omit<Command, 'group' | 'section'>;

/** The rows of a section that stand together. */
export function section(group: RibbonGroup, name: RibbonSection, rows: CommandRow[]): Command[] {
  return rows.map((row) => ({ ...row, group, section: name }));
}
