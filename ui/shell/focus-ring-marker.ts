/** Marks the page while the person goes through it by keyboard; some highlights show only then. */
export function FocusRingMarker(document: Document): () => void {
  const root = document.documentElement;
  const pressed = (event: KeyboardEvent) => {
    if (event.key === "Tab" && !event.ctrlKey && !event.metaKey && !event.altKey)
      root.dataset.focus = "tab";
  };
  const pointed = () => {
    delete root.dataset.focus;
  };
  document.addEventListener("keydown", pressed, true);
  document.addEventListener("pointerdown", pointed, true);
  return () => {
    document.removeEventListener("keydown", pressed, true);
    document.removeEventListener("pointerdown", pointed, true);
  };
}
