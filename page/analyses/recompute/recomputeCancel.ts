let cancelled = false;

/** Ends the run that computes stale analyses anew, after the one it is at. */
export function cancelRecomputeAll(): void {
  cancelled = true;
}

/** Called by each such run as it starts. Answers how it learns that it is to end. */
export function beginRecomputeAll(): () => boolean {
  cancelled = false;
  return () => cancelled;
}
