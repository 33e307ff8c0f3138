/*
 * Lists recorded requests to model providers and opens one in a dialog when clicked. The list
 * lives in the query cache under one key: a query fills it from the backend, pushed events put new
 * requests in front, and clear empties it. The section reads that list, together with the server
 * setting that switches recording on.
 */
import { useQuery } from "@tanstack/react-query";
import type { InspectedRequest } from "@velmora/protocol/usage";
import { useEffect, useState } from "react";
import { queryClient } from "../../../client/query-client.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Badge } from "../../../kit/badge.tsx";
import { Button } from "../../../kit/button.tsx";
import { SettingsSection } from "../../settings-section.tsx";
import { SettingsTable, SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { SwitchSetting } from "../../switch-setting.tsx";
import { useServerSetting } from "../../use-server-setting.ts";
import { RequestDialog } from "./request-dialog.tsx";
import { httpStatusTone, requestTitle, statusText } from "./request-texts.ts";

/**
 * The query, the event handler and clear must all use this key, or they would work on different
 * lists.
 */
const DEV_REQUESTS_KEY = ["developer", "requests"];
const DEV_REQUESTS_LIMIT = 100;

/**
 * In the order of the cells in each row below.
 */
const columns = [
  { label: "Time" },
  { label: "Request" },
  { label: "Status" },
  { label: "Answered after", className: "text-right" },
];

/** The requests to model providers, newest first, as they happen. */
function useProviderRequests(): readonly InspectedRequest[] {
  // The effect returns what rpcClient.on gives back, which React calls as the cleanup on unmount.
  // The handler builds a new array instead of changing the cached one, starting from an empty one
  // if nothing is cached. With 100 requests known, another one pushes out the last.
  useEffect(
    () =>
      rpcClient.on("developer.request", (request) =>
        queryClient.setQueryData<InspectedRequest[]>(DEV_REQUESTS_KEY, (known = []) =>
          [request, ...known].slice(0, DEV_REQUESTS_LIMIT),
        ),
      ),
    [],
  );
  // Events reach the cache only while this hook is mounted, so a list cached earlier may have
  // gaps. "always" fetches it again on each mount, even if it still counts as fresh.
  const { data = [] } = useQuery({
    queryKey: DEV_REQUESTS_KEY,
    queryFn: () => rpcClient.call("developer.requests", {}),
    refetchOnMount: "always",
  });
  return data;
}

/**
 * Empties the backend's list first and the cached one after. If the call fails, the rows stay and
 * a toast tells why.
 */
async function clear(): Promise<void> {
  try {
    await rpcClient.call("developer.clearRequests", {});
    queryClient.setQueryData(DEV_REQUESTS_KEY, []);
  } catch (error) {
    toastError(error);
  }
}

export function RequestInspectorSection() {
  const requests = useProviderRequests();
  const recording = useServerSetting<boolean>(["developer", "inspector"]);
  // Holds the request itself rather than its id, so an open dialog keeps its content when newer
  // requests push the row off the list.
  const [chosen, setChosen] = useState<InspectedRequest | null>(null);
  return (
    <SettingsSection
      title="Request inspector"
      action={
        requests.length > 0 && (
          <Button size="sm" variant="ghost" onClick={clear}>
            Clear
          </Button>
        )
      }
    >
      <SwitchSetting id="developer.inspector" setting={recording} />
      {requests.length === 0 ? (
        <p className="text-muted">
          {recording.value
            ? "No requests yet. Send a message to see the requests it makes."
            : "Switch the inspector on to record requests."}
        </p>
      ) : (
        <SettingsTable label="Provider requests" columns={columns}>
          {requests.map((request) => (
            <SettingsTableRow key={request.id}>
              <SettingsTableCell className="whitespace-nowrap text-secondary tabular-nums">
                {new Date(request.at).toLocaleTimeString()}
              </SettingsTableCell>
              <SettingsTableCell>
                <button
                  type="button"
                  onClick={() => setChosen(request)}
                  className="cursor-default rounded-sm text-left font-mono text-sm wrap-anywhere hover:underline"
                >
                  {requestTitle(request)}
                </button>
              </SettingsTableCell>
              <SettingsTableCell>
                <Badge tone={httpStatusTone(request)}>{statusText(request)}</Badge>
              </SettingsTableCell>
              <SettingsTableCell className="text-right whitespace-nowrap tabular-nums">
                {request.ms !== null && `${request.ms} ms`}
              </SettingsTableCell>
            </SettingsTableRow>
          ))}
        </SettingsTable>
      )}
      <RequestDialog request={chosen} onClose={() => setChosen(null)} />
    </SettingsSection>
  );
}
