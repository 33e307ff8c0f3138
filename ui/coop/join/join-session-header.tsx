/*
 * Heading for the question whether to join somebody's session: the host's avatar, the question
 * itself and a line on where the session runs. It is drawn from the props alone and keeps no
 * state.
 */
import type { InviteMeta } from "@velmora/protocol/coop";
import { possessive } from "../../conversation/coop/coop-texts.ts";
import { Avatar } from "../../kit/avatar.tsx";

export interface JoinSessionHeaderProps {
  /**
   * When null, the heading asks "Join this session?" and the second line says "computer", because
   * only an `on` of "server" picks the server wording. A title of nothing but spaces reads
   * "Untitled".
   */
  meta: InviteMeta | null;
  hostName: string;
}

/** Whose session it is, and where it runs. */
export function JoinSessionHeader({ meta, hostName }: JoinSessionHeaderProps) {
  return (
    <header className="flex gap-3">
      <Avatar name={hostName} size="md" />
      <div className="min-w-0 flex-1">
        <h1 className="text-lg text-pretty wrap-anywhere">
          {meta ? (
            <>
              Join {possessive(hostName)} session{" "}
              <strong className="font-semibold">{meta.title.trim() || "Untitled"}</strong>?
            </>
          ) : (
            "Join this session?"
          )}
        </h1>
        <p className="mt-0.5 text-secondary">
          It runs on {possessive(hostName)} {meta?.on === "server" ? "Velmora server" : "computer"}.
        </p>
      </div>
    </header>
  );
}
