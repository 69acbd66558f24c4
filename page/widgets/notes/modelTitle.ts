/** A model's title: the heading that its description begins with, else the name of its file. */
export function modelTitle(description: string, fileName?: string | null): string {
  const heading = /^#[^\S\n]+([^\n]*\S)[^\S\n]*(?:\n|$)/.exec(description.trimStart())?.[1];
  return heading ?? (fileName?.replace(/\.(cmpx|json|ast|cmp)$/i, '') || 'Untitled model');
}
