/*
 * Sends a table request to the engine and returns its answer, or throws an error whose text can be
 * shown.
 */
import { apiRoot } from '../../model/bridge/engineAddress';
import { engineFetch } from '../../model/bridge/engineFetch';

interface TableAnswer {
  status?: string;
  messages?: string[];
}

/** Has the engine read or write a Parquet file; `member` is what its answer must hold. */
export async function askForTable<Answer extends object>(
  request: object,
  member: keyof Answer & string,
  failure: string,
): Promise<Answer> {
  const response = await engineFetch(`${apiRoot()}/public/v1/tools/table`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(request),
  });
  if (response.status === 404)
    throw new Error(
      'The engine running is older than this: restart it with the current build to read Parquet files.',
    );
  // A body that is not JSON becomes null and ends in the fallback, such as “Could not read the
  // Parquet file (500)”.
  const answer = (await response.json().catch(() => null)) as (TableAnswer & Answer) | null;
  // An empty value in `member` also counts as failure.
  if (response.ok && answer?.status === 'success' && answer[member]) return answer;
  throw new Error(answer?.messages?.join('\n') || `${failure} (${response.status})`);
}
