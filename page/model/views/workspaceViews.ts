import { useModelStore } from '../store/modelStore';
import type { Workspace } from '../store/storeRecords';

/** The workspaces that have a view. The workbench can't be built with a view missing here, or one too many. */
export const WORKSPACES_WITH_VIEW = [
  'network',
  'model',
  'data',
  'analyses',
  'elicitation',
] as const satisfies Workspace[];

export type WorkspaceWithView = (typeof WORKSPACES_WITH_VIEW)[number];

export function hasView(workspace: Workspace): boolean {
  return (WORKSPACES_WITH_VIEW as readonly Workspace[]).includes(workspace);
}

/** Brings the workspace forward in which a command acts; the network, where that one has no view. */
export function showWorkspace(workspace: Workspace): void {
  useModelStore.getState().setWorkspace(hasView(workspace) ? workspace : 'network');
}
