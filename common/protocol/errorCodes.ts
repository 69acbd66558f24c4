/** The client is outside the engine service's protocol range; `data.fit` names the side that is too old. */
export const PROTOCOL_UNSUPPORTED = -32010;
/** The request reached an engine service that is handing over to a newer one. */
export const ENGINE_REPLACED = -32030;
/** The client cancelled the request. */
export const REQUEST_CANCELLED = -32800;
/** The engine service does not serve this method. */
export const METHOD_NOT_FOUND = -32601;

/** A failed request between the host and the engine service. `code` is absent when the host found the failure itself. */
export class SidecarError extends Error {
  override readonly name = 'SidecarError';

  constructor(
    message: string,
    readonly code?: number,
    readonly data?: unknown,
  ) {
    super(message);
  }
}
