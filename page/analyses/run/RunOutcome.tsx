import type { ReactNode } from 'react';

interface RunOutcomeProps {
  error?: string;
  cancelled: boolean;
  /** What a cancel left. */
  children?: ReactNode;
}

/** How the last run of a page ended, when it did not end with a result. */
export function RunOutcome({
  error,
  cancelled,
  children = 'Cancelled - nothing was changed.',
}: RunOutcomeProps) {
  if (error)
    return (
      <span role="alert" style={{ color: 'var(--colorStatusDangerForeground1)', whiteSpace: 'pre-line' }}>
        {error}
      </span>
    );
  if (!cancelled) return null;
  return <span style={{ alignSelf: 'flex-end', color: 'var(--colorNeutralForeground3)' }}>{children}</span>;
}
