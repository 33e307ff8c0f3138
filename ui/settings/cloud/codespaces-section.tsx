/*
 * Lists the codespaces, one row each, and opens the dialog that creates another. The list is
 * polled only while a codespace is between states, and rows and dialog bring it up to date by
 * invalidating the same query key. An error is shown above whatever list is already held, so a
 * failed refetch does not empty the section.
 */
import { useQuery } from "@tanstack/react-query";
import { describeError } from "../../client/describe-error.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Button } from "../../kit/button.tsx";
import { isSettled } from "../../kit/codespace-states.ts";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { CodespaceRow } from "./codespace-row.tsx";
import { NewCodespaceDialog } from "./new-codespace-dialog.tsx";

export function CodespacesSection() {
  const { label, description } = settingMeta("cloud.codespaces");
  const { data, error } = useQuery({
    queryKey: queryKeys.codespaces,
    queryFn: () => rpcClient.call("codespaces.list", {}),
    staleTime: 0,
    // Asks again every 5 seconds while at least one codespace is unsettled. The comparison with
    // `false` matters: without data the result is undefined, and for an empty list `every` gives
    // true, so neither case polls.
    refetchInterval: ({ state }) => (state.data?.every(isSettled) === false ? 5_000 : false),
  });
  // `creating.key` serves as the dialog's React key: when it changes, the dialog is mounted anew
  // and its fields start from their defaults.
  const creating = useDialogState();
  return (
    <SettingsSection
      id="cloud.codespaces"
      title={label}
      description={description}
      action={
        <Button size="sm" onClick={creating.show}>
          New codespace
        </Button>
      }
    >
      {error && (
        <p role="alert" className="text-danger-text">
          {describeError(error).message}
        </p>
      )}
      {data?.length === 0 && (
        <p className="text-muted">
          No codespaces yet. Create one for a repository to run Code sessions in the cloud.
        </p>
      )}
      {data?.map((codespace) => (
        <CodespaceRow key={codespace.name} codespace={codespace} />
      ))}
      <NewCodespaceDialog
        key={creating.key}
        open={creating.open}
        onOpenChange={creating.onOpenChange}
      />
    </SettingsSection>
  );
}
