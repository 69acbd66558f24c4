import { errorSentence } from '../../common/files/systemErrors';

/** Logs an error and turns it into the answer that the page shows. */
export function loggedFailure(what: string, error: unknown): { ok: false; message: string } {
  console.error(what, error);
  return { ok: false, message: errorSentence(error) };
}
