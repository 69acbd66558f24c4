/*
 * Answers questions from the help document, which is split into topics once, when the module
 * loads. An exact title gives its topic directly; other text is scored against the titles,
 * keywords and bodies, and the best topic is returned with the titles of up to three others. The
 * titles also go into the tool's description, so the model knows what it can ask for.
 */
import { modelText } from '../turn/modelText';
import { textOf } from '../turn/toolArguments';
import type { AssistantTool } from '../turn/toolTypes';
import { searchWords } from './commandFinder';
import helpDocument from './modellingHelp.md?raw';
import { cutText } from './readModelTools';

interface HelpTopic {
  title: string;
  /** In lower case. */
  keywords: string[];
  /** Markdown. */
  body: string;
}

/** Words that say nothing of the topic that is meant. */
const STOP_WORDS = new Set(
  'a an the i do does how what is are to of in on for and or my can it with use should which when where why be this that node nodes'.split(
    ' ',
  ),
);

/**
 * Runs while the module loads, which works because parseHelpTopics is a hoisted function; a const
 * arrow function further down would not be ready yet.
 */
const TOPICS = parseHelpTopics(helpDocument);
const TITLES = TOPICS.map(({ title }) => title);

export const readHelpTool: AssistantTool = {
  name: 'read_help',
  description: `The product’s help on how modelling in the app works and which option to choose. Give a topic title or a question. Read a topic before explaining a concept, choosing a table form or writing an expression. Topics: ${TITLES.join('; ')}. The help can lag behind the app: find_command is the authority on where something is.`,
  parameters: {
    type: 'object',
    properties: {
      topic: {
        type: 'string',
        maxLength: 300,
        description: 'A topic title, or a question or a few words to search for.',
      },
    },
    required: ['topic'],
  },
  permission: 'read',
  describe: ({ topic }) => `read the help on ${modelText(textOf(topic))}`,
  run(args) {
    const wanted = textOf(args.topic);
    const named = TOPICS.find(({ title }) => title.toLowerCase() === wanted.toLowerCase());
    // A title match stands alone, so related topics appear only after a search.
    const [best, ...others] = named ? [named] : searchHelpTopics(wanted);
    if (!best) return { error: `No help topic fits "${wanted}".`, topics: TITLES };
    return {
      topic: best.title,
      text: cutText(best.body, 4000),
      ...(others.length && { related_topics: others.slice(0, 3).map(({ title }) => title) }),
    };
  },
};

/** The topics of a document: its headings of the second level, with what stands below them. */
function parseHelpTopics(document: string): HelpTopic[] {
  // The lookahead splits before each heading and keeps it in its piece. "### " does not match, so
  // deeper headings stay in the body; the filter drops what precedes the first topic.
  return document
    .split(/^(?=## )/m)
    .filter((piece) => piece.startsWith('## '))
    .map((piece) => {
      const [heading, ...lines] = piece.split('\n');
      const keywordLine = lines.findIndex((line) => line.startsWith('Keywords:'));
      // Splicing takes the keyword line out of the body as well as reading it. Without the test,
      // an index of -1 would remove the last line.
      const [line = ''] = keywordLine < 0 ? [] : lines.splice(keywordLine, 1);
      const keywords = line.replace('Keywords:', '').trim().toLowerCase().split(/\s+/).filter(Boolean);
      return { title: heading.slice(3).trim(), keywords, body: lines.join('\n').trim() };
    });
}

/** The topics that fit a question, the best first. */
function searchHelpTopics(query: string, topics = TOPICS): HelpTopic[] {
  // A question made up of stop words leaves nothing to look for, so every score is 0 and no topic
  // is found.
  const wanted = helpWords(query);
  return topics
    .map((topic) => ({ topic, score: scoreOf(topic, wanted) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ topic }) => topic);
}

const helpWords = (text: string) => searchWords(text).filter((word) => !STOP_WORDS.has(word));

/**
 * Each wanted word earns a field's weight once, however often it occurs there: a word in title and
 * body gives 5 + 1 = 6, one in the keywords alone gives 3.
 */
function scoreOf({ title, keywords, body }: HelpTopic, wanted: string[]): number {
  const weights: [string[], number][] = [
    [helpWords(title), 5],
    [keywords, 3],
    [helpWords(body), 1],
  ];
  const scores = wanted.flatMap((word) =>
    weights.map(([words, weight]) => (words.some((each) => wordsMatch(each, word)) ? weight : 0)),
  );
  return scores.reduce((total, score) => total + score, 0);
}

/** "partition" and "partitioned" are one word, "or" and "order" are not. */
function wordsMatch(a: string, b: string) {
  // One word must begin the other, and both need four letters or more; a shorter word has to match
  // exactly.
  return a === b || (a.length >= 4 && b.length >= 4 && (a.startsWith(b) || b.startsWith(a)));
}
