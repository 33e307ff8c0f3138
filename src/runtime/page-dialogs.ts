/*
 * Puts questions for files and folders to the window's page and turns its messages into the
 * promise that the caller awaits. `ask` keeps each question in `open` under a number and sends it
 * to the page. The page then asks for listings and at last reports a path or null, both with that
 * number. Once settled, a question is gone from the map, so later messages about it find nothing.
 */
import { readdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";
import { z } from "zod";
import type { ChooserFolder, ChooserQuestion } from "../bridge/chooser-messages.ts";
import type { AppWindow } from "./app-window.ts";
import type { Dialogs } from "./dialogs.ts";
import type { PageChannels } from "./window/page-channels.ts";

interface Open {
  readonly window: AppWindow;
  readonly showHidden: boolean;
  readonly settle: (path: string | null) => void;
}

const List = z.object({ id: z.int(), path: z.string() });
const Done = z.object({ id: z.int(), path: z.string().nullable() });

/** Asks within the window's own page, for systems without dialogs. */
export function pageDialogs(channels: PageChannels): Dialogs {
  const open = new Map<number, Open>();
  let lastId = 0;

  const ask = (window: AppWindow, question: Omit<ChooserQuestion, "id">) => {
    const id = ++lastId;
    const { promise, resolve } = Promise.withResolvers<string | null>();
    // May be called more than once, as by an answer and then by closing the window. The first call
    // counts; resolving again does nothing.
    const settle = (path: string | null) => {
      open.delete(id);
      resolve(path);
    };
    // Kept before the page hears of it, so that its first request finds the question.
    open.set(id, { window, showHidden: question.showHidden, settle });
    // A page that is gone can't answer, and without this the caller would wait forever. It counts
    // as cancelled.
    window.onNavigate(() => settle(null));
    window.onClose(() => settle(null));
    window.send("chooser:open", { id, ...question });
    return promise;
  };
  // A page sees the computer's files only while the person is asked.
  channels.answer("chooser:list", List, async ({ id, path }, window) => {
    const dialog = open.get(id);
    // Numbers are easy to guess, so the window must match as well: no page can list files through
    // another window's question.
    if (dialog?.window !== window) throw new Error("No dialog is open.");
    return await listFolder(path, dialog.showHidden);
  });
  channels.listen("chooser:done", Done, ({ id, path }, window) => {
    const dialog = open.get(id);
    if (dialog?.window === window) dialog.settle(path);
  });

  return {
    pickFolder: (window, { title }) =>
      ask(window, { kind: "folder", title, folder: homedir(), name: "", showHidden: false }),
    pickFile: (window, { title, startIn = homedir(), showHidden = false }) =>
      ask(window, { kind: "file", title, folder: startIn, name: "", showHidden }),
    pickTarget: (window, proposed) =>
      ask(window, {
        kind: "target",
        title: "Save the file",
        folder: dirname(proposed),
        name: basename(proposed),
        showHidden: false,
      }),
    // Whoever has no dialogs reads it in the terminal, where it stands as well.
    showError: async () => {},
  };
}

/** The nearest folder that is there, with its folders first. */
async function listFolder(path: string, showHidden: boolean): Promise<ChooserFolder> {
  // The root is its own parent, which ends the climb.
  const parent = dirname(path) === path ? null : dirname(path);
  // Every failure counts the same, so a path to a file leads to the folder it is in, and
  // /home/ada/gone/x may lead to /home/ada.
  const found = await readdir(path, { withFileTypes: true }).catch(() => null);
  if (!found) {
    if (parent === null) throw new Error(`${path} can’t be read.`);
    return await listFolder(parent, showHidden);
  }
  const entries = found
    .filter(({ name }) => showHidden || !name.startsWith("."))
    .map((entry) => ({
      name: entry.name,
      path: join(path, entry.name),
      isFolder: entry.isDirectory(),
    }))
    .sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name));
  // The path is that of the folder really read, which may lie above the one asked for.
  return { path, parent, entries };
}
