/*
 * Renders one artifact as a link card with its kind, title, conversation and age. A click does two
 * things: it marks the artifact as open in the UI store and lets the link navigate to the
 * conversation.
 */
import { Link } from "@tanstack/react-router";
import type { ArtifactListItem } from "@velmora/protocol/workspaces";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { useUiStore } from "../../client/ui-store.ts";
import { artifactKind } from "../../conversation/artifacts/artifact-kinds.ts";
import { Icon } from "../../kit/icon.tsx";
import { libraryCardClass } from "../library-card-class.ts";

/** Leads to the conversation, with the artifact open beside it. */
export function ArtifactCard({ artifact }: { artifact: ArtifactListItem }) {
  // The mode of the session picks the route, while its id fills the route's parameter.
  const { id, sessionId, versions, title, sessionTitle, sessionMode, updatedAt } = artifact;
  const { icon, label } = artifactKind(artifact.type);
  // The store is read through getState inside the click, so cards don't subscribe to it or render
  // again when it changes. The fixed height has to agree with the placeholder size in the
  // gallery's list.
  return (
    <Link
      to={tabSessionRoutes[sessionMode]}
      params={{ sessionId }}
      onClick={() => useUiStore.getState().openArtifact(sessionId, id)}
      className={`${libraryCardClass} h-[136px]`}
    >
      <span className="flex items-center gap-2 text-muted text-sm">
        <span className="grid size-6 place-items-center rounded-sm bg-fill-ghost-hover">
          <Icon icon={icon} className="size-3.5" />
        </span>
        {label}
        {versions > 1 && ` · ${versions} versions`}
      </span>
      <span className="mt-2 line-clamp-2 text-md font-name wrap-anywhere">{title}</span>
      <span className="mt-auto truncate pt-2 text-muted text-sm">
        {sessionTitle.trim() || "New chat"} · {formatRelativeTime(updatedAt)}
      </span>
    </Link>
  );
}
