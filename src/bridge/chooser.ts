/*
 * Answers a question from the shell with a path picked in a modal dialog. The shell lists the
 * folders, the dialog draws one at a time, and whatever ends the dialog leads to its close event,
 * which sends the answer under the question's id. The chosen path is the one thing that passes
 * from the buttons to that event.
 */
import type { ChooserFolder, ChooserQuestion } from "./chooser-messages.ts";
import { chooserStyle } from "./chooser-style.ts";
import type { ShellLine } from "./shell-line.ts";

/** Lets people choose files and folders of this computer where the system has no dialog for it. */
export function chooser(shell: ShellLine): void {
  shell.listen("chooser:open", (question: ChooserQuestion) => {
    const { dialog, host } = openDialog();
    // Stays null when the person cancels or presses Escape, and null is then the answer.
    let chosen: string | null = null;
    dialog.addEventListener("close", () => {
      host.remove();
      shell.tell("chooser:done", { id: question.id, path: chosen });
    });
    drawChooser(dialog, question, {
      list: (path) => shell.ask<ChooserFolder>("chooser:list", { id: question.id, path }),
      choose: (path) => {
        // Set before closing, because the close listener reads it.
        chosen = path;
        dialog.close();
      },
    });
  });
}

function openDialog() {
  const host = document.createElement("div");
  const root = host.attachShadow({ mode: "closed" });
  root.adoptedStyleSheets = [chooserStyle()];
  const dialog = document.createElement("dialog");
  root.append(dialog);
  // The host has to be in the document first: showModal throws for a dialog that isn't connected.
  document.documentElement.append(host);
  dialog.showModal();
  return { host, dialog };
}

const REPLACE = "Replace the old file";

interface Actions {
  readonly list: (path: string) => Promise<ChooserFolder>;
  readonly choose: (path: string) => void;
}

function drawChooser(dialog: HTMLDialogElement, question: ChooserQuestion, actions: Actions): void {
  const { kind, title, name } = question;
  const heading = document.createElement("h2");
  heading.textContent = title;
  dialog.setAttribute("aria-label", title);
  let taken: ReadonlySet<string> = new Set();
  const place = document.createElement("output");
  const list = document.createElement("ul");
  const field = document.createElement("input");
  field.value = name;
  field.setAttribute("aria-label", "Name");
  field.hidden = kind !== "target";
  const cancel = button("Cancel", () => dialog.close());
  // Saving under a taken name needs two presses: with "a.txt" in the list, the first press only
  // changes the label and the next one chooses. An empty name does nothing.
  const accept = button(kind === "target" ? "Save" : "Open this folder", () => {
    const name = field.value.trim();
    if (kind !== "target") actions.choose(place.value);
    else if (taken.has(name) && accept.textContent !== REPLACE) accept.textContent = REPLACE;
    else if (name) actions.choose(`${place.value}/${name}`);
  });
  accept.className = "accept";
  accept.hidden = kind === "file";
  const footer = document.createElement("footer");
  footer.append(field, cancel, accept);
  dialog.replaceChildren(heading, place, list, footer);

  const show = async (path: string) => {
    // A folder that can't be listed leaves the dialog showing the one before.
    const folder = await actions.list(path).catch(() => null);
    if (!folder) return;
    place.value = folder.path;
    // Taken from the full list, before files or folders are left out of the rows.
    taken = new Set(folder.entries.map((entry) => entry.name));
    const up = folder.parent === null ? [] : [{ name: "..", path: folder.parent, isFolder: true }];
    const entries = [...up, ...folder.entries].filter(
      ({ isFolder }) => isFolder || kind !== "folder",
    );
    const rows = entries.map((entry) => {
      const open = () => {
        // A folder is entered, a file is the answer when a file was asked for, and otherwise its
        // name is proposed for the new file.
        if (entry.isFolder) void show(entry.path);
        else if (kind === "file") actions.choose(entry.path);
        else field.value = entry.name;
      };
      const row = document.createElement("li");
      row.append(button(entry.isFolder ? `${entry.name}/` : entry.name, open));
      return row;
    });
    list.replaceChildren(...rows);
    // Prefers the second button: with "../" and "docs/" that is "docs/". A single button gets the
    // focus itself, and an empty list changes nothing.
    const [top, first = top] = list.querySelectorAll("button");
    first?.focus();
  };
  void show(question.folder);
}

function button(text: string, clicked: () => void): HTMLButtonElement {
  const element = document.createElement("button");
  element.type = "button";
  element.textContent = text;
  element.addEventListener("click", clicked);
  return element;
}
