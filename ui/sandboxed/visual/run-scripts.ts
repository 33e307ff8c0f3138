/**
 * Puts a fresh element in place of each parsed script, which makes the browser run it, in the
 * order of the list. Classic scripts have run by the time `replaceWith` returns, while a module is
 * waited for. Scripts with a `src` are removed, and those of other types, such as JSON data, stay
 * as they are.
 */
const scriptTypes = [
  "",
  "module",
  "text/javascript",
  "application/javascript",
  "text/ecmascript",
  "application/ecmascript",
];

/**
 * Scripts that were parsed don't run; a copy of each does, one after another. Ends when `isCurrent` no
 * longer holds.
 */
export async function runScripts(
  scripts: readonly HTMLScriptElement[],
  isCurrent: () => boolean,
  onError: (message: string) => void,
): Promise<void> {
  for (const script of scripts) {
    if (!isCurrent()) return;
    const type = (script.getAttribute("type") ?? "").trim().toLowerCase();
    if (script.hasAttribute("src")) {
      script.remove();
    } else if (scriptTypes.includes(type)) {
      const copy = document.createElement("script");
      copy.textContent = script.textContent;
      if (type !== "module") {
        script.replaceWith(copy);
        continue;
      }
      copy.type = "module";
      // Settled by an error too, so that a failed module doesn't hold up the scripts after it.
      const { promise, resolve } = Promise.withResolvers<void>();
      copy.addEventListener("load", () => resolve());
      copy.addEventListener("error", () => {
        onError("Inline module failed to execute; external imports are not supported.");
        resolve();
      });
      script.replaceWith(copy);
      await promise;
    }
  }
}
