import type { ArtifactType } from "@velmora/protocol/workspaces";

const byType = {
  html: "html",
  react: "tsx",
  svg: "xml",
  mermaid: "mermaid",
  markdown: "markdown",
} as const;

/** The language in which an artifact's source is coloured; empty for none. */
export const artifactLanguage = (type: ArtifactType, language?: string | null): string =>
  type === "code" ? (language ?? "") : byType[type];
