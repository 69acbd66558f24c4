import type { ReactNode } from 'react';
import { FoldedPart } from '../../kit/blocks/FoldedPart';

/** Explains the figures of a page, behind the question that a reader has. */
export function HelpText({ children }: { children: ReactNode }) {
  return (
    <FoldedPart title="What do these mean?">
      <p style={{ margin: '0 0 4px 18px', maxWidth: 640, color: 'var(--colorNeutralForeground2)' }}>
        {children}
      </p>
    </FoldedPart>
  );
}
