import type { ElicitationAnswer, ElicitationRecord } from '../../../common/document/tableTypes';

/** What the answers say as one text, whatever their order and however they were entered. */
export function answersFingerprint({ answers }: Pick<ElicitationRecord, 'answers'>): string {
  return JSON.stringify(answers.map(answerText).sort());
}

function answerText({
  config,
  probabilities,
  range,
  confidence,
  typical,
  low10,
  high10,
  high100,
  value,
}: ElicitationAnswer) {
  const factors = Object.keys(config).sort();
  return JSON.stringify({
    config: factors.map((id) => [id, config[id]]),
    probabilities,
    range,
    confidence,
    typical,
    low10,
    high10,
    high100,
    value,
  });
}
