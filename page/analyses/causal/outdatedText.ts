interface Changes {
  /** The question is another one. */
  isOther: boolean;
  /** The model is another one. */
  isStale: boolean;
}

/** Why figures no longer answer the question; nothing while they do. */
export function outdatedText({ isOther, isStale }: Changes): string | undefined {
  const reasons = [
    ...(isOther ? ['the query'] : []),
    ...(isStale ? ['the network or the case’s observations'] : []),
  ];
  return reasons.length ? `Out of date: ${reasons.join(', ')}. Recalculate to update.` : undefined;
}
