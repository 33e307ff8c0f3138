const SETTLE_MS = 700;

/**
 * Calls back once the person has looked at the window for a moment, and again each time they return to
 * it. Returns the function that ends it.
 */
export function whenAttended(attended: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isAttended = () => document.visibilityState === "visible" && document.hasFocus();
  const look = () => {
    clearTimeout(timer);
    if (isAttended()) timer = setTimeout(() => isAttended() && attended(), SETTLE_MS);
  };
  look();
  window.addEventListener("focus", look);
  document.addEventListener("visibilitychange", look);
  return () => {
    clearTimeout(timer);
    window.removeEventListener("focus", look);
    document.removeEventListener("visibilitychange", look);
  };
}
