/*
 * Turns one line of marked text into React nodes. A single pattern joined from all the marks finds
 * each match, the groups that matched tell which mark it was, and that mark's function draws it.
 * Labels of web links and the text of bold and italic marks go through the same renderer again
 * with the same options, while code and formulas are taken as they stand. Pictures are drawn from
 * a named model, a named image or an address of an accepted kind, and otherwise replaced by muted
 * text.
 */
import { makeStyles } from '@fluentui/react-components';
import type { ReactNode } from 'react';
import { ExternalLink, isHttpUrl } from './externalLinks';
import { MathText } from './MathText';
import { MutedText } from './MutedText';

/** What a written text may refer to. */
export interface MarkdownOptions {
  /** Pictures by name, for sources like "image:plan". */
  images?: Record<string, string>;
  /** Draws the structure of the named model, for sources like "structure:plan". */
  structure?: (name: string) => ReactNode;
  /** Names pictures in place of showing them. */
  noPictures?: boolean;
}

const useStyles = makeStyles({
  code: {
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '11px',
    background: 'var(--colorNeutralBackground4)',
    borderRadius: '3px',
    padding: '1px 4px',
  },
  blockPicture: { display: 'block', maxWidth: '100%', borderRadius: '4px' },
  linePicture: { height: '1.2em', verticalAlign: 'text-bottom' },
  lineDrawing: { display: 'inline-block', maxWidth: '100%', verticalAlign: 'middle' },
});

/**
 * Typed as strings throughout, yet the groups of the marks that did not match are undefined at run
 * time.
 */
type Groups = Record<string, string>;

/** The marks inside a line, each with what it becomes. Of two at one place the earlier wins. */
const SPANS: [pattern: string, draw: (parts: Groups, key: string, options: MarkdownOptions) => ReactNode][] =
  [
    ['`(?<code>[^`]+)`', ({ code }, key) => <InlineCode key={key}>{code}</InlineCode>],
    [
      String.raw`\[(?<label>[^\]]*)\]\((?<target>[^)\s]*)\)`,
      ({ label, target }, key, options) =>
        isHttpUrl(target) ? (
          <ExternalLink key={key} href={target}>
            {renderInlineMarkdown(label, key, options)}
          </ExternalLink>
        ) : (
          label
        ),
    ],
    [String.raw`<(?<angled>https?:\/\/[^>\s]+)>`, ({ angled }, key) => link(angled, key)],
    [
      String.raw`\*\*(?<strong>[^*]+)\*\*`,
      ({ strong }, key, options) => <strong key={key}>{renderInlineMarkdown(strong, key, options)}</strong>,
    ],
    [
      String.raw`\*(?<starred>[^*\s][^*]*)\*`,
      ({ starred }, key, options) => <em key={key}>{renderInlineMarkdown(starred, key, options)}</em>,
    ],
    // Not within a word: identifiers hold such lines.
    [
      String.raw`(?<!\w)_(?<lined>[^_\s][^_]*)_(?!\w)`,
      ({ lined }, key, options) => <em key={key}>{renderInlineMarkdown(lined, key, options)}</em>,
    ],
    [String.raw`(?<bare>https?:\/\/[^\s<>()]*[^\s<>().,;:!?'"])`, ({ bare }, key) => link(bare, key)],
    [
      String.raw`!\[(?<alt>[^\]]*)\]\((?<src>[^)\s]+)\)`,
      ({ alt, src }, key, options) => <MarkdownPicture key={key} alt={alt} src={src} options={options} />,
    ],
    [
      String.raw`(?<math>\$(?:[^\s$]|[^\s$][^$]*?[^\s$])\$(?!\d))`,
      ({ math }, key) => <MathText key={key} text={math} />,
    ],
  ];
/**
 * Group names have to be unique across the marks, as they also tell which one matched. The order
 * counts only at the same position: a picture starts at its "!", one character before the link
 * pattern could match, so it wins although it is listed later.
 */
const ANY_SPAN = SPANS.map(([pattern]) => pattern).join('|');

/**
 * Defined after the table that uses it, which works because the table calls it only while drawing.
 */
const link = (url: string, key: string) => (
  <ExternalLink key={key} href={url}>
    {url}
  </ExternalLink>
);

/** A line's text with its marks drawn. */
export function renderInlineMarkdown(
  text: string,
  prefix: string,
  options: MarkdownOptions = {},
): ReactNode[] {
  const runs: ReactNode[] = [];
  // The end of the last match. For "a **b** c" the runs are "a ", the bold element for positions 2
  // to 7, and " c".
  let from = 0;
  let count = 0;
  for (const match of text.matchAll(new RegExp(ANY_SPAN, 'gi'))) {
    if (match.index > from) runs.push(text.slice(from, match.index));
    const groups = match.groups as Groups;
    const [, draw] = SPANS.find(([pattern]) =>
      [...pattern.matchAll(/\(\?<(\w+)>/g)].some(([, name]) => groups[name] !== undefined),
    )!;
    // Nested calls get this key as their prefix, so "p-0" holds "p-0-0" and keys stay distinct at
    // every depth.
    runs.push(draw(groups, `${prefix}-${count++}`, options));
    from = match.index + match[0].length;
  }
  // Text without marks comes back as one run, empty text as an empty array.
  if (from < text.length) runs.push(text.slice(from));
  return runs;
}

function InlineCode({ children }: { children: ReactNode }) {
  return <code className={useStyles().code}>{children}</code>;
}

/** The address of a picture, or nothing for a source that may not be shown. */
export function resolveImageSource(src: string, { images }: MarkdownOptions): string | undefined {
  const name = /^image:(.*)$/.exec(src)?.[1];
  // Only the object's own names count; "image:constructor" would otherwise find an inherited
  // function.
  if (name !== undefined) return images && Object.hasOwn(images, name) ? images[name] : undefined;
  // Besides web addresses, only base64 data of these image types is let through; other sources
  // yield undefined.
  const shown = isHttpUrl(src) || /^data:image\/(png|jpe?g|gif|webp|svg\+xml);base64,/i.test(src);
  return shown ? src : undefined;
}

interface PictureProps {
  alt: string;
  src: string;
  options: MarkdownOptions;
  /** The picture stands on lines of its own. */
  block?: boolean;
}

/**
 * The order of the checks matters: the wish for no pictures comes before any drawing or address is
 * looked up.
 */
export function MarkdownPicture({ alt, src, options, block }: PictureProps) {
  const styles = useStyles();
  const named = alt ? `: ${alt}` : '';
  if (options.noPictures) return <MutedText>{`[picture${named}]`}</MutedText>;
  // Without a drawing function, or when it returns nothing, the source goes on to the address
  // lookup below.
  const drawing = src.startsWith('structure:') && options.structure?.(src.slice('structure:'.length));
  // Within a line the wrapper is a span, since a div may not stand inside a paragraph.
  if (drawing) return block ? <div>{drawing}</div> : <span className={styles.lineDrawing}>{drawing}</span>;
  const address = resolveImageSource(src, options);
  if (!address) return <MutedText>{`[picture${named} not found]`}</MutedText>;
  return (
    <img
      src={address}
      alt={alt}
      draggable={false}
      className={block ? styles.blockPicture : styles.linePicture}
    />
  );
}
