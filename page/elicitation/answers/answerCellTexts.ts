import type { Node } from '../../../common/document/documentTypes';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import { clampProbability } from '../../kit/charts/scales';
import type { ElicitationKind } from '../../model/elicitation/elicitationTypes';
import { answerValueText, isNumericKind } from '../fit/answerVerdicts';
import { formatThreeSignificant, frequencyWords } from '../record/answerTexts';
import {
  applyOddsRatio,
  parseProbabilityText,
  scaleProbability,
  trueProbabilityOf,
} from '../record/yesNoAnswers';

/** Nothing for a blank text, not-a-number for one that can't be read. So 2,125 is none: some mean 2.125 by it. */
export function parsePlainNumber(text: string): number | undefined {
  const typed = text.trim();
  if (!typed) return undefined;
  const value = Number(typed);
  return Number.isFinite(value) ? value : NaN;
}

/** A count out of 100, also where it is written as "1 in 4" or "25%". */
export function parseOutOf100(text: string): number | undefined {
  if (!/in|out of|%|\//i.test(text)) return parsePlainNumber(text);
  const share = parseProbabilityText(text);
  return share === undefined ? NaN : share * 100;
}

type Phrasing = ElicitationRecord['phrasing'];

/** A yes/no answer as its cell shows it: a frequency, or how it compares with the baseline's. */
export function yesNoCellText(phrasing: Phrasing, share?: number, baseline?: number): string {
  if (share === undefined) return '';
  if (phrasing === 'frequency' || baseline === undefined) return frequencyWords(share);
  const ratio = phrasing === 'odds' ? odds(share) / odds(baseline) : share / baseline;
  return formatThreeSignificant(ratio);
}

const odds = (share: number) => share / (1 - share);

/** The probability that was typed; nothing for a text that can't be read. */
export function parseYesNoCell(phrasing: Phrasing, text: string, baseline?: number): number | undefined {
  if (phrasing === 'frequency') {
    const count = parseOutOf100(text);
    return count !== undefined && count >= 0 && count <= 100 ? clampProbability(count / 100) : undefined;
  }
  const ratio = parsePlainNumber(text.replace(/[×x*]/gi, ''));
  if (baseline === undefined || ratio === undefined || !(ratio >= 0)) return undefined;
  return clampProbability(
    phrasing === 'odds' ? applyOddsRatio(ratio, baseline) : scaleProbability(baseline, ratio).p,
  );
}

interface TableText {
  text: string;
  /** About the 1-in-100 value. */
  note?: string;
}

/** What the fitted table has for an answered question. */
export function tableHasText(
  kind: ElicitationKind,
  node: Node,
  fitted: FittedFigures | undefined,
  stated100?: number,
): TableText | undefined {
  if (!fitted) return undefined;
  const share = kind === 'binary' ? trueProbabilityOf(node, fitted) : undefined;
  const text = share === undefined ? answerValueText(kind, fitted) : frequencyWords(share);
  if (!text) return undefined;
  const note =
    isNumericKind(kind) && stated100 !== undefined ? tailNote(stated100, fitted.high100) : undefined;
  return { text, note };
}

/** The table's value that 1 case in 100 lies above, beside the expert's. */
export function tailNote(stated: number | undefined, fitted: number | undefined): string | undefined {
  if (fitted === undefined || !Number.isFinite(fitted)) return undefined;
  const said =
    stated !== undefined && Number.isFinite(stated) ? `, stated ${formatThreeSignificant(stated)}` : '';
  return `1 in 100 above: fitted ${formatThreeSignificant(fitted)}${said}`;
}
