/*
 * Renders one skill as a list item with its badges, description and warnings and, if it was
 * installed from a source, that source and the date. For such a skill an admin also gets a button
 * that opens a confirmation dialog. Confirming calls the server and then refreshes the skill
 * queries, so the list changes through fresh data and not through local state.
 */
import type { SkillSummary } from "@velmora/protocol/extensions";
import { Sparkles, Trash2, TriangleAlert } from "lucide-react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { formatDate } from "../../client/time-format.ts";
import { toastError } from "../../client/toast-error.ts";
import { useDialogState } from "../../client/use-dialog-state.ts";
import { Badge } from "../../kit/badge.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { IconTile, SETTING_LIST_ROW_CLASS } from "../../kit/icon-tile.tsx";
import { SKILL_SCOPE_LABELS } from "./sort-skills.ts";

export function SkillRow({ skill, admin }: { skill: SkillSummary; admin: boolean }) {
  // Without installed the row shows no source, no date and no uninstall button, whoever looks at
  // it.
  const { name, description, scope, manualOnly, warnings, installed, device } = skill;
  const removing = useDialogState();
  const uninstall = async () => {
    // The catch hands a failure to toastError, so the await goes on and the refresh below runs
    // after a failed call as well.
    await rpcClient.call("skills.uninstall", { name }).catch(toastError);
    // Marks the cached skill queries as stale and refetches those in use. Awaiting it keeps the
    // confirm handler pending until the refetch has settled.
    await queryClient.invalidateQueries({ queryKey: queryKeys.skills });
  };
  return (
    <li className={SETTING_LIST_ROW_CLASS}>
      <IconTile icon={Sparkles} />
      <div className="min-w-0 flex-1">
        <div className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1">
          <span className="font-name wrap-anywhere">{name}</span>
          <Badge>{SKILL_SCOPE_LABELS[scope]}</Badge>
          {device && <Badge>From {device}</Badge>}
          {manualOnly && (
            <Badge title="Sessions don’t start it on their own">Only by /{name}</Badge>
          )}
        </div>
        <p title={description} className="line-clamp-2 text-sm text-muted">
          {installed && (
            <>
              from {installed.source} <span className="font-mono">{installed.sha.slice(0, 7)}</span>
              {" · "}
            </>
          )}
          {description}
        </p>
        {warnings.map((warning) => (
          <p key={warning} className="mt-0.5 flex gap-1.5 text-sm text-warning-text">
            <Icon icon={TriangleAlert} className="mt-0.5 size-3.5" />
            {warning}
          </p>
        ))}
      </div>
      {installed && (
        <span className="shrink-0 text-sm text-muted">
          {formatDate(Date.parse(installed.installedAt))}
        </span>
      )}
      {installed && admin && (
        <>
          <IconButton icon={Trash2} label={`Uninstall ${name}`} onClick={removing.show} />
          <ConfirmDialog
            open={removing.open}
            onOpenChange={removing.onOpenChange}
            title={`Uninstall ${name}?`}
            description={`Its folder is deleted and sessions stop offering it. You can install it again from ${installed.source}.`}
            confirmLabel="Uninstall"
            onConfirm={uninstall}
          />
        </>
      )}
    </li>
  );
}
