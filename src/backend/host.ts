/*
 * Forks the backend as a child process and plays the shell's part for it from a terminal. Requests
 * from the child are answered over the channel under their own id. Once the child reports that it
 * is ready, a short-lived client connection runs the set-up, and each later `open` waits for that
 * before it connects anew. Signals are passed on as a shutdown message, and the child's exit ends
 * this process.
 */
import { fork } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { APP } from "@velmora/protocol/app";
import { channelOver } from "@velmora/protocol/channel";
import { processLine } from "@velmora/protocol/channel-lines";
import { channelTransport } from "@velmora/protocol/rpc/channel-transport";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { FromBackend, type FromShell, type ShellRequest } from "@velmora/protocol/shell-messages";
import { keyEncryption } from "../runtime/key-encryption.ts";
import { runProgram } from "../runtime/run-program.ts";
import { secretKey } from "../runtime/secret-key.ts";
import { localConfigDir } from "./data-dir.ts";
import { openFolders, setUpOwner, signIn } from "./set-up-owner.ts";

type Window = RpcClientInterface<AppContract>;

/**
 * Runs the backend of this computer without a window: it answers what the backend asks of its shell,
 * lets the owner set it up in the terminal, opens the given folders, and shares it on the local network
 * for browsers. The process ends with the backend.
 */
export function runWithoutWindow(folders: readonly string[]): {
  /** Opens more folders, once the owner is there. */
  open(folders: readonly string[]): Promise<void>;
} {
  const keyFile = join(localConfigDir(process.env), "secret-key");
  const encryption = keyEncryption(() => secretKey(keyFile, runProgram));
  const runnerDir = join(import.meta.dirname, "../../packages/runner/dist");
  // The surrounding environment is spread last, so a VELMORA_RUNNER_DIR that is already set wins
  // over the folder found here. Advanced serialization lets messages carry values that JSON can't,
  // such as typed arrays.
  const backend = fork(join(import.meta.dirname, "main.ts"), {
    serialization: "advanced",
    env: { ...(existsSync(runnerDir) && { VELMORA_RUNNER_DIR: runnerDir }), ...process.env },
  });
  // A child that was ended by a signal has a null code, which is passed on as 1.
  backend.on("exit", (code) => process.exit(code ?? 1));

  const channel = channelOver(processLine(backend));
  const tell = (message: FromShell) => channel.post(message);
  const ready = Promise.withResolvers<void>();
  channel.onMessage((received) => {
    // What doesn't parse leaves `message` undefined, so neither check below applies and it is
    // dropped.
    const { data: message } = FromBackend.safeParse(received);
    if (message?.kind === "req") void responseTo(message).then(tell);
    if (message?.kind === "ready") ready.resolve();
  });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
    // Having a handler replaces Node's default of ending at once. This process stays until the
    // child has ended in order and its exit handler runs.
    process.on(signal, () => tell({ kind: "shutdown" }));
  }

  const responseTo = async (request: ShellRequest): Promise<FromShell> => {
    const { id } = request;
    try {
      switch (request.op) {
        case "encrypt":
          return { kind: "res", id, ok: true, value: await encryption.encrypt(request.value) };
        case "decrypt":
          return { kind: "res", id, ok: true, value: await encryption.decrypt(request.value) };
        case "computer":
        case "browser":
          return { kind: "res", id, ok: false, error: "Only the desktop app can do this." };
      }
    } catch (error) {
      // A failure is sent back as an answer, since the backend's question with this id would
      // otherwise stay unsettled.
      return { kind: "res", id, ok: false, error: String(error) };
    }
  };

  /** The next sign-in begins anew. */
  const asOwner = async (act: (window: Window) => Promise<void>) => {
    const port = channel.postWithPort({ kind: "connect" } satisfies FromShell);
    const window = createRpcClient(contract, channelTransport(port));
    try {
      await act(window);
    } finally {
      // Logging out may fail, for instance when the session was never signed in. That must neither
      // hide an error from `act` nor keep the port from being closed.
      await window.call("auth.logout", {}).catch(() => {});
      port.close();
    }
  };

  // A failure is logged and swallowed, so `setUp` still fulfils and a later `open` goes on to try
  // its folders.
  const setUp = ready.promise
    .then(() =>
      asOwner(async (window) => {
        const { addresses, username, error } = await setUpOwner(window, folders);
        console.log(
          error ?? `${APP.name} is open at ${addresses.join(" and ")}. Sign in as ${username}.`,
        );
      }),
    )
    .catch((error: Error) => {
      console.error(`${APP.name} runs, but isn’t shared: ${error.message}`);
    });

  return {
    open: async (more) => {
      await setUp;
      await asOwner(async (window) => {
        // The connection used for the set-up has logged out by now, so this one needs a sign-in of
        // its own.
        await signIn(window);
        await openFolders(window, more);
      });
    },
  };
}
