/*
 * Strips a model of the questions, node groups and analyses that point at given networks, and puts
 * the losses into sentences. The removal collects names and counts while it filters, and the
 * message function reads only that record, so it needs no model. The networks themselves and their
 * links stay as they are in the model that is returned.
 */
import type { Model } from '../../../common/document/documentTypes';
import { countOf } from '../../../common/text/countTexts';

/** What went with networks that were removed, in words for the user. */
export interface RemovedReferences {
  /** Names of questionnaires without a question left. */
  questionnaires: string[];
  /** How many questions went in all. */
  questions: number;
  /** Questionnaires that keep other questions. */
  partly: { name: string; questions: number }[];
  /** Labels. */
  nodeGroups: string[];
  /** Titles. */
  analyses: string[];
}

/**
 * The fields are unknown because the risk table's form varies between files, so each is checked
 * before it is used.
 */
interface Questionnaire {
  name?: unknown;
  questions?: unknown;
}

/** The model without the questions, node groups and analyses that concern the networks. */
export function removeNetworkReferences(
  model: Model,
  networkIds: ReadonlySet<string>,
): { model: Model; removed: RemovedReferences } {
  const riskTable = withoutQuestions(model.riskTable, networkIds);
  const groups = model.nodeGroups?.filter(({ network }) => networkIds.has(network)) ?? [];
  const analyses = model.analyses?.filter(({ scope }) => networkIds.has(scope?.networkId)) ?? [];
  const removed: RemovedReferences = {
    ...riskTable.removed,
    nodeGroups: groups.map(({ label }) => label),
    analyses: analyses.map(({ title }) => title),
  };
  // Callers can tell by identity that nothing changed. Questionnaires need no test of their own
  // here, since one is dropped only after losing at least one question, which `questions` counts.
  if (!removed.questions && !groups.length && !analyses.length) return { model, removed };
  // Only the lists that lost something are replaced. A count of 0 spreads to nothing, so the other
  // fields keep their identity.
  return {
    model: {
      ...model,
      ...(removed.questions && { riskTable: riskTable.kept as Model['riskTable'] }),
      ...(groups.length && { nodeGroups: model.nodeGroups!.filter((each) => !groups.includes(each)) }),
      ...(analyses.length && { analyses: model.analyses!.filter((each) => !analyses.includes(each)) }),
    },
    removed,
  };
}

/** The risk table is a list of questionnaires in some files, and a plain record in others. */
function withoutQuestions(riskTable: unknown, networkIds: ReadonlySet<string>) {
  // Filled as a side effect of the `flatMap` below, so it is complete only once that has run.
  const removed: Pick<RemovedReferences, 'questionnaires' | 'questions' | 'partly'> = {
    questionnaires: [],
    questions: 0,
    partly: [],
  };
  if (!Array.isArray(riskTable)) return { kept: riskTable, removed };
  const kept = (riskTable as Questionnaire[]).flatMap((questionnaire) => {
    const questions: { network?: string }[] = Array.isArray(questionnaire?.questions)
      ? questionnaire.questions
      : [];
    const staying = questions.filter((question) => !networkIds.has(question?.network ?? ''));
    const lost = questions.length - staying.length;
    // A questionnaire that had no questions to begin with loses none and therefore stays, as does
    // an entry that is null or has another form. Past this line the entry is known to be an
    // object.
    if (!lost) return [questionnaire];
    const name = typeof questionnaire.name === 'string' ? questionnaire.name : '';
    removed.questions += lost;
    // With `a` removed, questions on `a` and `a` leave nothing and the questionnaire goes, whereas
    // `a` and `b` leave one question and it goes on in a copy.
    if (!staying.length) {
      removed.questionnaires.push(name);
      return [];
    }
    removed.partly.push({ name, questions: lost });
    return [{ ...questionnaire, questions: staying }];
  });
  return { kept, removed };
}

/** A sentence for each kind of thing that was removed. */
export function referenceRemovalMessages(removed: RemovedReferences): string[] {
  const { questionnaires, questions, partly, nodeGroups, analyses } = removed;
  const messages: string[] = [];
  // `questions` includes those lost by questionnaires that remain, so this sentence is also
  // written when no questionnaire went as a whole.
  if (questions) {
    const whole = questionnaires.length ? ` Removed: ${questionnaires.join(', ')}.` : '';
    const lost = partly.map((each) => `${countOf(each.questions, 'question')} from ${each.name}`).join(', ');
    messages.push(
      `${countOf(questionnaires.length, 'questionnaire')} (${countOf(questions, 'question')}) asked about networks that are now steps of a dynamic network: removed - a question cannot name a step; per-step answers go in the network's time table.${whole}${lost && ` Also removed ${lost}.`}`,
    );
  }
  if (nodeGroups.length)
    messages.push(
      nodeGroups.length === 1
        ? `Node group removed with its network: ${nodeGroups[0]}.`
        : `Node groups removed with their networks: ${nodeGroups.join(', ')}.`,
    );
  if (analyses.length)
    messages.push(
      analyses.length === 1
        ? `Analysis removed with its network: ${analyses[0]}.`
        : `Analyses removed with their networks: ${analyses.join(', ')}.`,
    );
  return messages;
}
