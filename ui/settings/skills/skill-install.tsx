/*
 * Installs skills from the repository typed into the form. A first attempt never asks to replace
 * anything; if the server answers that a skill exists, the dialog opens, and confirming it runs
 * the same install again with the replace flag. Other failures appear at the form.
 */
import type { RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { useState } from "react";
import { toast } from "sonner";
import { describeError, errorCode } from "../../client/describe-error.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingsSection } from "../settings-section.tsx";
import { SourceForm } from "./source-form.tsx";

interface Replacement {
  readonly name: string;
  /**
   * The source as submitted, so confirming installs what was asked about even if the field has
   * been edited since.
   */
  readonly source: string;
}

/** Installs skills from a repository, for everybody. */
export function SkillInstall() {
  const { label, description } = settingMeta("skills.install");
  const [text, setText] = useState("");
  const [running, setRunning] = useState(false);
  const [error, setError] = useState<string>();
  const [replacement, setReplacement] = useState<Replacement>();
  // Separate from the replacement, which stays set after the dialog closes, so its text keeps the
  // name and source.
  const [asks, setAsks] = useState(false);

  const install = async (source: string, replace = false) => {
    setRunning(true);
    setError(undefined);
    try {
      // The flag is left out altogether unless it is true.
      const input = { source, ...(replace && { replace }) };
      const { installed } = await rpcClient.call("skills.install", input);
      toast.success(
        installed.length === 1
          ? `Installed ${installed[0]}.`
          : `Installed ${installed.length} skills: ${installed.join(", ")}.`,
      );
      // Cleared only on success; after a failure the text stays to be corrected.
      setText("");
    } catch (failure) {
      // Asked only on the first attempt. If the same error comes back with replace set, it is
      // shown as an ordinary message, so the dialog can't loop.
      if (!replace && errorCode(failure) === "skill_exists") {
        setReplacement({ name: nameIn(failure), source });
        setAsks(true);
      } else setError(describeError(failure).message);
    }
    // The catch swallows the failure, so these steps run after either outcome, and the skill lists
    // are refreshed after a failed install too.
    setRunning(false);
    void queryClient.invalidateQueries({ queryKey: queryKeys.skills });
  };

  return (
    <SettingsSection id="skills.install" title={label} description={description}>
      <SourceForm
        label="Skill repository"
        placeholder="owner/repo or https://github.com/owner/repo"
        submitLabel="Install"
        value={text}
        onChange={(next) => {
          setText(next);
          setError(undefined);
        }}
        running={running}
        error={error}
        onSubmit={() => install(text.trim())}
      />
      <ConfirmDialog
        open={asks}
        onOpenChange={setAsks}
        tone="primary"
        title={`Replace ${replacement?.name}?`}
        description={`A skill named ${replacement?.name} is already there, put in place by another tool like npx skills or by hand. Replacing it overwrites that copy with the one from ${replacement?.source}.`}
        confirmLabel="Replace"
        onConfirm={() => replacement && install(replacement.source, true)}
      />
    </SettingsSection>
  );
}

/**
 * Reads the skill's name from the error's data. The shape is not checked, so missing data or a
 * missing name gives an empty string instead of throwing.
 */
const nameIn = (error: unknown) =>
  String(((error as RpcError).data as { name?: unknown } | undefined)?.name ?? "");
