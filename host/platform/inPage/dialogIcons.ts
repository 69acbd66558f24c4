/** Outlines on a grid of 16. */
const SHAPES = {
  up: 'M8 13V3.5M4 7.5l4-4 4 4',
  chevron: 'M6 4l4 4-4 4',
  newFolder: 'M2 12.5v-9h4L7.5 5H14v3.5M2 12.5h7M12 10v4M10 12h4',
  folder: 'M2 12.5v-9h4L7.5 5H14v7.5z',
  file: 'M4 2h5l3 3v9H4zM9 2v3h3',
  home: 'M3 7.5L8 3l5 4.5V13H9.5V9.5h-3V13H3z',
  document: 'M4 2h5l3 3v9H4zM9 2v3h3M6 8h4M6 10.5h4',
  desktop: 'M2 3h12v8H2zM6 13.5h4M8 11v2.5',
  download: 'M8 2.5V10M5 7l3 3 3-3M3 13h10',
  drive: 'M2 9h12v4H2zM3.5 9L5 3.5h6L12.5 9M11.5 11h.5',
  info: 'M8 14A6 6 0 108 2a6 6 0 000 12zM8 7.5V11M8 5v.5',
  question: 'M8 14A6 6 0 108 2a6 6 0 000 12zM6.2 6.4a1.9 1.9 0 113 1.6C8.4 8.5 8 8.8 8 9.5M8 11.3v.2',
  warning: 'M8 2.5L14.5 13.5H1.5zM8 6.5V10M8 11.5v.3',
  error: 'M8 14A6 6 0 108 2a6 6 0 000 12zM8 5v3.5M8 10.7v.3',
};

/**
 * Taken from the keys of SHAPES, so a new outline extends the type and a name without one does not
 * compile.
 */
type DialogIcon = keyof typeof SHAPES;

const NAMESPACE = 'http://www.w3.org/2000/svg';

/**
 * Builds a new element on each call, because a node can stand in only one place in the document.
 */
export function icon(name: DialogIcon) {
  // Without the SVG namespace the browser would create unknown HTML elements and draw nothing.
  const picture = document.createElementNS(NAMESPACE, 'svg');
  const path = document.createElementNS(NAMESPACE, 'path');
  picture.setAttribute('viewBox', '0 0 16 16');
  // The name becomes a second class, which lets the styles colour a warning or an error
  // differently.
  picture.setAttribute('class', `icon ${name}`);
  picture.setAttribute('aria-hidden', 'true');
  path.setAttribute('d', SHAPES[name]);
  picture.append(path);
  return picture;
}
