/*
 * Translates the bridge that pages use into messages on the shell line. Operations with a result
 * go through ask and return its promise, one-way ones go through tell, and events go through
 * listen, which gives back the function that stops them. File reading runs the other way: the
 * shell asks, and a reader set by the page answers. The only state kept here is that reader.
 */
import type { DesktopBridge } from "@velmora/protocol/desktop-bridge";
import { backendPorts } from "./backend-ports.ts";
import { createBrowserGuest } from "./browser-guests.ts";
import { bytesToBase64 } from "./bytes-to-base64.ts";
import type { PageConfig } from "./page-config.ts";
import type { ShellLine } from "./shell-line.ts";

/**
 * Derived from the bridge's own setter, so the two can't drift apart.
 */
type FileReader = Parameters<DesktopBridge["browser"]["setFileReader"]>[0];

/** What a page does through its shell. Each operation is a channel that the shell answers on. */
export function desktopBridge(shell: ShellLine, config: PageConfig): DesktopBridge {
  // These are called without their object, so a ShellLine has to work without `this`.
  const { ask, tell, listen } = shell;
  const { platform, device, hourCycle, addresses } = config;
  // Until the page sets a reader, requests are answered with null. The listener looks at this
  // variable for each request, so a reader set later counts without listening again.
  let readFile: FileReader = async () => null;
  listen("browser:read-file", async (file: { id: number; workspaceId: string; path: string }) => {
    const { id, workspaceId, path } = file;
    // A read that rejects is answered with null too, so the shell isn't left waiting for this id.
    const dataBase64 = await readFile({ workspaceId, path }).catch(() => null);
    tell("browser:file", { id, dataBase64 });
  });
  /** Where a choice can't be used, the answer says why. */
  const choose = async (channel: string, choice: unknown) => {
    // Null means that the choice was taken. A string becomes the message of the error that the
    // page's promise rejects with; a failed ask rejects in the same way.
    const problem = await ask<string | null>(channel, choice);
    if (problem !== null) throw new Error(problem);
  };

  return {
    platform,
    device,
    hourCycle,
    addresses,
    connect: backendPorts(shell),
    focusWindow: () => tell("window:focus"),
    openWindow: (hash) => ask("window:open", hash),
    openLiveView: (sessionId) => ask("window:live", sessionId),
    // Messages aren't kept for later: a handler gets those that arrive after it was added, with
    // the message's values as its arguments.
    onMenu: (handler) => listen("menu", handler),
    setTheme: (theme) => tell("theme", theme),
    setShortcuts: (changes) => tell("menu:shortcuts", changes),
    openExternal: (url) => tell("open-external", url),
    connection: {
      get: () => ask("connection:get"),
      problem: () => ask("connection:problem"),
      onProblem: (handler) => listen("connection:problem", handler),
      openNetworkSettings: () => ask("connection:openNetworkSettings"),
      set: (choice) => choose("connection:set", choice),
      check: (choice) => choose("connection:check", choice),
      reset: () => ask("connection:reset"),
    },
    discovery: {
      scan: async (found) => {
        // Listens before the scan is asked for, so that early finds aren't lost.
        const stop = listen("discovery:found", found);
        try {
          // The await matters: returning the bare promise would run the finally block at once and
          // stop the finds while the scan still goes on.
          return await ask("discovery:scan");
        } finally {
          stop();
        }
      },
    },
    session: {
      save: (token) => ask("session:save", token),
      relink: () => ask("session:relink"),
      clear: () => ask("session:clear"),
    },
    identities: { connect: (provider) => ask("identities:connect", provider) },
    lock: {
      canUseSystem: () => ask("lock:canUseSystem"),
      removeWithSystem: () => ask("lock:removeWithSystem"),
    },
    folders: {
      pick: () => ask("folders:pick"),
      trust: (path) => ask("folders:trust", path),
    },
    files: {
      reveal: (path) => ask("files:reveal", path),
      // A message carries one value, so several arguments travel as the fields of one object.
      openIn: (editor, path) => ask("files:openIn", { editor, path }),
      pickKey: () => ask("files:pickKey"),
      saveBlob: (sha256, name) => ask("files:saveBlob", { sha256, name }),
    },
    updates: {
      // Gives the status once. Someone who wants to follow it needs onStatus as well, since that
      // doesn't repeat what was sent before.
      status: () => ask("updates:status"),
      check: () => ask("updates:check"),
      setChannel: (channel) => ask("updates:setChannel", channel),
      setAutomatic: (on) => ask("updates:setAutomatic", on),
      download: () => ask("updates:download"),
      install: () => ask("updates:install"),
      onStatus: (handler) => listen("updates:status", handler),
    },
    system: {
      get: () => ask("system:get"),
      setOpenAtLogin: (on) => ask("system:setOpenAtLogin", on),
      showDataFolder: () => ask("system:showDataFolder"),
    },
    diagnostics: {
      // Called with 50, this sends { lines: 50 }. Called without a number, the value is undefined,
      // which JSON leaves out of the message altogether.
      get: (lines) => ask("diagnostics:get", lines === undefined ? lines : { lines }),
    },
    reports: {
      system: () => ask("reports:system"),
      capture: () => ask("reports:capture"),
    },
    keepAwake: { set: (sessionIds) => tell("keep-awake:set", sessionIds) },
    browser: {
      createGuest: createBrowserGuest(shell),
      onOpen: (handler) => listen("browser:open", handler),
      onDownloadBlocked: (handler) => listen("browser:download-blocked", handler),
      favicon: (url) => ask("browser:favicon", url),
      serve: (workspaceId) => ask("browser:serve", workspaceId),
      setFileReader: (read) => {
        // Replaces the reader before it; there is one for the whole page, whatever the workspace.
        readFile = read;
      },
    },
    lending: {
      get: () => ask("lending:get"),
      change: (change) => ask("lending:change", change),
      allowImport: () => ask("lending:allowImport"),
    },
    microphone: {
      ask: () => ask("microphone:ask"),
      openSettings: () => ask("microphone:openSettings"),
    },
    speech: {
      available: () => ask("speech:available"),
      start: (language) => ask("speech:start", language),
      // The line carries JSON text, which has no form for bytes, so they go as base64: 3000 bytes
      // become 4000 characters. Nothing waits for an answer, so a piece of sound doesn't hold up
      // the next.
      audio: (id, bytes) => tell("speech:audio", { id, dataBase64: bytesToBase64(bytes) }),
      stop: (id) => ask("speech:stop", id),
      // Unlike stop, this gives the caller no promise to wait for.
      cancel: (id) => tell("speech:cancel", id),
      onUpdate: (handler) => listen("speech:update", handler),
    },
    browserExtension: {
      status: () => ask("browserExtension:status"),
      reveal: () => ask("browserExtension:reveal"),
    },
    computer: {
      status: () => ask("computer:status"),
      settings: (patch) => ask("computer:settings", patch),
      deny: (app) => ask("computer:deny", app),
      undeny: (id) => ask("computer:undeny", id),
      revoke: (grant) => ask("computer:revoke", grant),
      apps: (query) => ask("computer:apps", query),
      grant: (grant) => ask("computer:grant", grant),
      allowControl: (session) => ask("computer:allowControl", session),
      stop: (session) => ask("computer:stop", session),
      requestPermission: (kind) => ask("computer:requestPermission", kind),
      openPermissionSettings: (kind) => ask("computer:openPermissionSettings", kind),
      onChanged: (handler) => listen("computer:changed", handler),
    },
  };
}
