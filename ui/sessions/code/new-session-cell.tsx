import { SessionHeader } from "../frame/session-header.tsx";
import { NewWorkSessionScreen } from "../new-work-session-screen.tsx";

/** A cell in which a session is about to begin. */
export function NewSessionCell() {
  return (
    <>
      <SessionHeader session={null}>
        <span className="px-2 font-semibold">New session</span>
      </SessionHeader>
      <NewWorkSessionScreen mode="code" />
    </>
  );
}
