/*
 * Renders one secret as a table row with its masked value, uses, times and actions. Two facts
 * decide what can be done: a reserved id gets no rotate button, and a secret in use gets a delete
 * button that is marked disabled and whose tooltip names the uses. Rotating has its own dialog,
 * while deleting is confirmed and sent from here. Both invalidate the secrets query, so the row
 * changes through fresh data and not through local state.
 */
import { isReservedSecret } from "@velmora/protocol/secret-ids";
import type { SecretSummary } from "@velmora/protocol/workspaces";
import { RefreshCw, Trash2 } from "lucide-react";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { formatDate, formatRelativeTime } from "../../../client/time-format.ts";
import { toastError } from "../../../client/toast-error.ts";
import { useDialogState } from "../../../client/use-dialog-state.ts";
import { Button } from "../../../kit/button.tsx";
import { ConfirmDialog } from "../../../kit/confirm-dialog.tsx";
import { Icon } from "../../../kit/icon.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { Tooltip } from "../../../kit/tooltip.tsx";
import { SettingsTableCell, SettingsTableRow } from "../../settings-table.tsx";
import { RotateSecretDialog } from "./rotate-secret-dialog.tsx";

/**
 * Has more kinds than the add dialog offers, as only the first two can be chosen there. Each kind
 * a listed secret can have needs an entry, because React would render a missing one as nothing.
 */
const SECRET_KIND_LABELS = {
  api_key: "API key",
  token: "Token",
  mcp_oauth: "OAuth token",
  github: "GitHub",
  oidc: "Client secret",
};

interface SecretRowProps {
  secret: SecretSummary;
  /** Where settings refer to it. */
  uses: readonly string[];
}

export function SecretRow({ secret, uses }: SecretRowProps) {
  const { id, label, kind, masked, createdAt, lastUsedAt, rotatedAt } = secret;
  // Belongs to the rotate dialog alone; deleting keeps its own state in DeleteSecretButton. A
  // changed key drops whatever was typed into the dialog before.
  const { key, show, ...rotating } = useDialogState();
  return (
    <SettingsTableRow>
      <SettingsTableCell title={`${label} · \${secret:${id}}`} className="max-w-40">
        <span className="block truncate">{label}</span>
        <span className="text-sm text-muted">{SECRET_KIND_LABELS[kind]}</span>
      </SettingsTableCell>
      <SettingsTableCell className="font-mono text-sm whitespace-nowrap">
        {masked}
      </SettingsTableCell>
      <SettingsTableCell className="max-w-40">
        {uses.length === 0 ? (
          <span className="text-muted">Not used</span>
        ) : (
          <ul aria-label={`Uses of ${label}`}>
            {uses.map((use) => (
              <li key={use} title={use} className="truncate">
                {use}
              </li>
            ))}
          </ul>
        )}
      </SettingsTableCell>
      <TimeCell time={createdAt} />
      <TimeCell time={lastUsedAt} missing="Never" />
      <TimeCell time={rotatedAt} missing="—" />
      <SettingsTableCell className="pl-0 text-right whitespace-nowrap">
        {/* A typed value can't take the place of a sign-in. */}
        {!isReservedSecret(id) && (
          <IconButton icon={RefreshCw} size="xs" label={`Rotate ${label}`} onClick={show} />
        )}
        {uses.length > 0 ? (
          <Tooltip content={`Used by ${uses.join(", ")}. Remove that first.`}>
            <Button variant="ghost" size="xs" iconOnly aria-label={`Delete ${label}`} aria-disabled>
              <Icon icon={Trash2} />
            </Button>
          </Tooltip>
        ) : (
          <DeleteSecretButton id={id} label={label} />
        )}
        <RotateSecretDialog key={key} {...rotating} secret={secret} />
      </SettingsTableCell>
    </SettingsTableRow>
  );
}

/**
 * Null means there is no such time: the cell shows `missing`, such as "Never", and has no tooltip.
 * The check is against null and not for a falsy value, so 0 would still be formatted as a time.
 */
function TimeCell({ time, missing }: { time: number | null; missing?: string }) {
  return (
    <SettingsTableCell
      title={time === null ? undefined : formatDate(time)}
      className="whitespace-nowrap text-secondary"
    >
      {time === null ? missing : formatRelativeTime(time)}
    </SettingsTableCell>
  );
}

/**
 * Rendered only for a secret without uses, which is what lets the dialog say that nothing refers
 * to it.
 */
function DeleteSecretButton({ id, label }: Pick<SecretSummary, "id" | "label">) {
  const { open, show, onOpenChange } = useDialogState();
  // A failure ends in a toast and isn't thrown, so the list is read again either way, and a row
  // that was out of date gets corrected.
  const remove = async () => {
    await rpcClient.call("secrets.delete", { id }).catch(toastError);
    void queryClient.invalidateQueries({ queryKey: queryKeys.secrets });
  };
  return (
    <>
      <IconButton icon={Trash2} size="xs" label={`Delete ${label}`} onClick={show} />
      <ConfirmDialog
        open={open}
        onOpenChange={onOpenChange}
        title={`Delete ${label}?`}
        description="The value is erased and can’t be recovered. Nothing in settings refers to it."
        onConfirm={remove}
      />
    </>
  );
}
