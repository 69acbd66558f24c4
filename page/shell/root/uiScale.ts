const TITLE_ROW = 34;
const ZOOM_RULES = ['zoom', 'width', 'height'];

/**
 * Zooms the whole page. The title row keeps a whole number of screen pixels, which is the height that the
 * host gives the window's own controls.
 */
export function applyUiScale(scale: number): void {
  const page = document.documentElement;
  const root = document.getElementById('root');
  page.style.setProperty('--titlebar-h', `${Math.round(TITLE_ROW * scale) / scale}px`);
  for (const rule of ZOOM_RULES) {
    root?.style.removeProperty(rule);
    page.style.removeProperty(rule);
  }
  if (window.desktop?.setZoomFactor) window.desktop.setZoomFactor(scale);
  else if (Math.abs(scale - 1) >= 1e-6) {
    page.style.setProperty('zoom', String(scale));
    page.style.setProperty('width', `${100 / scale}vw`);
    page.style.setProperty('height', `${100 / scale}vh`);
  }
}
