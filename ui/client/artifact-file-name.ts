/*
 * Makes a file name from an artifact's identifier and an extension. Types other than code have a
 * fixed extension; code goes by its language, which may be missing.
 */
import type { ArtifactSummary, ArtifactType } from "@velmora/protocol/workspaces";

/**
 * Leaving out only "code" makes the compiler ask for an extension when a new type is added.
 */
const byType: Readonly<Record<Exclude<ArtifactType, "code">, string>> = {
  html: "html",
  react: "jsx",
  svg: "svg",
  mermaid: "mmd",
  markdown: "md",
};

const byLanguage: ReadonlyMap<string, string> = new Map([
  ["typescript", "ts"],
  ["javascript", "js"],
  ["python", "py"],
  ["shell", "sh"],
  ["bash", "sh"],
  ["zsh", "sh"],
  ["powershell", "ps1"],
  ["ruby", "rb"],
  ["rust", "rs"],
  ["golang", "go"],
  ["kotlin", "kt"],
  ["csharp", "cs"],
  ["c#", "cs"],
  ["c++", "cpp"],
  ["objective-c", "m"],
  ["haskell", "hs"],
  ["elixir", "ex"],
  ["erlang", "erl"],
  ["clojure", "clj"],
  ["perl", "pl"],
  ["julia", "jl"],
  ["markdown", "md"],
  ["yaml", "yml"],
  ["graphql", "graphql"],
  ["terraform", "tf"],
  ["dockerfile", "dockerfile"],
  ["makefile", "mk"],
  ["latex", "tex"],
]);

/** The name under which an artifact is saved. */
export function artifactFileName(
  artifact: Pick<ArtifactSummary, "identifier" | "type" | "language">,
): string {
  const { identifier, type, language } = artifact;
  const extension = type === "code" ? extensionOf(language ?? "") : byType[type];
  return `${identifier}.${extension}`;
}

function extensionOf(language: string): string {
  const name = language.toLowerCase();
  // "Python" gives "py" from the table; "go" isn't listed but is short enough to serve as its own
  // extension; "visual basic" and an empty language give "txt".
  return byLanguage.get(name) ?? (/^[a-z0-9]{1,5}$/.test(name) ? name : "txt");
}
