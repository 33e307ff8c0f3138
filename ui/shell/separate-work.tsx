import { Navigate, Outlet, useParams } from "@tanstack/react-router";
import { useUnifiedChat } from "../client/app-info.ts";

/** Around the pages of the tasks' own tab: where tasks live among the chats, it leads there. */
export function SeparateWork() {
  const isUnified = useUnifiedChat();
  const { sessionId } = useParams({ strict: false });
  if (isUnified === undefined) return null;
  if (!isUnified) return <Outlet />;
  return <Navigate to={sessionId ? `/chat/${sessionId}` : "/"} replace />;
}
