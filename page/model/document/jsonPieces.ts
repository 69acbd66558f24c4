/** The JSON text of a value in pieces, so that who writes a large document can pause between them. */
export type JsonPieces = Generator<string, void>;
type Write<T> = (value: T) => JsonPieces;

/** So many numbers or short texts are written at once, which takes well under a millisecond. */
const PIECE_WEIGHT = 3000;

export function* jsonPieces(value: unknown): JsonPieces {
  if (typeof value !== 'object' || value === null || weightOf(value) < PIECE_WEIGHT)
    yield JSON.stringify(value) ?? 'null';
  else yield* Array.isArray(value) ? longListPieces(value) : recordPieces(value);
}

/** `members` says how single members are written; null leaves one out. */
export function* recordPieces<T extends object>(
  record: T,
  members: { [Key in keyof T]?: Write<NonNullable<T[Key]>> | null } = {},
): JsonPieces {
  let mark = '{';
  for (const [key, value] of Object.entries(record)) {
    const write: Write<never> | null = Object.hasOwn(members, key) ? members[key as keyof T]! : jsonPieces;
    if (value === undefined || write === null) continue;
    yield `${mark}${JSON.stringify(key)}:`;
    yield* value === null ? jsonPieces(null) : write(value as never);
    mark = ',';
  }
  yield mark === '{' ? '{}' : '}';
}

export function* listPieces<T>(list: readonly T[], write: Write<T>): JsonPieces {
  let mark = '[';
  for (const item of list) {
    yield mark;
    yield* write(item);
    mark = ',';
  }
  yield mark === '[' ? '[]' : ']';
}

/** Light entries share a piece. */
function* longListPieces(list: readonly unknown[]): JsonPieces {
  let mark = '[';
  for (let from = 0; from < list.length; ) {
    let to = from;
    for (let weight = 0; to < list.length; to++) {
      weight += weightOf(list[to]);
      if (weight >= PIECE_WEIGHT) break;
    }
    yield mark;
    if (to > from) yield JSON.stringify(list.slice(from, to)).slice(1, -1);
    else yield* jsonPieces(list[to++]);
    mark = ',';
    from = to;
  }
  yield ']';
}

/** Roughly how long the value takes to write. Counting ends once it is too much for one piece. */
function weightOf(value: unknown, enough = PIECE_WEIGHT): number {
  if (typeof value === 'string') return 1 + value.length / 50;
  if (typeof value !== 'object' || value === null) return 1;
  let weight = 1;
  if (Array.isArray(value)) {
    for (let i = 0; i < value.length && weight < enough; i++) weight += weightOf(value[i], enough - weight);
  } else {
    for (const key in value) {
      weight += weightOf((value as Record<string, unknown>)[key], enough - weight);
      if (weight >= enough) break;
    }
  }
  return weight;
}
