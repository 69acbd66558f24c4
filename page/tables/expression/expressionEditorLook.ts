/*
 * Styles the expression editor and its completion popup in one CodeMirror theme, which
 * createExpressionEditor adds as an extension. Colours, shadows and font families come from the
 * page's CSS variables, while sizes are fixed here. The classes for keywords, names, numbers and
 * labels are set by the editor's decorations, and the option classes by its completion settings,
 * so a class must be renamed on both sides or its colour is lost. A selector with & means the
 * editor's own element, the others what lies inside it. The field grows with its wrapped lines up
 * to maxHeight and then scrolls.
 */
import { EditorView } from '@codemirror/view';

/**
 * The token is written without its leading dashes. The result is a whole style object, so it can
 * be a rule by itself or be spread among other properties: "colorNeutralForeground1" gives the
 * colour var(--colorNeutralForeground1).
 */
const color = (token: string) => ({ color: `var(--${token})` });

/** The editor as a field of the page: its colours are those of expressions elsewhere. */
export const EDITOR_LOOK = EditorView.theme({
  '&': {
    boxSizing: 'border-box',
    minHeight: '24px',
    maxHeight: 'min(320px, 40vh)',
    border: '1px solid var(--colorNeutralStroke1)',
    borderBottomColor: 'var(--colorNeutralStrokeAccessible)',
    borderRadius: '4px',
    background: 'var(--colorNeutralBackground1)',
    fontSize: '12px',
    ...color('colorNeutralForeground1'),
  },
  '&.cm-focused': {
    outline: 'none',
    borderBottomColor: 'var(--colorBrandStroke1)',
    boxShadow: 'inset 0 -1px 0 var(--colorBrandStroke1)',
  },
  '.cm-scroller': {
    overflow: 'hidden auto',
    fontFamily: 'var(--fontFamilyMonospace)',
    // "==" stays two characters.
    fontVariantLigatures: 'none',
    lineHeight: '18px',
  },
  '.cm-content': { padding: '3px 0', caretColor: 'var(--colorNeutralForeground1)' },
  '.cm-line': { padding: '0 8px' },
  '.cm-placeholder': color('colorNeutralForeground4'),
  '.cm-keyword': { ...color('colorBrandForeground1'), fontWeight: '600' },
  '.cm-name': color('colorPaletteBerryForeground1'),
  '.cm-number': color('colorNeutralForeground1'),
  '.cm-label': color('colorPaletteTealForeground2'),
  '&.cm-focused .cm-matchingBracket': { background: 'var(--colorNeutralBackground4)' },
  '&.cm-focused .cm-nonmatchingBracket': { background: 'var(--colorStatusDangerBackground1)' },

  '.cm-tooltip': {
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    boxShadow: 'var(--shadow16)',
    fontFamily: 'var(--fontFamilyBase)',
    fontSize: '12px',
    lineHeight: '16px',
    ...color('colorNeutralForeground1'),
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul': {
    maxWidth: 'min(520px, 95vw)',
    maxHeight: '260px',
    padding: '4px',
    fontFamily: 'var(--fontFamilyMonospace)',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul > li': {
    padding: '4px 8px',
    borderRadius: '4px',
    lineHeight: '16px',
  },
  '.cm-tooltip.cm-tooltip-autocomplete > ul > li[aria-selected]': {
    background: 'var(--colorBrandBackground2)',
    ...color('colorNeutralForeground1'),
  },
  '.cm-option-function .cm-completionLabel': color('colorBrandForeground1'),
  '.cm-option-variable .cm-completionLabel': color('colorPaletteBerryForeground1'),
  '.cm-completionMatchedText': { textDecoration: 'none', fontWeight: '600' },
  '.cm-completionDetail': { marginLeft: '8px', fontStyle: 'normal', ...color('colorNeutralForeground3') },
  '.cm-tooltip.cm-completionInfo': { maxWidth: '320px', padding: '8px 10px' },
});
