/** What stands before "/public/v1/" in engine addresses; empty in the desktop application. */
export function apiRoot(): string {
  return import.meta.env?.VITE_ENGINE_ROOT ?? '';
}
