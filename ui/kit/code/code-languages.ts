import { bundledLanguages } from "shiki/langs";

const plainLabel = (label: string) => label.trim().toLowerCase();

/** The highlighter's name of the language that a code block names, or null when it knows none. */
export function highlightLanguageId(label: string): keyof typeof bundledLanguages | null {
  const id = plainLabel(label);
  return isKnown(id) ? id : null;
}

const isKnown = (id: string): id is keyof typeof bundledLanguages =>
  Object.hasOwn(bundledLanguages, id);

const shellLanguages = new Set(
  "bash sh shell zsh fish shellscript shell-session powershell pwsh ps1 ps posh".split(" "),
);

/** Whether code of this language can be run in a terminal as it stands. */
export const isShellLanguage = (label: string) => shellLanguages.has(plainLabel(label));
