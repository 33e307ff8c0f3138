/*
 * Renders the request to run one tool and turns buttons, keys and menu items into a single answer.
 * Each way of answering ends in `answer`, which drops it while an earlier one is being sent. The
 * same button bar stands either in the card or in the whole-file dialog, depending on `showsFile`.
 * The scope offered for a remembered approval depends on whether the person is a guest in a shared
 * session and whether there is a workspace folder.
 */
import { Maximize2 } from "lucide-react";
import { useContext, useMemo, useState } from "react";
import { IconButton } from "../../kit/icon-button.tsx";
import { MenuItem } from "../../kit/menu.tsx";
import { useCoop } from "../coop/coop-context.ts";
import { ChangePreviewDialog } from "../diff/change-preview-dialog.tsx";
import { pathExtension } from "../steps/file-paths.ts";
import { WorkspaceRootContext } from "../steps/step-contexts.ts";
import { asRecord, asString } from "../steps/tool-call-input.ts";
import {
  AskButton,
  AskButtonBar,
  enterKeyCap,
  modKeyCap,
  SplitAskButton,
  shiftKeyCap,
} from "./ask-buttons.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { editChangeRows, PermissionDetail } from "./permission-detail.tsx";
import { connectorToolName, permissionTitle } from "./permission-title.ts";
import { useWhyNot, WhyNotField, withWhyNotKeys } from "./why-not.tsx";

interface Props extends AskProps {
  /**
   * Together with interactionId this tells the preview dialog which request to show.
   */
  sessionId: string;
  interactionId: string;
}

/**
 * How far a remembered approval reaches. The narrowest scope is "session", the widest "always".
 */
type Remember = "session" | "project" | "always";

