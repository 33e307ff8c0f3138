/**
 * A listener that calls `act` only when the answer of `read` is another one than at its last call, so
 * that a change elsewhere in the same record wakes nobody.
 */
export function whenChanged(read: () => unknown, act: () => void): () => void {
  let last = JSON.stringify(read());
  return () => {
    const now = JSON.stringify(read());
    if (now === last) return;
    last = now;
    act();
  };
}
