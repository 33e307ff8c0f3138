/*
 * Lets a page pick folders and keys, trust folders, show or open files and save blobs. A path that
 * comes from the page is first turned into a real one by revealablePath, which gets the trusted
 * folders and the scratch folder, and a null from it means that nothing is opened. Dialogs belong
 * to the window that asked, and a cancelled one ends the request without an error.
 */
import { writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { z } from "zod";
import type { AppPaths } from "../../runtime/app-paths.ts";
import type { Dialogs } from "../../runtime/dialogs.ts";
import type { RunProgram } from "../../runtime/run-program.ts";
import type { SystemApps } from "../../runtime/system-apps.ts";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import type { Editor } from "../files/open-in-editor.ts";
import { revealablePath } from "../files/revealable-path.ts";
import type { UserData } from "../user-data/user-data.ts";
import { workspaceRoot } from "../user-data/workspace-root.ts";

export interface FileNeeds {
  readonly dialogs: Dialogs;
  readonly apps: SystemApps;
  readonly userData: Pick<UserData, "trust" | "trustedFolders">;
  readonly paths: Pick<AppPaths, "home" | "downloads">;
  readonly scratchFolder: string;
  readonly openInEditor: (editor: Editor, path: string) => Promise<boolean>;
  readonly readBlob: (sha256: string) => Promise<{ readonly bytes: Uint8Array } | null>;
  readonly run: RunProgram;
}

const Nothing = z.undefined();
const Path = z.string();
const OpenIn = z.object({ editor: z.enum(["cursor", "vscode"]), path: z.string().max(4096) });
const SaveBlob = z.object({
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
  name: z.string().min(1).max(255),
});

/** Folders and files of this computer, which the person chooses in the system's own dialogs. */
export function fileChannels(channels: PageChannels, needs: FileNeeds): void {
  const { dialogs, apps, userData, paths, scratchFolder, openInEditor, readBlob, run } = needs;
  // The trusted folders are read anew at each call, so a folder trusted a moment ago already
  // counts.
  const revealable = async (path: string) =>
    await revealablePath(path, await userData.trustedFolders(), scratchFolder);

  channels.answer("folders:pick", Nothing, async (_, window) => {
    const question = { title: "Open a folder", canCreate: true };
    const folder = await dialogs.pickFolder(window, question);
    // A cancelled dialog gives null, which is passed on without looking for a root.
    return folder && (await workspaceRoot(folder, run));
  });
  channels.answer("folders:trust", z.unknown(), async (folder) => {
    if (typeof folder !== "string" || folder === "") throw new Error("No folder.");
    return await userData.trust(folder);
  });
  channels.answer("files:reveal", Path, async (path) => {
    const real = await revealable(path);
    // What gets shown is the path that the check returned, not the one the page sent.
    if (real) await apps.reveal(real);
    return real !== null;
  });
  channels.answer("files:openIn", OpenIn, async ({ editor, path }) => {
    const real = await revealable(path);
    // False may mean that the path was turned down or that the editor couldn't be opened; the page
    // can't tell which.
    return real !== null && (await openInEditor(editor, real));
  });
  channels.answer("files:pickKey", Nothing, async (_, window) => {
    const startIn = join(paths.home, ".ssh");
    const question = { title: "Choose an SSH key", startIn, showHidden: true };
    const key = await dialogs.pickFile(window, question);
    // The slash at the end keeps a neighbour apart: with the home /home/me, the key
    // /home/me/.ssh/id becomes ~/.ssh/id, while /home/me2/id stays as it is.
    const home = `${paths.home}/`;
    return key?.startsWith(home) ? `~/${key.slice(home.length)}` : key;
  });
  channels.answer("files:saveBlob", SaveBlob, async ({ sha256, name }, window) => {
    // Read before the dialog opens, so nobody is asked for a place for a blob that isn't there.
    const file = await readBlob(sha256);
    if (!file) return false;
    // Only the last part of the name is used for the suggestion: "a/b.txt" is offered as b.txt in
    // the downloads folder.
    const target = await dialogs.pickTarget(window, join(paths.downloads, basename(name)));
    if (target === null) return false;
    // A failed write rejects the request; false is kept for a missing blob or a cancelled dialog.
    await writeFile(target, file.bytes);
    return true;
  });
}
