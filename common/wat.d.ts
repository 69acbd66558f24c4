/**
 * Types an imported .wat module as bytes, its default export.
 */
declare module '*.wat' {
  const bytes: Uint8Array<ArrayBuffer>;
  export default bytes;
}
