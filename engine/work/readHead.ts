/** The id and the method of a message too long to be parsed on the main thread. */
export interface MessageHead {
  id?: unknown;
  method?: unknown;
}

/** Reads them from a message whose members stand in an unusual order. */
export function readHead({ body }: { body: Uint8Array }): MessageHead {
  const { id, method } = JSON.parse(
    Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('utf8'),
  );
  return { id, method };
}
