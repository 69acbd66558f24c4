/** An answer that takes a pass over the data, worked out once for each object: none is ever changed in place. */
export function keptFor<Key extends object, Answer>(make: (key: Key) => Answer): (key: Key) => Answer {
  const kept = new WeakMap<Key, Answer>();
  return (key) => {
    let answer = kept.get(key);
    if (answer === undefined) kept.set(key, (answer = make(key)));
    return answer;
  };
}
