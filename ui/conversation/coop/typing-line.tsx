import type { SessionState } from "../session-state.ts";
import { typingText } from "./coop-texts.ts";
import type { CoopView } from "./coop-view.ts";
import { useTypingNames } from "./use-typing-names.ts";

/** Keeps its place while nobody types, so that nothing moves when somebody begins. */
export function TypingLine({ live, coop }: { live: SessionState; coop: CoopView }) {
  const text = typingText(useTypingNames(live.typing, coop));
  return (
    <p
      aria-live="polite"
      className={`h-5 truncate px-2 text-sm text-muted transition-opacity ${text ? "" : "opacity-0"}`}
    >
      {text}
    </p>
  );
}
