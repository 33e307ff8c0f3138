/*
 * Puts the list of earlier tasks under the start screen for a new one, or a short explanation when
 * there are none.
 */
import { useSessions } from "../client/session-queries.ts";
import { CodeSessionList } from "../session-list/code-session-list.tsx";
import { NewWorkSessionScreen } from "./new-work-session-screen.tsx";

/** Where Cowork's tasks begin and are found again. */
export default function CoworkHome() {
  // Undefined until loaded, which isn't a length of 0, so the explanation doesn't flash up before
  // the answer arrives.
  const { data: tasks } = useSessions({ mode: "work" });
  return (
    <NewWorkSessionScreen mode="work">
      <section aria-label="Your tasks">
        {tasks?.length === 0 ? (
          <p className="text-muted">
            Cowork works through longer tasks in a folder and leaves the files it makes there. Your
            tasks show here, by folder.
          </p>
        ) : (
          <CodeSessionList mode="work" />
        )}
      </section>
    </NewWorkSessionScreen>
  );
}
