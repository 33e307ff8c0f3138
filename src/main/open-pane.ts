/*
 * Builds the objects behind the Browser panes once and ties them together: the pages get the file
 * reads, the browser gets the pages, and the guests get the browser. That chain sets the order of
 * construction.
 */
import { join } from "node:path";
import { systemClock } from "@velmora/core/clock";
import { FileReads } from "../pane/file-reads.ts";
import { PaneBrowser } from "../pane/pane-browser.ts";
import { PaneGuests } from "../pane/pane-guests.ts";
import { WorkspacePages } from "../pane/workspace-pages.ts";
import type { AppWindow } from "../runtime/app-window.ts";
import { findBrowser } from "../runtime/browser/find-browser.ts";

/** What stands behind the Browser panes of all windows. */
export function openPane(platform: NodeJS.Platform, env: NodeJS.ProcessEnv, userData: string) {
  // The same instance serves the pages and the caller, so `closed` below reaches the reads that
  // the pages use.
  const files = new FileReads(systemClock);
  const pages = new WorkspacePages(files);
  const browser = new PaneBrowser({
    program: () => findBrowser(platform, env),
    env,
    profileFolder: join(userData, "pane"),
    pages,
  });
  return {
    browser,
    guests: new PaneGuests(browser),
    pages,
    files,
    // Meant to be called with each window that closes, so that neither the pages nor the file
    // reads keep hold of it.
    closed: (window: AppWindow) => {
      pages.forget(window);
      files.closed(window);
    },
  };
}
