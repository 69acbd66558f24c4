/*
 * Draws a Markdown text as React elements. The text is parsed into a flat list of blocks, and each
 * block becomes one HTML element whose words go through the inline renderer; code is shown as it
 * stands, and display formulas go to MathText. The variant picks a set of measures from LOOKS,
 * while what both variants share sits in the style classes. The inline options are handed down
 * unchanged to every block.
 */
import { makeStyles } from '@fluentui/react-components';
import { type CSSProperties, memo, useMemo } from 'react';
import { type MarkdownOptions, MarkdownPicture, renderInlineMarkdown } from './MarkdownInline';
import { MathText } from './MathText';
import { isAllCaps, type MarkdownBlock, parseMarkdownBlocks } from './markdownBlocks';

/**
 * Block and headingStyle look up LOOKS by this name, so a new variant needs an entry there.
 */
type Variant = 'page' | 'note';

interface MarkdownViewProps extends MarkdownOptions {
  text: string;
  /** Leaves out a title at the top, for places that show it themselves. */
  skipTitle?: boolean;
  /**
   * A page brings its own font size, colour and greatest width; a note gets its size inline and
   * inherits its colour from the place around it.
   */
  variant?: Variant;
  /** Font size of a note. */
  size?: number;
}

const useStyles = makeStyles({
  page: { fontSize: '13px', lineHeight: '20px', maxWidth: '820px', color: 'var(--colorNeutralForeground1)' },
  note: { overflowWrap: 'anywhere' },
  quote: {
    borderLeft: '3px solid var(--colorNeutralStroke1)',
    padding: '4px 12px',
    margin: '0 0 10px',
    color: 'var(--colorNeutralForeground3)',
  },
  figure: { margin: '0 0 10px' },
  caption: { opacity: 0.85, marginTop: '4px' },
  math: { textAlign: 'center', overflowX: 'auto', overflowY: 'hidden', margin: '0 0 10px', padding: '4px 0' },
  code: {
    fontFamily: 'var(--fontFamilyMonospace)',
    fontSize: '11px',
    lineHeight: '16px',
    background: 'var(--colorNeutralBackground4)',
    borderRadius: '4px',
    padding: '8px',
    margin: '0 0 10px',
    overflowX: 'auto',
    whiteSpace: 'pre',
  },
  // It scrolls rather than break words and numbers.
  tableFrame: { overflowX: 'auto', margin: '0 0 10px', overflowWrap: 'normal' },
  table: {
    borderCollapse: 'collapse',
    fontSize: '12px',
    '& th, & td': {
      padding: '3px 8px',
      textAlign: 'left',
      verticalAlign: 'top',
      borderBottom: '1px solid var(--colorNeutralStroke2)',
    },
    '& th': { fontWeight: 600, borderBottomColor: 'var(--colorNeutralStrokeAccessible)' },
  },
});

/** What the two sizes differ in: [size, space above, space below] of headings by level, and the lists. */
const LOOKS = {
  page: {
    below: 10,
    headings: [
      [20, 18, 6],
      [15, 18, 6],
      [13, 12, 6],
      [13, 12, 6],
    ],
    indent: { ul: 22, ol: 22 },
    itemGap: 0,
    caption: 12,
  },
  note: {
    below: 6,
    headings: [
      [15, 10, 4],
      [13.5, 10, 4],
      [12.5, 10, 4],
      [12.5, 10, 4],
    ],
    indent: { ul: 18, ol: 20 },
    itemGap: 3,
    caption: 11,
  },
};

/** A written text: the notes, stories and helps of the whole page. */
export const MarkdownView = memo(function MarkdownView({
  text,
  skipTitle = false,
  variant = 'page',
  size = 12,
  images,
  structure,
  noPictures,
}: MarkdownViewProps) {
  const styles = useStyles();
  // This object is new on every drawing, which costs nothing extra because Block is not memoized.
  // The memo around the view compares the single props, so callers should keep `images` and
  // `structure` the same object between drawings.
  const options = { images, structure, noPictures };
  const blocks = useMemo(() => {
    const all = parseMarkdownBlocks(text);
    const [first] = all;
    // Only a level 1 heading in the very first block counts as the title. Once it is dropped, the
    // next block is number 0 and so loses its space above as well. An empty text has no first
    // block, hence the optional access.
    return skipTitle && first?.kind === 'h' && first.level === 1 ? all.slice(1) : all;
  }, [text, skipTitle]);
  // `size` has an effect in notes only. The line height is 1.5 times the size in whole pixels: 12
  // gives 18px, and 13 gives 19.5, rounded to 20px.
  const note = variant === 'note';
  return (
    <div
      className={note ? styles.note : styles.page}
      style={note ? { fontSize: size, lineHeight: `${Math.round(1.5 * size)}px` } : undefined}
    >
      {blocks.map((block, i) => (
        <Block key={`b${i}`} id={`b${i}`} block={block} first={i === 0} variant={variant} options={options} />
      ))}
    </div>
  );
});

