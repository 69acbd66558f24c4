/*
 * Turns an engine failure into a message by its marked reason. Two reasons have their own wording,
 * and any other failure keeps its message.
 */
import { reasonOf } from '../../engine/routes/routeClient';

const NOT_CONVERTED =
  'The engine could not run this sensitivity analysis on this case (a known limit of Dynamic Discretisation for some models). Try the TRAVEX engine in Model settings → Engine, then recalculate.';

/** Says a failure of the engine in words that lead on. */
export function explainSensitivityError(error: Error): string {
  const reason = reasonOf(error);
  if (reason === 'not_convertible') return NOT_CONVERTED;
  return reason === 'empty_table' ? unfinishedModel(error.message) : error.message;
}

function unfinishedModel(message: string) {
  // The name ends before “ The NPT”, a line break, a full stop or the end: “discovered in network:
  // Dam The NPT of…” gives “Dam”. Without a match, the message leaves the place out.
  const network = /discovered in network:\s*(.+?)(?= The NPT|[\r\n.]|$)/i.exec(message)?.[1].trim();
  const node = /node\s+["“'‘]([^"”'’]+)["”'’]/i.exec(message)?.[1];
  const place = (network ? ` — network “${network}”` : '') + (node ? `, node “${node}”` : '');
  return `The model didn't finish calculating${place} produced an empty probability table — so there's nothing for sensitivity to read. Recalculate the model, then run the analysis again; if it keeps happening, the model needs a look.`;
}
