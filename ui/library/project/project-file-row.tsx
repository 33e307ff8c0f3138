/*
 * Shows one project file with its kind, size and token count, and lets it be removed. Removal goes
 * straight to the server; the row itself doesn't drop out of the list, it only dims until the
 * parent passes a list without the file.
 */
import type { FileRef } from "@velmora/protocol/workspaces";
import { FileText, X } from "lucide-react";
import { useState } from "react";
import { formatBytes } from "../../client/format-bytes.ts";
import { formatContextSize } from "../../client/model-capability-text.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { classNames } from "../../kit/class-names.ts";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { fileKindLabel } from "./project-files.ts";

export interface ProjectFileRowProps {
  file: FileRef;
  projectId: string;
  overBudget: boolean;
}

export function ProjectFileRow({ file, projectId, overBudget }: ProjectFileRowProps) {
  const { id: fileId, name, size, tokens } = file;
  // It stays so until the project is read again and the file is gone.
  const [isRemoving, setIsRemoving] = useState(false);
  // The flag is set before the call so that the button is disabled while it runs. A failure clears
  // it again, which makes another try possible.
  const remove = async () => {
    setIsRemoving(true);
    try {
      await rpcClient.call("projects.removeFile", { projectId, fileId });
    } catch (error) {
      toastError(error);
      setIsRemoving(false);
    }
  };
  // Missing text outranks the budget. Null tokens give "No readable text"; 1,200 tokens with
  // `overBudget` set give "Over budget"; otherwise this is false and no warning is drawn. Zero
  // tokens isn't null, so it counts as readable.
  const problem = tokens === null ? "No readable text" : overBudget && "Over budget";
  return (
    <li className={classNames("group flex items-start gap-2", isRemoving && "opacity-50")}>
      <Icon icon={FileText} className="mt-0.5 text-muted" />
      <div className="min-w-0 flex-1">
        <p className="truncate" title={name}>
          {name}
        </p>
        <p className="text-muted text-sm">
          {fileKindLabel(file)} · {formatBytes(size)}
          {tokens !== null && ` · ${formatContextSize(tokens)} tokens`}
          {problem && <span className="text-warning-text"> · {problem}</span>}
        </p>
      </div>
      <IconButton
        icon={X}
        size="xs"
        label={`Remove ${name}`}
        disabled={isRemoving}
        onClick={remove}
        className="opacity-0 focus-visible:opacity-100 group-focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100"
      />
    </li>
  );
}
