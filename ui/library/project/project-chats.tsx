/*
 * Lists a project's chats as links, from a sessions query narrowed to chat mode and this project.
 * Each row pairs the chat's title with the time of its last update.
 */
import { Link } from "@tanstack/react-router";
import { MessageCircle } from "lucide-react";
import { sessionTitle } from "../../client/session-names.ts";
import { useSessions } from "../../client/session-queries.ts";
import { formatRelativeTime } from "../../client/time-format.ts";
import { EmptyState } from "../../kit/empty-state.tsx";

export function ProjectChats({ projectId }: { projectId: string }) {
  const { data: chats } = useSessions({ mode: "chat", projectId });
  // No data means the answer isn't there yet, which differs from an empty list: returning nothing
  // here keeps the "no chats" hint from flashing up while the query loads.
  if (!chats) return null;
  if (chats.length === 0) {
    return (
      <EmptyState
        icon={MessageCircle}
        description="Chats you start here use this project’s instructions and files."
      />
    );
  }
  return (
    <ul aria-label="Chats in this project" className="-mx-3 flex flex-col">
      {chats.map((chat) => (
        <li key={chat.id} className="border-b border-subtle last:border-0">
          <Link
            to="/chat/$sessionId"
            params={{ sessionId: chat.id }}
            className="flex flex-col gap-0.5 rounded-md px-3 py-2.5 hover:bg-fill-ghost-hover"
          >
            <span className="truncate text-md">{sessionTitle(chat)}</span>
            <span className="text-muted text-sm">
              Last activity {formatRelativeTime(chat.updatedAt)}
            </span>
          </Link>
        </li>
      ))}
    </ul>
  );
}
