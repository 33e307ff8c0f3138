/*
 * Shows a pending question to people who can't answer it: whom it waits for, what it is about and
 * how long is left. It sends nothing itself, not even when the time is up; it only changes its
 * wording.
 */
import { APP } from "@velmora/protocol/app";
import type { PendingInteraction, PermissionRequest } from "@velmora/protocol/interactions";
import { useContext } from "react";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { classNames } from "../../kit/class-names.ts";
import { countdownText } from "../coop/coop-texts.ts";
import type { CoopView } from "../coop/coop-view.ts";
import { WorkspaceRootContext } from "../steps/step-contexts.ts";
import { AskDockedContext } from "./ask-card.tsx";
import { PermissionDetail } from "./permission-detail.tsx";
import { permissionTitle } from "./permission-title.ts";

/** What others of a shared session see of a question that somebody else answers. */
export function ApproverWaitCard({
  pending,
  coop,
}: {
  pending: PendingInteraction;
  coop: CoopView;
}) {
  const root = useContext(WorkspaceRootContext);
  const isDocked = useContext(AskDockedContext);
  const { expiresAt, kind } = pending;
  // Without a deadline there is nothing to count down, so the ticker is told it isn't needed.
  const now = useNowTicker(expiresAt !== undefined);
  const { name } = coop.person(pending.approver);
  // The payload is a permission request only for this kind, so the cast depends on the check. Null
  // then selects the wording for everything else.
  const permission = kind === "permission" ? (pending.payload as PermissionRequest) : null;
  const denied = permission ? "denied" : "skipped";
  // A plan approval shows its title without details. At the deadline itself the countdown is over:
  // with expiresAt at 60000, a now of 59000 still counts down, while 60000 already reads as denied
  // or skipped.
  return (
    <section
      aria-label={`Waiting for ${name} to approve`}
      className={classNames(
        "flex flex-col gap-2 p-2",
        !isDocked && "rounded-lg border border-strong bg-surface-raised p-3.5",
      )}
    >
      <h3 className="font-semibold">Waiting for {name} to approve…</h3>
      <p className="text-secondary">
        {permission
          ? permissionTitle(permission, root)
          : kind === "question"
            ? `${APP.name} asked a question.`
            : "A connector asks for input."}
      </p>
      {permission && permission.toolName !== "ExitPlanMode" && (
        <PermissionDetail request={permission} />
      )}
      {expiresAt !== undefined && (
        <p className="text-muted text-sm">
          {expiresAt > now
            ? `${permission ? "Denied" : "Skipped"} in ${countdownText(expiresAt, now)} unless ${name} answers.`
            : `No answer from ${name}: it’s ${denied}.`}
        </p>
      )}
    </section>
  );
}
