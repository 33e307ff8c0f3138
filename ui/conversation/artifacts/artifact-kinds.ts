import type { ArtifactType } from "@velmora/protocol/workspaces";
import { Atom, CodeXml, FileText, Globe, type LucideIcon, PenTool, Workflow } from "lucide-react";

export const artifactKinds: Readonly<
  Record<ArtifactType, { readonly label: string; readonly icon: LucideIcon }>
> = {
  html: { label: "HTML", icon: Globe },
  react: { label: "React", icon: Atom },
  svg: { label: "SVG", icon: PenTool },
  mermaid: { label: "Diagram", icon: Workflow },
  markdown: { label: "Document", icon: FileText },
  code: { label: "Code", icon: CodeXml },
};

/** What a model called it may be no kind at all. */
export const artifactKind = (type: unknown) =>
  artifactKinds[
    typeof type === "string" && Object.hasOwn(artifactKinds, type) ? (type as ArtifactType) : "code"
  ];

/** The kinds that can be looked at; code can only be read. */
export const RENDERED_ARTIFACT_TYPES: readonly ArtifactType[] = [
  "html",
  "react",
  "svg",
  "mermaid",
  "markdown",
];
