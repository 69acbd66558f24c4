/** Marks the field that holds a node's name. */
export const nodeNameField = (nodeId: string) => ({ 'data-names-node': nodeId });

/** Lets the user type the name of a node just added, where a field for it shows. */
export function typeNodeName(nodeId: string) {
  // The field appears with the node's selection, and a menu that closes gives the focus back first.
  setTimeout(() => {
    const field = document.querySelector<HTMLInputElement>(`[data-names-node="${CSS.escape(nodeId)}"]`);
    field?.focus();
    field?.select();
  });
}
