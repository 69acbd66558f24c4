const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

export function escapeXml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => ENTITIES[character]);
}

export function isTransparentColour(colour: string | null | undefined): boolean {
  const text = (colour ?? '').trim();
  return !text || text === 'transparent' || /^rgba\(\s*0\s*,\s*0\s*,\s*0\s*,\s*0(\.0+)?\s*\)$/.test(text);
}

/** Puts in the values that the element has for the style variables, which a picture file lacks. */
export function resolveCssVariables(svg: string, element: Element): string {
  const styles = getComputedStyle(element);
  return svg.replace(
    /var\(\s*(--[\w-]+)\s*\)/g,
    (_, name: string) => styles.getPropertyValue(name).trim() || 'currentColor',
  );
}
