import { mathTextHtml, mathToPlainText } from '../../kit/text/mathMarkup';
import { loadMathTypesetter, mathTypesetter } from '../../kit/text/mathTypesetter';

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
