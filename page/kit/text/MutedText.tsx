/*
 * Two inline spans that colour their content with theme variables; the warning also puts a sign
 * before it.
 */
import type { ReactNode } from 'react';

/** A run of text that steps back. */
export function MutedText({ children }: { children: ReactNode }) {
  return <span style={{ color: 'var(--colorNeutralForeground3)' }}>{children}</span>;
}

export function WarningText({ children }: { children: ReactNode }) {
  return <span style={{ color: 'var(--colorStatusWarningForeground1)' }}>⚠ {children}</span>;
}
