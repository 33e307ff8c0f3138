/*
 * Lists the found entries, lets the person uncheck some, and saves the rest one after another. The
 * parent supplies the query result, the names in use and the save function, so the form itself
 * knows nothing of where a connector is stored. A run ends in refresh either way, but only a
 * complete one shows a toast and calls onDone.
 */
import type { UseQueryResult } from "@tanstack/react-query";
import type { McpImportEntry } from "@velmora/protocol/mcp";
import { useState } from "react";
import { toast } from "sonner";
import { describeError } from "../../../client/describe-error.ts";
import { pluralCount } from "../../../client/plural-count.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { Button } from "../../../kit/button.tsx";
import { DialogClose, DialogFooter } from "../../../kit/dialog.tsx";
import { Spinner } from "../../../kit/spinner.tsx";
import { ImportEntries } from "./import-entries.tsx";

interface ClaudeCodeImportFormProps {
  found: Pick<UseQueryResult<McpImportEntry[]>, "data" | "error">;
  taken: ReadonlySet<string>;
  /**
   * Only handed on to ImportEntries; what is saved and where depends on save alone.
   */
  personal?: boolean;
  save: (entry: McpImportEntry) => Promise<unknown>;
  /** Called after each import, whatever came of it. */
  refresh: () => void;
  onDone: () => void;
}

/** Takes over the servers that people set up for Claude Code. */
export function ClaudeCodeImportForm(props: ClaudeCodeImportFormProps) {
  const { found, taken, personal = false, save, refresh, onDone } = props;
  // Holds what was turned off rather than what was chosen, so every entry starts out selected
  // without waiting for the query.
  const [unchecked, setUnchecked] = useState<ReadonlySet<string>>(new Set());
  const [importing, setImporting] = useState(false);
  const { error: importError, run } = useActionError();
  const entries = found.data;
  // A failed read takes precedence over a failed import, since both share one alert.
  const error = found.error ? describeError(found.error).message : importError;
  // With entries a, b and c, a taken and b unchecked, only c is left. Before the data arrives the
  // list is empty, which disables the import button.
  const importable = entries?.filter(({ name }) => !taken.has(name) && !unchecked.has(name)) ?? [];

  const toggle = (name: string) => {
    // Copied because React skips the update when it gets the same set back.
    const next = new Set(unchecked);
    // delete returns false when the name wasn't in the set, and then it is added; one call thus
    // serves both directions.
    if (!next.delete(name)) next.add(name);
    setUnchecked(next);
  };
  const importAll = async () => {
    setImporting(true);
    const isDone = await run(async () => {
      // One at a time: the first failure ends the loop, and the entries saved before it stay
      // saved.
      for (const entry of importable) await save(entry);
    });
    setImporting(false);
    // Runs after a failure too, because some entries may already have been saved by then.
    refresh();
    if (!isDone) return;
    // importable is still the list from the render in which the button was clicked, so the refresh
    // doesn't change this count.
    toast.success(`Imported ${pluralCount(importable.length, "connector")}`);
    onDone();
  };

  return (
    <>
      {!entries && !found.error && (
        <p className="flex items-center gap-2 text-muted">
          <Spinner /> Reading Claude Code’s settings…
        </p>
      )}
      {entries?.length === 0 && (
        <p className="text-muted">No Claude Code connectors on this computer.</p>
      )}
      {entries && entries.length > 0 && (
        <ImportEntries {...{ entries, taken, unchecked, personal }} onToggle={toggle} />
      )}
      {error && (
        <p role="alert" className="mt-4 text-sm text-danger-text">
          {error}
        </p>
      )}
      <DialogFooter>
        <DialogClose render={<Button>Cancel</Button>} />
        <Button
          variant="primary"
          disabled={importable.length === 0}
          loading={importing}
          onClick={importAll}
        >
          {importable.length > 1 ? `Import ${importable.length} connectors` : "Import"}
        </Button>
      </DialogFooter>
    </>
  );
}
