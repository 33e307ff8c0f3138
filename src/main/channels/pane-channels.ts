/*
 * Passes a page's requests for the Browser pane to its guests, workspace pages and file reads,
 * together with the window they came from. Requests that need a result are answered, while
 * commands and file contents are only listened to, so the page gets nothing back for them.
 */
import { z } from "zod";
import type { FileReads } from "../../pane/file-reads.ts";
import { GuestCommand } from "../../pane/guest-command.ts";
import type { PaneGuests } from "../../pane/pane-guests.ts";
import type { WorkspacePages } from "../../pane/workspace-pages.ts";
import type { PageChannels } from "../../runtime/window/page-channels.ts";

export interface PaneNeeds {
  readonly guests: PaneGuests;
  readonly pages: WorkspacePages;
  readonly files: FileReads;
}

const Url = z.string().max(2048);
const WorkspaceId = z.string().min(1).max(200);
/**
 * Base64 takes four characters for three bytes, so 23,000,000 characters carry at most 17,250,000
 * bytes. Null is allowed in place of contents.
 */
const FileAnswer = z.object({
  id: z.int().positive(),
  dataBase64: z.string().max(23_000_000).nullable(),
});

/** The Browser pane, and the workspaces' own pages in it. */
export function paneChannels(channels: PageChannels, { guests, pages, files }: PaneNeeds): void {
  channels.answer("guest:create", Url, (url, window) => guests.create(window, url));
  channels.listen("guest:command", GuestCommand, (command, window) => {
    guests.command(window, command);
  });
  channels.answer("guest:selection", z.int(), (id, window) => guests.selectedText(window, id));
  channels.answer("browser:favicon", Url, (url, window) => guests.favicon(window, url));
  channels.answer("browser:serve", WorkspaceId, (id, window) => pages.origin(window, id));
  channels.listen("browser:file", FileAnswer, ({ id, dataBase64 }, window) => {
    files.answer(window, id, dataBase64);
  });
}
