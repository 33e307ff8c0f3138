/** A stretch of a file, up to but without `end`. */
export interface Stretch {
  readonly start: number;
  readonly end: number;
}

export interface NestedElement<Type> extends Stretch {
  readonly type: Type;
}

/** Far more than a clip has outside its pictures and sounds, which are passed over in one step. */
const MAX_ELEMENTS = 50_000;

/**
 * Finds the headers in a file of nested elements. Each element tells its own length, and a stranger
 * wrote the file: none is followed past the one around it, and the search ends after so many.
 */
export class NestedElements<Type> {
  readonly #read: (at: number, end: number) => NestedElement<Type> | undefined;
  #left = MAX_ELEMENTS;

  /** @param read the contents of the element that begins there, or undefined when it's damaged */
  constructor(read: (at: number, end: number) => NestedElement<Type> | undefined) {
    this.#read = read;
  }

  /** Every element at the end of the path, which leads from one to those directly in it. */
  find(outer: readonly Stretch[], ...path: readonly Type[]): Stretch[] {
    return path.reduce(
      (around, type) => around.flatMap((stretch) => this.#directlyIn(stretch, type)),
      [...outer],
    );
  }

  /** The last one, which replaces those before it. */
  last(outer: readonly Stretch[], ...path: readonly Type[]): Stretch | undefined {
    return this.find(outer, ...path).at(-1);
  }

  #directlyIn({ start, end }: Stretch, type: Type): Stretch[] {
    const found: Stretch[] = [];
    for (let at = start; at < end && this.#left > 0; this.#left -= 1) {
      const element = this.#read(at, end);
      if (!element) break;
      if (element.type === type) found.push(element);
      at = element.end;
    }
    return found;
  }
}
