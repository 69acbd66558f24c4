import { setTimeout as pause } from 'node:timers/promises';
import { agentDisplayName, agentKey, isQuestionOpen, QUESTION_MS } from '../../../common/bridge/agentConsent';
import type { AgentConsentRecord, AgentConsentState } from '../../../common/bridge/agentTypes';
import type { AgentConsentList } from '../../agents/consentList';
import type { Caller } from '../caller/callerProgram';
import type { ToolOwner } from '../toolManifests';
import type { QuestionAnswer, UserQuestion } from './askUser';

/** What a program may be allowed: first to use the tools, then to read what was calculated. */
export type Right = 'use' | 'results';

const LOOK_MS = 300;

const RIGHTS = {
  use: {
    asked: 'askedAt',
    op: 'decide',
    answerIn: ({ allowed }: AgentConsentRecord) => allowed ?? undefined,
    question: (name: string) => `Allow ${name} to use the Zorvik modeller?`,
    detail:
      'It could read, build and calculate models. Before it changes a model in your window, you are asked.',
    refused: (name: string) => `The user does not allow ${name} to use the modeller.`,
  },
  results: {
    asked: 'resultsAskedAt',
    op: 'results',
    answerIn: ({ results }: AgentConsentRecord) => results,
    question: (name: string) => `Allow ${name} to read calculated results?`,
    detail: 'The figures then go to the AI app, and to whoever runs its AI model.',
    refused: (name: string) => `The user does not allow ${name} to read results.`,
  },
} as const;

interface ConsentOptions {
  list: Pick<AgentConsentList, 'read' | 'change' | 'edit'>;
  /** Shows a question; fails where no window can open. */
  ask(question: UserQuestion, owner: ToolOwner, signal: AbortSignal): Promise<QuestionAnswer>;
  /** The user has refused, or closed the question. */
  onDeclined?(): void;
}

function recordOf(caller: Caller, { agents }: AgentConsentState) {
  return agents.find((agent) => agentKey(agent) === agentKey(caller));
}

/** What the user answered before; fails with a sentence when he refused this program, or all of them. */
export function givenAnswer(right: Right, caller: Caller, state: AgentConsentState): boolean | undefined {
  if (!state.enabled)
    throw new Error('The user has switched AI apps off in the modeller: Application settings, AI apps.');
  const record = recordOf(caller, state);
  const answer = record && RIGHTS[right].answerIn(record);
  if (answer === false) throw new Error(RIGHTS[right].refused(agentDisplayName(caller)));
  return answer;
}

/** What the user lets AI apps do. The answers stand in a list that all programs share; the first call asks. */
export function createUserConsent({ list, ask, onDeclined }: ConsentOptions) {
  /** The questions of this program that the user has not answered yet, each with what takes it back. */
  const open = new Map<string, { answered: Promise<void>; withdraw(): void }>();
  const nameOf = (right: Right, caller: Caller) => `${right} ${agentKey(caller)}`;

  /** Settles when the program has the right; fails with a sentence when not, or when the user takes too long. */
  async function require(
    right: Right,
    caller: Caller,
    owner: ToolOwner,
    deadline: number,
    signal?: AbortSignal,
  ) {
    const { answerIn, asked } = RIGHTS[right];
    for (let waited = false; ; await pause(LOOK_MS)) {
      signal?.throwIfAborted();
      const state = await list.read();
      const record = recordOf(caller, state);
      // The user may have answered in the modeller's settings: then the question goes.
      if (record && answerIn(record) !== undefined) open.get(nameOf(right, caller))?.withdraw();
      if (givenAnswer(right, caller, state)) return;
      if (!isQuestionOpen(record?.[asked])) {
        if (waited)
          throw new Error(
            `Allow ${agentDisplayName(caller)} in the modeller: Application settings, AI apps.`,
          );
        if (await claimQuestion(right, caller)) putQuestion(right, caller, owner);
      }
      waited = true;
      if (Date.now() > deadline) throw new Error('The user has not answered yet. Call again when they have.');
    }
  }

  /** Notes that the question is being asked; false when another program was quicker. */
  async function claimQuestion(right: Right, caller: Caller): Promise<boolean> {
    const { asked, answerIn } = RIGHTS[right];
    let mine = false;
    await list.edit((agents) => {
      const place = agents.findIndex((agent) => agentKey(agent) === agentKey(caller));
      const record = agents[place] ?? { allowed: null };
      mine = answerIn(record) === undefined && !isQuestionOpen(record[asked]);
      if (!mine) return agents;
      const noted = { ...record, ...caller, [asked]: new Date().toISOString().replace(/\.\d+Z$/, 'Z') };
      return place < 0 ? [...agents, noted] : agents.with(place, noted);
    });
    return mine;
  }

  /** The question stays open when the call that led to it no longer waits. */
  function putQuestion(right: Right, caller: Caller, owner: ToolOwner) {
    const { question, detail } = RIGHTS[right];
    const text = {
      title: 'AI apps',
      message: question(agentDisplayName(caller)),
      detail: `${detail}\n${caller.script ?? caller.path}`,
    };
    const withdrawn = new AbortController();
    const withdraw = () => withdrawn.abort();
    const timer = setTimeout(withdraw, QUESTION_MS);
    const answered = ask(text, owner, withdrawn.signal)
      .catch((error: Error): QuestionAnswer => {
        if (!withdrawn.signal.aborted) console.error(`The question to the user failed: ${error.message}`);
        return 'later';
      })
      .then(async (answer) => {
        await storeAnswer(right, caller, answer);
        if (answer !== 'allow' && !withdrawn.signal.aborted) onDeclined?.();
      })
      .catch((error: Error) => console.error(`The user's answer could not be stored: ${error.message}`))
      .finally(() => {
        clearTimeout(timer);
        open.delete(nameOf(right, caller));
      });
    open.set(nameOf(right, caller), { answered, withdraw });
  }

  async function storeAnswer(right: Right, caller: Caller, answer: QuestionAnswer) {
    const { op, asked } = RIGHTS[right];
    const key = agentKey(caller);
    if (answer !== 'later') return void (await list.change({ op, key, allowed: answer === 'allow' }));
    await list.edit((agents) => {
      const place = agents.findIndex((agent) => agentKey(agent) === key);
      if (place < 0) return agents;
      const { [asked]: _, ...record } = agents[place];
      return agents.with(place, record as AgentConsentRecord);
    });
  }

  return {
    require,
    /** Takes back the questions that are still open. */
    async end() {
      const questions = [...open.values()];
      for (const { withdraw } of questions) withdraw();
      await Promise.all(questions.map(({ answered }) => answered));
    },
  };
}

export type UserConsent = ReturnType<typeof createUserConsent>;
