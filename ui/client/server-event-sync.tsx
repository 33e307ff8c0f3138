/*
 * Feeds the server's events into the query cache, from which the rest of the window draws.
 * `followServer` subscribes on mount and its cleanup ends every subscription. Where an event
 * carries the new data, `keep` puts it in place of the old; where it only hints at a change, or
 * touches other queries too, `readAgain` has them fetched. A changed session takes both ways:
 * cached lists are patched at once, then read again.
 */
import type { SessionSummary } from "@velmora/protocol/domain";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useEffect } from "react";
import { toast } from "sonner";
import { forgetArtifactsOf } from "./artifact-library.ts";
import { oneAtATime } from "./one-at-a-time.ts";
import { queryClient } from "./query-client.ts";
import { queryKeys } from "./query-keys.ts";
import { rpcClient } from "./rpc-client.ts";
import {
  clearServerUpdating,
  rememberServerUpdating,
  serverUpdatingText,
  serverUpdatingToastId,
} from "./server-updating.ts";

/** Keeps what the window knows up to date with what the server tells. Drawn once, shows nothing. */
export function ServerEventSync() {
  useEffect(followServer, []);
  return null;
}

type Key = readonly unknown[];

/**
 * Takes the key first, so that the result can be passed to `on` as a handler.
 */
const keep = (key: Key) => (data: unknown) => void queryClient.setQueryData(key, data);
/**
 * Keys match by their beginning: `["sessions"]` reaches each query whose key starts with it,
 * whatever filter follows. Queries in use are fetched right away, the others are only marked
 * stale.
 */
const readAgain = (...keys: Key[]) =>
  Promise.all(keys.map((queryKey) => queryClient.invalidateQueries({ queryKey })));

/**
 * Only the server knows which lists a changed session belongs to now. Sessions at work change so often that
 * lists read again at each change would never arrive.
 */
const readSessionLists = oneAtATime(
  () => readAgain(["sessions"], ["artifacts"], queryKeys.generatedImages),
  300,
);

/** What each event of the server replaces, and what it makes the window fetch again. */
function followServer(): () => void {
  const { on } = rpcClient;
  // Lives as long as the subscriptions, so a folder is asked for once per mount and not once per
  // event.
  const askedFolders = new Set<string>();
  const stops = [
    on("settings.changed", (settings) => {
      keep(queryKeys.settings)(settings);
      readAgain(queryKeys.dictation, queryKeys.decisions);
    }),
    on("dictation.changed", keep(queryKeys.dictation)),
    on("decisions.changed", keep(queryKeys.decisions)),
    on("prefs.changed", (prefs) => {
      keep(queryKeys.prefs)(prefs);
      readAgain(queryKeys.ssh);
    }),
    on("account.changed", keep(queryKeys.account)),
    on("server.updating", serverUpdating),
    on("models.changed", (models) => {
      keep(queryKeys.models)(models);
      readAgain(queryKeys.personalProviders);
    }),
    on("providers.changed", (providers) => {
      keep(queryKeys.providers)(providers);
      readAgain(queryKeys.dictation, queryKeys.decisions);
    }),
    on("imageModels.changed", (models) => {
      keep(queryKeys.imageModels)(models);
      readAgain(queryKeys.personalImageProviders);
    }),
    on("imageProviders.changed", (providers) => {
      keep(queryKeys.imageProviders)(providers);
      readAgain(queryKeys.dictation);
    }),
    on("sessions.changed", (session) => sessionChanged(session, askedFolders)),
    on("sessions.removed", ({ id }) => {
      forgetArtifactsOf(id);
      readAgain(["sessions"], ["artifacts"], queryKeys.generatedImages, ["sideChats"]);
    }),
    on("sideChats.changed", ({ sessionId }) => readAgain(queryKeys.sideChats(sessionId))),
    on("groups.changed", (groups) => {
      keep(queryKeys.groups)(groups);
      readAgain(["sessions"]);
    }),
    on("workspaces.changed", keep(queryKeys.workspaces)),
    on("devices.changed", () =>
      readAgain(
        queryKeys.devices,
        queryKeys.lending,
        queryKeys.personalProviders,
        queryKeys.personalImageProviders,
      ),
    ),
    on("extensions.changed", () => readAgain(queryKeys.skills, queryKeys.plugins, ["slash"])),
    on("memory.changed", () => readAgain(queryKeys.memory)),
    on("projects.changed", () => readAgain(queryKeys.projects, ["project"])),
  ];
  // Files change outside the app, mostly while the person works in another window.
  const focused = () => readAgain(["workspace"]);
  window.addEventListener("focus", focused);
  return () => {
    for (const stop of stops) stop();
    window.removeEventListener("focus", focused);
  };
}

function serverUpdating({
  installing,
  version,
}: {
  installing: boolean;
  version: string | null;
}): void {
  if (installing) {
    // A toast is lost when the page reloads, so the notice is stored as well. The fixed id makes a
    // repeated event update the same toast and lets the other branch dismiss it.
    rememberServerUpdating(version);
    toast.info(serverUpdatingText(version), { id: serverUpdatingToastId, duration: 60_000 });
  } else {
    clearServerUpdating();
    toast.dismiss(serverUpdatingToastId);
  }
}

function sessionChanged(session: SessionSummary, askedFolders: Set<string>): void {
  // Patches only lists that already hold the session and returns the others as they are, since a
  // change can't tell whether it now belongs there. With cached lists [a, b] and [c], a change to
  // b rewrites the first and leaves the second alone.
  queryClient.setQueriesData<SessionSummary[]>({ queryKey: ["sessions"] }, (list) =>
    list?.some(({ id }) => id === session.id)
      ? list.map((one) => (one.id === session.id ? { ...one, ...session } : one))
      : list,
  );
  readSessionLists();
  askForNewFolder(session.workspaceId, askedFolders);
}

/** A folder that another window made isn't in this one's list yet. */
function askForNewFolder(id: string | null | undefined, asked: Set<string>): void {
  const folders = queryClient.getQueryData<WorkspaceSummary[]>(queryKeys.workspaces);
  // Without a cached folder list there is nothing to compare with; the id isn't noted then, so a
  // later event can still ask. An id once noted isn't asked for again, even if the fetched list
  // lacks it. Otherwise each change of such a session would fetch the folders anew.
  if (!id || !folders || asked.has(id) || folders.some((folder) => folder.id === id)) return;
  asked.add(id);
  readAgain(queryKeys.workspaces);
}
