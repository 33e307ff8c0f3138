/*
 * Shows a single memory entry, found by the id or section name it is given, and lets the person
 * change it in three ways: by form, by telling Velmora in the bar, or by forgetting it. The entry
 * is looked up in the shared list on each render, so a refresh of that list updates the page. The
 * form replaces both the facts and the bar while it is open. When an entry that isn't fixed is
 * deleted, the view returns to the memory page.
 */
import type { MemoryEntry } from "@velmora/protocol/memory";
import { ChevronLeft } from "lucide-react";
import { useState } from "react";
import { useMemoryEntries } from "../../client/memory-queries.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { useSettings } from "../../client/settings-queries.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { MemoryBar } from "./memory-bar.tsx";
import { MemoryEditForm } from "./memory-edit-form.tsx";
import { MemoryFacts } from "./memory-facts.tsx";
import { type FixedSection, findMemoryEntry, isEmptyEntry } from "./memory-texts.ts";
import { refreshMemory } from "./refresh-memory.ts";

/** One entry of the memory, with the ways to change it. */
export function MemoryView({ id }: { id: string }) {
  const { data: entries } = useMemoryEntries();
  // False until the settings have loaded, so the Edit button appears only once manual editing is
  // known to be allowed.
  const canEdit = useSettings().settings?.memory.manualEditing ?? false;
  const openSettings = useOpenSettings();
  const [editing, setEditing] = useState(false);
  const back = () => openSettings("memory");
  // While loading, the lookup runs on an empty list and finds no title for an ordinary id. That is
  // why the markup checks `entries` before it says that the memory no longer exists.
  const { entry, fixed, title } = findMemoryEntry(entries ?? [], id);

  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        leadingIcon={ChevronLeft}
        onClick={back}
        className="-mb-3 -ml-2 self-start"
      >
        Memory
      </Button>
      {!entries && <Spinner label="Loading memory" className="text-muted" />}
      {entries && title === undefined && <p>This memory no longer exists.</p>}
      {entries && title !== undefined && (
        <>
          {editing ? (
            <MemoryEditForm
              entry={entry}
              fixed={fixed}
              title={title}
              onClose={() => setEditing(false)}
            />
          ) : (
            <section>
              <header className="mb-4 flex flex-wrap items-center gap-2">
                <h3 className="min-w-40 flex-1 text-lg font-semibold">{title}</h3>
                {canEdit && (
                  <Button size="sm" onClick={() => setEditing(true)}>
                    Edit
                  </Button>
                )}
                {entry && !(fixed && isEmptyEntry(entry)) && (
                  <ForgetButton entry={entry} fixed={fixed} title={title} onForgotten={back} />
                )}
              </header>
              <MemoryFacts entry={entry} fixed={fixed} />
            </section>
          )}
          {!editing && (
            <MemoryBar
              label={`Tell Velmora what to change in ${title}`}
              placeholders={["Tell Velmora what to change"]}
              about={entry ? { entryId: entry.id } : fixed ? { section: fixed } : undefined}
              onChanged={(changes) => {
                // One message can change several entries, so the id is compared to leave the page
                // only when the shown entry itself was deleted. A fixed section stays open, as it
                // has a page even without an entry.
                if (!fixed && changes.some((one) => one.op === "deleted" && one.id === entry?.id))
                  back();
              }}
            />
          )}
        </>
      )}
    </>
  );
}

interface ForgetButtonProps {
  /**
   * The caller draws the button only when there is an entry and, for a fixed section, only while
   * its summary or details hold more than blanks.
   */
  entry: MemoryEntry;
  /**
   * Undefined for ordinary entries. It selects the wording and whether the view is left
   * afterwards.
   */
  fixed: FixedSection | undefined;
  title: string;
  onForgotten: () => void;
}

/** A fixed section is emptied; any other entry goes. */
function ForgetButton({ entry, fixed, title, onForgotten }: ForgetButtonProps) {
  const [asking, setAsking] = useState(false);
  // Both cases make the same call, and only what follows differs: a cleared section keeps its
  // page, a deleted entry has none left.
  const forget = async () => {
    // If this call fails, the lines below don't run, so the view stays where it is and the list
    // isn't refreshed.
    await rpcClient.call("memory.delete", { id: entry.id });
    // Not awaited, so going back doesn't have to wait for the list to load again.
    void refreshMemory();
    if (!fixed) onForgotten();
  };
  return (
    <>
      <Button size="sm" onClick={() => setAsking(true)}>
        {fixed ? "Clear" : "Delete"}
      </Button>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        title={fixed ? `Clear ${title}?` : "Delete this memory?"}
        description={
          fixed
            ? `Velmora forgets everything in ${title}. You can tell it again any time.`
            : `Velmora forgets “${title}”. This can’t be undone.`
        }
        confirmLabel={fixed ? "Clear" : "Delete"}
        onConfirm={forget}
      />
    </>
  );
}
