import { mathTextHtml, mathToPlainText } from '../../shell/charts/mathMarkup';
import { loadMathTypesetter, mathTypesetter } from '../../shell/charts/mathTypesetter';

/** Help text for places that React does not draw. Its formulas are plain until the typesetter is loaded. */
export function renderMathHelp(text: string): HTMLElement {
  const element = document.createElement('div');
  element.className = 'zorvik-math';
  const typesetter = mathTypesetter();
  if (typesetter) element.innerHTML = mathTextHtml(typesetter, text);
  else {
    element.textContent = mathToPlainText(text);
    loadMathTypesetter().catch(() => {});
  }
  return element;
}
