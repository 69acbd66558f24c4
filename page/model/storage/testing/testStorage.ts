/** Stands for the page's local storage in tests. As in a browser, its items are its own members. */
export class TestStorage {
  /** So many characters fit in. */
  #room: () => number;

  constructor(room = () => Number.POSITIVE_INFINITY) {
    this.#room = room;
  }
  getItem(key: string): string | null {
    return Object.hasOwn(this, key) ? (this as unknown as Record<string, string>)[key] : null;
  }
  setItem(key: string, text: string) {
    const texts = Object.values({ ...this, [key]: text }) as unknown as string[];
    const grows = text.length > (this.getItem(key) ?? '').length;
    if (grows && texts.join('').length > this.#room()) throw new Error('QuotaExceededError');
    Object.assign(this, { [key]: text });
  }
  removeItem(key: string) {
    Reflect.deleteProperty(this, key);
  }
}
