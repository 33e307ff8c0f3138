import { desktopBridge, isSidePanel } from "./platform.ts";
import { panelArtifactBase } from "./transport/side-panel-transport.ts";

const PAGE = "artifact-runtime/index.html";

/** The page that runs artifacts, which must come from an origin of its own where there is one. */
export function artifactRuntimeUrl(): string {
  if (isSidePanel)
    return new URL(PAGE, panelArtifactBase() ?? `${location.origin}/no-artifact-pages/`).href;
  return new URL(PAGE, desktopBridge?.addresses.sandboxed ?? document.baseURI).href;
}
