/** Cuts a text that arrives in pieces into event blocks, which end with an empty line. */
export class SseEventSplitter {
  /** The pieces of the block that has not ended yet. */
  private pending: string[] = [];

  /** The blocks that this piece completes. */
  push(chunk: string): string[] {
    const blocks: string[] = [];
    let from = 0;
    const end = (at: number, next: number) => {
      blocks.push(this.pending.join('') + chunk.slice(from, at));
      this.pending = [];
      from = next;
    };
    if (chunk.startsWith('\n') && this.pending.at(-1)?.endsWith('\n')) {
      end(0, 1);
      blocks[0] = blocks[0].slice(0, -1);
    }
    for (let at = chunk.indexOf('\n\n', from); at >= 0; at = chunk.indexOf('\n\n', from)) end(at, at + 2);
    if (from < chunk.length) this.pending.push(chunk.slice(from));
    return blocks;
  }
}
