import type { Model } from '../../../common/document/documentTypes';
import { paletteColor } from '../../kit/charts/seriesPalette';
import { ownCases } from '../../model/networks/ownedNetworks';
import { useModelStore } from '../../model/store/modelStore';
import { useInk } from '../charts/useInk';

interface ColorSwatchProps {
  /** A position in the palette, used without a colour. */
  index?: number;
  color?: string;
  size?: number;
}

/** A small square that names a series by its colour. */
export function ColorSwatch({ index, color, size = 9 }: ColorSwatchProps) {
  const ink = useInk();
  const plain = color ?? (index === undefined ? '#888' : paletteColor(index));
  return (
    <span
      aria-hidden
      style={{
        display: 'inline-block',
        flexShrink: 0,
        width: size,
        height: size,
        borderRadius: 2,
        background: ink(plain),
      }}
    />
  );
}

/** A case has the colour of its place among the user's own cases. */
export function caseIndex(model: Model, caseId: string): number {
  return ownCases(model).findIndex(({ id }) => id === caseId);
}

export function CaseSwatch({ caseId, size }: { caseId: string; size?: number }) {
  const index = useModelStore(({ model }) => caseIndex(model, caseId));
  return <ColorSwatch index={index < 0 ? undefined : index} size={size} />;
}
