import { type Reading, refuseAt } from './fileNetwork';

export interface XmlElement {
  name: string;
  at: number;
  attributes: Record<string, string>;
  children: XmlElement[];
  /** Its own text, without that of its children. */
  text: string;
}

const DEEPEST_NESTING = 200;
const ENTITIES: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };

/**
 * The root element of an XML text. Entities that the text itself declares are not replaced: a few of them can stand
 * for gigabytes, or for files of this computer.
 */
export function readXml(reading: Reading): XmlElement {
  const { text } = reading;
  const root: XmlElement = { name: '', at: 0, attributes: {}, children: [], text: '' };
  const open = [root];
  let at = 0;
  while (at < text.length) {
    const element = open[open.length - 1];
    const tag = text.indexOf('<', at);
    if (tag !== at) element.text += decoded(text.slice(at, tag < 0 ? text.length : tag));
    if (tag < 0) break;
    if (text.startsWith('<!--', tag)) at = behind(reading, tag, '-->');
    else if (text.startsWith('<![CDATA[', tag)) {
      at = behind(reading, tag, ']]>');
      element.text += text.slice(tag + 9, at - 3);
    } else if (text[tag + 1] === '?') at = behind(reading, tag, '?>');
    else if (text[tag + 1] === '!') at = endOfDeclaration(reading, tag);
    else if (text[tag + 1] === '/') {
      at = behind(reading, tag, '>');
      const name = text.slice(tag + 2, at - 1).trim();
      if (open.length < 2 || name !== element.name) {
        refuseAt(
          reading,
          tag,
          `“</${name}>” closes nothing${element.name && `: “</${element.name}>” expected`}.`,
        );
      }
      open.pop();
    } else {
      at = endOfTag(reading, tag);
      const closed = text[at - 2] === '/';
      const child = elementOf(reading, tag, text.slice(tag + 1, closed ? at - 2 : at - 1));
      element.children.push(child);
      if (!closed) open.push(child);
      if (open.length > DEEPEST_NESTING) refuseAt(reading, tag, 'the elements are nested too deeply.');
    }
  }
  const last = open[open.length - 1];
  if (last !== root) refuseAt(reading, last.at, `“<${last.name}>” is never closed.`);
  return root.children[0] ?? refuseAt(reading, 0, 'an element expected.');
}

export function childrenNamed({ children }: XmlElement, name: string): XmlElement[] {
  return children.filter((child) => child.name === name);
}

/** The trimmed text of the first child of that name; undefined when there is none or it is empty. */
export function childText(element: XmlElement, name: string): string | undefined {
  return childrenNamed(element, name)[0]?.text.trim() || undefined;
}

/** One by one, since a table can be long. */
export function* wordsIn(text = ''): Generator<string> {
  for (const [word] of text.matchAll(/\S+/g)) yield word;
}

function behind(reading: Reading, from: number, end: string): number {
  const at = reading.text.indexOf(end, from);
  return at < 0 ? refuseAt(reading, from, `“${end}” expected after this.`) : at + end.length;
}

/** The place behind the ">" of a tag; attributes may hold that sign too. */
function endOfTag(reading: Reading, from: number): number {
  const { text } = reading;
  for (let at = from; at < text.length; at++) {
    const char = text[at];
    if (char === '>') return at + 1;
    if (char === '"' || char === "'") at = behind(reading, at + 1, char) - 1;
  }
  return refuseAt(reading, from, 'this tag is never closed.');
}

/** `<!DOCTYPE … [ … ]>`, whose inner declarations are skipped. */
function endOfDeclaration(reading: Reading, from: number): number {
  const end = behind(reading, from, '>');
  const bracket = reading.text.slice(from, end).indexOf('[');
  return bracket < 0 ? end : behind(reading, behind(reading, from + bracket, ']'), '>');
}

function elementOf(reading: Reading, at: number, tag: string): XmlElement {
  const name = /^[^\s/]+/.exec(tag)?.[0] ?? refuseAt(reading, at, 'this tag has no name.');
  const pairs = [...tag.slice(name.length).matchAll(/\s*([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/gy)];
  const attributes = Object.fromEntries(
    pairs.map(([, key, double, single]) => [key, decoded(double ?? single)]),
  );
  return { name, at, attributes, children: [], text: '' };
}

function decoded(text: string) {
  if (!text.includes('&')) return text;
  return text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal, hexadecimal, name) => {
    if (name) return Object.hasOwn(ENTITIES, name) ? ENTITIES[name] : whole;
    const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16);
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });
}
