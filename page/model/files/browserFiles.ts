/** The parts of the browser's file access that not every browser has. */
export interface WritableHandle extends FileSystemFileHandle {
  queryPermission?(mode: { mode: 'readwrite' }): Promise<PermissionState>;
  requestPermission?(mode: { mode: 'readwrite' }): Promise<PermissionState>;
}

interface PickerOptions {
  types: { description: string; accept: Record<string, string[]> }[];
  suggestedName?: string;
}

interface FilePickers {
  showOpenFilePicker?(options: PickerOptions): Promise<WritableHandle[]>;
  showSaveFilePicker?(options: PickerOptions): Promise<WritableHandle>;
}

export function filePickers(): FilePickers {
  return window as FilePickers;
}

export async function writeToHandle(handle: FileSystemFileHandle, content: FileSystemWriteChunkType) {
  const stream = await handle.createWritable();
  await stream.write(content);
  // Only closing puts the new content into the file.
  await stream.close();
}

/** Lets the user choose a file; null when none was chosen. */
export function chooseFile(accept: string): Promise<File | null> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.onchange = () => resolve(input.files?.[0] ?? null);
    input.oncancel = () => resolve(null);
    input.click();
  });
}

export function download(content: BlobPart, name: string, type: string): void {
  const address = URL.createObjectURL(new Blob([content], { type }));
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
  URL.revokeObjectURL(address);
}

export function isCancelled(error: unknown): boolean {
  return (error as Error | null)?.name === 'AbortError';
}