/** Asks whether a tool may run, and shows what it would do. */
export function PermissionCard({ sessionId, interactionId, request, sending, respond }: Props) {
  const root = useContext(WorkspaceRootContext);
  const coop = useCoop();
  // Also decides where the buttons are rendered, and whether Deny shows the Esc cap.
  const [showsFile, setShowsFile] = useState(false);
  const { toolName, warning, suggestedRule, reason } = request;
  const input = asRecord(request.input);
  const isEdit = toolName === "Edit" || toolName === "Write";
  const title = permissionTitle(request, root);
  // Stays empty for tools other than Edit and Write, even if their input has a reason.
  const editReason = isEdit ? asString(input.reason).trim() : "";

  const answer = (given: Parameters<typeof respond>[0]) => {
    // Keys end up here too, and the `disabled` of a button doesn't stop a key, so the check for a
    // pending answer has to be made here.
    if (!sending) respond(given);
  };
  const why = useWhyNot((message) => answer({ behavior: "deny", message }), sending);
  const deny = () => answer({ behavior: "deny" });
  const allowOnce = () => answer({ behavior: "allow" });
  const remember = (scope: Remember) => answer({ behavior: "allow", remember: scope });

  // A request with a warning can't be remembered, so it has to be approved anew each time.
  const isRememberable = !warning && suggestedRule !== "";
  const isGuest = coop.shared && !coop.isHost;
  // A guest gets "session" even with a folder open. Anyone else gets "project" with a folder and
  // "always" without one.
  const usualScope: Remember = isGuest ? "session" : root !== null ? "project" : "always";
  // Undefined means the choice doesn't exist: the button, the key and the place in `actions` all
  // go by this one value.
  const alwaysAllow = isRememberable ? () => remember(usualScope) : undefined;
  // The order must match the number caps on the buttons. With a remembered choice, 1 denies, 2
  // always allows and 3 allows once; without it, 2 allows once.
  const actions = [deny, ...(alwaysAllow ? [alwaysAllow] : []), allowOnce];
  const keys = withWhyNotKeys(why, {
    escape: deny,
    mod: allowOnce,
    ...(alwaysAllow && { modShift: alwaysAllow }),
    // Digits count from 1 and the array from 0. A digit without an action, such as 3 when there
    // are two, does nothing.
    digit: (digit) => actions[digit - 1]?.(),
    ...(isEdit && { letters: { f: () => setShowsFile(true) } }),
  });

  // The "2" holds because always allowing, where it is offered, is the second entry of `actions`.
  const alwaysCaps = ["2", shiftKeyCap, modKeyCap, enterKeyCap];
  // Built once and placed in either the dialog or the card, so both offer the same answers and
  // share the state of the reason field.
  const buttons = (
    <>
      <WhyNotField why={why} sending={sending} />
      <AskButtonBar
        start={
          <>
            <AskButton
              label="Deny"
              caps={showsFile ? ["1"] : ["1", "Esc"]}
              disabled={sending}
              onClick={deny}
            />
            <AskButton
              label="Deny with reason…"
              caps={["R"]}
              aria-expanded={why.open}
              disabled={sending}
              onClick={why.toggle}
            />
          </>
        }
        end={
          <>
            {alwaysAllow &&
              (isGuest ? (
                <AskButton
                  label="Allow for this session"
                  caps={alwaysCaps}
                  disabled={sending}
                  onClick={alwaysAllow}
                />
              ) : (
                <SplitAskButton
                  menuLabel="Where to always allow"
                  main={
                    <AskButton
                      label="Always allow"
                      caps={alwaysCaps}
                      disabled={sending}
                      onClick={alwaysAllow}
                    />
                  }
                  menu={
                    <RememberItems
                      rule={suggestedRule}
                      hasFolder={root !== null}
                      onPick={remember}
                    />
                  }
                />
              ))}
            <AskButton
              primary
              label="Allow once"
              caps={[isRememberable ? "3" : "2", modKeyCap, enterKeyCap]}
              disabled={sending}
              onClick={allowOnce}
            />
          </>
        }
      />
    </>
  );

  const language = pathExtension(asString(input.file_path));
  // Kept between renders, so that typing a reason doesn't compute the diff again. Other tools get
  // no rows.
  const rows = useMemo(() => (isEdit ? editChangeRows(request) : []), [isEdit, request]);
  return (
    <AskCard
      title={title}
      warning={warning}
      keys={keys}
      action={
        isEdit && (
          <IconButton
            size="xs"
            icon={Maximize2}
            label="Show the whole file"
            onClick={() => setShowsFile(true)}
          />
        )
      }
    >
      {connectorToolName(toolName) && <p className="text-muted text-sm">Your connector</p>}
      {editReason && <p className="line-clamp-3">{editReason}</p>}
      <PermissionDetail request={request} />
      {!/needs your approval\.?$/.test(reason) && <p className="text-muted text-sm">{reason}</p>}
      {showsFile ? (
        <ChangePreviewDialog
          source={{ sessionId, interactionId }}
          title={title}
          reason={editReason || undefined}
          language={language}
          change={rows}
          onClose={() => setShowsFile(false)}
        >
          {buttons}
        </ChangePreviewDialog>
      ) : (
        buttons
      )}
    </AskCard>
  );
}

interface RememberItemsProps {
  rule: string;
  hasFolder: boolean;
  onPick: (scope: Remember) => void;
}

/**
 * Menu of scopes for a person who isn't a guest. Without a folder the project entry is left out
 * and the session entry is worded for a conversation. The rule stands under the lasting scopes, so
 * the person sees what they would allow.
 */
function RememberItems({ rule, hasFolder, onPick }: RememberItemsProps) {
  const ruleText = <span className="font-mono">{rule}</span>;
  return (
    <>
      <MenuItem onClick={() => onPick("session")}>
        {hasFolder ? "Allow for this session" : "Allow in this conversation"}
      </MenuItem>
      {hasFolder && (
        <MenuItem description={ruleText} onClick={() => onPick("project")}>
          Always allow in this project
        </MenuItem>
      )}
      <MenuItem description={ruleText} onClick={() => onPick("always")}>
        Always allow everywhere
      </MenuItem>
    </>
  );
}
