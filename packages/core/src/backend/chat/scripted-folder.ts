/*
 * Provides a `Workspace` whose real `RunnerClient` talks to a scripted channel instead of a
 * process. A line that the client sends is parsed, answered by `answer` and passed back to the
 * handler set through `onLine`. It handles `initialize` and `sys.addRoot`; any other method gets
 * an error.
 */
import { RunnerErrorCode, type RunnerMethod } from "@velmora/protocol/runner";
import type { LineChannel } from "../../workspaces/line-channel.ts";
import { RunnerClient } from "../../workspaces/runner-client.ts";
import type { Workspace } from "../../workspaces/workspace.ts";

interface Call {
  readonly id: number;
  readonly method: RunnerMethod;
  readonly params: { readonly path: string };
}

/** For tests: an open folder, on a machine that has no other folders than the ones given. */
export async function scriptedFolder(
  facts: Partial<Workspace> = {},
  there: readonly string[] = [],
) {
  const { root = "/home/ada/project", home = "/home/ada", pathSep = "/" } = facts;
  /** The folders that file tools may reach besides the root. */
  const added: string[] = [];

  const answer = ({ method, params: { path } }: Call) => {
    if (method === "initialize") return { result: { roots: [root], home, pathSep } };
    if (method !== "sys.addRoot" || !there.includes(path)) {
      return { error: { code: RunnerErrorCode.IO, message: "There is no such folder." } };
    }
    // Refused folders never get here, so `added` holds just what was really opened, in order.
    added.push(path);
    return { result: {} };
  };
  let receive = (_line: string) => {};
  const channel: LineChannel = {
    send: (line) => {
      const call: Call = JSON.parse(line);
      // The reply waits for a microtask, so it can't arrive before `send` has returned.
      queueMicrotask(() => receive(JSON.stringify({ id: call.id, ...answer(call) })));
    },
    onLine: (handler) => {
      receive = handler;
    },
    closed: new Promise(() => {}),
    kill: () => {},
  };

  // Given facts replace any of these fields. `root`, `home` and `pathSep` are read earlier as
  // well, because the answer to `initialize` has to agree with them.
  const folder: Workspace = {
    id: "project",
    kind: "local",
    host: null,
    deviceId: null,
    root,
    home,
    os: "linux",
    shell: "/bin/bash",
    pathSep,
    trusted: true,
    runner: await RunnerClient.connect(channel),
    shellFor: async () => "shell",
    ...facts,
  };
  return { folder, added };
}
