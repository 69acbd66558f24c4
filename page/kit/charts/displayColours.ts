import { GROUP_PALETTE } from '../../../common/document/groupColours';

type ThemeName = 'light' | 'dark';

export const BRAND_BLUE = '#3A60C4';
/** The lines of a marginal chart. */
export const CHART_MEAN_COLOR = '#185FA5';
export const CHART_MEDIAN_COLOR = '#BA7517';
export const CHART_MODE_COLOR = '#534AB7';

/** What the colour picker offers. */
export const SWATCH_PALETTE = [BRAND_BLUE, ...GROUP_PALETTE, '#888780'];

const COLOR_NAMES: Record<string, string> = {
  '#3a60c4': 'Blue',
  '#2e54c8': 'Deep blue',
  '#0f766e': 'Teal',
  '#b7791f': 'Ochre',
  '#6b46c1': 'Violet',
  '#b91c5c': 'Crimson',
  '#0e7490': 'Cyan',
  '#4d7c0f': 'Olive green',
  '#9a3412': 'Rust',
  '#888780': 'Grey',
  '#1d9e75': 'Green',
  '#185fa5': 'Dark blue',
  '#534ab7': 'Indigo',
  '#d85a30': 'Orange',
  '#ba7517': 'Amber',
};

/** A name that can be said for the colours that are offered; another one is told by its code. */
export function colorName(color: string): string {
  return COLOR_NAMES[colorKey(color)] ?? `Colour ${color}`;
}

/** The cases compared in a node's chart, used in turn. */
export const CASE_SERIES_COLORS = [
  BRAND_BLUE,
  '#1D9E75',
  '#185FA5',
  '#534AB7',
  '#D85A30',
  '#BA7517',
  '#888780',
];

export function isHexColor(text: string): boolean {
  return /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(text.trim());
}

/** "#" and six lower-case digits. */
export function normaliseHexColor(text: string | undefined): string | undefined {
  if (!text || !isHexColor(text)) return undefined;
  const digits = text.trim().slice(1).toLowerCase();
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}

/** Red, green and blue, each from 0 to 255. */
export function hexToRgb(text: string): [number, number, number] | undefined {
  const digits = normaliseHexColor(text)?.slice(1);
  if (!digits) return undefined;
  const channel = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16);
  return [channel(0), channel(2), channel(4)];
}

/** 0 for black, 1 for white and for what is no hex colour. */
function relativeLuminance(text: string): number {
  const rgb = hexToRgb(text);
  if (!rgb) return 1;
  const [red, green, blue] = rgb.map((value) => {
    const share = value / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function textColorOn(background: string): string {
  return relativeLuminance(background) > 0.55 ? '#111111' : '#ffffff';
}

/** A little of the colour over the base. */
export function tintColor(color: string, base: string, percent = 14): string {
  return `color-mix(in srgb, ${color} ${percent}%, ${base})`;
}

/** Two texts of one colour have the same key. */
export function colorKey(text: string): string {
  return text.trim().toLowerCase();
}

const partners = new Map<string, string>();

/**
 * The colour in which a data colour is drawn: itself in the light theme, its lighter partner in the dark
 * one. Stored colours, the colour picker and pictures on white keep the plain colour.
 */
export function ink(color: string, theme: ThemeName): string {
  if (theme === 'light' || !isHexColor(color)) return color;
  const key = normaliseHexColor(color)!;
  let partner = partners.get(key);
  if (!partner) {
    partner = lighterPartner(hexToRgb(key)!);
    partners.set(key, partner);
  }
  return partner;
}

/** Lightness and chroma are moved in OKLab, so that the hue stays the same to the eye. */
function lighterPartner(rgb: [number, number, number]) {
  const [r, g, b] = rgb.map((value) => {
    const share = value / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  const long = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const medium = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const short = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  const lightness = 0.36 + 0.62 * (0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short);
  const greenRed = 0.85 * (1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short);
  const blueYellow = 0.85 * (0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short);
  const l = (lightness + 0.3963377774 * greenRed + 0.2158037573 * blueYellow) ** 3;
  const m = (lightness - 0.1055613458 * greenRed - 0.0638541728 * blueYellow) ** 3;
  const s = (lightness - 0.0894841775 * greenRed - 1.291485548 * blueYellow) ** 3;
  return `#${[
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ]
    .map((light) => {
      const inside = Math.min(1, Math.max(0, light));
      const share = inside <= 0.0031308 ? 12.92 * inside : 1.055 * inside ** (1 / 2.4) - 0.055;
      return Math.round(share * 255)
        .toString(16)
        .padStart(2, '0');
    })
    .join('')}`;
}
