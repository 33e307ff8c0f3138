/*
 * A dialog that walks the folders of an SSH host and hands back the one selected. Typed paths, the
 * trail, folder rows and newly created folders all go through `browse` of the listing hook, and
 * the resulting listing drives the rest of the view. The text field is only a draft: what gets
 * selected is the folder last listed. Errors from listing and from creating a folder share one
 * state, so both appear in the same place.
 */
import { ChevronRight, Folder, FolderPlus, House } from "lucide-react";
import { Fragment, useEffect, useState } from "react";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Icon } from "../../kit/icon.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { NewRemoteFolder } from "./new-remote-folder.tsx";
import { childPath, pathTrail } from "./remote-path.ts";
import { useRemoteListing } from "./use-remote-listing.ts";

export interface RemoteFolderBrowserProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  host: string;
  /** Where to begin; else in the home folder. */
  start?: string | undefined;
  /**
   * Receives the path of the shown listing, not the text in the path field. With `/srv` listed and
   * `/srv/app` typed but not submitted, selecting gives `/srv`.
   */
  onSelect: (path: string) => void;
}

/** Chooses a folder of an SSH host. Give it a new `key` for each opening. */
export function RemoteFolderBrowser({
  open,
  onOpenChange,
  host,
  start,
  onSelect,
}: RemoteFolderBrowserProps) {
  // The hook owns the listing, the error and the loading flag. `setError` is taken out so that the
  // form for a new folder can report its failures here.
  const { listing, error, setError, loading, browse } = useRemoteListing(open, host, start);
  // Empty until the first listing arrives. The Go button relies on this to show no spinner of its
  // own while the "Connecting" row has one, unless a path is typed meanwhile.
  const [path, setPath] = useState("");
  const [isNaming, setIsNaming] = useState(false);
  // Each new listing overwrites the draft with its own path and closes the naming form. This is
  // also how the form disappears after a folder is created: `browse` opens the new folder, and its
  // listing ends the naming.
  useEffect(() => {
    // Without a listing there is no path to copy, and text typed while connecting is kept.
    if (!listing) return;
    setPath(listing.path);
    setIsNaming(false);
  }, [listing]);
  // A listing can outlive an error. The rows are then hidden and both "New folder" and "Select
  // folder" are disabled, but the trail stays, so one can still go to a parent folder.
  const isListed = listing !== null && error === null;

  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog title="Select remote folder" description={`Folders on ${host}.`}>
        <form
          className="flex gap-2"
          onSubmit={(event) => {
            event.preventDefault();
            // A failed path stays in the field to be corrected, because only a new listing
            // replaces the text.
            void browse(path.trim());
          }}
        >
          <TextInput
            aria-label="Path"
            autoCapitalize="off"
            autoComplete="off"
            spellCheck={false}
            className="min-w-0 flex-1 font-mono"
            value={path}
            onChange={(event) => setPath(event.target.value)}
          />
          <Button type="submit" loading={loading && path !== ""}>
            Go
          </Button>
        </form>
        {listing && (
          <nav aria-label="Path" className="mt-3 flex flex-wrap items-center text-sm">
            {pathTrail(listing.path, listing.home).map((segment, index) => (
              <Fragment key={segment.path}>
                {index > 0 && <Icon icon={ChevronRight} className="text-muted" />}
                <button
                  type="button"
                  aria-current={segment.path === listing.path ? "location" : undefined}
                  onClick={() => browse(segment.path)}
                  className="flex h-6 items-center gap-1 rounded-sm px-1.5 text-secondary hover:bg-fill-ghost-hover aria-[current]:text-primary"
                >
                  {segment.isHome && <Icon icon={House} />}
                  {segment.label}
                </button>
              </Fragment>
            ))}
          </nav>
        )}
        <div className="mt-2 h-64 overflow-y-auto rounded-lg border p-1">
          {error && (
            <p role="alert" className="px-2 py-1.5 text-danger-text">
              {error}
            </p>
          )}
          {!error && !listing && (
            <p className="flex items-center gap-2 px-2 py-1.5 text-muted">
              <Spinner /> Connecting to {host}…
            </p>
          )}
          {isListed && listing.dirs.length === 0 && (
            <p className="px-2 py-1.5 text-muted">No subdirectories</p>
          )}
          {isListed &&
            listing.dirs.map((name) => (
              <button
                key={name}
                type="button"
                onClick={() => browse(childPath(listing.path, name))}
                className="flex h-7 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-fill-ghost-hover"
              >
                <Icon icon={Folder} className="text-muted" />
                <span className="truncate">{name}</span>
              </button>
            ))}
        </div>
        {isNaming && listing && (
          <NewRemoteFolder
            host={host}
            parent={listing.path}
            onCancel={() => setIsNaming(false)}
            onCreated={browse}
            onError={setError}
          />
        )}
        <DialogFooter>
          {!isNaming && (
            <Button
              variant="ghost"
              className="mr-auto"
              leadingIcon={FolderPlus}
              disabled={!isListed}
              onClick={() => setIsNaming(true)}
            >
              New folder
            </Button>
          )}
          <DialogClose render={<Button>Cancel</Button>} />
          <Button
            variant="primary"
            disabled={!isListed}
            onClick={() => listing && onSelect(listing.path)}
          >
            Select folder
          </Button>
        </DialogFooter>
      </Dialog>
    </DialogRoot>
  );
}
