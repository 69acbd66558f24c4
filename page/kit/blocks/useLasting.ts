import { useEffect, useState } from 'react';

/** What is over sooner needs no sign of its own: it would only flicker. */
const BRIEF_MS = 400;

/** Whether something has been so for a while. */
export function useLasting(isSo: boolean): boolean {
  const [lasts, setLasts] = useState(false);
  useEffect(() => {
    if (!isSo) return setLasts(false);
    const timer = setTimeout(() => setLasts(true), BRIEF_MS);
    return () => clearTimeout(timer);
  }, [isSo]);
  return isSo && lasts;
}
