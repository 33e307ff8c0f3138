import { createContext } from "react";

/** Shows artifacts in a pane of the page, where it has one. */
export const ArtifactPaneContext = createContext<{
  readonly shown: string | null;
  readonly toggle: (artifactId: string) => void;
} | null>(null);
