/*
 * Opens an app by name and, where work in the background is possible, shows its window straight
 * away. It first finds an app that may be used: among the grants, or else through the app list in
 * Full control and through a card to the person otherwise. Each search answers either the app or a
 * sentence on why there is none, and that sentence ends the call as an error. Only then is control
 * taken, if Full control needs it, and the app opened.
 */
import type { ComputerApp } from "@velmora/protocol/computer";
import { z } from "zod";
import { type AgentTool, type ToolOutput, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { allowApps } from "./allow-apps.ts";
import { askComputer, type ComputerCall, type ComputerToolDeps } from "./computer.ts";
import { orError } from "./or-error.ts";
import { screenshotOutput } from "./screenshot-output.ts";
import { takeControl } from "./take-control.ts";

export const createOpenAppTool = (deps: ComputerToolDeps): AgentTool =>
  defineTool({
    name: "OpenApp",
    description:
      "Opens an app, and asks the person first when you may not use it yet. In the background it stays behind the app that they use, and you get its window's screenshot with its controls. In Full control it comes to the front.",
    input: z.object({
      app: z.string().describe("The app's name."),
      reason: z
        .string()
        .optional()
        .describe("What for, in a sentence the person reads if they are asked."),
    }),
    readOnly: false,
    run: (input, context) => orError(() => openApp(deps, context, input)),
  });

interface Wanted {
  readonly app: string;
  readonly reason?: string | undefined;
}

async function openApp(
  deps: ComputerToolDeps,
  context: ComputerCall,
  wanted: Wanted,
): Promise<ToolOutput> {
  const { sessionId } = context;
  const state = await askComputer(deps, sessionId, "access.state");
  const isFull = state.mode === "full";
  const name = wanted.app.trim();
  // An app that already has a grant of any tier opens without a card. In Full control the state
  // lists no grants, so the search goes on to anyApp.
  const app =
    byName(state.apps, name)?.app ??
    (isFull ? await anyApp(deps, sessionId, wanted.app) : await askForApp(deps, context, wanted));
  if (typeof app === "string") return textOutput(app, true);

  // Control comes before opening, so that a refusal leaves the desktop as it was. It is skipped
  // when the session already has it.
  if (isFull && !state.control) {
    const refusal = await takeControl(deps, context, `Open ${app.name}`);
    if (refusal !== null) return textOutput(refusal, true);
  }
  await deps.call(sessionId, "apps.open", { id: app.id });
  if (isFull) return textOutput(`Opened ${app.name} and brought it to the front.`);
  const opened = `Opened ${app.name}.`;
  // The computer can't work in a window behind the person's own here, so no screenshot is tried.
  if (!state.background) return textOutput(opened);
  const size = await deps.size(sessionId);
  // The app is open by now, so a failed screenshot, perhaps of a window that isn't there yet, must
  // not turn the call into an error. The model is told to take one later instead.
  const shot = await askComputer(deps, sessionId, "screenshot", { app: app.name, size }).catch(
    () => null,
  );
  return shot
    ? screenshotOutput(deps, shot, opened)
    : textOutput(`${opened} Take a Screenshot with \`app\` once its window is open.`);
}

/** In Full control, where the computer lists no grants. Answers the app, or why there is none. */
async function anyApp(
  deps: ComputerToolDeps,
  sessionId: string,
  wanted: string,
): Promise<ComputerApp | string> {
  const query = wanted.trim();
  const { apps } = await askComputer(deps, sessionId, "apps.list", { query });
  // Drops the apps that have no grant even in Full control, such as denied ones.
  const usable = apps.filter(({ granted }) => granted);
  // An exact name or id wins over the computer's own order; failing that, the first usable match
  // is taken.
  const found = byName(usable, query) ?? usable[0];
  return (
    found?.app ??
    `You may not use ${wanted}: it isn't installed, or it is on the person's denied list or part of the system.`
  );
}

/** Answers the app that the person allowed, or why there is none. */
async function askForApp(
  deps: ComputerToolDeps,
  context: ComputerCall,
  { app: wanted, reason = "" }: Wanted,
): Promise<ComputerApp | string> {
  const name = wanted.trim();
  const { refusal, notes, ids } = await allowApps(deps, context, [name], reason.trim());
  if (refusal !== undefined) return [refusal, ...notes].join("\n");
  // The state is read again because the first reading is older than the person's answer. The ids
  // help where the computer matched the name to an app that is called something else.
  const { apps } = await askComputer(deps, context.sessionId, "access.state");
  const found = byName(apps, name) ?? apps.find(({ app }) => ids.includes(app.id));
  return found?.app ?? [`You may not use ${wanted}.`, ...notes].join("\n");
}

/**
 * Ignores case but not spaces, so callers trim first: " notes " finds Notes only after that. The
 * id counts as well as the name.
 */
function byName<Entry extends { readonly app: ComputerApp }>(
  apps: readonly Entry[],
  wanted: string,
): Entry | undefined {
  const name = wanted.toLowerCase();
  return apps.find(({ app }) => app.name.toLowerCase() === name || app.id.toLowerCase() === name);
}
