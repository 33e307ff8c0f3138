/*
 * Opens the news dialog by itself when the running version has news that the person hasn't seen.
 * The preferences give the last seen version, and an effect decides between waiting, marking the
 * news as seen in silence, and opening. If no version was ever seen, the backend is asked whether
 * any session exists, which tells an earlier user from a new one.
 */
import { useQuery } from "@tanstack/react-query";
import { APP } from "@velmora/protocol/app";
import { useEffect, useState } from "react";
import { usePrefs } from "../../client/prefs-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { isSoloWindow } from "../../client/window-kind.ts";
import { releaseNotesSince } from "./release-notes-since.ts";
import { useMarkWhatsNewSeen } from "./use-mark-whats-new-seen.ts";
import { WhatsNewDialog } from "./whats-new-dialog.tsx";
import { whenAttended } from "./when-attended.ts";

/** Shows the news once after an update, to people who used the app before. */
export function WhatsNewAutoOpener() {
  // Undefined while the preferences load, null for a person who never saw any news.
  const seen = usePrefs().prefs?.whatsNew.seen;
  const notes = releaseNotesSince(seen, APP.version);
  const isUpToDate = seen === APP.version;
  const [isOpen, setIsOpen] = useState(false);
  // Keeps the dialog from opening again while the seen version is still being stored, or when
  // storing it fails.
  const [isDismissed, setIsDismissed] = useState(false);
  const markSeen = useMarkWhatsNewSeen();

  const isWanted = notes.length > 0 && !isSoloWindow && !isUpToDate && !isDismissed;
  const { data: hasSessions } = useQuery({
    queryKey: ["whatsNew", "used"],
    queryFn: async () =>
      (await rpcClient.call("sessions.list", { archived: "all", limit: 1 })).length > 0,
    enabled: isWanted && seen === null,
  });

  useEffect(() => {
    if (!isWanted || seen === undefined) return;
    // Until the query answers, hasSessions is undefined; without this wait an earlier user would
    // be taken for a new one.
    if (seen === null && hasSessions === undefined) return;
    if (seen === null && !hasSessions) {
      // To a new person everything is new.
      markSeen();
      return;
    }
    // What whenAttended returns becomes the effect's cleanup, run on unmount or when a dependency
    // changes.
    return whenAttended(() => setIsOpen(true));
  }, [isWanted, seen, hasSessions, markSeen]);

  const changeOpen = (open: boolean) => {
    setIsOpen(open);
    if (open || isUpToDate) return;
    setIsDismissed(true);
    markSeen();
  };
  return <WhatsNewDialog notes={notes} open={isOpen} onOpenChange={changeOpen} keepOpen />;
}
