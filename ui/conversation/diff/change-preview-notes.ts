import type { ChangePreview } from "@velmora/protocol/interactions";

type Notes = Readonly<Partial<Record<ChangePreview["state"], string>>>;

/** Why a change is shown alone, or that there was no file before. */
export const changePreviewNotes: Notes = {
  new: "A new file.",
  binary: "This is a binary file, so this is only the change.",
  tooLarge: "This file is too large to read, so this is only the change.",
  unreadable: "This file can’t be read from here, so this is only the change.",
  stale: "The text to replace isn’t in the file as it is now, so this is only the change.",
  missing: "This file isn’t there any more, so this is only the change.",
};

/** The same for an edit that was made already. */
export const madeChangePreviewNotes: Notes = {
  ...changePreviewNotes,
  stale: "This part of the file changed again since, so this is only the change.",
};
