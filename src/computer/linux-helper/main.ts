/**
 * Sees and works the screen of a Linux computer with an X server, for the desktop app, which asks in
 * lines of JSON. What it can't do: work in a window without the person's mouse and keyboard, and tell
 * links and password fields from others.
 */
import { createInterface } from "node:readline";
import { isRecord, parseJson, str } from "@velmora/core/loose-values";
import { messageOf } from "@velmora/core/message-of";
import { HelperError, HelperErrorCode } from "../helper/helper-error.ts";
import { type LinuxMethods, linuxMethods } from "./methods.ts";

type Method = (params: unknown) => Promise<unknown>;

const say = (message: object) => process.stdout.write(`${JSON.stringify(message)}\n`);
const notify = (method: string, params: object) => say({ jsonrpc: "2.0", method, params });

let methods: Promise<LinuxMethods> | undefined;

async function answer(method: string, params: unknown): Promise<unknown> {
  if (method === "shutdown") return {};
  methods ??= linuxMethods({
    esc: (phase) => notify("control.esc", { phase }),
    used: (kind) => notify("control.userInput", { kind }),
  });
  const known = (await methods) as unknown as Readonly<Record<string, Method>>;
  if (method === "initialize") return { supports: { background: false } };
  if (Object.hasOwn(known, method)) return (await known[method]?.(params)) ?? {};
  const message = "Apps can only be used with the mouse and keyboard on this computer.";
  throw new HelperError(message, HelperErrorCode.NotInBackground);
}

async function serve(line: string): Promise<void> {
  const request = parseJson(line);
  if (!isRecord(request)) return;
  const { id, method, params } = request;
  try {
    say({ jsonrpc: "2.0", id, result: await answer(str(method) ?? "", params) });
  } catch (error) {
    const { code, data } =
      error instanceof HelperError ? error : { code: HelperErrorCode.Failed, data: {} };
    say({ jsonrpc: "2.0", id, error: { code, message: messageOf(error), data } });
  }
}

createInterface(process.stdin)
  .on("line", (line) => void serve(line))
  // The app that it works for has ended.
  .on("close", () => process.exit(0));
