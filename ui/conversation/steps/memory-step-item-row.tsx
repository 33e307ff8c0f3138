/*
 * Draws one MemoryStepItem by its kind: text as a plain paragraph, an entry as a button that opens
 * it by id, a chat as a link to its session. Entry and chat share the same content and differ in
 * what surrounds it.
 */
import { Link } from "@tanstack/react-router";
import { useOpenMemoryEntry } from "../../client/settings-address.ts";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { classNames } from "../../kit/class-names.ts";
import type { MemoryStepItem } from "./memory-step-items.ts";

const rowClass = "flex w-full flex-col gap-0.5 px-3 py-2 text-start";

/** One memory or past chat that a step touched; it leads there. */
export function MemoryStepItemRow({ item }: { item: MemoryStepItem }) {
  // Called before the early return, since hooks must run in the same order on every render.
  const openEntry = useOpenMemoryEntry();
  if (item.kind === "text")
    return <p className={classNames(rowClass, item.error && "text-danger-text")}>{item.text}</p>;
  const content = (
    <>
      <span className="flex items-baseline gap-2">
        <span className="min-w-0 flex-1 truncate font-name text-primary">{item.title}</span>
        {item.kind === "chat" && item.date && (
          <span className="text-sm text-muted tabular-nums">{item.date}</span>
        )}
      </span>
      <span className="line-clamp-2 text-sm text-muted">{item.detail}</span>
    </>
  );
  const linkClass = classNames(rowClass, "hover:bg-fill-ghost-hover");
  if (item.kind === "entry") {
    return (
      <button type="button" className={linkClass} onClick={() => openEntry(item.id)}>
        {content}
      </button>
    );
  }
  // Past the two returns only a chat is left, and its mode picks the route.
  return (
    <Link
      to={tabSessionRoutes[item.mode]}
      params={{ sessionId: item.sessionId } as never}
      className={linkClass}
    >
      {content}
    </Link>
  );
}
