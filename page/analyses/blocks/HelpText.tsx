import type { ReactNode } from 'react';
import { Disclosure } from './Disclosure';

/** Explains the figures of a page, behind the question that a reader has. */
export function HelpText({ children }: { children: ReactNode }) {
  return (
    <Disclosure closed="What do these mean?">
      <p style={{ margin: '0 0 4px 20px', maxWidth: 640, color: 'var(--colorNeutralForeground2)' }}>
        {children}
      </p>
    </Disclosure>
  );
}
