/** Tells whoever listens that something happened, in the order in which they began to listen. */
export interface Signal<Value = void> {
  /** Returns the function that ends the listening. */
  on(listener: (value: Value) => void): () => void;
  emit(value: Value): void;
}

export function createSignal<Value = void>(): Signal<Value> {
  const listeners = new Set<(value: Value) => void>();
  return {
    on: (listener) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    emit: (value) => {
      // A copy: whoever begins to listen meanwhile waits for the next time.
      for (const listener of [...listeners]) if (listeners.has(listener)) listener(value);
    },
  };
}
