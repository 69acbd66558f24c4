/*
 * Decides whether a tool call may go ahead or the user is asked first, by the class of what it
 * does. Reading and writing a choice both start from one table: the settings hold just the
 * departures from its defaults, and `alwaysAsks` outranks them.
 */
import { readAppSettings, writeAppSettings } from '../../model/storage/appSettings';
import type { PermissionClass } from '../../model/views/assistantPanelStore';

export type PermissionChoice = 'allow' | 'ask';

interface PermissionClassFacts {
  label: string;
  description: string;
  /**
   * Holds for everyone without a stored choice, also for a user who picked this same value
   * himself, so changing it reaches him too.
   */
  byDefault: PermissionChoice;
  /** Whatever the user chose. */
  alwaysAsks?: true;
}

/** What tools may do, in the order in which the user sees it. */
export const PERMISSION_CLASSES: Record<PermissionClass, PermissionClassFacts> = {
  read: {
    label: 'Read the model',
    description:
      'Look up commands and functions, and read the model’s structure: networks, nodes, states, links and how each node is defined. Never results.',
    byDefault: 'allow',
  },
  navigate: {
    label: 'Move around the app',
    description: 'Switch views and tabs, select a node and point at a command. Nothing is changed.',
    byDefault: 'allow',
  },
  edit: {
    label: 'Change the model',
    description: 'Add, change or remove nodes, states, links, tables and evidence. Undo takes it back.',
    byDefault: 'ask',
  },
  calculate: {
    label: 'Calculate and run analyses',
    description:
      'Calculate, and run analyses such as sensitivity. Results stay in the app: the assistant is told only whether it worked. A calculation estimated to take long always asks first.',
    byDefault: 'allow',
  },
  results: {
    label: 'Share results',
    description:
      'Send a summary of chosen nodes’ results (mean, standard deviation, percentiles or the likeliest states) to the assistant, so it can explain them. Asked every time, with the size shown.',
    byDefault: 'ask',
    alwaysAsks: true,
  },
};

/**
 * For "edit" with nothing stored this gives "ask"; for "results" it gives "ask" even if the
 * settings say "allow".
 */
export function permissionFor(cls: PermissionClass): PermissionChoice {
  const { alwaysAsks, byDefault } = PERMISSION_CLASSES[cls];
  if (alwaysAsks) return 'ask';
  const chosen = readAppSettings().assistantPermissions[cls];
  // Anything but the two known values, a missing entry included, falls back to the default.
  return chosen === 'allow' || chosen === 'ask' ? chosen : byDefault;
}

/** Keeps the user's choice for a class. Only what differs from the default is stored. */
export function setPermission(cls: PermissionClass, choice: PermissionChoice): void {
  const { alwaysAsks, byDefault } = PERMISSION_CLASSES[cls];
  if (alwaysAsks) return;
  // Takes the old entry out first. With "edit" stored as "allow", choosing "ask" thus leaves no
  // entry for it, and the other classes stay.
  const { [cls]: _, ...others } = readAppSettings().assistantPermissions;
  writeAppSettings({ assistantPermissions: choice === byDefault ? others : { ...others, [cls]: choice } });
}
