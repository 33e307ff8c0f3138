/*
 * Listens to session changes from the server and turns them into toasts and desktop notifications.
 * The three session lists seed the memory of how things were; each change is then compared with
 * that memory, which yields news and new knocks. Knocks always give a toast, while desktop
 * notifications also depend on the preferences. Clicking either leads to the session.
 */
import { useNavigate } from "@tanstack/react-router";
import type { SessionSummary } from "@velmora/protocol/domain";
import { useEffect, useEffectEvent, useState } from "react";
import { toast } from "sonner";
import { useIsUnifiedChat } from "../../client/app-info.ts";
import { usePrefs } from "../../client/prefs-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { sessionTitle } from "../../client/session-names.ts";
import { useSessions } from "../../client/session-queries.ts";
import { tabSessionRoutes } from "../../client/tab-routes.ts";
import { requestCoopPopover } from "../../conversation/coop/coop-popover-request.ts";
import { knockToastId } from "../../conversation/coop/coop-texts.ts";
import { notifyOnDesktop } from "./desktop-notification.ts";
import { notificationTitlesFor } from "./notification-titles.ts";
import { SessionChanges } from "./session-changes.ts";

/** Tells of sessions that ended, failed or ask something, and of people who want to join one. */
export function SessionNotifier(): null {
  const isUnifiedChat = useIsUnifiedChat();
  const { prefs } = usePrefs();
  const navigate = useNavigate();
  // Made once and kept between renders, since a new instance would forget every session.
  const [changes] = useState(() => new SessionChanges());
  const { data: tasks } = useSessions({ mode: "work" });
  const { data: chats } = useSessions({ mode: "chat" });
  const { data: code } = useSessions({ mode: "code" });
  useEffect(() => {
    // Seeding skips ids that are already known, so a list that loads late or again can't overwrite
    // a change heard in the meantime.
    for (const sessions of [tasks, chats, code]) changes.seed(sessions ?? []);
  }, [changes, tasks, chats, code]);

  // An effect event sees the latest preferences and titles, while the subscription below is made
  // only once.
  const heard = useEffectEvent((session: SessionSummary) => {
    // Has to run for each change, even with notifications turned off, because it also moves the
    // memory forward.
    const { news, knocks } = changes.changed(session);
    const { id: sessionId, mode } = session;
    const title = sessionTitle(session);
    const open = () =>
      void navigate({ to: tabSessionRoutes[mode], params: { sessionId } as never });
    const isWanted = prefs?.notifications;

    for (const { id, name } of knocks) {
      const heading = `${name} wants to join`;
      const review = () => {
        requestCoopPopover(sessionId);
        open();
      };
      const action = { label: "Review", onClick: review };
      toast(heading, { id: knockToastId(id), description: title, duration: 15_000, action });
      // Only an explicit false holds the notification back; while preferences are still loading it
      // goes out. The loop goes on, so further knocks still get their toasts.
      if (isWanted?.permissionNeeded === false) continue;
      const body = `${title}: compare the four emoji, then let them in.`;
      notifyOnDesktop({ title: heading, body, tag: knockToastId(id), onClick: open });
    }
    // Here missing preferences mean no notification, unlike for knocks. A failure falls under
    // `taskFinished`, as a normal end does.
    if (news && isWanted?.[news === "input" ? "permissionNeeded" : "taskFinished"]) {
      const heading = notificationTitlesFor(session, isUnifiedChat)[news];
      // With the session's id as tag, "finished" takes the place of an earlier "needs your input"
      // for the same session.
      notifyOnDesktop({ title: heading, body: title, tag: sessionId, onClick: open });
    }
  });
  useEffect(() => rpcClient.on("sessions.changed", (session) => heard(session)), []);
  return null;
}
