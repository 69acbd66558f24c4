import { NetworkSketchPreview } from './NetworkSketchPreview';
import type { NetworkKindEntry } from './networkKinds';

/** What a network of the kind looks like; nothing for a kind without a picture. */
export function GalleryPreview({ entry: { action } }: { entry: NetworkKindEntry }) {
  if (action.kind === 'generated') return null;
  return <NetworkSketchPreview kind={action.kind === 'network' ? action.networkKind : 'dynamic'} />;
}
