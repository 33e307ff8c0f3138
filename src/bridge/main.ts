/** Runs before every page of a window, and gives the app's own pages their bridge to the shell. */
import { chooser } from "./chooser.ts";
import { desktopBridge } from "./desktop-bridge.ts";
import { menuBar } from "./menu-bar.ts";
import type { PageConfig } from "./page-config.ts";
import { takeShellLine } from "./shell-line.ts";

declare const pageConfig: PageConfig;

const shell = takeShellLine(pageConfig);
if (shell) {
  Object.defineProperty(window, "velmoraDesktop", { value: desktopBridge(shell, pageConfig) });
  chooser(shell);
  menuBar(shell, pageConfig.platform === "darwin");
  window.addEventListener("focus", () => shell.tell("window:focused"));
}