interface BlockProps {
  /**
   * Prefix of the React keys inside the block. Items and cells add their position, as in "b2-0"
   * for a list item, "b2-h1" for a head cell or "b2-0-1" for a body cell.
   */
  id: string;
  block: MarkdownBlock;
  /**
   * Takes away the space above a heading, so that the text starts flush with the top of its
   * container.
   */
  first: boolean;
  variant: Variant;
  options: MarkdownOptions;
}

/**
 * The switch has a branch for each kind of MarkdownBlock; a kind added to the parser needs one
 * here too.
 */
function Block({ id, block, first, variant, options }: BlockProps) {
  const styles = useStyles();
  const look = LOOKS[variant];
  const inline = (text: string, key = id) => renderInlineMarkdown(text, key, options);
  switch (block.kind) {
    case 'h': {
      // The parser yields levels 1 to 4, so the tag is h1 to h4. The cast merely gives JSX one
      // concrete tag to check the props against.
      const Heading = `h${block.level}` as 'h1';
      return <Heading style={headingStyle(block, variant, first)}>{inline(block.text)}</Heading>;
    }
    case 'p':
      return <p style={{ margin: `0 0 ${look.below}px` }}>{inline(block.text)}</p>;
    case 'ul':
    case 'ol': {
      // The kind is itself the tag name. The parser sets `start` only when a list doesn't begin at
      // 1, so "3) three" is counted from 3 and other lists leave the attribute out.
      const List = block.kind;
      return (
        <List
          start={block.kind === 'ol' ? block.start : undefined}
          style={{ margin: `0 0 ${look.below}px`, paddingLeft: look.indent[block.kind] }}
        >
          {block.items.map((item, i) => (
            <li key={i} style={{ marginTop: i ? look.itemGap : 0 }}>
              {inline(item, `${id}-${i}`)}
            </li>
          ))}
        </List>
      );
    }
    case 'quote':
      return <blockquote className={styles.quote}>{inline(block.text)}</blockquote>;
    // The alternative text doubles as the caption, with its inline marks drawn. A picture written
    // with empty brackets gets no caption.
    case 'img':
      return (
        <figure className={styles.figure}>
          <MarkdownPicture alt={block.alt} src={block.src} options={options} block />
          {block.alt && (
            <figcaption className={styles.caption} style={{ fontSize: look.caption }}>
              {inline(block.alt)}
            </figcaption>
          )}
        </figure>
      );
    // The parser has removed the "$$" signs, so the formula is wrapped in single ones for MathText
    // to recognise it. `\displaystyle` asks for the large form, and the plain-character fallback
    // drops that command.
    case 'math':
      return (
        <div className={styles.math}>
          <MathText text={`$\\displaystyle ${block.text}$`} />
        </div>
      );
    // No inline rendering here: asterisks, underscores and dollar signs in code must stay as
    // typed.
    case 'code':
      return <pre className={styles.code}>{block.text}</pre>;
    // Rows are not padded to the width of the head: a row with fewer cells simply ends earlier.
    case 'table':
      return (
        <div className={styles.tableFrame}>
          <table className={styles.table}>
            <thead>
              <tr>
                {block.head.map((cell, i) => (
                  <th key={i}>{inline(cell, `${id}-h${i}`)}</th>
                ))}
              </tr>
            </thead>
            <tbody>
              {block.rows.map((row, r) => (
                <tr key={r}>
                  {row.map((cell, i) => (
                    <td key={i}>{inline(cell, `${id}-${r}-${i}`)}</td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      );
  }
}

function headingStyle(
  { level, text }: Extract<MarkdownBlock, { kind: 'h' }>,
  variant: Variant,
  first: boolean,
): CSSProperties {
  // In a note, a heading in capitals such as "RISK FACTORS" becomes a small spaced label whatever
  // its level. On a page it keeps the look of its level.
  if (variant === 'note' && isAllCaps(text))
    return {
      fontSize: 10.5,
      fontWeight: 700,
      letterSpacing: '0.06em',
      opacity: 0.8,
      margin: `${first ? 0 : 12}px 0 4px`,
    };
  // Levels count from 1, the array from 0. Level 2 on a page reads [15, 18, 6], which gives 15px
  // type and the margin "18px 0 6px", or "0px 0 6px" for the first block. More heading levels in
  // the parser would need more entries in both lists.
  const [size, above, below] = LOOKS[variant].headings[level - 1];
  return { fontSize: size, lineHeight: 1.35, fontWeight: 600, margin: `${first ? 0 : above}px 0 ${below}px` };
}
